using Kestry.Vellox.Cutscenes;
using Kestry.Vellox.Events;
using Kestry.Vellox.Trotlings.Proxies;

namespace Kestry.Vellox.Activities;

/// <summary>Controls the meetings with an NPC that gives a mission.</summary>
/// <remarks>
/// The first time the player character approaches, the NPC explains the task and the mission starts.
/// When the task is done and the character returns, the NPC says thanks and the mission is complete.
/// In between, approaching the NPC has no effect.
/// </remarks>
public abstract class ActivityMissionNPCSpotHandler : Component
{
    /// <summary>
    /// Seconds from the start of the conversation until the character turns to the NPC, and the duration of that turn.
    /// </summary>
    public const float SequenceDelayLookTime = 0.5f, SequenceLookDuration = 0.5f;

    [Authored] private ActivityMissionNPCSpot? _npcSpot = null;
    [Authored] private SequenceHandler? _introSequence = null, _outroSequence = null;

    private readonly List<DelayedCall> _calls = [];
    private bool _isUnderWay;
    private Tween? _turnTween;

    private sealed class DelayedCall(float seconds, Action call)
    {
        public float Seconds { get; set; } = seconds;
        public Action Call => call;
    }

    /// <summary>Raised before the NPC starts to speak.</summary>
    public event Action? IntroStarted;
    /// <summary>Raised when the NPC has finished the introduction. The task begins now.</summary>
    public EventWrapper CollidedToStart { get; } = new();
    /// <summary>Raised when the NPC has said thanks. The mission is then complete.</summary>
    public EventWrapper CollidedToComplete { get; } = new();

    /// <summary>
    /// True if the player has done the task, and not only started it. The next meeting with the NPC then completes the
    /// mission.
    /// </summary>
    /// <remarks>
    /// If the character is already near the NPC when this becomes true, the NPC says thanks immediately.
    /// </remarks>
    public bool IsActivityStarted
    {
        get;
        set
        {
            bool isNew = value && !field;
            field = value;
            if (isNew && _npcSpot != null) _npcSpot.RecheckCharacters();
        }
    }

    /// <summary>True while the NPC says thanks. After that, the mission is complete.</summary>
    public bool IsThanking { get; private set; }

    public ActivityMissionNPCSpot? NPCSpot => _npcSpot.OrNull();
    public Vector3 MarkerPosition => NPCSpot?.MarkerPosition ?? Transform.Position;
    protected SequenceHandler? IntroSequence => _introSequence.OrNull();
    protected SequenceHandler? OutroSequence => _outroSequence.OrNull();

    /// <summary>
    /// Used if there is no cutscene: seconds from the moment when the player character reaches the NPC until
    /// <see cref="CollidedToStart"/> is raised.
    /// </summary>
    protected abstract float CollidedToStartDelayTime { get; }
    /// <summary>
    /// Used if there is no cutscene: seconds from the moment when the player character returns to the NPC until
    /// <see cref="CollidedToComplete"/> is raised.
    /// </summary>
    protected abstract float CollidedToCompleteDelayTime { get; }
    /// <summary>True if the NPC has lost what it asks for.</summary>
    /// <remarks>The NPC is then sad until the player brings it back.</remarks>
    public abstract bool HasLostSomething { get; }
    /// <summary>If true, the marker above the NPC's head stays visible during the mission.</summary>
    protected abstract bool ShowMarkerOnActivated { get; }

    protected override void OnWake()
    {
        if (_npcSpot != null) _npcSpot.NPCSpotEntered += OnNPCSpotEntered;
    }

    protected override void OnDestroyed()
    {
        if (_npcSpot is not null) _npcSpot.NPCSpotEntered -= OnNPCSpotEntered;
        StopSequences();
    }

    // ---- Placement ----

    /// <param name="hotspotLocation">
    /// New position of the object with this component. The NPC is not placed there, but at
    /// <paramref name="spotPosition"/>.
    /// </param>
    public void SetupHotspot(SceneObject npc, Vector3 hotspotLocation, Vector3 spotPosition, float npcRotation)
    {
        Transform.Position = hotspotLocation;
        npc.SetActive(true);
        npc.Transform.Place(spotPosition, Maths.Rotation(npcRotation, Vector3.UnitY));
        IntroSequence?.SetSpeaker(npc);
        OutroSequence?.SetSpeaker(npc);
        if (NPCSpot is not { } spot) return;
        spot.SetNPCReference(npc.Transform);
        spot.Transform.SetParent(npc.Transform);
        spot.Transform.LocalPosition = Vector3.Zero;
        spot.Transform.LocalEuler = new(0, -90, 0);
        if (spot.Marker is { } marker) marker.Transform.Rotation = Quaternion.Identity;
    }

    /// <summary>
    /// Enables or disables the detection of the character, together with the marker and the ground effect.
    /// </summary>
    public void EnableHotspot(bool isEnabled) => NPCSpot?.Object.SetActive(isEnabled);

