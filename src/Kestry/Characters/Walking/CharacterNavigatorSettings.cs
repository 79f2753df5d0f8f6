namespace Kestry.Characters;

/// <summary>How a character slows down when it has almost reached a target that the player is dragging.</summary>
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

    /// <summary>
    /// Maps the remaining distance, as a fraction of <see cref="Range"/>, to a fraction of the character's speed.
    /// </summary>
    public Curve Curve => _curve;
    /// <summary>Distance to the target in metres at which the character begins to slow down.</summary>
    public float Range => _range;
}

/// <summary>The speed of a character, and how it slows down near its destination.</summary>
public sealed class CharacterNavigatorSettings : SettingsAsset
{
    [Authored] private NavMeshAgentSettings? _agentSettings = null;

    public INavMeshAgentSettings? AgentSettings
    {
        get => _agentSettings;
        set => _agentSettings = value as NavMeshAgentSettings;
    }

    /// <summary>Distance to the destination in metres at which the character begins to slow down.</summary>
    [Authored] public float DecelerationDistance { get; set; }
    [Authored] public DragSettings? DragSettings { get; set; }
}

/// <summary>Provides the movement settings for characters in a stage.</summary>
public sealed class CharacterNavigatorSettingsProvider : Component
{
    [Authored] private CharacterNavigatorSettings? _settings = null;

    public CharacterNavigatorSettings? Settings => _settings;
}
