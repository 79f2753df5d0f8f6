using Kestry.Platforms;

namespace Kestry.Analytics;

public static class AndroidAppSecurity
{
    /// <summary>The package names of all installed apps, including this one.</summary>
    /// <remarks>Null if the device does not report them.</remarks>
    public static IReadOnlyList<string>? InstalledPackages => Phone.Current.InstalledPackages;
}
