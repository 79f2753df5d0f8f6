using System.Buffers.Binary;
using System.Security.Cryptography;

namespace Kestry.Saving;

/// <summary>
/// The RC2 cipher (RFC 2268) in CBC mode with PKCS #7 padding. Stored preferences still need it, but newer versions of
/// system libraries no longer include it.
/// </summary>
internal sealed class Rc2
{
    private const int BlockSize = 8;

    // A fixed permutation of all byte values, derived from the digits of pi.
    private static readonly byte[] s_permutation = Convert.FromHexString(
        "D978F9C419DDB5ED28E9FD794AA0D89DC67E37832B76538E624C6488448BFBA2179A59F587B34F1361456D8D09817D32BD8F40EB86B77B0BF09521225C6B4E8254D66593CE60B21C7356C014A78CF1DC1275CA1F3BBEE4D1423DD430A33CB6266FBF0EDA4669075727F21D9BBC944303F811C7F690EF3EE706C3D52FC8661ED708E8EADE8052EEF784AA72AC354D6A2A961AD2715A1549744B9FD05E0418A4ECC2E0416E0F51CBCC2491AF50A1F47039997C3A8523B8B47AFC02365B25559731 2D5DFA98E38A92AE05DF2910676CBAC9D300E6CFE19EA82C6316013F58E289A90D38341BAB33FFB0BB480C5FB9B1CD2EC5F3DB47E5A59C770AA62068FE7FC1AD".Replace(" ", ""));

    private readonly ushort[] _expandedKey = new ushort[64];
    private readonly ushort[] _initialVector = new ushort[4];

    public Rc2(ReadOnlySpan<byte> secret, ReadOnlySpan<byte> initialVector)
    {
        Span<byte> expanded = stackalloc byte[128];
        secret.CopyTo(expanded);
        int length = secret.Length;
        for (int i = length; i < 128; i++) expanded[i] = s_permutation[(expanded[i - 1] + expanded[i - length]) & 0xFF];
        expanded[128 - length] = s_permutation[expanded[128 - length]];
        for (int i = 127 - length; i >= 0; i--) expanded[i] = s_permutation[expanded[i + 1] ^ expanded[i + length]];
        for (int i = 0; i < 64; i++) _expandedKey[i] = BinaryPrimitives.ReadUInt16LittleEndian(expanded[(i * 2)..]);
        Read(initialVector, _initialVector);
    }

    public byte[] Encrypt(ReadOnlySpan<byte> plain)
    {
        int padding = BlockSize - plain.Length % BlockSize;
        var bytes = new byte[plain.Length + padding];
        plain.CopyTo(bytes);
        bytes.AsSpan(plain.Length).Fill((byte)padding);
        Span<ushort> r = stackalloc ushort[4], previous = stackalloc ushort[4];
        _initialVector.CopyTo(previous);
        for (int offset = 0; offset < bytes.Length; offset += BlockSize)
        {
            Read(bytes.AsSpan(offset), r);
            for (int i = 0; i < 4; i++) r[i] ^= previous[i];
            Encrypt(r);
            r.CopyTo(previous);
            Write(r, bytes.AsSpan(offset));
        }
        return bytes;
    }

    public byte[] Decrypt(ReadOnlySpan<byte> cipher)
    {
        if (cipher.Length == 0 || cipher.Length % BlockSize != 0)
            throw new CryptographicException("The encrypted data is empty or truncated.");
        var bytes = new byte[cipher.Length];
        Span<ushort> r = stackalloc ushort[4], previous = stackalloc ushort[4], encrypted = stackalloc ushort[4];
        _initialVector.CopyTo(previous);
        for (int offset = 0; offset < bytes.Length; offset += BlockSize)
        {
            Read(cipher[offset..], r);
            r.CopyTo(encrypted);
            Decrypt(r);
            for (int i = 0; i < 4; i++) r[i] ^= previous[i];
            encrypted.CopyTo(previous);
            Write(r, bytes.AsSpan(offset));
        }
        int padding = bytes[^1];
        if (padding is 0 or > BlockSize || bytes.AsSpan(bytes.Length - padding).ContainsAnyExcept((byte)padding))
            throw new CryptographicException("The data was encrypted with another key, or is corrupt.");
        return bytes[..^padding];
    }

    private static ReadOnlySpan<int> Shifts => [1, 2, 3, 5];

    private void Encrypt(Span<ushort> r)
    {
        int j = 0;
        for (int round = 0; round < 16; round++)
        {
            for (int i = 0; i < 4; i++)
            {
                ushort mixed = (ushort)(r[i] + _expandedKey[j++] + MixOthers(r, i));
                r[i] = ushort.RotateLeft(mixed, Shifts[i]);
            }
            if (round is 4 or 10)
                for (int i = 0; i < 4; i++) r[i] += _expandedKey[r[(i + 3) & 3] & 63];
        }
    }

    private void Decrypt(Span<ushort> r)
    {
        int j = 63;
        for (int round = 15; round >= 0; round--)
        {
            for (int i = 3; i >= 0; i--)
            {
                ushort mixed = ushort.RotateRight(r[i], Shifts[i]);
                r[i] = (ushort)(mixed - _expandedKey[j--] - MixOthers(r, i));
            }
            if (round is 5 or 11)
                for (int i = 3; i >= 0; i--) r[i] -= _expandedKey[r[(i + 3) & 3] & 63];
        }
    }

    /// <summary>Combines the other three numbers of the block.</summary>
    private static int MixOthers(ReadOnlySpan<ushort> r, int i) =>
        (r[(i + 3) & 3] & r[(i + 2) & 3]) + (~r[(i + 3) & 3] & r[(i + 1) & 3]);

    private static void Read(ReadOnlySpan<byte> from, Span<ushort> into)
    {
        for (int i = 0; i < 4; i++) into[i] = BinaryPrimitives.ReadUInt16LittleEndian(from[(i * 2)..]);
    }

    private static void Write(ReadOnlySpan<ushort> from, Span<byte> into)
    {
        for (int i = 0; i < 4; i++) BinaryPrimitives.WriteUInt16LittleEndian(into[(i * 2)..], from[i]);
    }
}
