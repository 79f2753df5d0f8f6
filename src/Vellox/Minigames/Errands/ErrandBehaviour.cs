namespace Kestry.Vellox.Errands;

/// <summary>An errand that is attached to an object. The object is only active while the errand is active.</summary>
public class ErrandBehaviour<TErrand> : Component, IErrand where TErrand : IErrand, new()
{
    private readonly TErrand _errand = new();

    public event Action<IErrand>? Activated;
    public event Action<IErrand>? Completed;
    public event Action<IErrand>? Deactivated;

    public bool IsActive => _errand.IsActive;
    public bool IsCompleted => _errand.IsCompleted;
    public IErrandPayoff? Payoff => _errand.Payoff;

    public void Activate()
    {
        // The first activation runs OnWake, which subscribes to the events of the errand.
        Object.SetActive(true);
        _errand.Activate();
    }

    public void Complete() => _errand.Complete();
    public void Deactivate() => _errand.Deactivate();

    protected override void OnWake()
    {
        _errand.Activated += OnActivated;
        _errand.Completed += OnCompleted;
        _errand.Deactivated += OnDeactivated;
        Object.SetActive(false);
    }

    protected override void OnDestroyed()
    {
        _errand.Activated -= OnActivated;
        _errand.Completed -= OnCompleted;
        _errand.Deactivated -= OnDeactivated;
    }

    private void OnActivated(IErrand errand)
    {
        ArgumentNullException.ThrowIfNull(errand);
        Object.SetActive(true);
        Guard.Raise(Activated, this);
    }

    private void OnCompleted(IErrand errand)
    {
        ArgumentNullException.ThrowIfNull(errand);
        Guard.Raise(Completed, this);
    }

    private void OnDeactivated(IErrand errand)
    {
        ArgumentNullException.ThrowIfNull(errand);
        Object.SetActive(false);
        Guard.Raise(Deactivated, this);
    }
}

public class ErrandBehaviour : ErrandBehaviour<Errand>;
