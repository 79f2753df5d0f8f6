using System.Globalization;
using Kestry.Analytics;
using Kestry.Saving;
using Kestry.UserData;

namespace Kestry.KestryNetwork;

/// <summary>The publisher's apps: a short code for each package name.</summary>
/// <remarks>Includes the app that authenticates internal devices.</remarks>
public static class KestryAndroidPackageIds
{
    internal const string Authenticator = "Authenticator";

    public static IReadOnlyDictionary<string, string> All { get; } = new Dictionary<string, string>
    {
        ["com.kestry.vellox"] = "TRO",
        ["com.kestry.burrowbakery"] = "BBA", ["com.kestry.tidewhistle"] = "TWH", ["com.kestry.mossgarage"] = "MGA",
        ["com.kestry.lanternloom"] = "LLO", ["com.kestry.pebblepost"] = "PPO", ["com.kestry.cloudcobbler"] = "CCO",
        [AndroidInternalAppPackage] = Authenticator
    };

    private static string AndroidInternalAppPackage =>
        Authentication.Services.AndroidInternalAppAuthenticationService.InternalAppPackageId;
}

/// <summary>Finds the publisher's apps that are installed on this device.</summary>
public sealed class AppsQueryService
{
    private readonly AppsQueryInterop _interop = new();

    /// <summary>Returns the codes of the installed apps, separated by commas.</summary>
    /// <remarks>Also updates the saved installation dates.</remarks>
    public string GetListOfInstalledApps()
    {
        KestryNetworkAppInstallationStatus.Restore();
        return _interop.QuerySchemeToAppAcronym(KestryAndroidPackageIds.All);
    }

    /// <summary>Returns the codes of the apps in the map that are installed, separated by commas.</summary>
    /// <param name="packageMap">A code for each package name.</param>
    public string QuerySchemeToAppAcronym(IReadOnlyDictionary<string, string> packageMap) =>
        _interop.QuerySchemeToAppAcronym(packageMap);

    /// <summary>Always false, because phones do not let an app ask whether a certain other app is installed.</summary>
    public static bool CheckAppInstalled(string app) => false;
}

internal sealed class AppsQueryInterop
{
    private bool _isStatusUpdated;

    public string QuerySchemeToAppAcronym(IReadOnlyDictionary<string, string> packageMap)
    {
        if (AndroidAppSecurity.InstalledPackages is not { } packages) return "";
        var known = packages.Select(package => packageMap.GetValueOrDefault(package)).OfType<string>();
        var codes = known.Distinct().ToList();
        // The app that authenticates internal devices is only reported by the first call, which also updates the
        // installation dates.
        if (_isStatusUpdated) codes.Remove(KestryAndroidPackageIds.Authenticator);
        else
        {
            _isStatusUpdated = true;
            var promoted = packageMap.Values.Where(static code => code != KestryAndroidPackageIds.Authenticator);
            KestryNetworkAppInstallationStatus.Update(promoted.Distinct(), codes);
        }
        return string.Join(',', codes);
    }
}

public static class AppFilter
{
    /// <param name="app">The code of the app.</param>
    public static bool IsAppInstalled(string? app)
    {
        if (string.IsNullOrEmpty(app)) return false;
        string? installed = KestryNetworkService.User?.UserTelemetry.ListOfInstalledApps;
        return installed is not null && installed.Split(',').Contains(app);
    }
}

/// <summary>
/// Saves for each of the publisher's apps when it was installed on this device, and when it was uninstalled.
/// </summary>
/// <remarks>
/// The exact dates are unknown. Each saved date is the day on which this app noticed that the other app had been
/// installed or uninstalled.
/// </remarks>
public static class KestryNetworkAppInstallationStatus
{
    private const string InstallProxy = "INSTALL_PROXY", UninstallProxy = "UNINSTALL_PROXY";
    private const string NotInstalled = "NotInstalled", Installed = "Installed", Unknown = "Unknown";

    // In the save data, each date has its own key. The device's backup contains all dates in a single string.
    private static readonly string s_backupKey = Join("DATE", InstallProxy, UninstallProxy);

    internal static void Restore()
    {
        UserDataManager.LoadString(s_backupKey, static backup =>
        {
            foreach (var entry in backup.Split(';'))
                if (entry.Split('_') is [var code, var installed, var uninstalled, ..])
                {
                    SaveManager.Instance.Save(InstallKey(code), installed);
                    SaveManager.Instance.Save(UninstallKey(code), uninstalled);
                }
        });
    }

    internal static void Update(IEnumerable<string> codes, List<string> installed)
    {
        var properties = new Hashtable();
        var backup = new List<string>();
        foreach (var code in codes)
        {
            var (install, uninstall) = Update(code, installed.Contains(code));
            (properties[InstallKey(code)], properties[UninstallKey(code)]) = (install, uninstall);
            backup.Add(Join(code, install, uninstall));
        }
        KestryTelemetry.SetUserProperties(properties);
        UserDataManager.SaveString(s_backupKey, string.Join(';', backup));
    }

    /// <summary>Updates the dates of one app, and returns them as telemetry values.</summary>
    /// <remarks>A word such as "NotInstalled" replaces a missing date.</remarks>
    private static (string Install, string Uninstall) Update(string code, bool isInstalled)
    {
        var installed = Read(InstallKey(code));
        var uninstalled = Read(UninstallKey(code));
        if (!isInstalled)
        {
            if (installed is null) return (NotInstalled, FormatDate(uninstalled) ?? NotInstalled);
            bool isNewlyUninstalled = installed > (uninstalled ?? DateTime.MinValue);
            string uninstallDate = isNewlyUninstalled ? SaveToday(UninstallKey(code)) : FormatDate(uninstalled)!;
            return (FormatDate(installed)!, uninstallDate);
        }
        bool isSelf = code == KestryNetworkInitializer.ProjectId;
        bool isNewlyInstalled = installed is null || uninstalled > installed
            || uninstalled is null && isSelf && SaveManager.Instance.IsFirstLaunch;
        string installDate = isNewlyInstalled ? SaveToday(InstallKey(code)) : FormatDate(installed)!;
        return (installDate, FormatDate(uninstalled) ?? (isSelf ? Unknown : Installed));
    }

    private static DateTime? Read(string key)
    {
        var text = SaveManager.Instance.Load(key, "");
        return DateTime.TryParse(text, CultureInfo.InvariantCulture, out var date) ? date : null;
    }

    private static string? FormatDate(DateTime? date) =>
        date?.ToString(KestryNetworkUser.DateFormat, CultureInfo.InvariantCulture);

    private static string SaveToday(string key)
    {
        var today = Clock.UtcNow.ToLocalTime().Date;
        SaveManager.Instance.Save(key, today.ToString("G", CultureInfo.InvariantCulture));
        return FormatDate(today)!;
    }

    private static string InstallKey(string code) => Join("DATE", code, InstallProxy);
    private static string UninstallKey(string code) => Join("DATE", code, UninstallProxy);
    private static string Join(string first, string second, string third) => $"{first}_{second}_{third}";
}
