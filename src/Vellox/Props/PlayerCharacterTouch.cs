using Kestry.Animations;
using Kestry.Characters;
using Kestry.Core;
using Kestry.TouchInput;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Characters;

namespace Kestry.Vellox.Props;

/// <summary>
/// Makes the player character react to taps and strokes. A finger that is dragged away from it leads it.
/// </summary>
/// <remarks>
/// After a tap, the character turns round, laughs and hops. If it is sitting, it only laughs and looks round.
/// Some time after the character has stopped walking, it turns to the camera, and later it waves.
/// </remarks>
public sealed class PlayerCharacterTouch : Prop
{
    // Seconds
    private const float TurnDelay = 1.5f;                   // without a touch, until the character turns to the camera
    private const float WaveDelay = 4;                      // until it waves, which is before the camera moves closer
    private const float LookDuration = 4;                   // for which a sitting character looks at the camera

    // Metres
    private const float MinLookDistance = 0.8f;             // to a destination at which the character still looks
    private const float MaxTargetDistance = 2;              // between the destination and the touched object
    private const float MaxExitDistance = 0.5f;             // between the destination and the ray through the finger

    private const float TurnSpeed = 400;                    // degrees per second

    [Authored] private AudioClip? _laugh = null;
    [Authored] private AnimatorParameter _hopParameter = new("HappyDanceTrigger");

    private TouchableComponent? _touchable;
    private ICharacter? _character;
    private Gaze? _gaze;
    private float _idleTime, _lookTimeLeft;
    private bool _isTurning, _isAboutToWave;

    private TouchableComponent Touchable =>
        _touchable ??= new(this, swallowsTouches: true) { TouchHandler = { Keeps = KeptTouches.Strokes } };

    /// <summary>
    /// Null if the character does not react to touches. Only the active character reacts, and only if the player can
    /// control it or if it is sitting.
    /// </summary>
    private ICharacterNavigator? Navigator
    {
        get
        {
            if (!ReferenceEquals(_character, CharacterUtilities.ActiveCharacter)) return null;
            var navigator = _character?.GetCachedComponent<ICharacterNavigator>();
            return navigator is { IsControllable: true } or { IsOnAnchor: true } ? navigator : null;
        }
    }

    private Animator? Body => _character?.GetCachedComponent<ICharacterAnimator>()?.MainAnimator;

    protected override void OnWake() =>
        (_character, _gaze) = (Object.InParents<ICharacter>(), Object.InParents<Gaze>());

    protected override void OnEnabled()
    {
        Register(Touchable, TouchPriority.High);
        // A hand that touches both the character and a marker beside it counts as a touch on the marker.
        Touchable.TouchHandler.HandleMultipleTouch = false;
    }

    protected override void OnDisabled() => Unregister(Touchable);

    // ---- Touch ----

    public override bool OnTouchBegan(TouchEvent touch)
    {
        if (Navigator is not { } navigator || IsWalkingTo(touch, navigator)) return false;
        if (this.IsOccludedAt(touch) || this.IsBehindCarryableProp(touch) || !this.IsMeantBy(touch)) return false;
        return base.OnTouchBegan(touch);
    }

    /// <summary>
    /// True if the touch is meant for the destination of the character, which walks on instead of stopping to laugh.
    /// </summary>
    /// <remarks>
    /// There are two cases: the destination is under the finger, but hidden by the character, or the player taps the
    /// same spot again and again, and the character has walked under the finger.
    /// </remarks>
    private static bool IsWalkingTo(TouchEvent touch, ICharacterNavigator navigator)
    {
        if (navigator.Agent is not { HasPath: true, Destination: var goal }) return false;
        return touch.TapCount > 1 || HitsPropAt(goal, touch) || HitsExitAt(goal, touch);
    }

    /// <summary>Returns whether the character is walking into an exit or a minigame that is under the finger.</summary>
    private static bool HitsExitAt(Vector3 goal, TouchEvent touch) =>
        ExitGate.FindAt(goal) is not null
        && Camera.Main is { } camera
        && camera.ScreenRay(touch.Position).DistanceTo(goal) < MaxExitDistance;

    private static bool HitsPropAt(Vector3 goal, TouchEvent touch)
    {
        if (TouchManager.IsInstanceNull) return false;
        if (!TouchManager.Instance.TryGetHits(touch.FingerId, out var hits)) return false;
        return hits.Exists(hit => IsNearGoal(hit.ColliderTransform) && IsDestination(hit.ColliderTransform));

        bool IsNearGoal(Transform target) => (target.Position - goal).WithY(0).Length() < MaxTargetDistance;

        static bool IsDestination(Transform target) =>
            target.Get<ApproachOnTouch>() is not null || target.Get<NavigatableHotspotProp>() is not null;
    }

    public override void OnTouchEnded(TouchEvent touch)
    {
        base.OnTouchEnded(touch);
        if (touch.Phase == TouchPhase.Canceled || Navigator is not { } navigator) return;
        CoreServices.Get<IAudioService>()?.PlayVariedSFX(_laugh, isStageSFX: true);
        if (navigator.IsOnAnchor)
        {
            Body?.PlayGesture(IdleGesture.Giggle);
            _lookTimeLeft = LookDuration;
            return;
        }
        navigator.Stop();
        (_isTurning, _isAboutToWave) = (true, false);
        Body?.SetTrigger(_hopParameter);
    }

    // ---- Idle ----

    protected override void Update()
    {
        _lookTimeLeft = Navigator is { IsOnAnchor: true } ? _lookTimeLeft - Clock.Delta : 0;
        _gaze?.Goal = FindLookTarget();
        if (Navigator is not { IsOnAnchor: false, Agent: { Enabled: true, HasPath: false } agent })
        {
            (_idleTime, _isTurning) = (0, false);
            return;
        }
        float previousIdleTime = _idleTime;
        _idleTime = Input.IsTouched ? 0 : _idleTime + Clock.Delta;
        if (previousIdleTime < TurnDelay && _idleTime >= TurnDelay) (_isTurning, _isAboutToWave) = (true, false);
        if (previousIdleTime < WaveDelay && _idleTime >= WaveDelay) _isTurning = _isAboutToWave = true;
        if (!_isTurning || Camera.Main is not { } camera) return;
        if (agent.TurnTo(camera.Transform.Position, TurnSpeed * Clock.Delta)) return;
        _isTurning = false;
        if (_isAboutToWave) Body?.PlayGesture(IdleGesture.Wave);
    }

    private Vector3? FindLookTarget()
    {
        // A walking character looks towards its destination, which is where the finger points. Only a sitting character
        // looks at the camera.
        if (_lookTimeLeft > 0) return Camera.Main?.Transform.Position;
        return Navigator is { Agent: { HasPath: true } walker } ? FindPointAhead(walker) : null;
    }

    /// <summary>
    /// Returns a point in the direction of the character's destination, but far behind it. Returns null shortly before
    /// the character arrives.
    /// </summary>
    /// <remarks>
    /// If the character looked at the destination itself, its head would pass that point before the body stops, and
    /// turn back.
    /// </remarks>
    private static Vector3? FindPointAhead(Navigator agent)
    {
        var offset = (agent.Destination - agent.Transform.Position).WithY(0);
        bool isFar = offset.Length() > MinLookDistance;
        var eyeHeight = new Vector3(0, Gaze.EyeHeight, 0);
        return isFar ? agent.Transform.Position + offset.Normalized() * 10 + eyeHeight : null;
    }
}
