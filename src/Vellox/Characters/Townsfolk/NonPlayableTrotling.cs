using Kestry.Animations;
using Kestry.Triggers.Behaviours;

namespace Kestry.Vellox.Trotlings;

/// <summary>One of those who live here: stands or sits about, and says something to the child who comes by.</summary>
public sealed partial class NonPlayableTrotling : Component
{
    private const float SecondsToSeatTry = 0.5f, SeatReach = 0.5f;

    private static readonly Collider[] _colliderBuffer = new Collider[5];

    [Authored] private TrotlingBody? _body = null;
    [Authored] private TrotlingEmotes? _emotes = null;
    /// <summary>Notices who comes near.</summary>
    [Authored] private IntersectionTrigger? _trigger = null;
    /// <summary>What is put onto a seat; itself unless content names another one.</summary>
    [Authored] private Transform? _root = null;

    private TrotlingAnimator? _animator;
    private TrotlingSpeech? _speech;
    private TrotlingPoseType _idlePose;
    private bool _playIdlePoseOnEnabled, _isLookingForAnchor;
    private AnimatorParameter? _anchorTrigger;
    private double _nextSeatTry;

    // ---- Who it is ----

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
        if (_speech is { IsHeard: true } old) OnSpeechStopped(old);
        ForgetSpeech();
        _speech = new(voice);
        _speech.Started += OnSpeechStarted;
        _speech.Stopped += OnSpeechStopped;
    }

    /// <summary>Kept, and taken up anew whenever it comes into view.</summary>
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

    // ---- Life ----

    protected override void OnFieldsRestored() => _trigger ??= Get<IntersectionTrigger>();

    protected override void OnEnabled()
    {
        if (_trigger != null) _trigger.Entered += OnEntered;
        if (_playIdlePoseOnEnabled) _animator?.SetIdle(_idlePose);
        else if (_anchorTrigger is { } sits) _animator?.SetTrigger(sits);
        if (_speech is { IsHeard: true }) _animator?.StartSpeaking();
    }

    protected override void OnDisabled()
    {
        if (_trigger is not null) _trigger.Entered -= OnEntered;
    }

    protected override void Update()
    {
        _speech?.EndCancelledLine();
        if (_isLookingForAnchor && Clock.Time >= _nextSeatTry) TryAnchoring();
    }
    protected override void OnDestroyed() => ForgetSpeech();

    // ---- A seat ----

    /// <summary>Also when the present one is gone.</summary>
    public void EnableAnchorSearch()
    {
        _anchorTrigger = null;
        _isLookingForAnchor = true;
        _nextSeatTry = Clock.Time + SecondsToSeatTry;
    }

    private void TryAnchoring()
    {
        _nextSeatTry = Clock.Time + SecondsToSeatTry;
        int count = Physics.OverlapSphere(Transform.Position, SeatReach, Physics.DefaultMask, _colliderBuffer);
        for (int i = 0; i < count; i++)
        {
            if (_colliderBuffer[i].Object.Get<ISeat>() is not { } seat || !seat.TryAnchorNpc(_root != null ? _root : Transform, out _anchorTrigger)) continue;
            _isLookingForAnchor = false;
            seat.Destroyed -= EnableAnchorSearch;
            seat.Destroyed += EnableAnchorSearch;
            if (_anchorTrigger is { } sits) _animator?.SetTrigger(sits);
            return;
        }
    }
}
