namespace Kestry.Vellox.Errands;

/// <summary>A small task. Can also be completed without having been activated.</summary>
[Known]
public class Errand : IErrand
{
    public event Action<IErrand>? Activated;
    public event Action<IErrand>? Completed;
    public event Action<IErrand>? Deactivated;

    public bool IsActive { get; private set; }
    public bool IsCompleted { get; private set; }
    public virtual IErrandPayoff? Payoff => null;

    public void Activate()
    {
        (IsActive, IsCompleted) = (true, false);
        OnActivated();
    }

    public void Complete()
    {
        if (Payoff is not { } payoff)
        {
            OnCompleted();
            return;
        }
        payoff.Ended -= OnPayoffEnded;
        payoff.Ended += OnPayoffEnded;
        payoff.Activate();
    }

    public void Deactivate()
    {
        IsActive = false;
        OnDeactivated();
    }

    protected virtual void OnActivated() => Guard.Raise(Activated, this);

    protected virtual void OnCompleted()
    {
        IsCompleted = true;
        Guard.Raise(Completed, this);
        // False if a handler of Completed has activated the errand again.
        if (IsCompleted) Deactivate();
    }

    protected virtual void OnDeactivated() => Guard.Raise(Deactivated, this);

    private void OnPayoffEnded(IErrandPayoff payoff)
    {
        ArgumentNullException.ThrowIfNull(payoff);
        payoff.Ended -= OnPayoffEnded;
        OnCompleted();
    }
}
