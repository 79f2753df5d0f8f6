namespace Kestry.Characters;

/// <summary>How eagerly a character follows a finger that it has nearly caught up with.</summary>
[Known]
public sealed class DragSettings
{
    [Authored] private Curve _curve = new();
    [Authored] private float _range = 0;

    public DragSettings() { }

    public DragSettings(DragSettings settings)
    {
        ArgumentNullException.ThrowIfNull(settings);
        (_curve, _range) = (settings._curve, settings._range);
    }

    /// <summary>The part of its speed, by the part of the range that is left.</summary>
    public Curve Curve => _curve;
    public float Range => _range;
}

/// <summary>How a character walks.</summary>
public sealed class CharacterNavigatorSettings : SettingsAsset
{
    [Authored] private NavMeshAgentSettings? _agentSettings = null;

    public INavMeshAgentSettings? AgentSettings
    {
        get => _agentSettings;
        set => _agentSettings = value as NavMeshAgentSettings;
    }

    /// <summary>Metres before the goal where it begins to slow down.</summary>
    [Authored] public float DecelerationDistance { get; set; }
    [Authored] public DragSettings? DragSettings { get; set; }
}

/// <summary>How characters walk at a place.</summary>
public sealed class CharacterNavigatorSettingsProvider : Component
{
    [Authored] private CharacterNavigatorSettings? _settings = null;

    public CharacterNavigatorSettings? Settings => _settings;
}
