using Kestry.Hardware;

namespace Kestry.Tests.Content.Downloads;

/// <summary>Fake hardware that only defines the disk space and the battery.</summary>
internal sealed class FakeHardware : IHardwareService, IStorage, IBattery
{
    public long AvailableFreeSpace { get; set; } = long.MaxValue;
    public long TotalSize { get; set; } = long.MaxValue;
    public float Level { get; set; } = -1;
    public BatteryStatus Status => BatteryStatus.Unknown;
    public string DeviceModel => "";
    public string DeviceName => "";
    public string DeviceType => "";
    public int SystemMemorySize { get; set; }
    public T? GetDevice<T>(int index = 0) where T : class, IHardwareDevice => this as T;
    public IReadOnlyList<T?>? GetDevices<T>() where T : class, IHardwareDevice => null;
}
