using Kestry.Animations;
using Kestry.Characters;
using Kestry.Core;
using Kestry.TouchInput;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Characters;

namespace Kestry.Vellox.Props;

/// <summary>
/// What the friend whom the child plays shows the child: touched she turns round, laughs and hops, or looks round from where she sits. Wherever she
/// has come to she soon turns round, and waves after a while. A finger that stays on her, or moves away, leads her.
/// </summary>
public sealed class PlayerCharacterTouch : Prop
{
    private const float LongestTouch = 0.6f;                 // seconds; who strokes her does not want her to go
    private const float Glance = 1.5f, Longing = 4;          // seconds until she turns and until she waves, before the view comes nearer
    private const float LookRound = 4;                       // seconds that she looks at the child from her seat
    private const float Turn = 400;                          // degrees a second
    private const float Beside = 2;                          // metres from what she is sent to, at most

    [Authored] private AudioClip? _laugh = null;
    [Authored] private AnimatorParameter _hopParameter = new("HappyDanceTrigger");

    private TouchableComponent? _touchable;
    private ICharacter? _friend;
    private Gaze? _gaze;
    private float _alone, _lookRound;
    private bool _isTurning, _isAboutToWave;

    private TouchableComponent Touchable => _touchable ??= new(this, swallowsTouches: true) { TouchHandler = { TapTimeout = LongestTouch } };

    /// <summary>In the child's hands, and not in the middle of a story; who sits can laugh in any.</summary>
    private ICharacterNavigator? Navigator =>
        ReferenceEquals(_friend, CharacterUtilities.ActiveCharacter) && _friend?.GetCachedComponent<ICharacterNavigator>() is { } navigator && (navigator.IsControllable || navigator.IsOnAnchor) ? navigator : null;

    private Animator? Body => _friend?.GetCachedComponent<ICharacterAnimator>()?.MainAnimator;

    protected override void OnWake() => (_friend, _gaze) = (Object.InParents<ICharacter>(), Object.InParents<Gaze>());
    protected override void OnEnabled()
    {
        Register(Touchable, TouchPriority.High);
        Touchable.TouchHandler.HandleMultipleTouch = false;  // a whole hand on the sign beside her sends her there, and does not keep her
    }

    protected override void OnDisabled() => Unregister(Touchable);

    // ---- A touch ----

    public override bool OnTouchBegan(TouchEvent touch) =>
        Navigator is { } navigator && !IsOnHerWayTo(touch, navigator) && !this.IsOccludedAt(touch) && !this.IsBehindCarryableProp(touch) && base.OnTouchBegan(touch);

    /// <summary>Who taps again on what she runs to means that, also when she has come before it: she would stop there and laugh.</summary>
    private static bool IsOnHerWayTo(TouchEvent touch, ICharacterNavigator navigator) =>
        navigator.Agent is { HasPath: true, Destination: var goal } && !TouchManager.IsInstanceNull && TouchManager.Instance.TryGetHits(touch.FingerId, out var hits)
        && hits.Exists(hit => (hit.ColliderTransform.Position - goal).WithY(0).Length() < Beside && (hit.ColliderTransform.Get<ApproachOnTouch>() is not null || hit.ColliderTransform.Get<NavigatableHotspotProp>() is not null));

    public override void OnTouchEnded(TouchEvent touch)
    {
        base.OnTouchEnded(touch);
        if (touch.Phase == TouchPhase.Canceled || Navigator is not { } navigator) return;
        CoreServices.Get<IAudioService>()?.PlaySFX(_laugh, isStageSFX: true);
        if (navigator.IsOnAnchor)
        {
            Body?.PlayGesture(IdleGesture.Giggle);
            _lookRound = LookRound;
            return;
        }
        navigator.Stop();
        (_isTurning, _isAboutToWave) = (true, false);
        Body?.SetTrigger(_hopParameter);
    }

    // ---- Alone ----

    protected override void Update()
    {
        // Who gets up looks where she goes.
        _lookRound = Navigator is { IsOnAnchor: true } ? _lookRound - Clock.Delta : 0;
        _gaze?.Goal = _lookRound > 0 ? Camera.Main?.Transform : null;
        if (Navigator is not { IsOnAnchor: false, Agent: { Enabled: true, HasPath: false } legs })
        {
            (_alone, _isTurning) = (0, false);
            return;
        }
        float before = _alone;
        _alone = Input.IsTouched ? 0 : _alone + Clock.Delta;
        if (before < Glance && _alone >= Glance) (_isTurning, _isAboutToWave) = (true, false);
        if (before < Longing && _alone >= Longing) _isTurning = _isAboutToWave = true;
        if (!_isTurning || Camera.Main is not { } camera || legs.TurnTo(camera.Transform.Position, Turn * Clock.Delta)) return;
        _isTurning = false;
        if (_isAboutToWave) Body?.PlayGesture(IdleGesture.Wave);
    }
}
