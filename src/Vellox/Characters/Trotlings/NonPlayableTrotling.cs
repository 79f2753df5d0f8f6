using Kestry.Core;
using Kestry.Tagging;
using Kestry.Triggers;
using Kestry.Triggers.Behaviours;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Trotlings;

/// <summary>One of those who live here: stands or sits about, and says something to the child who comes by.</summary>
public sealed class NonPlayableTrotling : Component
{
    /// <summary>Seconds from one line to the next.</summary>
    private const float Cooldown = 5;

    [Authored] private TrotlingBody? _body = null;
    [Authored] private TrotlingEmotes? _emotes = null;
    /// <summary>Notices who comes near.</summary>
    [Authored] private IntersectionTrigger? _trigger = null;

    private TrotlingAnimator? _animator;
    private TrotlingSpeech? _speech;
    private double? _interactionTimestamp;
    private TrotlingPoseType _idlePose;
    private bool _playIdlePoseOnEnabled;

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
        ForgetSpeech();
        _speech = new(voice);
        _speech.Started += OnSpeechStarted;
        _speech.Stopped += OnSpeechStopped;
    }

    /// <summary>Kept, and taken up anew whenever it comes into view.</summary>
    public void SetPose(TrotlingPoseType pose)
    {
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
    }

    protected override void OnDisabled()
    {
        if (_trigger is not null) _trigger.Entered -= OnEntered;
    }

    protected override void Update() => _speech?.EndWhatWasTakenAway();
    protected override void OnDestroyed() => ForgetSpeech();

    // ---- Somebody comes by ----

    /// <summary>A ball that rolls past isn't greeted.</summary>
    private void OnEntered(IIntersectionTrigger trigger, SceneObject other)
    {
        if (other.Get<GameObjectTags>()?.Contains(StageTags.PlayerCharacter) == true) Interact();
    }

    public void Interact()
    {
        if (_interactionTimestamp is { } last && Clock.Time < last + Cooldown) return;
        if (CoreServices.Get<IActivitiesService>() is { IsMissionActive: true }) return;
        _speech?.StartSpeaking();
    }

    /// <summary>Who was drowned out may greet again at once.</summary>
    private void OnSpeechStarted(TrotlingSpeech speech)
    {
        _interactionTimestamp = Clock.Time;
        _animator?.StartSpeaking();
        if (_emotes != null) _emotes.ShowSpeechBubble();
    }

    private void OnSpeechStopped(TrotlingSpeech speech)
    {
        _animator?.StopSpeaking();
        if (_emotes != null) _emotes.HideSpeechBubble();
    }

    private void ForgetSpeech()
    {
        if (_speech is null) return;
        _speech.Started -= OnSpeechStarted;
        _speech.Stopped -= OnSpeechStopped;
        _speech = null;
    }
}
