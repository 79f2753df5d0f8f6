namespace Engine;

/// <summary>
/// Audio sources that can be paused together, and share a volume. Each source also keeps its own settings. Sounds that are started while the group is paused
/// are played from their beginning afterwards.
/// </summary>
public sealed class AudioGroup
{
    static AudioGroup() => Statics.Resetting += static () => Default = new();

    /// <summary>The group of all sources that have not been assigned to another one.</summary>
    public static AudioGroup Default { get; private set; } = new();

    public bool IsPaused { get; set; }
    public float Volume { get; set => field = Math.Clamp(value, 0, 1); } = 1;
}
