namespace Kestry.Hardware;

public sealed class GenericBattery : IBattery
{
    public float Level => Device.BatteryLevel;
    public BatteryStatus Status =>
        Enum.TryParse<BatteryStatus>(Device.BatteryStatus, out var status) ? status : BatteryStatus.Unknown;
}

public sealed class GenericCompass : ICompass
{
    public float HeadingAccuracy => 0;
    public bool IsEnabled { get; set; }
    public float MagneticHeading => Device.CompassHeading;
    public Vector3 RawVector => Vector3.UnitZ;
    public double Timestamp => Clock.UnscaledTime;
    public float TrueHeading => Device.CompassHeading;
}

/// <summary>
/// Always reports the full volume, because the volume of a desktop computer is controlled outside the game.
/// </summary>
public sealed class AndroidSpeaker : ISpeaker
{
    public float Volume => 1;
    public float VolumeRatio => 1;
    public string AudioSource => "Speaker";
}

/// <summary>The drive that contains the player's files.</summary>
public sealed class AndroidStorage : IStorage
{
    public long AvailableFreeSpace => Drive.AvailableFreeSpace;
    public long TotalSize => Drive.TotalSize;

    private static DriveInfo Drive
    {
        get
        {
            var folder = new DirectoryInfo(App.PersistentFolder);
            // The folder is missing if the game is not allowed to create it.
            while (!folder.Exists) folder = folder.Parent!;
            return new(folder.FullName);
        }
    }
}
