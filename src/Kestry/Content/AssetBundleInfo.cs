using System.Buffers.Binary;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Text;

namespace Kestry.Assets;

/// <summary>
/// Version of the file format. The names contain the engine versions that write it: "Format10To25" is written by
/// versions 1.0 to 2.5.
/// </summary>
public enum AssetBundleFormat
{
    Unknown = 0,
    Format10To25 = 1,
    Format26To34 = 2,
    Format35To40 = 3,
    Format41To46 = 4,
    Format50To52 = 5,
    Format53AndAbove = 6
}

/// <summary>Reads the header of a bundle file, to check whether the file is complete.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class AssetBundleInfo
{
    public AssetBundleInfo(string filePath)
    {
        if (string.IsNullOrEmpty(filePath) || !File.Exists(filePath)) return;
        using var reader = new BinaryReader(File.OpenRead(filePath));
        long length = reader.BaseStream.Length;
        var signature = Encoding.Latin1.GetString(reader.ReadBytes(Bundle.Signature.Length));
        reader.BaseStream.Position = 0;
        if (signature == FileSignatures.Streamed && length >= Unsafe.SizeOf<StreamedBundleHeader>())
        {
            var header = reader.ReadStructure<StreamedBundleHeader>();
            (Format, IsValid) = ((AssetBundleFormat)header.Format, header.FileSize == length);
        }
        else if (signature == FileSignatures.Raw)
        {
            Log.Error($"The bundle {filePath} has the deprecated raw format: pack it again with version 5.3 or later");
            if (length < Unsafe.SizeOf<RawBundleHeader>()) return;
            var header = reader.ReadStructure<RawBundleHeader>();
            (Format, IsValid) = ((AssetBundleFormat)header.Format, header.FileSize == length);
        }
    }

    public AssetBundleFormat Format { get; }
    public bool IsValid { get; }
}

/// <summary>The first eight characters of a bundle file, which tell its format.</summary>
public static class FileSignatures
{
    public static string Streamed { get; } = Encoding.Latin1.GetString(Bundle.Signature);
    public static string Raw => "RawSatch";
}

// The numbers in a StreamedBundleHeader and in a RawBundleHeader are big-endian. Texts have one byte per character, and
// short versions are padded with zeros.

[InlineArray(6)]
internal struct SixBytes
{
    private byte _first;
}

[InlineArray(8)]
internal struct EightBytes
{
    private byte _first;
}

[StructLayout(LayoutKind.Explicit, Size = 34)]
public readonly struct StreamedBundleHeader
{
    [FieldOffset(0)] private readonly EightBytes _fileSignature;
    [FieldOffset(8)] private readonly int _format;
    [FieldOffset(12)] private readonly SixBytes _playerVersion;
    [FieldOffset(18)] private readonly EightBytes _engineVersion;
    [FieldOffset(26)] private readonly long _fileSize;

    public string FileSignature => Encoding.Latin1.GetString(_fileSignature);
    public int Format => BinaryPrimitives.ReverseEndianness(_format);
    public string PlayerVersion => Encoding.Latin1.GetString(_playerVersion).TrimEnd('\0');
    public string EngineVersion => Encoding.Latin1.GetString(_engineVersion).TrimEnd('\0');
    public long FileSize => BinaryPrimitives.ReverseEndianness(_fileSize);
}

/// <summary>
/// The four bytes of the format number are not adjacent: each of them is followed by three other bytes.
/// </summary>
[StructLayout(LayoutKind.Explicit, Size = 46)]
public readonly struct RawBundleHeader
{
    [FieldOffset(0)] private readonly EightBytes _fileSignature;
    [FieldOffset(8)] private readonly byte _fileType;
    [FieldOffset(12)] private readonly byte _first;
    [FieldOffset(16)] private readonly byte _second;
    [FieldOffset(20)] private readonly byte _third;
    [FieldOffset(24)] private readonly byte _fourth;
    [FieldOffset(28)] private readonly SixBytes _playerVersion;
    [FieldOffset(34)] private readonly EightBytes _engineVersion;
    [FieldOffset(42)] private readonly int _fileSize;

    public string FileSignature => Encoding.Latin1.GetString(_fileSignature);
    public byte FileType => _fileType;
    public int Format => _first << 24 | _second << 16 | _third << 8 | _fourth;
    public string PlayerVersion => Encoding.Latin1.GetString(_playerVersion).TrimEnd('\0');
    public string EngineVersion => Encoding.Latin1.GetString(_engineVersion).TrimEnd('\0');
    public int FileSize => BinaryPrimitives.ReverseEndianness(_fileSize);
}

public static class BinaryReaderExtensions
{
    /// <summary>Reads a structure. The stream has to contain its bytes exactly as they are in memory.</summary>
    public static T ReadStructure<T>(this BinaryReader reader) where T : unmanaged =>
        BytesToStructure<T>(reader.ReadBytes(Unsafe.SizeOf<T>()));
    public static T BytesToStructure<T>(byte[] bytes) where T : unmanaged => MemoryMarshal.Read<T>(bytes);
}
