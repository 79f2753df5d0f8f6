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
        var errorMargin = document.Read<Hashtable>("ErrorMargin", null);
        ErrorMargin = errorMargin is null ? s_errorMargin : ReadDuration(errorMargin);
        RefreshInterval = document.Read("RefreshInterval", DefaultInterval);
    }

    private static TimeSpan ReadDuration(Hashtable table) => new(
        table.GetValue("Days", 0),
        table.GetValue("Hours", 0),
        table.GetValue("Minutes", 0),
        table.GetValue("Seconds", 0));
}
