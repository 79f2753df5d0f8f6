namespace Engine;

/// <summary>Sources that are paused or lowered together, beside what each of them is told. What begins during a pause is heard afterwards, from its beginning.</summary>
public sealed class AudioGroup
{
    static AudioGroup() => Statics.Resetting += static () => Default = new();

    /// <summary>Of all sources that nobody has put into another one.</summary>
    public static AudioGroup Default { get; private set; } = new();

    public bool IsPaused { get; set; }
    public float Volume { get; set => field = Math.Clamp(value, 0, 1); } = 1;
}
