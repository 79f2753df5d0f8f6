using Kestry.Configurations;
using Kestry.Serialization.Json;

namespace Kestry.Saving.Cloud;

public sealed class CloudConfiguration : FilterableConfiguration
{
    public override string Key => "CloudSaving";
    public override bool IsCacheEnabled => false;

    public bool Enabled { get; private set; }
    /// <summary>Whether the account service may assign an ID to a user who has none.</summary>
    public bool DistributeNewIDs { get; private set; }
    /// <summary>Seconds between two uploads of changes.</summary>
    public float BatchTime { get; private set; } = 30;
    /// <summary>
    /// As soon as this many values have changed, they are uploaded without waiting for <see cref="BatchTime"/>.
    /// </summary>
    public int BatchLimit { get; private set; } = 5;
    public string TargetUrl { get; private set; } = DefaultUrl;
    /// <summary>Address of the service's test environment.</summary>
    /// <remarks>For reference only: to connect to it, set <see cref="TargetUrl"/> to this address.</remarks>
    public string StagingUrl { get; private set; } = "";
    /// <summary>Name of the service's table that lists the IDs of all users.</summary>
    public string AccountTable { get; private set; } = "KestryAccountIDs";
    public bool DebugLogging { get; private set; }

    private static string DefaultUrl => OnlineServices.Instance?.AccountsURL ?? "";

    protected override void LoadFromJsonFile(JsonFile document)
    {
        Enabled = document.Read("Enabled", false);
        DistributeNewIDs = document.Read("DistributeNewIDs", false);
        BatchTime = document.Read("BatchTime", 30f);
        BatchLimit = document.Read("BatchLimit", 5);
        TargetUrl = document.Read("Url", DefaultUrl)!;
        StagingUrl = document.Read("StagingUrl", "")!;
        AccountTable = document.Read("AccountTable", "KestryAccountIDs")!;
        DebugLogging = document.Read("DebugLogging", false);
    }
}
