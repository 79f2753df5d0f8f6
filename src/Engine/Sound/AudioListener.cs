namespace Engine;

/// <summary>The ears: where positional sounds are heard from. Of several the one enabled last counts; without any, only flat sounds are heard.</summary>
public sealed class AudioListener : Component
{
    private static readonly List<AudioListener> enabled = [];

    static AudioListener() => Statics.Resetting += static () =>
    {
        enabled.Clear();
        MasterVolume = 1;
    };

    internal static AudioListener? Current => enabled.Count > 0 ? enabled[^1] : null;

    /// <summary>Of everything, from 0 to 1.</summary>
    public static float MasterVolume { get; set => field = Math.Clamp(value, 0, 1); } = 1;

    protected internal override void OnEnabled() => enabled.Add(this);
    protected internal override void OnDisabled() => enabled.Remove(this);

    /// <summary>How loud a sound from there is in either ear.</summary>
    internal static (float Left, float Right) GetStereoGains(Vector3 place, float near, float far)
    {
        if (Current is not { } ears) return (0, 0);
        var way = place - ears.Transform.Position;
        float distance = way.Length();
        float level = distance <= near ? 1 : distance >= far ? 0 : (far - distance) / (far - near);
        // Both ears always hear something, and together always equally much.
        float side = distance < 1e-4f ? 0 : 0.8f * Vector3.Dot(way, ears.Transform.Right) / distance;
        return (level * MathF.Sqrt(1 - side), level * MathF.Sqrt(1 + side));
    }
}
