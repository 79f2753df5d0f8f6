namespace Kestry.Vellox.Minigames.FlightShow;

/// <summary>What a friend leaves behind in the air while flying a figure.</summary>
public sealed class MoveEffect : Component
{
    /// <summary>Flies along.</summary>
    [Authored] private ParticleSystem? _underTransformVFX = null;
    /// <summary>Stays where it is.</summary>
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
