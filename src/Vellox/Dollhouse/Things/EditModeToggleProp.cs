using Kestry.Animations;
using Kestry.Audio;
using Kestry.Core;
using Kestry.States;
using Kestry.TouchInput;
using Kestry.Vellox.Events;
using Kestry.Vellox.Telemetry;

namespace Kestry.Vellox.Props;

/// <summary>
/// Gives a prop several states. Each tap switches to the next state, and from the last one back to the first. The state
/// is not saved: a prop always starts in the first one.
/// </summary>
public sealed class EditModeToggleProp : Component
{
    private const string StateName = "ToggleState_";

    [Authored] private EditModeProp? _prop = null;
    [Authored] private List<EditModeTogglePropStateData> _togglePropStateDatas = [];
    /// <summary>If true, telemetry also counts each tap as an interaction with furniture.</summary>
    [Authored] private bool _isFurniture = false;

    private readonly EventWrapper _toggleEvent = new();
    private readonly StateMachine _stateMachine = new() { Name = nameof(EditModeToggleProp) };

    protected override void OnFieldsRestored() => _prop ??= Get<EditModeProp>();

    protected override void OnWake()
    {
        if (_prop == null)
            throw new NullReferenceException("Missing reference to an EditModeProp. Please assign a reference in the Inspector.");
        int count = _togglePropStateDatas.Count;
        for (int i = 0; i < count; i++)
        {
            var name = StateName + i;
            var nextName = StateName + (i + 1) % count;
            _stateMachine.Add(new EditModeTogglePropState(name, nextName, _toggleEvent, _togglePropStateDatas[i]));
        }
        if (count > 0) _stateMachine.SetState(StateName + 0);
        _prop.OnEditModeTap += PropTapped;
    }

    protected override void Update() => _stateMachine.Update();

    protected override void OnDestroyed()
    {
        if (_prop is not null) _prop.OnEditModeTap -= PropTapped;
    }

    public void PropTapped()
    {
        CountInteraction(_isFurniture);
        _toggleEvent.Invoke();
    }

    internal static void CountInteraction(bool isFurniture)
    {
        if (CoreServices.Get<TelemetryService>() is not { } telemetry) return;
        telemetry.IncrementIntValue(TelemetryService.TOTAL_NB_DH_PROP_INTERACTIONS);
        telemetry.IncrementIntValue(TelemetryService.SESSION_NB_DH_PROP_INTERACTIONS);
        if (isFurniture) telemetry.FurnitureInteractionCount++;
    }
}

/// <summary>A state of an <see cref="EditModeToggleProp"/>.</summary>
/// <remarks>Lasts until the next tap. Several taps in one frame count as one.</remarks>
public sealed class EditModeTogglePropState : State
{
    private readonly string _stateToChangeTo;
    private readonly EventWrapper _stateChangeEvent;
    private readonly IEditModeTogglePropStateData _stateChangeData;
    private bool _stateWasChanged;

    public EditModeTogglePropState(
        string name,
        string stateToChangeTo,
        EventWrapper stateChangeEvent,
        IEditModeTogglePropStateData stateChangeData)
        : base(name)
    {
        ArgumentException.ThrowIfNullOrEmpty(stateToChangeTo);
        ArgumentNullException.ThrowIfNull(stateChangeEvent);
        ArgumentNullException.ThrowIfNull(stateChangeData);
        (_stateToChangeTo, _stateChangeEvent, _stateChangeData) = (stateToChangeTo, stateChangeEvent, stateChangeData);
    }

    public override void Enter()
    {
        base.Enter();
        _stateChangeData.OnEnter();
        _stateWasChanged = false;
        _stateChangeEvent.Invoked += StateChangeTriggered;
    }

    public override void Exit()
    {
        _stateChangeEvent.Invoked -= StateChangeTriggered;
        _stateChangeData.OnExit();
        base.Exit();                                         // raises Exited, which enters the next state
    }

    public override string? Update() => _stateWasChanged ? _stateToChangeTo : base.Update();

    public void StateChangeTriggered() => _stateWasChanged = true;
}

/// <summary>Furniture with doors. Each tap opens or closes them.</summary>
public sealed class MultiStateAnchorProp : Prop
{
    [Authored] private Animator? _animator = null;
    [Authored] private EditModeProp? _editModeProp = null;
    [Authored] private AnimatorParameter _closingTrigger = new("Closing"), _openingTrigger = new("Opening");
    /// <summary>If true, telemetry also counts each tap as an interaction with furniture.</summary>
    [Authored] private bool _isFurniture = false;
    [Authored] private AudioClip? _openingSFX = null, _closingSFX = null;

    private bool _isOpen;

    protected override void OnWake()
    {
        if (_editModeProp == null)
            throw new NullReferenceException("Missing reference to an EditModeProp. Please assign a reference in the Inspector.");
        _editModeProp.OnEditModeTap += ToggleState;
    }

    protected override void OnDestroyed()
    {
        if (_editModeProp is not null) _editModeProp.OnEditModeTap -= ToggleState;
    }

    /// <remarks>
    /// Touches do not call this method. A tap reaches this component through <see cref="EditModeProp.OnEditModeTap"/>.
    /// </remarks>
    public override bool OnTouchBegan(TouchEvent touch)
    {
        ToggleState();
        return base.OnTouchBegan(touch);
    }

    public void ToggleState()
    {
        if (_animator != null)
        {
            _animator.SetTrigger(_isOpen ? _closingTrigger : _openingTrigger);
            if ((_isOpen ? _closingSFX : _openingSFX) is { } sound && !AudioManager.IsInstanceNull)
                AudioManager.Instance.PlaySFX(sound);
        }
        _isOpen = !_isOpen;
        EditModeToggleProp.CountInteraction(_isFurniture);
    }
}

/// <summary>Plays a sound with each tap, and an animation unless the previous one is still playing.</summary>
public class EditModeTapAnimationProp : Component
{
    [Authored] private Animator? _animator = null;
    [Authored] private EditModeProp? _prop = null;
    [Authored] private string _animationTrigger = "";
    [Authored] private AudioClip? _onTapSFX = null;

    protected override void OnFieldsRestored() => _prop ??= Get<EditModeProp>();

    protected override void OnWake()
    {
        if (_prop == null)
            throw new NullReferenceException("Missing reference to an EditModeProp. Please assign a reference in the Inspector.");
        _prop.OnEditModeTap += PlayAnimation;
    }

    protected override void OnDestroyed()
    {
        if (_prop is not null) _prop.OnEditModeTap -= PlayAnimation;
    }

    public virtual void PlayAnimation()
    {
        if (_animator != null && !_animator.InTransition(0) && _animator.Current(0).NormalizedTime >= 1)
            _animator.SetTrigger(_animationTrigger);
        if (_onTapSFX is { } sound && !AudioManager.IsInstanceNull) AudioManager.Instance.PlaySFX(sound);
    }

    public virtual void StopAnimation()
    {
        if (_animator != null) _animator.Stop();
    }
}
