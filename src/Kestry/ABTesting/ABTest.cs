using Kestry.Analytics;
using Kestry.Configurations;
using Kestry.Initialization;
using Kestry.Serialization.Json;

namespace Kestry.ABTesting;

/// <summary>Tells the data server what it has to know about the user to choose a group in an A/B test.</summary>
public static class ABTest
{
    static ABTest() => Statics.Resetting += static () => Configuration = null;

    public static ABTestConfiguration? Configuration { get; private set; }
    public static bool IsInitialized => Configuration is not null;

    public static void Initialize()
    {
        if (IsInitialized) return;
        Configuration = DynamicConfiguration.Create<ABTestConfiguration>();
        Configuration.Name = nameof(ABTestConfiguration);
        Configuration.ReadLocalValues();
        Configuration.Load();
        if (!DataServerClient.IsInstanceNull) DataServerClient.Instance.Add(new ABTestParameterProvider());
    }

    public static void SetIsUserEligible(bool isUserEligible)
    {
        if (Configuration is not null) Configuration.IsUserEligible = isUserEligible;
    }

    public static bool IsAbInformationAvailable() => Configuration?.IsAbInformationAvailable() == true;

    /// <summary>Returns the user's properties and test group as JSON for the data server.</summary>
    /// <remarks>Also logs the same values as an analytics event.</remarks>
    public static string ParameterJsonContent(bool humanReadable = false, bool keysAlphabetical = false)
    {
        if (Configuration is not { } user) throw new InvalidOperationException("A/B testing has not been initialized.");
        var group = user.UserGroups.FirstOrDefault() ?? new ABTestUserGroup();
        KestryTelemetry.LogEvent("ABTest_DetailsSent", new()
        {
            ["StoreLocation"] = user.StoreLocation, ["Language"] = user.Language, ["IsUserNew"] = user.IsUserNew.ToString(), ["IsUserEligible"] = user.IsUserEligible.ToString(),
            ["IsInternal"] = user.IsInternal.ToString(), ["IsUserReinstall"] = user.IsUserReinstall.ToString(), ["UserGroupName"] = group.Name, ["UserGroupVariant"] = group.Variant,
            ["ConfigsAffected"] = group.ConfigsText
        }, ignoreWhitelist: true);
        return KestryJson.JSONEncode(new Hashtable
        {
            ["StoreLocation"] = user.StoreLocation, ["Language"] = user.Language, ["IsUserNew"] = user.IsUserNew, ["IsUserEligible"] = user.IsUserEligible, ["IsInternal"] = user.IsInternal,
            ["IsUserReinstall"] = user.IsUserReinstall,
            ["UserGroups"] = group.IsComplete ? new ArrayList { new Hashtable { ["Name"] = group.Name, ["Variant"] = group.Variant, ["Configs"] = new ArrayList(group.ConfigsAffected) } } : new ArrayList()
        }, humanReadable, keysAlphabetical)!;
    }

    public static string ParameterUriContent(bool humanReadable = false, bool keysAlphabetical = false) =>
        Uri.EscapeDataString(ParameterJsonContent(humanReadable, keysAlphabetical));
}

/// <summary>Adds the user's properties and A/B test group to each request to the data server.</summary>
public sealed class ABTestParameterProvider : IParameterProvider
{
    public string Key => "ab";
    public string Value => ABTest.ParameterUriContent();
}

public sealed class ABTestingInitializer : ModuleInitializer
{
    public override bool IsModuleInitialized => ABTest.IsInitialized;

    protected override void InitializeModule()
    {
        ABTest.Initialize();
        OnSuccess();
    }
}
