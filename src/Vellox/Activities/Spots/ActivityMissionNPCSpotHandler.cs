using Kestry.Vellox.Cutscenes;
using Kestry.Vellox.Events;

namespace Kestry.Vellox.Activities;

/// <summary>
/// Somebody who asks for something. Who comes by hears what it is about, and the mission begins; who comes back when it is done is thanked, and it
/// is complete. In between nobody is asked twice.
/// </summary>
public abstract class ActivityMissionNPCSpotHandler : Component
{
    /// <summary>Seconds before the friend turns to whoever speaks, and how long that takes.</summary>
    public const float SequenceDelayLookTime = 0.5f, SequenceLookDuration = 0.5f;
    private const float SecondsToWait = 0.1f;

    [Authored] private ActivityMissionNPCSpot? _npcSpot = null;
    [Authored] private SequenceHandler? _introSequence = null, _outroSequence = null;

    private readonly List<DelayedCall> _calls = [];
    private bool _isUnderWay;
    private Tween? _look;

    private sealed class DelayedCall(float seconds, Action call)
    {
        public float Seconds { get; set; } = seconds;
        public Action Call => call;
    }

    /// <summary>The first moment: nobody has said a word yet.</summary>
    public event Action? IntroStarted;
    public EventWrapper CollidedToStart { get; } = new();
    public EventWrapper CollidedToComplete { get; } = new();

    /// <summary>The goal is reached: the next visit completes the mission, and so does being there already.</summary>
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

    /// <summary>What was wanted is there, and only the last words are missing.</summary>
    public bool IsThanking { get; private set; }

    public ActivityMissionNPCSpot? NPCSpot => _npcSpot == null ? null : _npcSpot;
    public Vector3 MarkerPosition => NPCSpot?.MarkerPosition ?? Transform.Position;
    protected SequenceHandler? IntroSequence => _introSequence == null ? null : _introSequence;
    protected SequenceHandler? OutroSequence => _outroSequence == null ? null : _outroSequence;

    /// <summary>Seconds, where there is no scene to wait for.</summary>
    protected abstract float CollidedToStartDelayTime { get; }
    protected abstract float CollidedToCompleteDelayTime { get; }
    /// <summary>The picture stays over the head while the mission runs.</summary>
    protected abstract bool ShowMarkerOnActivated { get; }

    protected override void OnWake()
    {
        if (_npcSpot != null) _npcSpot.NPCSpotEntered += OnNPCSpotEntered;
    }

    protected override void OnDestroyed()
    {
        if (_npcSpot is not null) _npcSpot.NPCSpotEntered -= OnNPCSpotEntered;
        ForgetScenes();
    }

    // ---- Where it is ----

    /// <param name="hotspotLocation">Where this object itself is put.</param>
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

    /// <summary>With all that can be seen of it.</summary>
    public void EnableHotspot(bool isEnabled) => NPCSpot?.Object.SetActive(isEnabled);

    public void SetVisuals(bool isMarkerActive, bool isHotspotActive)
    {
        NPCSpot?.SetMarkerCanShow(isMarkerActive);
        NPCSpot?.ActivationVisuals?.SetActive(isHotspotActive);
    }

    public void ResetToNpcMode() => SetVisuals(true, true);

    /// <summary>As if nobody had ever come by. What was being said ends.</summary>
    public virtual void ResetSpot()
    {
        ForgetScenes();
        IsActivityStarted = false;
        NPCSpot?.ResetDetection();
    }

    /// <summary>Before it goes: whoever stands there stays.</summary>
    public void Cleanup()
    {
        NPCSpot?.Transform.SetParent(Transform);
        ForgetScenes();
    }

    private void ForgetScenes()
    {
        _isUnderWay = IsThanking = false;
        _calls.Clear();
        _look?.Kill();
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

    // ---- The child comes ----

    private void OnNPCSpotEntered(SceneObject? character, SceneObject? objectToLookAt)
    {
        if (_isUnderWay && !IsActivityStarted) return;
        AdjustCharacter(character, objectToLookAt);
        if (IsActivityStarted)
        {
            (IsActivityStarted, IsThanking) = (false, true);
            OnMissionCompleted(false);
        }
        else OnMissionStarted();
    }

    public void AdjustCharacter(SceneObject? character, SceneObject? objectToLookAt)
    {
        if (character == null || objectToLookAt == null) return;
        After(0, () =>                                      // once the scene has stopped whoever was on the way
        {
            if (objectToLookAt != null) ConversationPose.StepBeside(objectToLookAt.Transform, NPCSpot?.StageCamera);
        });
        After(SequenceDelayLookTime, Look);

        void Look()
        {
            if (character == null || objectToLookAt == null) return;
            if (ConversationPose.IsWalking) After(SecondsToWait, Look);
            else _look = ConversationPose.LookAt(objectToLookAt.Transform.Position, character.Transform, NPCSpot?.StageCamera, SequenceLookDuration);
        }
    }

    protected virtual void OnMissionStarted()
    {
        _isUnderWay = true;
        Guard.Raise(IntroStarted);
        if (!_isUnderWay) return;                           // somebody has called it off at once
        PrepareIntro();
        Play(IntroSequence, OnIntroSequenceCompleted, CollidedToStart, CollidedToStartDelayTime);
        SetVisuals(ShowMarkerOnActivated, false);
    }

    protected virtual void OnMissionCompleted(bool isMarkerActive)
    {
        SetVisuals(isMarkerActive, false);
        PrepareOutro();
        Play(OutroSequence, OnOutroSequenceCompleted, CollidedToComplete, CollidedToCompleteDelayTime);
    }

    /// <summary>Lines are chosen here.</summary>
    protected virtual void PrepareIntro() { }
    protected virtual void PrepareOutro() { }

    private void Play(SequenceHandler? scene, Action onCompleted, EventWrapper follows, float delay)
    {
        scene?.SequenceCompleted += onCompleted;
        if (scene?.StartSequence() == true) return;
        scene?.SequenceCompleted -= onCompleted;
        if (delay > 0) After(delay, follows.Invoke);
        else follows.Invoke();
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

    // ---- What comes later, unless the map is open ----

    /// <summary>Forgotten when the spot is reset or goes.</summary>
    protected void After(float seconds, Action call) => _calls.Add(new(seconds, call));

    protected override void Update()
    {
        if (!StageVisibility.IsStageVisible) return;
        // What they add has time until the next frame, and one that resets the spot leaves nothing to call.
        for (int i = 0, left = _calls.Count; left > 0 && i < _calls.Count; i++, left--)
        {
            var due = _calls[i];
            if ((due.Seconds -= Clock.Delta) > 0) continue;
            _calls.RemoveAt(i--);
            due.Call();
        }
    }
}
