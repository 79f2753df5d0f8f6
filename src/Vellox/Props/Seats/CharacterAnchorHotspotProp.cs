using Kestry.Animations;
using Kestry.Characters;
using Kestry.Core;
using Kestry.TouchInput;
using Kestry.Utilities;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Markers;
using Kestry.Vellox.Stages;
using Kestry.Vellox.Telemetry;
using Kestry.Vellox.Trotlings;

namespace Kestry.Vellox.Props;

/// <summary>The animations for sitting down and getting up.</summary>
[Known]
public sealed class CharacterAnchorHotspotAnimationData
{
    [Authored] private Clip? _anchoringAnimationClip = null, _deanchoringAnimationClip = null;
    [Authored] private AnimatorParameter _anchorTriggerParameter = new("SitDownTrigger"), _deanchorTriggerParameter = new("GetUpTrigger");

    public Clip? AnchoringAnimationClip => _anchoringAnimationClip;
    public Clip? DeanchoringAnimationClip => _deanchoringAnimationClip;
    public AnimatorParameter AnchorTriggerParameter => _anchorTriggerParameter;
    public AnimatorParameter DeanchorAnimatorParameter => _deanchorTriggerParameter;
}

/// <summary>The path to a seat, for example over a step.</summary>
[Known]
public sealed class CharacterAnchorHotspotPropAnchoringPath
{
    [Authored] private List<Transform> _pathPoints = [];

    public List<Transform> PathPoints => _pathPoints;
}

/// <summary>
/// A prop with seats. A character that the player has sent here sits down, and gets up when the player sends it
/// elsewhere. NPCs can sit down here, too.
/// </summary>
/// <remarks>
/// In the names of members, an anchor is a seat, anchoring means sitting down, and deanchoring means getting up.
/// </remarks>
public sealed class CharacterAnchorHotspotProp : NavigatableHotspotProp, ISeat
{
    /// <summary>The layer of sitting characters. Draggable props ignore it.</summary>
    private const string AnchoredLayer = "TransparentFX";
    private const float DefaultDuration = 0.5f, MarkerDelay = 1; // seconds

    // Metres
    private const float MaxSeatDistance = 1.5f;
    private const float HopDistance = 0.3f;                 // from the end of the path, where the hop begins
    private const float HopHeight = 0.25f;                  // above the straight line to the seat

    private const float PathSpeed = 2;                      // metres per second between the ground and a seat
    // The character turns in this fraction of the hop, so that its head does not pass through the backrest or a
    // neighbour.
    private const float TurnFraction = 0.75f;

    [Authored] private List<Transform> _characterAnchors = [];
    /// <summary>The paths to the seats, in the order of <see cref="_characterAnchors"/>.</summary>
    [Authored] private List<CharacterAnchorHotspotPropAnchoringPath> _anchoringMidPoints = [];
    [Authored] private List<CharacterAnchorHotspotAnimationData> _anchoringAnimationDatas = [];
    [Authored] private AnimatorParameter _getUpSpeedMultiplierParameter = new("GetUpSpeedMultiplier");
    [Authored] private MarkerTarget? _markerTarget = null;
    /// <summary>If true, sitting characters move with their seat, as on a swing.</summary>
    [Authored] private bool _takesGuestsAlong = false;

    private readonly List<CharacterSlot> _characterSlots = [];
    private bool _anchoringRequested;
    private int _chosenAnchoringAnimationData;

    public event Action? Destroyed;

    /// <summary>If true, the prop ignores touches, and characters stay on their seats.</summary>
    public bool IsEditMode { get; set; }

    /// <summary>A seat and its occupant, which is a playable character or an NPC.</summary>
    private sealed class CharacterSlot(Transform anchor, int index)
    {
        public readonly Transform Anchor = anchor;
        public readonly int Index = index;
        public ICharacterNavigator? Character;
        public Transform? Npc;
        public Tween? Movement;
        /// <summary>Metres per second at which the character is moving to its seat or back.</summary>
        public Vector3 Velocity;
        /// <summary>The animations that were chosen when this character sat down.</summary>
        /// <remarks>
        /// Stored for each character, because other animations may be chosen for the next character that sits down.
        /// </remarks>
        public CharacterAnchorHotspotAnimationData? Animation;
        /// <summary>Where the character goes after getting up.</summary>
        /// <remarks>The player can change it while the character is still getting up.</remarks>
        public Vector3? Destination;
        /// <summary>False while the character is still walking up to the seat.</summary>
        public bool IsSitting;
        public bool IsGettingUp;

