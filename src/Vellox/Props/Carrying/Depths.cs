using Kestry.Core;
using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Props;

/// <summary>Where the ground of a place ends, in the sea or in clouds. What sinks below its height is soon back with the child.</summary>
public sealed class Depths : Component
{
    private const float Dive = 0.2f;

    private static Depths? _here;

    [Authored] private ParticleSystem? _splash = null;
    [Authored] private AudioClip? _sound = null;

    static Depths() => Statics.Resetting += static () => _here = null;

    protected override void OnEnabled() => _here = this;

    protected override void OnDisabled()
    {
        if (ReferenceEquals(_here, this)) _here = null;
    }

    /// <param name="foot">Of the thing that may have fallen in.</param>
    public static bool Swallow(Vector3 foot)
    {
        if (_here is not { } here || here.Transform.Position.Y is var surface && foot.Y > surface - Dive) return false;
        if (here._splash != null)
        {
            here._splash.Transform.Position = foot with { Y = surface };
            here._splash.Play();
        }
        CoreServices.Get<IAudioService>()?.PlaySFX(here._sound, isStageSFX: false);
        return true;
    }
}
