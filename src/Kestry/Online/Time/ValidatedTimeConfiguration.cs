using Kestry.Configurations;
using Kestry.Extensions;
using Kestry.Serialization.Json;

namespace Kestry.Ntp;

public sealed class ValidatedTimeConfiguration : FilterableConfiguration
{
    public override string Key => "ValidatedTime";

    /// <summary>How far apart the running time and the last server's may be, and for how long nobody need have asked one.</summary>
    public TimeSpan ErrorMargin { get; private set; } = TimeSpan.FromHours(6);

    /// <summary>In seconds; 0 looks in every frame.</summary>
    public int RefreshInterval { get; private set; } = 300;

    protected override void LoadFromJsonFile(JsonFile document)
    {
        if (document.Read<Hashtable>("ErrorMargin", null) is { } margin)
            ErrorMargin = new TimeSpan(margin.GetValue("Days", 0), margin.GetValue("Hours", 0), margin.GetValue("Minutes", 0), margin.GetValue("Seconds", 0));
        RefreshInterval = document.Read("RefreshInterval", RefreshInterval);
    }
}
