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

/// <summary>How one sits down, and gets up again.</summary>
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

/// <summary>The way onto a seat, such as over a step.</summary>
[Known]
public sealed class CharacterAnchorHotspotPropAnchoringPath
{
    [Authored] private List<Transform> _pathPoints = [];

    public List<Transform> PathPoints => _pathPoints;
}

/// <summary>
/// Something with seats. The friend who was sent here sits down, and gets up again once the child wants to go elsewhere; others of the town find a
/// place on it, too.
/// </summary>
public sealed class CharacterAnchorHotspotProp : NavigatableHotspotProp, ISeat
{
    private const string AnchoredLayer = "TransparentFX";
    private const float UsualSeconds = 0.5f, Arm = 1.5f, SecondsToMarker = 1;

    [Authored] private List<Transform> _characterAnchors = [];
    [Authored] private List<CharacterAnchorHotspotPropAnchoringPath> _anchoringMidPoints = [];
    [Authored] private List<CharacterAnchorHotspotAnimationData> _anchoringAnimationDatas = [];
    [Authored] private AnimatorParameter _getUpSpeedMultiplierParameter = new("GetUpSpeedMultiplier");
    [Authored] private MarkerTarget? _markerTarget = null;
    /// <summary>As a swing does: whoever sits goes to and fro with it.</summary>
    [Authored] private bool _takesGuestsAlong = false;

    private readonly List<CharacterSlot> _characterSlots = [];
    private bool _anchoringRequested;
    private int _chosenAnchoringAnimationData;

    public event Action? Destroyed;

    /// <summary>Ignores touches, and keeps whoever sits.</summary>
    public bool IsEditMode { get; set; }

    /// <summary>A seat, and who sits there: a friend, or somebody of the town.</summary>
    private sealed class CharacterSlot(Transform anchor, int index)
    {
        public readonly Transform Anchor = anchor;
        public readonly int Index = index;
        public ICharacterNavigator? Character;
        public Transform? Npc;
        public Sequence? Movement;
        /// <summary>How they sat down: so they get up, whoever has come after them.</summary>
        public CharacterAnchorHotspotAnimationData? Animation;
        /// <summary>Whoever gets up goes there then; it may change meanwhile.</summary>
        public Vector3? Destination;
        public bool IsGettingUp;

        public bool Occupied => Character is { SceneObject: not null } || Npc != null;
    }

    // ---- Life ----

    protected override void OnWake()
    {
        base.OnWake();
        foreach (var anchor in _characterAnchors) _characterSlots.Add(new(anchor, _characterSlots.Count));
        if (_markerTarget != null) _markerTarget.Transform.Rotation = Quaternion.Identity;
        if (CoreServices.Get<ICharactersService>() is { } characters) characters.CharacterActivated += OnCharacterActivated;
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        if (CoreServices.Get<ICharactersService>() is { } characters) characters.CharacterActivated -= OnCharacterActivated;
        if (CharacterNavigator is { } guest) guest.DestinationUpdated -= CancelAnchoring;
        foreach (var slot in _characterSlots)
            if (slot.Character is { } character) SetDown(character);
        Guard.Raise(Destroyed);
    }

    // ---- The way here ----

    public override bool OnTouchBegan(TouchEvent touch)
    {
        if (IsEditMode || !base.OnTouchBegan(touch)) return false;
        if (CharacterNavigator is not ({ Agent.Enabled: true } or { IsOnAnchor: true }) || HasArrived(CharacterNavigator)) return true;
        var guest = CharacterNavigator;
        if (!guest.IsControllable && !OverrideControlLock) return true;
        _anchoringRequested = true;
        guest.DestinationUpdated -= CancelAnchoring;
        guest.DestinationUpdated += CancelAnchoring;
        return true;
    }

    public override void OnTouchEnded(TouchEvent touch)
    {
        if (!IsEditMode) base.OnTouchEnded(touch);
    }

    protected override bool HasArrived(ICharacterNavigator navigator) => IsCharacterOnHotspot(navigator);

    private void CancelAnchoring(ICharacterNavigator navigator, Vector3 destination)
    {
        if (destination == Goal) return;                     // who had to get up from another seat sets off now
        navigator.DestinationUpdated -= CancelAnchoring;
        _anchoringRequested = false;
        navigator.TryPopAgentSettings();
    }

