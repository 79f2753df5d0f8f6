namespace Kestry.Hardware;

/// <summary>
/// Provides information about the device that the app runs on, and an object for each of its parts, such as an
/// <see cref="IDisplay"/>.
/// </summary>
public interface IHardwareService
{
    string DeviceModel { get; }
    string DeviceName { get; }
    string DeviceType { get; }
    /// <summary>In megabytes.</summary>
    int SystemMemorySize { get; set; }
    /// <summary>Null if there is no device of this type with this index.</summary>
    T? GetDevice<T>(int index = 0) where T : class, IHardwareDevice;
    /// <summary>Null if there are no devices of this type.</summary>
    IReadOnlyList<T?>? GetDevices<T>() where T : class, IHardwareDevice;
}
