using Kestry.Animations;
using Kestry.Characters;
using Kestry.Core;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Trotlings;

namespace Kestry.Vellox.Props;

/// <summary>A ball that rolls up to somebody is kicked back to the child.</summary>
public sealed class KickBackReaction : Component
{
    private const float Pause = 1.5f;                       // seconds until somebody kicks it again
    private const float Farthest = 12;                      // metres

    [Authored] private AudioClip? _kick = null;
    [Authored] private AnimatorParameter _kickParameter = new("HappyDanceTrigger");
    /// <summary>Metres a second, over the ground and up, for each metre that it has to go.</summary>
    [Authored] private float _speed = 1.1f, _rise = 0.35f;

    private double _next;

    protected override void OnContactBegan(SceneObject other, Vector3 velocity)
    {
        if (Clock.Time < _next || other.InParents<NonPlayableTrotling>() is not { } somebody) return;
        _next = Clock.Time + Pause;
        StartTask(Return(somebody));
    }

    private IEnumerator Return(NonPlayableTrotling somebody)
    {
        somebody.Get<ICharacterAnimator>()?.SetTrigger(_kickParameter);
        yield return Wait.Seconds(0.3f);
        if (Get<Rigidbody>() is not { Kinematic: false } ball || CharacterUtilities.ActiveCharacter?.SceneObject is not { } child) yield break;
        var way = (child.Transform.Position - Transform.Position) with { Y = 0 };
        if (way.Length() > Farthest) yield break;
        ball.Velocity = way * _speed + new Vector3(0, 1 + way.Length() * _rise, 0);
        CoreServices.Get<IAudioService>()?.PlaySFX(_kick, isStageSFX: false);
    }
}
