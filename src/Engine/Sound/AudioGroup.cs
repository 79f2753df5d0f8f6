namespace Engine;

/// <summary>Audio sources that can be paused together, and share a volume.</summary>
/// <remarks>Each source also keeps its own settings.</remarks>
public sealed class AudioGroup
{
    static AudioGroup() => Statics.Resetting += static () => Default = new();

    /// <summary>The group of all sources that have not been assigned to another one.</summary>
    public static AudioGroup Default { get; private set; } = new();

    /// <summary>Sounds that are started while the group is paused begin when it is resumed.</summary>
    public bool IsPaused { get; set; }
    public float Volume { get; set => field = Math.Clamp(value, 0, 1); } = 1;
}
