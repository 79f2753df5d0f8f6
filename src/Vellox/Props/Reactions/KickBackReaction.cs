using Kestry.Animations;
using Kestry.Characters;
using Kestry.Core;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Trotlings;

namespace Kestry.Vellox.Props;

/// <summary>A ball with this component is kicked back to the player character when it hits an NPC.</summary>
public sealed class KickBackReaction : Component
{
    private const float KickInterval = 1.5f;                // seconds until the ball can be kicked again
    private const float MaxDistance = 12;                   // metres between the NPC and the player character

    [Authored] private AudioClip? _kick = null;
    [Authored] private AnimatorParameter _kickParameter = new("HappyDanceTrigger");
    /// <summary>The further the ball has to fly, the faster it is kicked.</summary>
    /// <remarks>Horizontal and vertical metres per second for each metre of distance.</remarks>
    [Authored] private float _speed = 1.1f, _rise = 0.35f;

    private double _nextKickTime;

    protected override void OnContactBegan(SceneObject other, Vector3 velocity)
    {
        if (Clock.Time < _nextKickTime || other.InParents<NonPlayableTrotling>() is not { } npc) return;
        _nextKickTime = Clock.Time + KickInterval;
        StartTask(KickBack(npc));
    }

    private IEnumerator KickBack(NonPlayableTrotling npc)
    {
        npc.Get<ICharacterAnimator>()?.SetTrigger(_kickParameter);
        yield return Wait.Seconds(0.3f);
        if (Get<Rigidbody>() is not { Kinematic: false } ball) yield break;
        if (CharacterUtilities.ActiveCharacter?.SceneObject is not { } character) yield break;
        var offset = (character.Transform.Position - Transform.Position) with { Y = 0 };
        if (offset.Length() > MaxDistance) yield break;
        ball.Velocity = offset * _speed + new Vector3(0, 1 + offset.Length() * _rise, 0);
        CoreServices.Get<IAudioService>()?.PlaySFX(_kick, isStageSFX: false);
    }
}