        public bool Occupied => Character is { SceneObject: not null } || Npc != null;
    }

    // ---- Lifecycle ----

    protected override void OnWake()
    {
        base.OnWake();
        foreach (var anchor in _characterAnchors) _characterSlots.Add(new(anchor, _characterSlots.Count));
        if (_markerTarget != null) _markerTarget.Transform.Rotation = Quaternion.Identity;
        if (CoreServices.Get<ICharactersService>() is { } characters)
            characters.CharacterActivated += OnCharacterActivated;
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        if (CoreServices.Get<ICharactersService>() is { } characters)
            characters.CharacterActivated -= OnCharacterActivated;
        if (CharacterNavigator is { } navigator)
        {
            navigator.DestinationUpdated -= OnDestinationUpdated;
            navigator.Stopped -= CancelAnchoring;
        }
        foreach (var slot in _characterSlots)
            if (slot.Character is { } character) PutOnGround(character);
        KeepInSight.Seats.Remove(Transform);
        Guard.Raise(Destroyed);
    }

    // ---- Walking to a seat ----

    public override bool OnTouchBegan(TouchEvent touch)
    {
        if (IsEditMode || !base.OnTouchBegan(touch)) return false;
        if (CharacterNavigator is not { } navigator) return true;
        bool canWalk = navigator is { Agent.Enabled: true } or { IsOnAnchor: true };
        if (!canWalk || HasArrived(navigator)) return true;
        if (!navigator.IsControllable && !OverrideControlLock) return true;
        _anchoringRequested = true;
        navigator.DestinationUpdated -= OnDestinationUpdated;
        navigator.DestinationUpdated += OnDestinationUpdated;
        navigator.Stopped -= CancelAnchoring;
        navigator.Stopped += CancelAnchoring;
        return true;
    }

    /// <summary>
    /// A tap on the seat of the player character counts as a tap on the character, whose legs are in front of the seat.
    /// </summary>
    public override void OnTouchEnded(TouchEvent touch)
    {
        if (IsEditMode) return;
        base.OnTouchEnded(touch);
        if (CharacterNavigator is { } navigator && FindSlot(navigator) is { IsSitting: true, IsGettingUp: false })
            navigator.SceneObject?.InChildren<PlayerCharacterTouch>()?.OnTouchEnded(touch);
    }

    /// <summary>False for a character that is getting up, so that another touch sends it back to its seat.</summary>
    protected override bool HasArrived(ICharacterNavigator navigator) => FindSlot(navigator) is { IsGettingUp: false };

    private void OnDestinationUpdated(ICharacterNavigator navigator, Vector3 destination)
    {
        // If the destination is this seat, the character has only got up from another one, and is on its way.
        if (destination != Goal) CancelAnchoring(navigator);
    }

    /// <summary>Also called when the character stops on its way, for example to laugh because it was tapped.</summary>
    private void CancelAnchoring(ICharacterNavigator navigator)
    {
        navigator.DestinationUpdated -= OnDestinationUpdated;
        navigator.Stopped -= CancelAnchoring;
        _anchoringRequested = false;
        navigator.TryPopAgentSettings();
    }

    protected override void Update()
    {
        if (!_anchoringRequested) return;
        if (CharacterNavigator is not { IsOnAnchor: false, Agent: { IsOnMesh: true } agent } navigator) return;
        // Where the character has to walk on along a path, it stops first, because it may have to turn.
        if (agent.RemainingDistance > (_anchoringMidPoints.Count == 0 ? HopDistance : 0)) return;
        // Check the real distance to the seat: the agent's remaining distance only refers to its path, which may end
        // too early, for example at a fence.
        var seatPosition = (NavigationAnchor ?? Transform).Position;
        if (Vector3.Distance(agent.Transform.Position, seatPosition) > MaxSeatDistance) return;
        if (HasOpenSlot() && TryAnchorPlayableCharacter(navigator)) _anchoringRequested = false;
    }

    // ---- Sitting down ----

    public bool HasOpenSlot() => _characterSlots.Exists(static slot => !slot.Occupied);
    public bool IsCharacterOnHotspot(ICharacterNavigator navigator) => FindSlot(navigator) is not null;
    private CharacterSlot? FindSlot(ICharacterNavigator navigator) =>
        _characterSlots.Find(slot => ReferenceEquals(slot.Character, navigator));
    private CharacterAnchorHotspotAnimationData? ChosenAnimation =>
        _anchoringAnimationDatas.ElementAtOrDefault(_chosenAnchoringAnimationData);

