namespace Kestry.Vellox.Animations;

/// <summary>Describes an event that is raised when an animator state has reached a certain progress.</summary>
[Known]
public sealed class ProgressionCallbackData
{
    [Authored] public string m_CallBackID = "";
    /// <summary>
    /// The event is raised when the state has played its clip this number of times. For example, 0.5 is the middle of
    /// the first loop, and 1 is its end.
    /// </summary>
    [Authored] public float m_ThresholdRatio;
    /// <summary>If false, the event is raised again in each frame until the state ends.</summary>
    [Authored] public bool m_TriggerOnce = true;
    public bool HasTriggered { get; set; }
}

/// <summary>Raises events when an animator state begins, ends or reaches a certain progress.</summary>
/// <remarks>Adding the same handler twice has no effect.</remarks>
public sealed class AnimationStateBehaviour : StateBehaviour
{
#pragma warning disable IDE1006 // content files use these names
    [Authored] private string m_StateID = "";
    [Authored] private List<ProgressionCallbackData> m_ProgressionCallbackDatas = [];
#pragma warning restore IDE1006

    private Action<string>? _onStateEntered, _onStateExited;
    private Action<string, string, float>? _onProgressionReached;

    public string StateID => m_StateID;

    public event Action<string> OnStateEntered
    {
        add => _onStateEntered = _onStateEntered - value + value;
        remove => _onStateEntered -= value;
    }

    public event Action<string> OnStateExited
    {
        add => _onStateExited = _onStateExited - value + value;
        remove => _onStateExited -= value;
    }

    /// <summary>
    /// The arguments are the ID of the state, the ID of the callback, and how many times the state has played its clip.
    /// </summary>
    public event Action<string, string, float> OnProgressionReached
    {
        add => _onProgressionReached = _onProgressionReached - value + value;
        remove => _onProgressionReached -= value;
    }

    public bool HasCallback(string callbackID) =>
        m_ProgressionCallbackDatas.Exists(data => data.m_CallBackID == callbackID);

    public void CleanUp()
    {
        _onStateEntered = _onStateExited = null;
        _onProgressionReached = null;
    }

    protected override void Enter(Animator animator, StateInfo state, int layer)
    {
        foreach (var data in m_ProgressionCallbackDatas) data.HasTriggered = false;
        Guard.Raise(_onStateEntered, m_StateID);
    }

    protected override void Exit(Animator animator, StateInfo state, int layer) =>
        Guard.Raise(_onStateExited, m_StateID);

    protected override void Update(Animator animator, StateInfo state, int layer)
    {
        if (_onProgressionReached is null) return;
        foreach (var data in m_ProgressionCallbackDatas)
        {
            if (state.NormalizedTime < data.m_ThresholdRatio || data is { m_TriggerOnce: true, HasTriggered: true })
                continue;
            data.HasTriggered = true;
            Guard.Raise(_onProgressionReached, m_StateID, data.m_CallBackID, state.NormalizedTime);
        }
    }
}