    protected override void Update()
    {
        if (!_anchoringRequested || FrameLoop.FrameCount % 10 != 0 || CharacterNavigator is not { IsOnAnchor: false, Agent: { IsOnMesh: true, RemainingDistance: < 1 } agent } guest) return;
        // A way that ends early, before a fence, has no way left, either.
        if (Vector3.Distance(agent.Transform.Position, (NavigationAnchor ?? Transform).Position) > Arm || !HasOpenSlot() || !TryAnchorPlayableCharacter(guest)) return;
        _anchoringRequested = false;
    }

    // ---- Sitting down ----

    public bool HasOpenSlot() => _characterSlots.Exists(static slot => !slot.Occupied);
    public bool IsCharacterOnHotspot(ICharacterNavigator navigator) => SlotOf(navigator) is not null;
    private CharacterSlot? SlotOf(ICharacterNavigator navigator) => _characterSlots.Find(slot => ReferenceEquals(slot.Character, navigator));
    private CharacterAnchorHotspotAnimationData? Chosen => _anchoringAnimationDatas.ElementAtOrDefault(_chosenAnchoringAnimationData);

    private void ChooseAnimation() => _chosenAnchoringAnimationData = _anchoringAnimationDatas.Count > 1 ? Dice.Range(0, _anchoringAnimationDatas.Count) : 0;

    public bool TryAnchorPlayableCharacter(ICharacterNavigator character)
    {
        ArgumentNullException.ThrowIfNull(character);
        if (_characterSlots.Find(static slot => !slot.Occupied) is not { } slot || character.SceneObject is not { } sitter) return false;
        ChooseAnimation();
        (slot.Character, slot.Animation, slot.Destination, slot.IsGettingUp) = (character, Chosen, null, false);
        character.Deanchor += OnCharacterDeanchored;
        character.DestinationUpdated += OnCharacterDestinationUpdated;
        character.SetEnabled(false);
        sitter.Layer = Layers.Find(AnchoredLayer);
        Play(character, Chosen?.AnchorTriggerParameter);

        float seconds = Chosen?.AnchoringAnimationClip?.Length ?? UsualSeconds;
        slot.Movement = new Sequence().Append(Way(sitter.Transform, PathOf(slot), slot.Anchor.Position, seconds)).Join(sitter.Transform.TurnTo(slot.Anchor.Euler, seconds)).AppendCallback(CountAnimation);
        if (_markerTarget != null) _markerTarget.IsMarkersActive = false;
        CoreServices.Get<TelemetryService>()?.IncrementCurrentObjectInteractionsAmount();
        return true;
    }

    private static void CountAnimation()
    {
        if (Stage.CurrentStageType == EStageType.Adventure) CoreServices.Get<TelemetryService>()?.IncrementIntValue(TelemetryService.TOTAL_NB_SB_CHARACTER_PROP_ANIMATIONS);
    }

    private IEnumerable<Vector3> PathOf(CharacterSlot slot) => _anchoringMidPoints.ElementAtOrDefault(slot.Index)?.PathPoints.Select(static point => point.Position) ?? [];

    private static Tween Way(Transform moved, IEnumerable<Vector3> over, Vector3 to, float seconds) => moved.MoveAlong([.. over, to], seconds).Ease(Ease.Linear);

    private static void Play(ICharacterNavigator character, AnimatorParameter? trigger)
    {
        if (trigger is not null) character.SceneObject?.Get<ICharacter>()?.GetCachedComponent<ICharacterAnimator>()?.SetTrigger(trigger);
    }

    /// <summary>After the prop was moved.</summary>
    public void RefreshCharacters()
    {
        foreach (var slot in _characterSlots) slot.Character?.SceneObject?.Transform.Place(slot.Anchor.Position, slot.Anchor.Rotation);
    }

    protected override void LateUpdate()
    {
        if (!_takesGuestsAlong) return;
        foreach (var slot in _characterSlots)
            if (slot is { Character.SceneObject: { } sitter, Movement: not { IsAlive: true }, IsGettingUp: false }) sitter.Transform.Place(slot.Anchor.Position, slot.Anchor.Rotation);
    }

    public bool TryAnchorNpc(Transform npc, out AnimatorParameter? trigger)
    {
        ArgumentNullException.ThrowIfNull(npc);
        trigger = null;
        if (_characterSlots.Find(static slot => !slot.Occupied) is not { } slot) return false;
        ChooseAnimation();
        slot.Npc = npc;
        npc.Place(slot.Anchor.Position, slot.Anchor.Rotation);
        trigger = Chosen?.AnchorTriggerParameter;
        return true;
    }

    // ---- Getting up ----

    /// <summary>Of whoever has come last.</summary>
    public float GetDeanchorAnimationDuration() => SecondsToGetUp(Chosen);