    private void ChooseAnimation()
    {
        int count = _anchoringAnimationDatas.Count;
        _chosenAnchoringAnimationData = count > 1 ? Dice.Range(0, count) : 0;
    }

    public bool TryAnchorPlayableCharacter(ICharacterNavigator character)
    {
        ArgumentNullException.ThrowIfNull(character);
        if (_characterSlots.Find(static slot => !slot.Occupied) is not { } slot) return false;
        if (character.SceneObject is not { } characterObject) return false;
        ChooseAnimation();
        slot.Character = character;
        slot.Animation = ChosenAnimation;
        slot.Destination = null;
        slot.IsSitting = false;
        slot.IsGettingUp = false;
        slot.Velocity = character.Agent?.Velocity ?? default;
        character.Deanchor += OnCharacterDeanchored;
        character.DestinationUpdated += OnCharacterDestinationUpdated;
        character.Stopped += OnCharacterStopped;
        character.SetEnabled(false);
        characterObject.Layer = Layers.Find(AnchoredLayer);
        KeepInSight.Seats.Add(Transform);
        WalkAlong(slot, character, GetPath(slot), () => SitDown(slot, characterObject.Transform));
        if (_markerTarget != null) _markerTarget.IsMarkersActive = false;
        CoreServices.Get<TelemetryService>()?.IncrementCurrentObjectInteractionsAmount();
        return true;
    }

    private void SitDown(CharacterSlot slot, Transform body)
    {
        slot.IsSitting = true;
        Play(slot.Character!, slot.Animation?.AnchorTriggerParameter);
        float duration = slot.Animation?.AnchoringAnimationClip?.Length ?? DefaultDuration;
        slot.Movement = Hop(slot, body, ground: null, duration).OnComplete(CountAnimation);
    }

    private static void CountAnimation()
    {
        if (Stage.CurrentStageType != EStageType.Adventure) return;
        var telemetry = CoreServices.Get<TelemetryService>();
        telemetry?.IncrementIntValue(TelemetryService.TOTAL_NB_SB_CHARACTER_PROP_ANIMATIONS);
    }

    private IEnumerable<Vector3> GetPath(CharacterSlot slot) =>
        _anchoringMidPoints.ElementAtOrDefault(slot.Index)?.PathPoints.Select(static point => point.Position) ?? [];

    /// <summary>Moves a character onto its seat or back to the ground.</summary>
    /// <remarks>The hop continues the current movement of the character, and ends softly.</remarks>
    /// <param name="ground">If null, the character hops onto its seat, which may be moving like a swing.</param>
    private static Tween Hop(CharacterSlot slot, Transform body, Vector3? ground, float duration)
    {
        var start = body.Position;
        var startRotation = body.Rotation;
        var startVelocity = slot.Velocity;
        return Tweens.Value(0, 1, duration, time =>
        {
            float left = 1 - time, progress = Smooth(time);
            var position = Vector3.Lerp(start, ground ?? slot.Anchor.Position, progress);
            position += startVelocity * (duration * time * left * left);
            if (ground is null) position.Y += HopHeight * 16 * time * time * left * left;
            slot.Velocity = Clock.Delta > 0 && time < 1 ? (position - body.Position) / Clock.Delta : default;
            var rotation = startRotation;
            float turn = Smooth(Math.Min(1, time / TurnFraction));
            if (ground is null) rotation = Quaternion.Slerp(startRotation, slot.Anchor.Rotation, turn);
            body.Place(position, rotation);
        }).Ease(Ease.Linear).Target(body).Late();           // late, because a seat may be moved by its animation

        static float Smooth(float time) => time * time * (3 - 2 * time);
    }

