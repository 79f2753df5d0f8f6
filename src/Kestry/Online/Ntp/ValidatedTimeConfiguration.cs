using Kestry.Configurations;
using Kestry.Extensions;
using Kestry.Serialization.Json;

namespace Kestry.Ntp;

public sealed class ValidatedTimeConfiguration : FilterableConfiguration
{
    private const int DefaultInterval = 300;

    private static readonly TimeSpan s_errorMargin = TimeSpan.FromHours(6);

    public override string Key => "ValidatedTime";

    /// <summary>
    /// How long the time is trusted after the time server's last response, and how far it may differ from the time in
    /// this response.
    /// </summary>
    public TimeSpan ErrorMargin { get; private set; } = s_errorMargin;

    /// <summary>Seconds between two checks whether the time is still trusted. 0 checks it in each frame.</summary>
    public int RefreshInterval { get; private set; } = DefaultInterval;

    protected override void LoadFromJsonFile(JsonFile document)
    {
        ErrorMargin = document.Read<Hashtable>("ErrorMargin", null) is { } margin
            ? new TimeSpan(margin.GetValue("Days", 0), margin.GetValue("Hours", 0), margin.GetValue("Minutes", 0), margin.GetValue("Seconds", 0)) : s_errorMargin;
        RefreshInterval = document.Read("RefreshInterval", DefaultInterval);
    }
}
