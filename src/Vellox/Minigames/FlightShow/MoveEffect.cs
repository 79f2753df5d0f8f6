namespace Kestry.Vellox.Minigames.FlightShow;

/// <summary>The particles that the character leaves in the air while it flies a figure, such as a loop.</summary>
public sealed class MoveEffect : Component
{
    /// <summary>Particles that move with the character.</summary>
    [Authored] private ParticleSystem? _underTransformVFX = null;
    /// <summary>Particles that do not move with the character.</summary>
    [Authored] private ParticleSystem? _onScreenVFX = null;

    public void PlayEffect(Transform parent)
    {
        if (_underTransformVFX != null)
        {
            _underTransformVFX.Transform.SetParent(parent, keepWorld: false);
            _underTransformVFX.Play();
        }
        if (_onScreenVFX != null) _onScreenVFX.Play();
    }

    public void StopEffect()
    {
        if (_underTransformVFX != null)
        {
            _underTransformVFX.Transform.SetParent(Transform, keepWorld: true);
            _underTransformVFX.Stop();
        }
        if (_onScreenVFX != null) _onScreenVFX.Stop();
    }
}
