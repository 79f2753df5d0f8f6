using Kestry.Core;
using Kestry.Initialization;

namespace Kestry.Hardware;

/// <summary>Provides information about the hardware of a desktop computer.</summary>
/// <remarks>Motion sensors, cameras and microphones are never available to the game.</remarks>
public sealed class HardwareService : IHardwareService
{
    private readonly Dictionary<Type, IReadOnlyList<IHardwareDevice?>> _devices = [];

    public HardwareService()
    {
        Set<IBattery>(new GenericBattery());
        Set<ICompass>(new GenericCompass());
        if (Device.HasAudio) Set<ISpeaker>(new AndroidSpeaker());
        Set<IStorage>(new AndroidStorage());
        Set<IPhotoLibrary>(new AndroidPhotoLibrary());
        DetectDisplays();
        App.DisplaysChanged += DetectDisplays;
    }

    public string DeviceModel => Device.Model;
    public string DeviceName => Device.Name;
    public string DeviceType { get; } = Device.Kind;
    public int SystemMemorySize { get; set => field = Math.Max(0, value); } = Device.MemoryMegabytes;

    public T? GetDevice<T>(int index = 0) where T : class, IHardwareDevice
    {
        ArgumentOutOfRangeException.ThrowIfNegative(index);
        return GetDevices<T>() is { } devices && index < devices.Count ? devices[index] : null;
    }

    public IReadOnlyList<T?>? GetDevices<T>() where T : class, IHardwareDevice =>
        _devices.GetValueOrDefault(typeof(T)) as IReadOnlyList<T?>;

    private void Set<T>(params T[] devices) where T : class, IHardwareDevice => _devices[typeof(T)] = devices;

    private void DetectDisplays() => Set<IDisplay>([.. Display.All.Select(display => new GenericDisplay(display))]);
}

public sealed class HardwareInitializer : ModuleInitializer
{
    public override bool IsModuleInitialized => CoreServices.Get<IHardwareService>() is not null;

    protected override void InitializeModule()
    {
        CoreServices.Set<IHardwareService>(new HardwareService());
        OnSuccess();
    }
}
