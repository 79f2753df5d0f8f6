using Kestry.Configurations;
using Kestry.Serialization.Json;

namespace Kestry.Saving.Cloud;

public sealed class CloudConfiguration : FilterableConfiguration
{
    public override string Key => "CloudSaving";
    public override bool IsCacheEnabled => false;

    public bool Enabled { get; private set; }
    /// <summary>The service may make an id for who has none.</summary>
    public bool DistributeNewIDs { get; private set; }
    /// <summary>Every so many seconds changes are sent, or as soon as there are so many.</summary>
    public float BatchTime { get; private set; } = 30;
    public int BatchLimit { get; private set; } = 5;
    public string TargetUrl { get; private set; } = UsualUrl;
    /// <summary>The same service for trials. Whoever wants it names it as <see cref="TargetUrl"/>.</summary>
    public string StagingUrl { get; private set; } = "";
    public string AccountTable { get; private set; } = "KestryAccountIDs";
    public bool DebugLogging { get; private set; }

    private static string UsualUrl => OnlineServices.Instance?.AccountsURL ?? "";

    protected override void LoadFromJsonFile(JsonFile document)
    {
        Enabled = document.Read("Enabled", false);
        DistributeNewIDs = document.Read("DistributeNewIDs", false);
        BatchTime = document.Read("BatchTime", 30f);
        BatchLimit = document.Read("BatchLimit", 5);
        TargetUrl = document.Read("Url", UsualUrl)!;
        StagingUrl = document.Read("StagingUrl", "")!;
        AccountTable = document.Read("AccountTable", "KestryAccountIDs")!;
        DebugLogging = document.Read("DebugLogging", false);
    }
}
