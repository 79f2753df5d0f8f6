using Kestry.Animations;

namespace Kestry.Vellox.Props;

/// <summary>Moves when something bumps into it.</summary>
public sealed class CollisionReactionAnimation : Component
{
    [Authored] private Clip? _clip = null;
    [Authored] private KestryAnimator? _animator = null;

    protected override void OnContactBegan(SceneObject other, Vector3 velocity)
    {
        if (_clip != null && _animator != null) _animator.Play(_clip.Name);
    }
}

/// <summary>Sparkles, or loses leaves, when something bumps into it.</summary>
public sealed class CollisionReactionParticles : Component
{
    [Authored] private ParticleSystem? _particleSystem = null;

    protected override void OnContactBegan(SceneObject other, Vector3 velocity)
    {
        if (_particleSystem != null) _particleSystem.Play();
    }
}
