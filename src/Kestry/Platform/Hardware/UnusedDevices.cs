using System.Globalization;

namespace Kestry.Hardware;

// What any machine has, for those who want to ask it. The service hands out better ones, or none.

/// <remarks>Nobody in this program uses it.</remarks>
public sealed class GenericCpu : ICpu
{
    private const string Facts = "/proc/cpuinfo";

    public int Count => Environment.ProcessorCount;
    /// <summary>In megahertz; 0 when the system does not tell.</summary>
    public int Frequency => float.TryParse(Fact("cpu MHz"), CultureInfo.InvariantCulture, out float megahertz) ? (int)megahertz : 0;
    public string Name => Fact("model name") ?? System.Runtime.InteropServices.RuntimeInformation.ProcessArchitecture.ToString();

    private static string? Fact(string name) =>
        File.Exists(Facts) ? File.ReadLines(Facts).FirstOrDefault(line => line.StartsWith(name, StringComparison.Ordinal))?.Split(':', 2)[^1].Trim() : null;
}

public sealed class GenericGpu : IGpu
{
    private const string Facts = "/sys/class/drm/card0/device";

    public int ID => (int)Fact("device");
    /// <summary>All is drawn by the thread that the game runs on.</summary>
    public bool IsMultiThreaded => false;
    public int MemorySize => (int)(Fact("mem_info_vram_total") >> 20);
    public string Name => Device.GraphicsCard?.Name ?? "";
    public int ShaderLevel => 33;
    public string Type => "OpenGL";
    public bool UvStartsAtTop => false;
    public string Vendor => Device.GraphicsCard?.Vendor ?? "";
    public int VendorID => (int)Fact("vendor");
    public string Version => Device.GraphicsCard?.Version ?? "";

    /// <summary>0 when the system does not tell.</summary>
    private static long Fact(string name)
    {
        var file = Path.Combine(Facts, name);
        if (!File.Exists(file)) return 0;
        var text = File.ReadAllText(file).Trim();
        return text.StartsWith("0x", StringComparison.Ordinal) ? Convert.ToInt64(text, 16) : long.Parse(text, CultureInfo.InvariantCulture);
    }
}

/// <summary>It hears nothing.</summary>
public sealed class GenericMicrophone : IMicrophone
{
    public GenericMicrophone(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        ID = id;
    }

    public string ID { get; }
    public AudioClip? Audio { get; private set; }
    public bool IsRecording => false;
    public int RecordingPosition => 0;

    public void GetFrequencyRange(out int min, out int max) => (min, max) = (0, 1);
    public void StartRecording(bool isLooping, int length, int sampleRate) { }

    public void StopRecording(bool discardAudio)
    {
        if (discardAudio) Audio = null;
    }
}

public sealed class GenericNetworkAdapter : INetworkAdapter
{
    public bool IsInternetAvailable => true;
    public Reachability Reachability => App.Reachability;
}

/// <summary>It has no gallery, and so one empty picture.</summary>
public sealed class GenericPhotoLibrary : IPhotoLibrary
{
    public event Action<Texture>? OnImageSelected { add { } remove { } }

    public void OpenDeviceLibrary() { }
    public void SetPhotoGalleryImageMaxQuality(PhotoGalleryImageQuality quality) { }
    public Texture GetLastSelectedPhotoFromLibrary() => new(1, 1);
}

/// <summary>It knows how loud the game is, but not the machine.</summary>
public sealed class GenericSpeaker : ISpeaker
{
    public float Volume => AudioListener.MasterVolume;
    public float VolumeRatio => 0;
    public string AudioSource => "";
}

public sealed class GenericStorage(DriveInfo drive) : IStorage
{
    public long AvailableFreeSpace => drive.AvailableFreeSpace;
    public long TotalSize => drive.TotalSize;
}
