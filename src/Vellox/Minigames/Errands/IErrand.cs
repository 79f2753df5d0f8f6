namespace Kestry.Vellox.Errands;

/// <summary>Something small that a child is asked to do.</summary>
public interface IErrand
{
    event Action<IErrand>? Activated;
    event Action<IErrand>? Completed;
    event Action<IErrand>? Deactivated;
    bool IsActive { get; }
    /// <summary>Since it was last activated.</summary>
    bool IsCompleted { get; }
    /// <summary>Is seen to its end before the errand counts as completed.</summary>
    IErrandPayoff? Payoff { get; }
    void Activate();
    void Complete();
    void Deactivate();
}

public interface IErrandPayoff
{
    event Action<IErrandPayoff>? Ended;
    void Activate();
}
