namespace Engine;

/// <summary>
/// The position from which 3D sounds are heard. If there are several listeners, the one that was enabled last is used.
/// Without a listener, only 2D sounds can be heard.
/// </summary>
public sealed class AudioListener : Component
{
    private static readonly List<AudioListener> s_enabled = [];

    static AudioListener() => Statics.Resetting += static () =>
    {
        s_enabled.Clear();
        MasterVolume = 1;
    };

    internal static AudioListener? Current => s_enabled.Count > 0 ? s_enabled[^1] : null;

    /// <summary>The volume of all sounds, from 0 to 1.</summary>
    public static float MasterVolume { get; set => field = Math.Clamp(value, 0, 1); } = 1;

    protected internal override void OnEnabled() => s_enabled.Add(this);
    protected internal override void OnDisabled() => s_enabled.Remove(this);

    /// <summary>Returns how loud a sound at this position is on the left and on the right.</summary>
    internal static (float Left, float Right) GetStereoGains(Vector3 position, float near, float far)
    {
        if (Current is not { } listener) return (0, 0);
        var offset = position - listener.Transform.Position;
        float distance = offset.Length();
        float volume = distance <= near ? 1 : distance >= far ? 0 : (far - distance) / (far - near);
        // Constant-power panning. Because of the factor 0.8, a sound that comes from one side is also audible on the
        // other side.
        float pan = distance < 1e-4f ? 0 : 0.8f * Vector3.Dot(offset, listener.Transform.Right) / distance;
        return (volume * MathF.Sqrt(1 - pan), volume * MathF.Sqrt(1 + pan));
    }
}
