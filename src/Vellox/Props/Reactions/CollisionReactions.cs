using Kestry.Animations;

namespace Kestry.Vellox.Props;

/// <summary>Moves when something bumps into it.</summary>
public sealed class CollisionReactionAnimation : Component
{
    [Authored] private Clip? _clip = null;
    [Authored] private KestryAnimator? _animator = null;

    protected override void OnContactBegan(SceneObject other, Vector3 velocity)
    {
        if (_animator != null && IsBump(velocity)) _animator.PlayAnimationClip(_clip);
    }

    /// <summary>The ground on which it comes to lie has not bumped into it.</summary>
    internal static bool IsBump(Vector3 velocity) => velocity.LengthSquared() > 0.01f;
}

/// <summary>Sparkles, or loses leaves, when something bumps into it.</summary>
public sealed class CollisionReactionParticles : Component
{
    [Authored] private ParticleSystem? _particleSystem = null;

    protected override void OnContactBegan(SceneObject other, Vector3 velocity)
    {
        if (_particleSystem != null && CollisionReactionAnimation.IsBump(velocity)) _particleSystem.Play();
    }
}
