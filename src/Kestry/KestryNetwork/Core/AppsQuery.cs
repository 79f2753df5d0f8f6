using System.Globalization;
using Kestry.Analytics;
using Kestry.Saving;
using Kestry.UserData;

namespace Kestry.KestryNetwork;

/// <summary>The maker's programs by their packages. The staff's authenticator is among them.</summary>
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

    private static string AndroidInternalAppPackage => Authentication.Services.AndroidInternalAppAuthenticationService.InternalAppPackageId;
}

/// <summary>Which of the maker's programs are on this device.</summary>
public sealed class AppsQueryService
{
    private readonly AppsQueryInterop _interop = new();

    /// <summary>Their codes with commas between them. Also keeps when each came and went.</summary>
    public string GetListOfInstalledApps()
    {
        KestryNetworkAppInstallationStatus.Restore();
        return _interop.QuerySchemeToAppAcronym(KestryAndroidPackageIds.All);
    }

    public string QuerySchemeToAppAcronym(IReadOnlyDictionary<string, string> packageMap) => _interop.QuerySchemeToAppAcronym(packageMap);

    /// <summary>A phone does not let one ask for a single program.</summary>
    public static bool CheckAppInstalled(string app) => false;
}

internal sealed class AppsQueryInterop
{
    private bool _isStatusUpdated;

    public string QuerySchemeToAppAcronym(IReadOnlyDictionary<string, string> packageMap)
    {
        if (AndroidAppSecurity.InstalledPackages is not { } packages) return "";
        var codes = packages.Select(package => packageMap.GetValueOrDefault(package)).OfType<string>().Distinct().ToList();
        if (_isStatusUpdated) codes.Remove(KestryAndroidPackageIds.Authenticator);
        else
        {
            _isStatusUpdated = true;
            KestryNetworkAppInstallationStatus.Update(packageMap.Values.Where(static code => code != KestryAndroidPackageIds.Authenticator).Distinct(), codes);
        }
        return string.Join(',', codes);
    }
}

public static class AppFilter
{
    public static bool IsAppInstalled(string? app) =>
        !string.IsNullOrEmpty(app) && KestryNetworkService.User?.UserTelemetry.ListOfInstalledApps is { Length: > 0 } apps && apps.Split(',').Contains(app);
}

/// <summary>
/// When this device saw each of the maker's programs come and go. The dates are saved one by one, and as one text that goes along with the device's
/// backup.
/// </summary>
public static class KestryNetworkAppInstallationStatus
{
    private const string InstallProxy = "INSTALL_PROXY", UninstallProxy = "UNINSTALL_PROXY", NotInstalled = "NotInstalled", Installed = "Installed", Unknown = "Unknown";

    private static readonly string s_copyKey = Format("DATE", InstallProxy, UninstallProxy);

    internal static void Restore()
    {
        UserDataManager.LoadString(s_copyKey, static copy =>
        {
            foreach (var entry in copy.Split(';'))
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
        var copy = new List<string>();
        foreach (var code in codes)
        {
            var (install, uninstall) = Update(code, installed.Contains(code));
            (properties[InstallKey(code)], properties[UninstallKey(code)]) = (install, uninstall);
            copy.Add(Format(code, install, uninstall));
        }
        KestryTelemetry.SetUserProperties(properties);
        UserDataManager.SaveString(s_copyKey, string.Join(';', copy));
    }

    /// <summary>What is told of both: a date, or why there is none.</summary>
    private static (string Install, string Uninstall) Update(string code, bool isInstalled)
    {
        var (installed, uninstalled) = (Read(InstallKey(code)), Read(UninstallKey(code)));
        if (!isInstalled)
        {
            if (installed is null) return (NotInstalled, TextOf(uninstalled) ?? NotInstalled);
            return (TextOf(installed)!, installed > (uninstalled ?? DateTime.MinValue) ? SaveToday(UninstallKey(code)) : TextOf(uninstalled)!);
        }
        if (uninstalled is not null) return (installed is null || uninstalled > installed ? SaveToday(InstallKey(code)) : TextOf(installed)!, TextOf(uninstalled)!);
        bool isSelf = code == KestryNetworkInitializer.ProjectId;
        return (installed is null || isSelf && SaveManager.Instance.IsFirstLaunch ? SaveToday(InstallKey(code)) : TextOf(installed)!, isSelf ? Unknown : Installed);
    }

    private static DateTime? Read(string key) => DateTime.TryParse(SaveManager.Instance.Load(key, ""), CultureInfo.InvariantCulture, out var date) ? date : null;
    private static string? TextOf(DateTime? date) => date?.ToString(KestryNetworkUser.DateFormat, CultureInfo.InvariantCulture);

    private static string SaveToday(string key)
    {
        var today = Clock.UtcNow.ToLocalTime().Date;
        SaveManager.Instance.Save(key, today.ToString("G", CultureInfo.InvariantCulture));
        return TextOf(today)!;
    }

    private static string InstallKey(string code) => Format("DATE", code, InstallProxy);
    private static string UninstallKey(string code) => Format("DATE", code, UninstallProxy);
    private static string Format(string first, string second, string third) => $"{first}_{second}_{third}";
}
