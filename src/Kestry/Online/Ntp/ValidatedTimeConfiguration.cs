using Kestry.Configurations;
using Kestry.Extensions;
using Kestry.Serialization.Json;

namespace Kestry.Ntp;

public sealed class ValidatedTimeConfiguration : FilterableConfiguration
{
    public override string Key => "ValidatedTime";

    private static readonly TimeSpan s_errorMargin = TimeSpan.FromHours(6);
    private const int UsualInterval = 300;

    /// <summary>How far apart the running time and the last server's may be, and for how long nobody need have asked one.</summary>
    public TimeSpan ErrorMargin { get; private set; } = s_errorMargin;

    /// <summary>In seconds; 0 looks in every frame.</summary>
    public int RefreshInterval { get; private set; } = UsualInterval;

    protected override void LoadFromJsonFile(JsonFile document)
    {
        ErrorMargin = document.Read<Hashtable>("ErrorMargin", null) is { } margin
            ? new TimeSpan(margin.GetValue("Days", 0), margin.GetValue("Hours", 0), margin.GetValue("Minutes", 0), margin.GetValue("Seconds", 0)) : s_errorMargin;
        RefreshInterval = document.Read("RefreshInterval", UsualInterval);
    }
}
