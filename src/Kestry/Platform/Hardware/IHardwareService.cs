namespace Kestry.Hardware;

/// <summary>Facts about the machine, and its parts by their kind.</summary>
public interface IHardwareService
{
    string DeviceModel { get; }
    string DeviceName { get; }
    string DeviceType { get; }
    /// <summary>In megabytes.</summary>
    int SystemMemorySize { get; set; }
    /// <summary>Null when there are not so many of them.</summary>
    T? GetDevice<T>(int index = 0) where T : class, IHardwareDevice;
    /// <summary>Null when there are none.</summary>
    IReadOnlyList<T?>? GetDevices<T>() where T : class, IHardwareDevice;
}
