namespace Kestry.Hardware;

public interface IHardwareDevice;

public enum BatteryStatus { Unknown, Charging, Discharging, NotCharging, Full }
public enum PhotoGalleryImageQuality { OneK, TwoK, ThreeK, FourK }

/// <summary>A measurement of the accelerometer. There can be several in a frame.</summary>
public readonly record struct AccelerationEvent(Vector3 Acceleration, float DeltaTime);

/// <remarks>Not used by this app.</remarks>
public interface IAccelerometer : IHardwareDevice
{
    Vector3 Acceleration { get; }
    int EventCount { get; }
    AccelerationEvent[] Events { get; }
    AccelerationEvent GetEvent(int index);
}

public interface IBattery : IHardwareDevice
{
    /// <summary>0 to 1, or -1 without a battery.</summary>
    float Level { get; }
    BatteryStatus Status { get; }
}

/// <remarks>Not used by this app.</remarks>
public interface ICamera : IHardwareDevice
{
    Vector2Int[] AvailableResolutions { get; }
    string DepthCameraName { get; }
    bool IsAutoFocusPointSupported { get; }
    bool IsFrontFacing { get; }
    string Kind { get; }
    string Name { get; }
}

public interface ICompass : IHardwareDevice
{
    float HeadingAccuracy { get; }
    bool IsEnabled { get; set; }
    float MagneticHeading { get; }
    Vector3 RawVector { get; }
    double Timestamp { get; }
    float TrueHeading { get; }
}

public interface ICpu : IHardwareDevice
{
    int Count { get; }
    int Frequency { get; }
    string Name { get; }
}

public interface IDisplay : IHardwareDevice
{
    float AspectRatio { get; }
    float Brightness { get; }
    RenderBuffer ColorBuffer { get; }
    Rect[] Cutouts { get; }
    float DensityDpi { get; }
    /// <summary>
    /// 3 for a high, 2 for a medium and 1 for a low pixel density. Between low and medium, the value is 0: everything
    /// then keeps its default size.
    /// </summary>
    float DensityScale { get; }
    RenderBuffer DepthBuffer { get; }
    FullScreenMode FullScreenMode { get; set; }
    bool IsActive { get; }
    bool IsFullScreen { get; set; }
    bool IsLandscape { get; }
    bool IsMain { get; }
    bool IsPortrait { get; }
    float NativeAspectRatio { get; }
    Vector2Int NativeResolution { get; }
    ScreenOrientation Orientation { get; }
    /// <summary>The diagonal in inches, or 0 if unknown.</summary>
    float PhysicalSize { get; }
    Vector2Int Resolution { get; set; }
    Rect SafeArea { get; }
    /// <summary>-1 if the display never turns off by itself, or -2 for the setting of the operating system.</summary>
    int SleepTimeout { get; set; }
}

public interface IGpu : IHardwareDevice
{
    int ID { get; }
    bool IsMultiThreaded { get; }
    /// <summary>In megabytes. 0 if the system does not report it.</summary>
    int MemorySize { get; }
    string Name { get; }
    /// <summary>The supported version of the shading language, multiplied by 10.</summary>
    int ShaderLevel { get; }
    string Type { get; }
    bool UvStartsAtTop { get; }
    string Vendor { get; }
    int VendorID { get; }
    string Version { get; }
}

/// <remarks>Not used by this app.</remarks>
public interface IGyroscope : IHardwareDevice
{
    Quaternion Attitude { get; }
    bool IsEnabled { get; set; }
    Vector3 Gravity { get; }
    Vector3 RotationRate { get; }
    Vector3 RotationRateUnbiased { get; }
    float UpdateInterval { get; }
    Vector3 UserAcceleration { get; }
}

public interface IMicrophone : IHardwareDevice
{
    AudioClip? Audio { get; }
    bool IsRecording { get; }
    int RecordingPosition { get; }
    void GetFrequencyRange(out int min, out int max);
    void StartRecording(bool isLooping, int length, int sampleRate);
    void StopRecording(bool discardAudio);
}

public interface INetworkAdapter : IHardwareDevice
{
    bool IsInternetAvailable { get; }
    Reachability Reachability { get; }
}

public interface IPhotoLibrary : IHardwareDevice
{
    event Action<Texture>? OnImageSelected;
    /// <summary>Lets the user pick a photo.</summary>
    void OpenDeviceLibrary();
    void SetPhotoGalleryImageMaxQuality(PhotoGalleryImageQuality quality);
    Texture? GetLastSelectedPhotoFromLibrary();
}

public interface ISpeaker : IHardwareDevice
{
    float Volume { get; }
    /// <summary>The volume as a fraction of the maximum.</summary>
    float VolumeRatio { get; }
    /// <summary>The name of the output that plays the sound.</summary>
    string AudioSource { get; }
}

/// <summary>Sizes are in bytes.</summary>
public interface IStorage : IHardwareDevice
{
    long AvailableFreeSpace { get; }
    long TotalSize { get; }
}
