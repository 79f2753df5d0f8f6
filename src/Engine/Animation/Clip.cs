namespace Engine;

/// <summary>
/// Values over time for one thing: an object below the animated one (by its path, empty for itself) and what of it moves: "position",
/// "rotation" (a quaternion), "scale", "active", or a component's number as "Component.Field".
/// </summary>
public sealed record ClipTrack(string Path, string Property, float[] Times, Vector4[] Values, bool IsStepped = false);

/// <summary>A movement, made by a model file or written as a settings file.</summary>
public sealed class Clip : Asset
{
    /// <summary>Seconds.</summary>
    public float Length { get; set; }
    public float FrameRate { get; set; } = 20;
    public bool Loops { get; set; }
    public ClipTrack[] Tracks { get; set; } = [];
}
