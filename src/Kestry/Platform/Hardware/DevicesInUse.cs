namespace Kestry.Hardware;

public sealed class GenericBattery : IBattery
{
    public float Level => Device.BatteryLevel;
    public BatteryStatus Status => Enum.TryParse<BatteryStatus>(Device.BatteryStatus, out var status) ? status : BatteryStatus.Unknown;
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

/// <summary>How loud a computer is set lies outside of the game, which plays at the full volume it is given.</summary>
public sealed class AndroidSpeaker : ISpeaker
{
    public float Volume => 1;
    public float VolumeRatio => 1;
    public string AudioSource => "Speaker";
}

/// <summary>The drive that the player's files lie on.</summary>
public sealed class AndroidStorage : IStorage
{
    public long AvailableFreeSpace => Drive.AvailableFreeSpace;
    public long TotalSize => Drive.TotalSize;

    private static DriveInfo Drive
    {
        get
        {
            var folder = new DirectoryInfo(App.PersistentFolder);
            while (!folder.Exists) folder = folder.Parent!;              // nobody may be allowed to make it
            return new(folder.FullName);
        }
    }
}
