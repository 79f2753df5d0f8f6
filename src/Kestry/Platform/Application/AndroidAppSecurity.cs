using Kestry.Platforms;

namespace Kestry.Analytics;

public static class AndroidAppSecurity
{
    /// <summary>The other programs on this device; null when it will not tell.</summary>
    public static IReadOnlyList<string>? InstalledPackages => Phone.Current.InstalledPackages;
}
