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

/// <summary>The facts about the user that count in tests, and the group that the data server has chosen. Each fact also goes with the telemetry.</summary>
public sealed class ABTestConfiguration : FilterableConfiguration
{
    private const string Unknown = "XX", NotAvailable = "N/A", IsUserNewKey = "ABTestIsUserNew", IsUserEligibleKey = "ABTestIsUserEligible", NetworkRecordKey = "KestryNetwork";

    private static readonly string[] s_resetPropertiesOnReinstall =
    [
        "ABTEST_DEVICE_LOCATION", "ABTEST_IS_INTERNAL", "ABTEST_IS_USER_ELIGIBLE", "ABTEST_IS_USER_NEW", "ABTEST_IS_USER_REINSTALL", "ABTEST_LANGUAGE", "ABTEST_NAME",
        "ABTEST_STORE_LOCATION", "ABTEST_VARIANT", "ABTEST_AFFECTED_CONFIGS"
    ];

    private readonly List<ABTestUserGroup> _userGroups = [];
    private readonly HashSet<string> _markedConfigs = [];
    private string _existingGroupName = "";
    private bool _isExistingGroup, _isLocalValuesSet, _isInternalSet, _isStoreLocationSet;

    public override string Key => "ABTest";
    public override bool IsCacheEnabled => false;

    /// <summary>The data server has answered in this run.</summary>
    public bool InitialDataServerRequestReceived => DidReceiveDataFromServer;
    /// <summary>The launch telemetry says so, and from then on changes of the group are reported here.</summary>
    public bool LaunchTelemetryWasTriggered { get; set; }
    /// <summary>The launch telemetry is to report a change of the group.</summary>
    public bool DetailsUpdatedEventRequired { get; private set; }

    public IReadOnlyList<ABTestUserGroup> UserGroups => _userGroups;

    // ---- Facts ----

    /// <summary>A currency, for historical reasons.</summary>
    public string StoreLocation { get; set => Tell("ABTEST_STORE_LOCATION", field = value); } = Unknown;
    public string Language { get; set => Tell("ABTEST_LANGUAGE", field = value); } = Unknown;
    public bool IsInternal { get; set => Tell("ABTEST_IS_INTERNAL", (field = value).ToString()); }
    public bool IsUserReinstall { get; set => Tell("ABTEST_IS_USER_REINSTALL", (field = value).ToString()); }

    public bool IsUserNew
    {
        get;
        set
        {
            SaveManager.Instance.Save(IsUserNewKey, field = value);
            Tell("ABTEST_IS_USER_NEW", value.ToString());
        }
    } = true;

    /// <summary>Whether the user may still join a test. Who has left stays outside.</summary>
    public bool IsUserEligible
    {
        get;
        set
        {
            SaveManager.Instance.Save(IsUserEligibleKey, field = value);
            Tell("ABTEST_IS_USER_ELIGIBLE", value.ToString());
        }
    } = true;

    public bool IsAbInformationAvailable() => _isLocalValuesSet && _isInternalSet && _isStoreLocationSet;

    /// <summary>What this device knows by itself.</summary>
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
            Tell(group);
        }
        _isLocalValuesSet = true;
    }

    public void ClearSavedData()
    {
        ABTestUserGroup.Forget();
        _userGroups.Clear();
        SaveManager.Instance.Remove(IsUserNewKey);
        SaveManager.Instance.Remove(IsUserEligibleKey);
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        StoreLocalization.LocaleChanged -= OnStoreLocaleChanged;
        if (CoreServices.Get<IAuthenticationService>() is { } authentication) authentication.Updated -= OnAuthenticationUpdated;
    }

    private void OnStoreLocaleChanged(StoreLocale locale)
    {
        StoreLocation = locale.CurrencyCode;
        _isStoreLocationSet = true;
    }

    private void OnAuthenticationUpdated(IAuthenticationService service) => IsInternal |= service.IsAuthenticated;

    /// <summary>The maker's network keeps the count in its record, which is empty before its first start.</summary>
    private static int CountInstalls()
    {
        int count = 0;
        UserDataManager.LoadString(NetworkRecordKey, record => count = record.HashtableFromJson().GetValue("TotalNbInstall", 0));
        return count;
    }

    // ---- What the data server says ----

    protected override void LoadFromJsonFile(JsonFile document)
    {
        ArgumentNullException.ThrowIfNull(document);
        if (document.Values.Count == 0) return;
        Tell("ABTEST_DEVICE_LOCATION", DataServerClient.ClientCountryCode);
        bool isChanged = TakeFacts(document);
        if (document.GetObjectValue("UserGroups", null) is ArrayList groups) isChanged |= TakeGroups(groups);
        if (isChanged && !_isExistingGroup && _userGroups.Count > 0)
        {
            if (LaunchTelemetryWasTriggered) KestryTelemetry.LogEvent("ABTest_DetailsUpdated", null, ignoreWhitelist: true);
            else DetailsUpdatedEventRequired = true;
        }
        if (!IsUserNew && _userGroups.Count == 0)
            foreach (var property in s_resetPropertiesOnReinstall) Tell(property, NotAvailable);
    }

    /// <summary>Who could not be asked about at the start leaves the tests. That somebody else asks already is no answer.</summary>
    protected override void OnServerResponseError(DataServerRequest request)
    {
        base.OnServerResponseError(request);
        if (!InitialDataServerRequestReceived && request.ErrorType != DataServerRequestError.Duplicate) IsUserEligible = false;
    }

    private bool TakeFacts(JsonFile document)
    {
        var before = (StoreLocation, Language, IsUserNew, IsUserEligible, IsInternal);
        if (document.Read("StoreLocation", Unknown) is { } location and not Unknown) StoreLocation = location;
        if (document.ContainsKey("Language")) Language = document.Read("Language", Unknown)!;
        if (document.ContainsKey("IsUserNew")) IsUserNew = document.Read("IsUserNew", true);
        if (!document.Read("IsUserEligible", true)) IsUserEligible = false;
        if (document.Read("IsInternal", false)) IsInternal = true;
        return before != (StoreLocation, Language, IsUserNew, IsUserEligible, IsInternal);
    }

    private bool TakeGroups(ArrayList groups)
    {
        bool hadNone = _userGroups.Count == 0;
        _userGroups.Clear();
        foreach (var table in groups.OfType<Hashtable>())
        {
            var group = new ABTestUserGroup(table["Name"] as string ?? "", table["Variant"] as string ?? "", (table["Configs"] as ArrayList)?.OfType<string>());
            if (!group.IsComplete) continue;
            group.Save();
            _userGroups.Add(group);
            Tell(group);
            foreach (var config in group.ConfigsAffected)
                if (_markedConfigs.Add(config)) Tell("CONFIG_" + config.ToUpper(CultureInfo.InvariantCulture), "abTest");
        }
        _isExistingGroup |= _existingGroupName.Length > 0 && _userGroups.Exists(group => group.Name == _existingGroupName);
        if (!hadNone || _userGroups.Count == 0) return false;
        if (!IsUserEligible) KestryTelemetry.LogEvent("ABTest_JoinedWhileNotEligible", null, ignoreWhitelist: true);
        return true;
    }

    // ---- Telemetry ----

    private static void Tell(string property, string value) => KestryTelemetry.SetUserProperty(property, value);

    private static void Tell(ABTestUserGroup group)
    {
        Tell("ABTEST_NAME", group.Name);
        Tell("ABTEST_VARIANT", group.Variant);
        Tell("ABTEST_AFFECTED_CONFIGS", group.ConfigsText);
    }
}
