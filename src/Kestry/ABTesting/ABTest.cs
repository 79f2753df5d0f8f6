using Kestry.Analytics;
using Kestry.Configurations;
using Kestry.Initialization;
using Kestry.Serialization.Json;

namespace Kestry.ABTesting;

/// <summary>Tells the data server what it needs to choose a user's group in a test.</summary>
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

    /// <summary>What the server is told, which is also reported.</summary>
    public static string ParameterJsonContent(bool humanReadable = false, bool keysAlphabetical = false)
    {
        if (Configuration is not { } facts) throw new InvalidOperationException("A/B tests have not started");
        var group = facts.UserGroups.FirstOrDefault() ?? new ABTestUserGroup();
        KestryTelemetry.LogEvent("ABTest_DetailsSent", new()
        {
            ["StoreLocation"] = facts.StoreLocation, ["Language"] = facts.Language, ["IsUserNew"] = facts.IsUserNew.ToString(), ["IsUserEligible"] = facts.IsUserEligible.ToString(),
            ["IsInternal"] = facts.IsInternal.ToString(), ["IsUserReinstall"] = facts.IsUserReinstall.ToString(), ["UserGroupName"] = group.Name, ["UserGroupVariant"] = group.Variant,
            ["ConfigsAffected"] = group.ConfigsText
        }, ignoreWhitelist: true);
        return KestryJson.JSONEncode(new Hashtable
        {
            ["StoreLocation"] = facts.StoreLocation, ["Language"] = facts.Language, ["IsUserNew"] = facts.IsUserNew, ["IsUserEligible"] = facts.IsUserEligible, ["IsInternal"] = facts.IsInternal,
            ["IsUserReinstall"] = facts.IsUserReinstall,
            ["UserGroups"] = group.IsComplete ? new ArrayList { new Hashtable { ["Name"] = group.Name, ["Variant"] = group.Variant, ["Configs"] = new ArrayList(group.ConfigsAffected) } } : new ArrayList()
        }, humanReadable, keysAlphabetical)!;
    }

    public static string ParameterUriContent(bool humanReadable = false, bool keysAlphabetical = false) => Uri.EscapeDataString(ParameterJsonContent(humanReadable, keysAlphabetical));
}

/// <summary>Goes with each question to the data server.</summary>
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
