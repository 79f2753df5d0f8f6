using Kestry.Core;
using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Props;

/// <summary>Where the ground of a place ends, in the sea or in clouds. What sinks below its height is soon back with the child.</summary>
public sealed class FallZone : Component
{
    private const float Dive = 0.2f, Waves = 0.17f;          // below and above its height

    private static FallZone? _here;

    [Authored] private ParticleSystem? _splash = null;
    [Authored] private AudioClip? _sound = null;

    static FallZone() => Statics.Resetting += static () => _here = null;

    protected override void OnEnabled() => _here = this;

    protected override void OnDisabled()
    {
        if (ReferenceEquals(_here, this)) _here = null;
    }

    /// <summary>Where a look meets the waves, if the place has any. Nothing can stand there: they have no collider.</summary>
    public static Hit? Find(Ray ray) =>
        _here is { _splash: not null } here && ray.Intersects(new Plane(Vector3.UnitY, -here.Transform.Position.Y - Waves), out float distance) ? default(Hit) with { Point = ray.At(distance), Normal = Vector3.UnitY, Distance = distance } : null;

    /// <param name="foot">Of the thing that may have fallen in.</param>
    public static bool SplashIfBelow(Vector3 foot)
    {
        if (_here is not { } here || foot.Y > here.Transform.Position.Y - Dive) return false;
        Splash(foot);
        return true;
    }

    public static void Splash(Vector3 place)
    {
        if (_here is not { } here) return;
        if (here._splash != null)
        {
            here._splash.Transform.Position = place with { Y = here.Transform.Position.Y };
            here._splash.Play();
        }
        CoreServices.Get<IAudioService>()?.PlaySFX(here._sound, isStageSFX: false);
    }
}
