using Kestry.Core;
using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Props;

/// <summary>Marks the height below which a prop has fallen off the stage, into the sea or into clouds.</summary>
/// <remarks>Such a prop soon returns to the stage.</remarks>
public sealed class FallZone : Component
{
    // Metres
    private const float MinDepth = 0.2f;                    // below the surface, where a prop has fallen into the water
    private const float WaveHeight = 0.17f;                 // above the surface

    private static FallZone? s_current;

    [Authored] private ParticleSystem? _splash = null;
    [Authored] private AudioClip? _sound = null;

    static FallZone() => Statics.Resetting += static () => s_current = null;

    protected override void OnEnabled() => s_current = this;

    protected override void OnDisabled()
    {
        if (ReferenceEquals(s_current, this)) s_current = null;
    }

    /// <summary>Returns the point where a ray hits the surface of the water, or null if there is none.</summary>
    /// <remarks>The returned hit has no collider. This tells callers that a prop can't be put down there.</remarks>
    public static Hit? Find(Ray ray)
    {
        if (s_current is not { _splash: not null } zone) return null;
        var water = new Plane(Vector3.UnitY, -zone.Transform.Position.Y - WaveHeight);
        if (!ray.Intersects(water, out float distance)) return null;
        return default(Hit) with { Point = ray.At(distance), Normal = Vector3.UnitY, Distance = distance };
    }

    /// <param name="bottom">
    /// The lowest point of a prop that may have fallen off the stage, for example into the sea.
    /// </param>
    public static bool SplashIfBelow(Vector3 bottom)
    {
        if (s_current is not { } zone || bottom.Y > zone.Transform.Position.Y - MinDepth) return false;
        Splash(bottom);
        return true;
    }

    public static void Splash(Vector3 position)
    {
        if (s_current is not { } zone) return;
        if (zone._splash != null)
        {
            zone._splash.Transform.Position = position with { Y = zone.Transform.Position.Y };
            zone._splash.Play();
        }
        CoreServices.Get<IAudioService>()?.PlaySFX(zone._sound, isStageSFX: false);
    }
}