    public void SetVisuals(bool isMarkerActive, bool isGroundEffectActive)
    {
        NPCSpot?.SetMarkerCanShow(isMarkerActive);
        NPCSpot?.ActivationVisuals?.SetActive(isGroundEffectActive);
    }

    /// <summary>Shows the marker and the ground effect again, because the player can start the mission.</summary>
    public void ResetToNpcMode() => SetVisuals(true, true);

    /// <summary>
    /// Stops all cutscenes and returns to the state before the player character met the NPC for the first time.
    /// </summary>
    public virtual void ResetSpot()
    {
        StopSequences();
        IsActivityStarted = false;
        NPCSpot?.ResetDetection();
    }

    /// <summary>Call it before this object is destroyed, so that <see cref="NPCSpot"/> is destroyed too.</summary>
    /// <remarks>
    /// <see cref="NPCSpot"/> is a child of the NPC, which stays in the stage. This method makes it a child of this
    /// object again.
    /// </remarks>
    public void Cleanup()
    {
        NPCSpot?.Transform.SetParent(Transform);
        StopSequences();
    }

    private void StopSequences()
    {
        _isUnderWay = IsThanking = false;
        _calls.Clear();
        _turnTween?.Kill();
        if (IntroSequence is { } intro)
        {
            intro.SequenceCompleted -= OnIntroSequenceCompleted;
            intro.StopSequence();
        }
        if (OutroSequence is { } outro)
        {
            outro.SequenceCompleted -= OnOutroSequenceCompleted;
            outro.StopSequence();
        }
    }

    // ---- Meetings ----

    private void OnNPCSpotEntered(SceneObject? character, SceneObject? objectToLookAt)
    {
        if (_isUnderWay && !IsActivityStarted) return;
        if ((IsActivityStarted ? OutroSequence : IntroSequence) is not { IsStaged: true })
            AdjustCharacter(character, objectToLookAt);
        if (IsActivityStarted)
        {
            (IsActivityStarted, IsThanking) = (false, true);
            OnMissionCompleted(false);
        }
        else OnMissionStarted();
    }

    /// <summary>Turns the character to the NPC.</summary>
    /// <remarks>Not necessary for a cutscene with a <see cref="Staging"/>, which also moves the character.</remarks>
    public void AdjustCharacter(SceneObject? character, SceneObject? objectToLookAt) =>
        After(SequenceDelayLookTime, () =>
    {
        if (character != null && objectToLookAt != null)
            _turnTween = character.Transform.TurnTowards(objectToLookAt.Transform.Position, SequenceLookDuration);
    });

    protected virtual void OnMissionStarted()
    {
        _isUnderWay = true;
        Guard.Raise(IntroStarted);
        if (!_isUnderWay) return;                           // aborted by an event handler
        PrepareIntro();
        Play(IntroSequence, OnIntroSequenceCompleted, CollidedToStart, CollidedToStartDelayTime);
        SetVisuals(ShowMarkerOnActivated, false);
    }

    protected virtual void OnMissionCompleted(bool isMarkerActive)
    {
        NPCSpot?.NpcReference?.Object.Get<TrotlingProxy>()?.SetSad(false);
        SetVisuals(isMarkerActive, false);
        PrepareOutro();
        Play(OutroSequence, OnOutroSequenceCompleted, CollidedToComplete, CollidedToCompleteDelayTime);
    }

    /// <summary>Called before the NPC starts to speak, to choose the voiceovers.</summary>
    protected virtual void PrepareIntro() { }
    protected virtual void PrepareOutro() { }

    private void Play(SequenceHandler? sequence, Action onCompleted, EventWrapper nextEvent, float delay)
    {
        sequence?.SequenceCompleted += onCompleted;
        if (sequence?.StartSequence() == true) return;
        sequence?.SequenceCompleted -= onCompleted;
        if (delay > 0) After(delay, nextEvent.Invoke);
        else nextEvent.Invoke();
    }

    protected virtual void OnIntroSequenceCompleted()
    {
        IntroSequence?.SequenceCompleted -= OnIntroSequenceCompleted;
        CollidedToStart.Invoke();
    }

    protected virtual void OnOutroSequenceCompleted()
    {
        OutroSequence?.SequenceCompleted -= OnOutroSequenceCompleted;
        CollidedToComplete.Invoke();
    }

    // ---- Delayed calls, paused while another view covers the stage ----

    /// <summary>Calls a method after some seconds.</summary>
    /// <remarks>The call is dropped if this NPC spot is reset or destroyed first.</remarks>
    protected void After(float seconds, Action call) => _calls.Add(new(seconds, call));

    protected override void Update()
    {
        if (!StageVisibility.IsStageVisible) return;
        // Calls that are added during the loop have to wait until the next frame, so `remaining` does not include them.
        // A call may also reset this component, which clears the list. That is why the loop checks the length of the
        // list each time.
        for (int i = 0, remaining = _calls.Count; remaining > 0 && i < _calls.Count; i++, remaining--)
        {
            var due = _calls[i];
            if ((due.Seconds -= Clock.Delta) > 0) continue;
            _calls.RemoveAt(i--);
            due.Call();
        }
    }
}
