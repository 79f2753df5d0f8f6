namespace Engine;

/// <summary>The GPU, as described by its driver. The version is that of OpenGL.</summary>
public sealed record GraphicsCard(string Name, string Vendor, string Version);

/// <summary>Information about the device.</summary>
/// <remarks>Some values are those of a phone, to match the <see cref="App.Platform"/> of the game.</remarks>
public static class Device
{
    private const string Batteries = "/sys/class/power_supply";

    public static string OperatingSystem => "Android OS 13 / API-33 (TOYS.230913.001)";
    public static string OperatingSystemFamily => "Android";
    public static string Model => field ??= App.ProductName + " Desk";
    public static string Name => Environment.MachineName;
    public static string Kind => "Handheld";
    public static int MemoryMegabytes { get; } = (int)(GC.GetGCMemoryInfo().TotalAvailableMemoryBytes >> 20);
    public static bool HasAudio => true;
    /// <summary>Null without a window. The window sets it; tests can replace it.</summary>
    public static GraphicsCard? GraphicsCard { get; set; }
    /// <summary>Degrees from north. Always 0, since a desktop computer does not turn.</summary>
    public static float CompassHeading => 0;

    /// <summary>The charge from 0 to 1, or -1 without a battery.</summary>
    public static float BatteryLevel => int.TryParse(Battery("capacity"), out int level) ? level / 100f : -1;

    /// <summary>"Charging", "Discharging", "NotCharging", "Full" or "Unknown".</summary>
    public static string BatteryStatus => Battery("status")?.Replace(" ", "") ?? "Unknown";

    private static string? Battery(string file)
    {
        if (!Directory.Exists(Batteries)) return null;
        foreach (var battery in Directory.GetDirectories(Batteries, "BAT*"))
            if (File.Exists(Path.Combine(battery, file))) return File.ReadAllText(Path.Combine(battery, file)).Trim();
        return null;
    }
}
