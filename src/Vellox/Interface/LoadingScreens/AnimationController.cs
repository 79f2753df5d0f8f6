namespace Kestry.Vellox.Animations;

/// <summary>
/// Controls an animator with one trigger at a time, and forwards the events of its states. Adding the same handler
/// twice has no effect.
/// </summary>
public sealed class AnimationController : Component
{
#pragma warning disable IDE1006 // content files use this name
    [Authored] private Animator? m_Animator = null;
#pragma warning restore IDE1006

    private string _previousTrigger = "";
    private AnimationStateBehaviour[] _animationBehaviours = [];
    private Action<string>? _onAnimationEntered, _onAnimationExited;
    private Action<string, string, float>? _onAnimationProgressionReached;

    public event Action<string> OnAnimationEntered
    {
        add => _onAnimationEntered = _onAnimationEntered - value + value;
        remove => _onAnimationEntered -= value;
    }

    public event Action<string> OnAnimationExited
    {
        add => _onAnimationExited = _onAnimationExited - value + value;
        remove => _onAnimationExited -= value;
    }

    /// <summary>Has the same arguments as <see cref="AnimationStateBehaviour.OnProgressionReached"/>.</summary>
    public event Action<string, string, float> OnAnimationProgressionReached
    {
        add => _onAnimationProgressionReached = _onAnimationProgressionReached - value + value;
        remove => _onAnimationProgressionReached -= value;
    }

    public Animator? Animator { get => m_Animator; set => m_Animator = value; }
    public bool HasInitialized { get; private set; }

    public bool KeepAnimatorControllerStateOnDisable
    {
        get => m_Animator is { KeepStateOnDisable: true };
        set
        {
            if (m_Animator != null) m_Animator.KeepStateOnDisable = value;
        }
    }

    public void Initialize()
    {
        if (HasInitialized) return;
        HasInitialized = true;
        InitializeAnimationBehaviours();
    }

    public void CleanUp()
    {
        _onAnimationEntered = _onAnimationExited = null;
        _onAnimationProgressionReached = null;
        UnsubscribeFromBehaviours();
        HasInitialized = false;
    }

    // ---- Control ----

    public void SetTrigger(string name)
    {
        if (!HasInitialized || m_Animator == null) return;
        ResetPreviousTrigger();
        m_Animator.SetTrigger(name);
        _previousTrigger = name;
    }

    public void PlayState(string name)
    {
        if (!HasInitialized || m_Animator == null) return;
        ResetAllTriggers();
        m_Animator.Play(name);
    }

    public void ResetAllTriggers()
    {
        if (m_Animator == null) return;
        foreach (var parameter in m_Animator.Parameters)
            if (parameter.Kind == ParameterKind.Trigger) m_Animator.ResetTrigger(parameter.Name);
    }

    public void ResetPreviousTrigger()
    {
        if (_previousTrigger.Length > 0 && m_Animator != null) m_Animator.ResetTrigger(_previousTrigger);
    }

    public void SetBool(string id, bool value) => m_Animator?.SetBool(id, value);
    public void SetFloat(string id, float value) => m_Animator?.SetFloat(id, value);
    public void SetLayerWeight(int index, float weight) => m_Animator?.SetWeight(index, weight);

    public void SetAnimatorEnabled(bool value)
    {
        if (m_Animator != null) m_Animator.Enabled = value;
    }

    // ---- Events of the states ----

    protected override void OnEnabled()
    {
        if (HasInitialized) InitializeAnimationBehaviours();
    }

    private void InitializeAnimationBehaviours()
    {
        UnsubscribeFromBehaviours();
        if (m_Animator == null) return;
        _animationBehaviours = m_Animator.Behaviours<AnimationStateBehaviour>();
        foreach (var behaviour in _animationBehaviours)
        {
            behaviour.OnStateEntered += RaiseEntered;
            behaviour.OnStateExited += RaiseExited;
            behaviour.OnProgressionReached += RaiseProgressionReached;
        }
    }

    private void UnsubscribeFromBehaviours()
    {
        foreach (var behaviour in _animationBehaviours)
        {
            behaviour.OnStateEntered -= RaiseEntered;
            behaviour.OnStateExited -= RaiseExited;
            behaviour.OnProgressionReached -= RaiseProgressionReached;
        }
        _animationBehaviours = [];
    }

    private void RaiseEntered(string id) => Guard.Raise(_onAnimationEntered, id);
    private void RaiseExited(string id) => Guard.Raise(_onAnimationExited, id);
    private void RaiseProgressionReached(string id, string callback, float time) =>
        Guard.Raise(_onAnimationProgressionReached, id, callback, time);
}
