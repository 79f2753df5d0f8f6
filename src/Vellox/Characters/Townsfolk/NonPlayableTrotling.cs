using Kestry.Animations;
using Kestry.Triggers.Behaviours;

namespace Kestry.Vellox.Trotlings;

/// <summary>An NPC that stands or sits somewhere, and greets the player character when it comes near.</summary>
/// <remarks>
/// In the names of members, an anchor is a seat. The greeting is in <c>NonPlayableTrotling.Greeting.cs</c>.
/// </remarks>
public sealed partial class NonPlayableTrotling : Component
{
    private const float SeatSearchInterval = 0.5f, SeatSearchRadius = 0.5f;

    private static readonly Collider[] s_colliderBuffer = new Collider[5];

    [Authored] private TrotlingBody? _body = null;
    [Authored] private TrotlingEmotes? _emotes = null;
    /// <summary>Detects when the player character is near.</summary>
    [Authored] private IntersectionTrigger? _trigger = null;
    /// <summary>The object that is placed on a seat. If null, the object of this component is used.</summary>
    [Authored] private Transform? _root = null;

    private TrotlingAnimator? _animator;
    private TrotlingSpeech? _speech;
    private TrotlingPoseType _idlePose;
    private bool _playIdlePoseOnEnabled, _isLookingForAnchor;
    // Starts the animation for sitting down on the current seat.
    private AnimatorParameter? _anchorTrigger;
    private double _nextSeatSearchTime;

    // ---- Configuration ----

    public void SetAnimator(TrotlingAnimator animator)
    {
        ArgumentNullException.ThrowIfNull(animator);
        _animator = animator;
    }

    public void SetSkin(TrotlingBodySettings skin)
    {
        ArgumentNullException.ThrowIfNull(skin);
        if (_body != null) _body.Apply(skin);
    }

    public void SetVoice(TrotlingVoice voice)
    {
        ArgumentNullException.ThrowIfNull(voice);
        if (_speech is { IsAudible: true } old) OnSpeechStopped(old);
        ReleaseSpeech();
        _speech = new(voice);
        _speech.Started += OnSpeechStarted;
        _speech.Stopped += OnSpeechStopped;
    }

    /// <summary>Sets the idle pose. The pose is kept and applied again each time the NPC is enabled.</summary>
    /// <remarks>Each NPC gets only one pose. A second one would not end the search for a seat.</remarks>
    public void SetPose(TrotlingPoseType pose)
    {
        if (pose is TrotlingPoseType.Anchored)
        {
            _playIdlePoseOnEnabled = false;
            EnableAnchorSearch();
            return;
        }
        if (_animator is not { } animator) return;
        if (IsActiveAndEnabled) animator.SetIdle(pose);
        (_idlePose, _playIdlePoseOnEnabled) = (pose, true);
    }

    // ---- Lifecycle ----

    protected override void OnFieldsRestored() => _trigger ??= Get<IntersectionTrigger>();

    protected override void OnEnabled()
    {
        if (_trigger != null) _trigger.Entered += OnEntered;
        if (_playIdlePoseOnEnabled) _animator?.SetIdle(_idlePose);
        else if (_anchorTrigger is { } sitDown) _animator?.SetTrigger(sitDown);
        if (_speech is { IsAudible: true }) _animator?.StartSpeaking();
    }

    protected override void OnDisabled()
    {
        if (_trigger is not null) _trigger.Entered -= OnEntered;
    }

    protected override void Update()
    {
        // Calls OnSpeechStopped if other code has cancelled the voiceover.
        _speech?.DetectCancellation();
        if (_isLookingForAnchor && Clock.Time >= _nextSeatSearchTime) TryAnchoring();
    }
    protected override void OnDestroyed() => ReleaseSpeech();

    // ---- Seats ----

    /// <summary>Starts searching for a free seat. This is also called when the current seat is destroyed.</summary>
    public void EnableAnchorSearch()
    {
        _anchorTrigger = null;
        _isLookingForAnchor = true;
        _nextSeatSearchTime = Clock.Time + SeatSearchInterval;
    }

    private void TryAnchoring()
    {
        _nextSeatSearchTime = Clock.Time + SeatSearchInterval;
        int count = Physics.OverlapSphere(Transform.Position, SeatSearchRadius, Physics.DefaultMask, s_colliderBuffer);
        for (int i = 0; i < count; i++)
        {
            if (s_colliderBuffer[i].Object.Get<ISeat>() is not { } seat) continue;
            if (!seat.TryAnchorNpc(_root != null ? _root : Transform, out _anchorTrigger)) continue;
            _isLookingForAnchor = false;
            seat.Destroyed -= EnableAnchorSearch;
            seat.Destroyed += EnableAnchorSearch;
            if (_anchorTrigger is { } sitDown) _animator?.SetTrigger(sitDown);
            return;
        }
    }
}