    /// <summary>Lets a character walk along the path between the ground and its seat.</summary>
    /// <remarks>Most seats have no path.</remarks>
    private static void WalkAlong(
        CharacterSlot slot, ICharacterNavigator character, IEnumerable<Vector3> path, Action whenDone)
    {
        Vector3[] points = [.. path];
        if (points.Length == 0 || character is not { SceneObject.Transform: var body, Agent: { } agent })
        {
            whenDone();
            return;
        }
        // The character may have been walking the other way; it now turns on the spot.
        agent.Velocity = default;
        var last = body.Position;
        float length = Vector3.Distance(last, points[0]);
        for (int i = 1; i < points.Length; i++) length += Vector3.Distance(points[i - 1], points[i]);
        float turnDuration = Maths.Angle(body.Forward, (points[0] - last).WithY(0)) / agent.AngularSpeed;
        float walkDuration = length / PathSpeed;
        slot.Movement = new Sequence()
            .Append(body.TurnTowards(points[0], turnDuration).Ease(Ease.InOutSine))
            .Append(body.MoveAlong(points, walkDuration, facesForward: true).Ease(Ease.InOutSine).OnUpdate(MoveLegs))
            .AppendCallback(whenDone);

        // The agent is disabled and does not move the character, but the animation uses its velocity.
        void MoveLegs()
        {
            if (Clock.Delta > 0) agent.Velocity = slot.Velocity = (body.Position - last) / Clock.Delta;
            last = body.Position;
        }
    }

    private static void Play(ICharacterNavigator character, AnimatorParameter? trigger)
    {
        if (trigger is not null)
            character.SceneObject?.Get<ICharacter>()?.GetCachedComponent<ICharacterAnimator>()?.SetTrigger(trigger);
    }

    /// <summary>Moves sitting characters to their seats. Call this after the prop has been moved.</summary>
    public void RefreshCharacters()
    {
        foreach (var slot in _characterSlots)
            slot.Character?.SceneObject?.Transform.Place(slot.Anchor.Position, slot.Anchor.Rotation);
    }

    protected override void LateUpdate()
    {
        if (!_takesGuestsAlong) return;
        foreach (var slot in _characterSlots)
        {
            if (slot.IsGettingUp || slot.Movement is { IsAlive: true }) continue;
            slot.Character?.SceneObject?.Transform.Place(slot.Anchor.Position, slot.Anchor.Rotation);
        }
    }

    public bool TryAnchorNpc(Transform npc, out AnimatorParameter? trigger)
    {
        ArgumentNullException.ThrowIfNull(npc);
        trigger = null;
        if (_characterSlots.Find(static slot => !slot.Occupied) is not { } slot) return false;
        ChooseAnimation();
        slot.Npc = npc;
        KeepInSight.Seats.Add(Transform);
        npc.Place(slot.Anchor.Position, slot.Anchor.Rotation);
        trigger = ChosenAnimation?.AnchorTriggerParameter;
        return true;
    }

    // ---- Getting up ----

    /// <summary>Returns the duration of getting up in seconds, for the character that sat down last.</summary>
    public float GetDeanchorAnimationDuration() =>
        ChosenAnimation?.DeanchoringAnimationClip?.Length ?? DefaultDuration;

    private void OnCharacterDestinationUpdated(ICharacterNavigator navigator, Vector3 destination)
    {
        bool isActiveCharacter = CharacterUtilities.ActiveCharacter is not { } active
            || ReferenceEquals(active.SceneObject, navigator.SceneObject);
        if (isActiveCharacter && !IsEditMode && FindSlot(navigator) is { } slot) GetUp(slot, destination);
    }

    /// <summary>
    /// If something, such as the map, stops the character while it is getting up, the character stays at the seat.
    /// </summary>
    private void OnCharacterStopped(ICharacterNavigator navigator) => FindSlot(navigator)?.Destination = null;

    /// <summary>If the new active character is sitting here, it gets up and waits for a destination.</summary>
    private void OnCharacterActivated(ICharactersService characters, ICharacter character)
    {
        if (character.GetCachedComponent<ICharacterNavigator>() is { } navigator && FindSlot(navigator) is { } slot)
            GetUp(slot, null);
    }

