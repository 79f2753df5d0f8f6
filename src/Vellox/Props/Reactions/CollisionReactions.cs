using Kestry.Animations;

namespace Kestry.Vellox.Props;

/// <summary>Plays an animation when another object bumps into this one.</summary>
public sealed class CollisionReactionAnimation : Component
{
    [Authored] private Clip? _clip = null;
    [Authored] private KestryAnimator? _animator = null;

    protected override void OnContactBegan(SceneObject other, Vector3 velocity)
    {
        if (_animator != null && IsBump(velocity)) _animator.PlayAnimationClip(_clip);
    }

    /// <summary>False for very slow contacts, such as the one with the ground when the object comes to rest.</summary>
    internal static bool IsBump(Vector3 velocity) => velocity.LengthSquared() > 0.01f;
}

/// <summary>Plays a particle effect, such as falling leaves, when another object bumps into this one.</summary>
public sealed class CollisionReactionParticles : Component
{
    [Authored] private ParticleSystem? _particleSystem = null;

    protected override void OnContactBegan(SceneObject other, Vector3 velocity)
    {
        if (_particleSystem != null && CollisionReactionAnimation.IsBump(velocity)) _particleSystem.Play();
    }
}
