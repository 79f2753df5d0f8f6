using Kestry.Saving;
using Kestry.Serialization.Json;

namespace Kestry.Configurations;

/// <summary>Values that take precedence over the save data.</summary>
public sealed class SaveDataOverridesConfiguration : FilterableConfiguration
{
    private const string OverridesKey = "SaveManagerOverrides";

    public override string Key => "SaveManager";

    /// <summary>The values by their key in the save data.</summary>
    /// <remarks>They stay here even if a newer version of this configuration no longer contains them.</remarks>
    public Dictionary<string, object?> Overrides { get; } = [];

    protected override void LoadFromJsonFile(JsonFile document)
    {
        foreach (DictionaryEntry entry in document.Read<Hashtable>(OverridesKey, null) ?? [])
            if (entry.Key is string { Length: > 0 } key) Overrides[key] = entry.Value;
    }
}

/// <summary>
/// Passes the values of the <see cref="SaveDataOverridesConfiguration"/> to the save manager whenever a new version of
/// this remote configuration arrives.
/// </summary>
public sealed class SaveDataOverrides
{
    private readonly SaveDataOverridesConfiguration _configuration;
    private readonly SaveManager _manager;

    public SaveDataOverrides(SaveManager manager)
    {
        ArgumentNullException.ThrowIfNull(manager);
        _manager = manager;
        _configuration = DynamicConfiguration.Create<SaveDataOverridesConfiguration>();
        _configuration.Updated += _ => Apply();
        _configuration.Load();
    }

    public void Apply() => Apply(_manager, _configuration);

    public static void Apply(SaveManager manager, SaveDataOverridesConfiguration configuration)
    {
        ArgumentNullException.ThrowIfNull(manager);
        ArgumentNullException.ThrowIfNull(configuration);
        foreach (var (key, value) in configuration.Overrides) manager.Overrides[key] = value;
    }
}
