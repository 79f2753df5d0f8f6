using System.Globalization;

namespace Kestry.Hardware;

// The classes in this file work on any device. HardwareService does not use them, but more specific ones such as
// AndroidSpeaker.

/// <remarks>Not used by this app.</remarks>
public sealed class GenericCpu : ICpu
{
    private const string InfoFile = "/proc/cpuinfo";

    public int Count => Environment.ProcessorCount;
    /// <summary>In megahertz. 0 if the system does not report it.</summary>
    public int Frequency =>
        float.TryParse(ReadValue("cpu MHz"), CultureInfo.InvariantCulture, out float megahertz) ? (int)megahertz : 0;
    public string Name =>
        ReadValue("model name") ?? System.Runtime.InteropServices.RuntimeInformation.ProcessArchitecture.ToString();

    private static string? ReadValue(string name)
    {
        if (!File.Exists(InfoFile)) return null;
        var found = File.ReadLines(InfoFile).FirstOrDefault(line => line.StartsWith(name, StringComparison.Ordinal));
        return found?.Split(':', 2)[^1].Trim();
    }
}

public sealed class GenericGpu : IGpu
{
    private const string DeviceFolder = "/sys/class/drm/card0/device";

    public int ID => (int)ReadValue("device");
    /// <summary>False, because the main thread does all the rendering.</summary>
    public bool IsMultiThreaded => false;
    public int MemorySize => (int)(ReadValue("mem_info_vram_total") >> 20);
    public string Name => Device.GraphicsCard?.Name ?? "";
    public int ShaderLevel => 33;
    public string Type => "OpenGL";
    public bool UvStartsAtTop => false;
    public string Vendor => Device.GraphicsCard?.Vendor ?? "";
    public int VendorID => (int)ReadValue("vendor");
    public string Version => Device.GraphicsCard?.Version ?? "";

    /// <summary>Returns 0 if the system does not report the value.</summary>
    private static long ReadValue(string name)
    {
        var file = Path.Combine(DeviceFolder, name);
        if (!File.Exists(file)) return 0;
        var text = File.ReadAllText(file).Trim();
        bool isHexadecimal = text.StartsWith("0x", StringComparison.Ordinal);
        return isHexadecimal ? Convert.ToInt64(text, 16) : long.Parse(text, CultureInfo.InvariantCulture);
    }
}

/// <summary>Never records anything.</summary>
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

/// <summary>For devices without a photo library. The last selected photo is always an empty texture.</summary>
public sealed class GenericPhotoLibrary : IPhotoLibrary
{
    public event Action<Texture>? OnImageSelected { add { } remove { } }

    public void OpenDeviceLibrary() { }
    public void SetPhotoGalleryImageMaxQuality(PhotoGalleryImageQuality quality) { }
    public Texture GetLastSelectedPhotoFromLibrary() => new(1, 1);
}

/// <summary>Reports the volume of the game, but not that of the computer.</summary>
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