    /// <summary>
    /// Moves the character back to the ground, on the same path as when it sat down. It then walks to the last
    /// destination that the player has chosen.
    /// </summary>
    private void GetUp(CharacterSlot slot, Vector3? destination)
    {
        slot.Destination = destination ?? slot.Destination;
        if (slot.IsGettingUp || slot.Character is not { SceneObject: { } characterObject, Agent: { } agent } character)
            return;
        slot.IsGettingUp = true;
        slot.Movement?.Kill();
        characterObject.Layer = 0;
        var body = characterObject.Transform;
        var start = (NavigationAnchor ?? body).Position;
        bool hasGround = Navigation.Nearest(start, agent.Height, Navigation.AllAreas, out var nearest);
        var ground = hasGround ? nearest.Point : body.Position;
        // A character that was still on its way to the seat has only passed a part of the path.
        float distance = Vector3.Distance(body.Position, ground);
        var wayBack = GetPath(slot).Reverse().Where(point => Vector3.Distance(point, ground) < distance);
        List<Vector3> path = [.. wayBack, ground];
        if (!slot.IsSitting)
        {
            WalkAlong(slot, character, path, WalkAway);
            return;
        }
        Play(character, slot.Animation?.DeanchorAnimatorParameter);
        var animator = characterObject.Get<ICharacter>()?.GetCachedComponent<ICharacterAnimator>();
        float speed = animator?.GetFloat(_getUpSpeedMultiplierParameter, 1) ?? 1;
        if (!(speed > 0)) speed = 1;
        // The character reaches the ground halfway through the animation.
        float hopDuration = slot.Animation?.DeanchoringAnimationClip?.Length / speed / 2 ?? DefaultDuration;
        slot.Movement = Hop(slot, body, path[0], hopDuration)
            .OnComplete(() => WalkAlong(slot, character, path.Skip(1), WalkAway));

        void WalkAway()
        {
            var target = slot.Destination;
            Release(slot);
            character.SetEnabled(true);
            if (target is { } position) character.SetDestination(position, true);
            DelayCall.BySeconds(MarkerDelay, () => EnableMarker(character));
        }
    }

    /// <summary>
    /// Releases a character from its seat without moving it, because other code is about to do that. The character may
    /// still be on its way to the seat or back.
    /// </summary>
    private void OnCharacterDeanchored(ICharacterNavigator navigator)
    {
        if (FindSlot(navigator) is not { } slot) return;
        slot.Movement?.Kill();
        if (navigator.SceneObject is { } characterObject)
        {
            characterObject.Layer = 0;
            if (slot is { IsSitting: true, IsGettingUp: false })
                Play(navigator, slot.Animation?.DeanchorAnimatorParameter);
        }
        Release(slot);
        if (navigator.SceneObject is not null) navigator.SetEnabled(true);
        EnableMarker(navigator);
    }

    /// <summary>
    /// Puts a character on the ground because its seat is being unloaded, for example when the player is far away.
    /// </summary>
    private void PutOnGround(ICharacterNavigator character)
    {
        OnCharacterDeanchored(character);
        if (character.SceneObject is { } characterObject) character.SetPosition(characterObject.Transform.Position);
    }

    private void Release(CharacterSlot slot)
    {
        if (slot.Character is { } character)
        {
            character.Deanchor -= OnCharacterDeanchored;
            character.DestinationUpdated -= OnCharacterDestinationUpdated;
            character.Stopped -= OnCharacterStopped;
            // The character may have been released while it was walking along the path.
            character.Agent?.Velocity = default;
        }
        slot.Character = null;
        slot.Movement = null;
        slot.Destination = null;
        slot.IsGettingUp = false;
        if (!_characterSlots.Exists(static slot => slot.Occupied)) KeepInSight.Seats.Remove(Transform);
    }

    // ---- Marker ----

    /// <summary>
    /// False while the player character is sitting here, and during a tutorial, so that the marker does not distract
    /// the player.
    /// </summary>
    private bool CanShowMarker
    {
        get
        {
            if (!HasOpenSlot() || CoreServices.Get<IStageTutorial>() is { IsRunning: true }) return false;
            return GetActiveCharacterNavigator() is not { } navigator || !IsCharacterOnHotspot(navigator);
        }
    }

    private void EnableMarker(ICharacterNavigator navigator)
    {
        if (IsMissing(this) || _markerTarget == null || Hotspot is not { } hotspot) return;
        if (navigator.SceneObject is not { } characterObject || FindSlot(navigator) is not null) return;
        if (hotspot.StartVolume.Refresh(hotspot.Transform.Position, characterObject.Transform, Vector3.Zero, 0))
            _markerTarget.IsMarkersActive = CanShowMarker;
    }

    protected override void OnHotspotStarted()
    {
        base.OnHotspotStarted();
        if (_markerTarget != null && CanShowMarker) _markerTarget.IsMarkersActive = true;
    }

    protected override void OnHotspotExited()
    {
        // This call clears CharacterNavigator, which is still needed if the character has already been sent back to its
        // seat.
        if (!_anchoringRequested) base.OnHotspotExited();
        if (_markerTarget != null) _markerTarget.IsMarkersActive = false;
    }
}
