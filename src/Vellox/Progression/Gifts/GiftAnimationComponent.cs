using Kestry.Animations;
using Kestry.Core;
using Kestry.UI;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Stages;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Progression;

/// <summary>Plays the animations and sounds of a gift, and of the rays behind it.</summary>
public sealed class GiftAnimationComponent : Component
{
    private const float ShakeDuration = 0.5f;

    /// <summary>
    /// In degrees. If a gift shook more before it is opened, it would flash more than three times a second, which can
    /// cause seizures.
    /// </summary>
    private static readonly Vector3 s_shakeStrength = new(0, 0, 12);

    /// <summary>One animation for each tap. The last one is repeated for all further taps.</summary>
    [Authored] private List<string> _animations = [];
    [Authored] private KestryAnimator? _giftAnimator = null, _godRayAnimator = null;
    /// <summary>One particle system for each of the <c>_animations</c>.</summary>
    [Authored] private List<ParticleSystem?> _giftParticles = [];
    [Authored] private ParticleSystem? _earlyTapParticles = null;
    /// <summary>The part of the gift that the animations move.</summary>
    [Authored] private Transform? _giftBody = null;
    [Authored] private string _giftGrowAnimation = "", _godRayHideAnimation = "", _giftRevealAnimation = "", _godRayTapAnimation = "", _godRayRevealAnimation = "";
    [Authored] private AudioClip? _giftCollectedSFX = null, _giftGrowSFX = null, _giftJingle = null, _giftOpenedSFX = null, _giftShakeSFX = null;
    /// <summary>Played in turn, one for each tap.</summary>
    [Authored] private AudioClip[] _giftTapSFX = [];
    [Authored] private VoiceoverResource? _decorCollectedVO = null, _moveCollectedVO = null;
    /// <summary>The player character, which stands beside the gift.</summary>
    [Authored] private Onlooker? _onlooker = null;
    /// <summary>
    /// The points that the player character watches: first the gift, then the rays, which later fly away together with
    /// the items.
    /// </summary>
    [Authored] private Transform? _giftGoal = null, _rayGoal = null;

    private Tween? _tween;
    private int _giftTapSFXIndex;

    private static ShimmerMeter? Meter => CoreServices.Get<IUIService>()?.Get(ShimmerMeter.ElementID) as ShimmerMeter;

    protected override void OnDestroyed() => _tween?.Kill();

    // ---- Gift, in the order of the calls ----

    /// <summary>Plays the animation in which the gift jumps out of the shimmer bar.</summary>
    /// <returns>The duration in seconds.</returns>
    public float PlayRevealAnimation()
    {
        if (Play(_giftAnimator, _giftRevealAnimation) is not { } clip) return 0;
        _onlooker?.Goal = _giftGoal;
        if (Meter is { } meter)
        {
            Transform.Position = meter.GiftIcon.Position.WithZ(Transform.Position.Z);
            // Hides the gift icon in the shimmer bar, because this gift takes its place.
            meter.LendGiftIcon(clip.Length);
        }
        CoreServices.Get<IAudioService>()?.PlayMusic(
            _giftJingle, crossFade: true, volume: 1, playOneShot: true, timeSamples: 0);
        return clip.Length;
    }

    /// <returns>The duration in seconds.</returns>
    public float PlayGrowAnimation()
    {
        if (Play(_giftAnimator, _giftGrowAnimation) is not { } clip) return 0;
        PlaySFX(_giftGrowSFX);
        _giftTapSFXIndex = 0;
        return clip.Length;
    }

    /// <summary>Reminds the player to tap the gift.</summary>
    public void ShakeGift()
    {
        _tween?.Kill(complete: true);
        PlaySFX(_giftShakeSFX);
        _onlooker?.LookAtPlayer();
        if (_giftAnimator != null) _tween = _giftAnimator.Transform.ShakeRotation(ShakeDuration, s_shakeStrength);
    }

    /// <summary>Lets scraps of paper fly out of a gift that is tapped before it can be opened.</summary>
    public void PlayEarlyTapAnimation()
    {
        if (!Object.ActiveInHierarchy) return;
        PlaySFX(_giftShakeSFX);
        if (_earlyTapParticles != null && _giftBody != null) _earlyTapParticles.Transform.Position = _giftBody.Position;
        Play(_earlyTapParticles);
    }

    /// <summary>Plays the animation and the sound for a tap on the gift.</summary>
    /// <param name="index">The number of previous taps.</param>
    public void PlayAnimation(int index)
    {
        _tween?.Kill();                                      // a gift that shakes while it is opened would flash
        index = Math.Min(index, _animations.Count - 1);
        if (index >= 0) Play(_giftAnimator, _animations[index]);
        if (index >= 0 && index < _giftParticles.Count) Play(_giftParticles[index]);
        PlayGiftTapSFX();
        if (index == 0) _onlooker?.Laugh();
    }

    public void PlayGiftTapSFX()
    {
        if (_giftTapSFX.Length == 0) return;
        PlaySFX(_giftTapSFX[_giftTapSFXIndex]);
        _giftTapSFXIndex = (_giftTapSFXIndex + 1) % _giftTapSFX.Length;
    }

    public void PlayGiftOpenedSFX()
    {
        PlaySFX(_giftOpenedSFX);
        _onlooker?.Rejoice();
    }

    public void PlayGiftCollectedSFX() => PlaySFX(_giftCollectedSFX);

    /// <summary>Plays the voiceover that explains what the items are for.</summary>
    /// <param name="track">
    /// The feature that the items are for, such as <see cref="GiftCollectionCharacterUI.MoveTrack"/>.
    /// </param>
    public void PlayCollectedVoiceover(string track)
    {
        bool isMove = track == GiftCollectionCharacterUI.MoveTrack;
        VoiceoverManager.Instance.Play(isMove ? _moveCollectedVO : _decorCollectedVO);
    }

    // ---- Rays ----

    public void ShowGodRays()
    {
        if (_godRayAnimator == null) return;
        var rays = _godRayAnimator.Transform;
        rays.LocalScale = Vector3.One;
        rays.Position = new(0, 0, rays.Position.Z);
        rays.Object.SetActive(true);
        _godRayAnimator.Play(_godRayRevealAnimation);
        _onlooker?.Goal = _rayGoal;
    }

    public void HideGodRays() => Play(_godRayAnimator, _godRayHideAnimation);
    public void PlayGodRayTappedAnimation() => Play(_godRayAnimator, _godRayTapAnimation);

    // ---- Helpers ----

    /// <summary>Plays an animation once and holds its last frame.</summary>
    /// <remarks>Returns null if the animator or the animation is missing.</remarks>
    private static Clip? Play(KestryAnimator? animator, string animation)
    {
        if (animator == null || animator.GetAnimationClip(animation) is not { } clip) return null;
        animator.Play(animation, new() { [AnimationParameters.WrapMode] = WrapMode.ClampForever });
        return clip;
    }

    private static void Play(ParticleSystem? particles)
    {
        if (particles == null) return;
        particles.Object.SetActive(true);
        particles.Play();
    }

    private static void PlaySFX(AudioClip? clip) => CoreServices.Get<IAudioService>()?.PlaySFX(clip, isStageSFX: false);
}