    private static float SecondsToGetUp(CharacterAnchorHotspotAnimationData? animation) => animation?.DeanchoringAnimationClip?.Length ?? UsualSeconds;

    private void OnCharacterDestinationUpdated(ICharacterNavigator navigator, Vector3 destination)
    {
        bool isPlayed = CharacterUtilities.ActiveCharacter is not { } active || ReferenceEquals(active.SceneObject, navigator.SceneObject);
        if (isPlayed && !IsEditMode && SlotOf(navigator) is { } slot) GetUp(slot, destination);
    }

    /// <summary>Who is played again stands up and waits to be sent somewhere.</summary>
    private void OnCharacterActivated(ICharactersService characters, ICharacter character)
    {
        if (character.GetCachedComponent<ICharacterNavigator>() is { } navigator && SlotOf(navigator) is { } slot) GetUp(slot, null);
    }

    /// <summary>Back to the ground by the way on which one came, and on to where the child has tapped last.</summary>
    private void GetUp(CharacterSlot slot, Vector3? destination)
    {
        slot.Destination = destination ?? slot.Destination;
        if (slot.IsGettingUp || slot.Character is not { SceneObject: { } sitter, Agent: { } agent } character) return;
        slot.IsGettingUp = true;
        slot.Movement?.Kill();
        sitter.Layer = 0;
        Play(character, slot.Animation?.DeanchorAnimatorParameter);

        float speed = sitter.Get<ICharacter>()?.GetCachedComponent<ICharacterAnimator>()?.GetFloat(_getUpSpeedMultiplierParameter, 1) is > 0 and var set ? set : 1;
        float seconds = SecondsToGetUp(slot.Animation) / speed / 2;
        var way = new Sequence();
        if (Navigation.Nearest((NavigationAnchor ?? sitter.Transform).Position, agent.Height, Navigation.AllAreas, out var ground)) way.Append(Way(sitter.Transform, PathOf(slot).Reverse(), ground.Point, seconds));
        slot.Movement = way.AppendCallback(() =>
        {
            var goal = slot.Destination;
            Free(slot);
            character.SetEnabled(true);
            if (goal is { } there) character.SetDestination(there, true);
            DelayCall.BySeconds(SecondsToMarker, () => EnableMarker(character));
        });
    }

    /// <summary>Somebody takes the friend away from here: it lets them go at once, where they are.</summary>
    private void OnCharacterDeanchored(ICharacterNavigator navigator)
    {
        if (SlotOf(navigator) is not { } slot) return;
        slot.Movement?.Kill();
        if (navigator.SceneObject is { } sitter)
        {
            sitter.Layer = 0;
            if (!slot.IsGettingUp) Play(navigator, slot.Animation?.DeanchorAnimatorParameter);
        }
        Free(slot);
        if (navigator.SceneObject is not null) navigator.SetEnabled(true);
        EnableMarker(navigator);
    }

    /// <summary>The seat goes, such as one that is far from the child.</summary>
    private void SetDown(ICharacterNavigator character)
    {
        OnCharacterDeanchored(character);
        if (character.SceneObject is { } sitter) character.SetPosition(sitter.Transform.Position);
    }

    private void Free(CharacterSlot slot)
    {
        if (slot.Character is { } character)
        {
            character.Deanchor -= OnCharacterDeanchored;
            character.DestinationUpdated -= OnCharacterDestinationUpdated;
        }
        (slot.Character, slot.Movement, slot.Destination, slot.IsGettingUp) = (null, null, null, false);
    }

    // ---- The mark over it ----

    /// <summary>Who is being shown around has something else to follow.</summary>
    private bool IsInviting => HasOpenSlot() && CoreServices.Get<IStageTutorial>() is not { IsRunning: true };

    private void EnableMarker(ICharacterNavigator navigator)
    {
        if (IsMissing(this) || _markerTarget == null || Hotspot is not { } hotspot || navigator.SceneObject is not { } there || SlotOf(navigator) is not null) return;
        if (hotspot.StartVolume.Refresh(hotspot.Transform.Position, there.Transform, Vector3.Zero, 0)) _markerTarget.IsMarkersActive = IsInviting;
    }

    protected override void OnHotspotStarted()
    {
        base.OnHotspotStarted();
        if (_markerTarget != null && IsInviting) _markerTarget.IsMarkersActive = true;
    }

    protected override void OnHotspotExited()
    {
        if (!_anchoringRequested) base.OnHotspotExited();    // who was called back in leaving is on her way here
        if (_markerTarget != null) _markerTarget.IsMarkersActive = false;
    }
}
