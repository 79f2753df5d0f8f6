namespace Kestry.Triggers.Behaviours;

/// <summary>Raises an event for arrow keys and sticks while its object is selected.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class AxisTrigger : Component, IAxisTrigger, IMoveHandler
{
    [Authored] private Listeners<IAxisTrigger, MoveEvent> _axisMoved = new();

    public event Action<IAxisTrigger, MoveEvent> AxisMoved
    {
        add => _axisMoved.Add(value);
        remove => _axisMoved.Remove(value);
    }

    public bool IsEnabled { get => IsActiveAndEnabled; set => Enabled = value; }

    void IMoveHandler.OnMove(MoveEvent e) => _axisMoved.Invoke(this, e);
}

/// <summary>Raises an event when Escape is pressed while its object is selected.</summary>
public sealed class CancellationTrigger : Component, ICancellationTrigger, ICancelHandler
{
    [Authored] private Listeners<ICancellationTrigger, EventData> _cancelled = new();

    public event Action<ICancellationTrigger, EventData> Cancelled
    {
        add => _cancelled.Add(value);
        remove => _cancelled.Remove(value);
    }

    public bool IsEnabled { get => IsActiveAndEnabled; set => Enabled = value; }

    void ICancelHandler.OnCancel(EventData e) => _cancelled.Invoke(this, e);
}

/// <summary>Raises an event when Enter is pressed while its object is selected.</summary>
public sealed class SubmissionTrigger : Component, ISubmissionTrigger, ISubmitHandler
{
    [Authored] private Listeners<ISubmissionTrigger, EventData> _submitted = new();

    public event Action<ISubmissionTrigger, EventData> Submitted
    {
        add => _submitted.Add(value);
        remove => _submitted.Remove(value);
    }

    public bool IsEnabled { get => IsActiveAndEnabled; set => Enabled = value; }

    void ISubmitHandler.OnSubmit(EventData e) => _submitted.Invoke(this, e);
}

/// <summary>Raises an event when a joint on the same object breaks, with the force that broke it.</summary>
public sealed class JointTrigger : Component, IJointTrigger
{
    [Authored] private Listeners<IJointTrigger, float> _broke = new();

    public event Action<IJointTrigger, float> Broke { add => _broke.Add(value); remove => _broke.Remove(value); }

    protected override void OnJointBroke(float force) => _broke.Invoke(this, force);
}

/// <summary>Raises an event at random intervals, the first time immediately.</summary>
/// <remarks>The argument is the length of the last interval in seconds.</remarks>
public sealed class PeriodicTrigger : Component, IPeriodicTrigger
{
    [Authored] private float _minInterval = 0;
    [Authored] private float _maxInterval = 0;
    [Authored] private Listeners<IPeriodicTrigger, float> _intervalElapsed = new();

    private float _interval, _timeElapsed;

    public event Action<IPeriodicTrigger, float> IntervalElapsed
    {
        add => _intervalElapsed.Add(value);
        remove => _intervalElapsed.Remove(value);
    }

    public float MinInterval { get => _minInterval; set => _minInterval = Math.Max(0, value); }
    public float MaxInterval { get => _maxInterval; set => _maxInterval = Math.Max(0, value); }
    public bool IsEnabled { get => IsActiveAndEnabled; set => Enabled = value; }

    protected override void Update()
    {
        _timeElapsed += Clock.Delta;
        if (_interval > _timeElapsed) return;
        _intervalElapsed.Invoke(this, _interval);
        _interval = Dice.Range(_minInterval, _maxInterval);
        _timeElapsed = 0;
    }
}
