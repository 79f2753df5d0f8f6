using Kestry.Core;
using Kestry.Audio;
using Kestry.Vellox.Telemetry;

namespace Kestry.Vellox.Props;

/// <summary>What is so in one state of a thing: what is seen, what runs, and what is heard and seen once when it begins.</summary>
[Known]
public sealed class EditModeTogglePropStateData
{
    [Authored] private List<SceneObject> _objectsToShow = [], _objectsToHide = [];
    [Authored] private List<Component> _behavioursToEnable = [];
    [Authored] private Animator? _animator = null;
    [Authored] private string _enterTrigger = "", _exitTrigger = "";
    [Authored] private List<ParticleSystem> _particlesToPlay = [];
    [Authored] private AudioClip? _particlePlayedSFX = null;

    public void OnEnter()
    {
        foreach (var shown in _objectsToShow) shown.SetActive(true);
        foreach (var hidden in _objectsToHide) hidden.SetActive(false);
        if (_enterTrigger.Length > 0) _animator?.SetTrigger(_enterTrigger);
        foreach (var behaviour in _behavioursToEnable) behaviour.Enabled = true;
        foreach (var particles in _particlesToPlay) particles.Play();
        if (_particlePlayedSFX is { } sound && !AudioManager.IsInstanceNull) AudioManager.Instance.PlaySFX(sound);
    }

    public void OnExit()
    {
        if (_exitTrigger.Length > 0) _animator?.SetTrigger(_exitTrigger);
        foreach (var behaviour in _behavioursToEnable) behaviour.Enabled = false;
    }
}

/// <summary>Goes on to its next state with each tap, and from the last one back to the first. In that one it is whenever the room begins.</summary>
public sealed class EditModeToggleProp : Component
{
    [Authored] private List<EditModeTogglePropStateData> _togglePropStateDatas = [];
    [Authored] private bool _isFurniture = false;

    private int _state;

    protected override void OnWake()
    {
        Object.Need<EditModeProp>().OnEditModeTap += PropTapped;
        _togglePropStateDatas.FirstOrDefault()?.OnEnter();
    }

    public void PropTapped()
    {
        CountInteraction(_isFurniture);
        if (_togglePropStateDatas.Count < 2) return;
        _togglePropStateDatas[_state].OnExit();
        _state = (_state + 1) % _togglePropStateDatas.Count;
        _togglePropStateDatas[_state].OnEnter();
    }

    internal static void CountInteraction(bool isFurniture)
    {
        if (CoreServices.Get<TelemetryService>() is not { } telemetry) return;
        telemetry.IncrementIntValue(TelemetryService.TOTAL_NB_DH_PROP_INTERACTIONS);
        telemetry.IncrementIntValue(TelemetryService.SESSION_NB_DH_PROP_INTERACTIONS);
        if (isFurniture) telemetry.FurnitureInteractionCount++;
    }
}

/// <summary>Furniture with doors. A tap opens or closes it.</summary>
public sealed class MultiStateAnchorProp : Component
{
    [Authored] private Animator? _animator = null;
    [Authored] private string _closingTrigger = "Closing", _openingTrigger = "Opening";
    [Authored] private AudioClip? _openingSFX = null, _closingSFX = null;

    private bool _isOpen;

    protected override void OnWake() => Object.Need<EditModeProp>().OnEditModeTap += ToggleState;

    private void ToggleState()
    {
        _isOpen = !_isOpen;
        _animator?.SetTrigger(_isOpen ? _openingTrigger : _closingTrigger);
        if ((_isOpen ? _openingSFX : _closingSFX) is { } sound && !AudioManager.IsInstanceNull) AudioManager.Instance.PlaySFX(sound);
        EditModeToggleProp.CountInteraction(isFurniture: true);
    }
}

/// <summary>Sounds at each tap, and moves if it is not moving still.</summary>
public sealed class EditModeTapAnimationProp : Component
{
    [Authored] private Animator? _animator = null;
    [Authored] private string _animation = "";
    [Authored] private AudioClip? _onTapSFX = null;

    protected override void OnWake() => Object.Need<EditModeProp>().OnEditModeTap += PlayAnimation;

    private void PlayAnimation()
    {
        if (_animator is { } animator && (!animator.Current(0).Is(_animation) || animator.Current(0).NormalizedTime >= 1)) animator.Play(_animation, 0);
        if (_onTapSFX is { } sound && !AudioManager.IsInstanceNull) AudioManager.Instance.PlaySFX(sound);
    }
}
