using Kestry.Hardware;

namespace Kestry.Tests.Content.Downloads;

/// <summary>Fake hardware that only defines the free disk space.</summary>
internal sealed class FakeHardware : IHardwareService, IStorage
{
    public long AvailableFreeSpace { get; set; } = long.MaxValue;
    public long TotalSize => long.MaxValue;
    public string DeviceModel => "";
    public string DeviceName => "";
    public string DeviceType => "";
    public int SystemMemorySize { get; set; }
    public T? GetDevice<T>(int index = 0) where T : class, IHardwareDevice => this as T;
    public IReadOnlyList<T?>? GetDevices<T>() where T : class, IHardwareDevice => null;
}
