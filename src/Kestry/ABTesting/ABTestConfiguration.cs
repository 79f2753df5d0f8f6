using System.Globalization;
using Kestry.Analytics;
using Kestry.Authentication.Services;
using Kestry.Configurations;
using Kestry.Core;
using Kestry.Extensions;
using Kestry.Localization;
using Kestry.Purchasing;
using Kestry.Saving;
using Kestry.Serialization.Json;
using Kestry.UserData;

namespace Kestry.ABTesting;

/// <summary>
/// Information about the user for A/B tests, and the group that the data server has chosen. All values are also sent as
/// user properties of the analytics.
/// </summary>
public sealed class ABTestConfiguration : FilterableConfiguration
{
    private const string Unknown = "XX", NotAvailable = "N/A", IsUserNewKey = "ABTestIsUserNew", IsUserEligibleKey = "ABTestIsUserEligible", NetworkRecordKey = "KestryNetwork";

    private static readonly string[] s_userPropertyNames =
    [
        "ABTEST_DEVICE_LOCATION", "ABTEST_IS_INTERNAL", "ABTEST_IS_USER_ELIGIBLE", "ABTEST_IS_USER_NEW", "ABTEST_IS_USER_REINSTALL", "ABTEST_LANGUAGE", "ABTEST_NAME",
        "ABTEST_STORE_LOCATION", "ABTEST_VARIANT", "ABTEST_AFFECTED_CONFIGS"
    ];

    private readonly List<ABTestUserGroup> _userGroups = [];
    private readonly HashSet<string> _markedConfigs = [];
    private string _existingGroupName = "";                 // name of the group that was saved in an earlier session
    private bool _isExistingGroup, _isLocalValuesSet, _isInternalSet, _isStoreLocationSet;

    public override string Key => "ABTest";
    public override bool IsCacheEnabled => false;

    /// <summary>True if the data server has sent this configuration in this session.</summary>
    public bool InitialDataServerRequestReceived => DidReceiveDataFromServer;
    /// <summary>Set when the launch telemetry has been sent.</summary>
    /// <remarks>From then on, this class itself logs changes of the user's properties or test group.</remarks>
    public bool LaunchTelemetryWasTriggered { get; set; }
    /// <summary>
    /// True if the launch telemetry still has to log that the user's properties or test group have changed.
    /// </summary>
    public bool DetailsUpdatedEventRequired { get; private set; }

    public IReadOnlyList<ABTestUserGroup> UserGroups => _userGroups;

    // ---- Information about the user ----

    /// <summary>The currency code of the store account.</summary>
    /// <remarks>Despite its name, it contains no location. The name is only kept for historical reasons.</remarks>
    public string StoreLocation { get; set => SetUserProperty("ABTEST_STORE_LOCATION", field = value); } = Unknown;
    public string Language { get; set => SetUserProperty("ABTEST_LANGUAGE", field = value); } = Unknown;
    /// <summary>True on internal devices, which belong to the publisher.</summary>
    public bool IsInternal { get; set => SetUserProperty("ABTEST_IS_INTERNAL", (field = value).ToString()); }
    public bool IsUserReinstall { get; set => SetUserProperty("ABTEST_IS_USER_REINSTALL", (field = value).ToString()); }

    /// <summary>True if the app was never installed before. A response of the server can change this.</summary>
    public bool IsUserNew
    {
        get;
        set
        {
            SaveManager.Instance.Save(IsUserNewKey, field = value);
            SetUserProperty("ABTEST_IS_USER_NEW", value.ToString());
        }
    } = true;

    /// <summary>True if the user may still join a test.</summary>
    /// <remarks>A response of the server can exclude the user, but not make the user eligible again.</remarks>
    public bool IsUserEligible
    {
        get;
        set
        {
            SaveManager.Instance.Save(IsUserEligibleKey, field = value);
            SetUserProperty("ABTEST_IS_USER_ELIGIBLE", value.ToString());
        }
    } = true;

    /// <summary>Returns whether the information about the user is complete.</summary>
    public bool IsAbInformationAvailable() => _isLocalValuesSet && _isInternalSet && _isStoreLocationSet;

    /// <summary>Reads all values that are available without the server.</summary>
    public void ReadLocalValues()
    {
        StoreLocalization.LocaleChanged += OnStoreLocaleChanged;
        StoreLocation = StoreLocalization.Locale.CurrencyCode;
        _isStoreLocationSet = StoreLocalization.Locale.CountryCode != StoreLocalization.UnknownCountryCode;
        if (CoreServices.Get<ILocalizationService>()?.Locale is { } locale) Language = locale.Language.GetTag()!;

        int installs = CountInstalls();
        IsUserReinstall = installs > 1;
        var saved = SaveManager.Instance;
        saved.AddEncryptedKey(IsUserNewKey);
        IsUserNew = saved.Load(IsUserNewKey, installs < 2);
        saved.AddEncryptedKey(IsUserEligibleKey);
        IsUserEligible = saved.Load(IsUserEligibleKey, true);

        if (CoreServices.Get<IAuthenticationService>() is { } authentication)
        {
            IsInternal |= authentication.IsAuthenticated;
            authentication.Updated += OnAuthenticationUpdated;
            _isInternalSet = true;
        }
        if (ABTestUserGroup.Load() is { } group)
        {
            _userGroups.Add(group);
            _existingGroupName = group.Name;
            ReportGroup(group);
        }
        _isLocalValuesSet = true;
    }

    public void ClearSavedData()
    {
        ABTestUserGroup.Delete();
        _userGroups.Clear();
        SaveManager.Instance.Remove(IsUserNewKey);
        SaveManager.Instance.Remove(IsUserEligibleKey);
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        StoreLocalization.LocaleChanged -= OnStoreLocaleChanged;
        if (CoreServices.Get<IAuthenticationService>() is { } authentication)
            authentication.Updated -= OnAuthenticationUpdated;
    }

    private void OnStoreLocaleChanged(StoreLocale locale)
    {
        StoreLocation = locale.CurrencyCode;
        _isStoreLocationSet = true;
    }

    private void OnAuthenticationUpdated(IAuthenticationService service) => IsInternal |= service.IsAuthenticated;

    /// <summary>
    /// Returns how often the app has been installed, according to the save data of KestryNetwork. 0 before the first
    /// launch.
    /// </summary>
    private static int CountInstalls()
    {
        int count = 0;
        UserDataManager.LoadString(NetworkRecordKey, json => count = json.HashtableFromJson().GetValue("TotalNbInstall", 0));
        return count;
    }

    // ---- Responses of the data server ----

    protected override void LoadFromJsonFile(JsonFile document)
    {
        ArgumentNullException.ThrowIfNull(document);
        if (document.Values.Count == 0) return;
        SetUserProperty("ABTEST_DEVICE_LOCATION", DataServerClient.ClientCountryCode);
        bool isChanged = ReadUserInformation(document);
        if (document.GetObjectValue("UserGroups", null) is ArrayList groups) isChanged |= ReadGroups(groups);
        if (isChanged && !_isExistingGroup && _userGroups.Count > 0)
        {
            if (LaunchTelemetryWasTriggered)
                KestryTelemetry.LogEvent("ABTest_DetailsUpdated", null, ignoreWhitelist: true);
            else
                DetailsUpdatedEventRequired = true;
        }
        if (!IsUserNew && _userGroups.Count == 0)
            foreach (var property in s_userPropertyNames) SetUserProperty(property, NotAvailable);
    }

    /// <summary>Excludes the user from A/B tests if the first request of the session fails.</summary>
    protected override void OnServerResponseError(DataServerRequest request)
    {
        base.OnServerResponseError(request);
        // A duplicate request does not count as failed, because the original request can still succeed.
        if (!InitialDataServerRequestReceived && request.ErrorType != DataServerRequestError.Duplicate)
            IsUserEligible = false;
    }

    private bool ReadUserInformation(JsonFile document)
    {
        var before = (StoreLocation, Language, IsUserNew, IsUserEligible, IsInternal);
        if (document.Read("StoreLocation", Unknown) is { } location and not Unknown) StoreLocation = location;
        if (document.ContainsKey("Language")) Language = document.Read("Language", Unknown)!;
        if (document.ContainsKey("IsUserNew")) IsUserNew = document.Read("IsUserNew", true);
        if (!document.Read("IsUserEligible", true)) IsUserEligible = false;
        if (document.Read("IsInternal", false)) IsInternal = true;
        return before != (StoreLocation, Language, IsUserNew, IsUserEligible, IsInternal);
    }

    private bool ReadGroups(ArrayList groups)
    {
        bool hadNone = _userGroups.Count == 0;
        _userGroups.Clear();
        foreach (var table in groups.OfType<Hashtable>())
        {
            var configs = (table["Configs"] as ArrayList)?.OfType<string>();
            var group = new ABTestUserGroup(table["Name"] as string ?? "", table["Variant"] as string ?? "", configs);
            if (!group.IsComplete) continue;
            group.Save();
            _userGroups.Add(group);
            ReportGroup(group);
            foreach (var config in group.ConfigsAffected)
                if (_markedConfigs.Add(config))
                    SetUserProperty("CONFIG_" + config.ToUpper(CultureInfo.InvariantCulture), "abTest");
        }
        bool isInExistingGroup = _userGroups.Exists(group => group.Name == _existingGroupName);
        _isExistingGroup |= _existingGroupName.Length > 0 && isInExistingGroup;
        if (!hadNone || _userGroups.Count == 0) return false;
        if (!IsUserEligible) KestryTelemetry.LogEvent("ABTest_JoinedWhileNotEligible", null, ignoreWhitelist: true);
        return true;
    }

    // ---- Analytics ----

    private static void SetUserProperty(string property, string value) =>
        KestryTelemetry.SetUserProperty(property, value);

    private static void ReportGroup(ABTestUserGroup group)
    {
        SetUserProperty("ABTEST_NAME", group.Name);
        SetUserProperty("ABTEST_VARIANT", group.Variant);
        SetUserProperty("ABTEST_AFFECTED_CONFIGS", group.ConfigsText);
    }
}
