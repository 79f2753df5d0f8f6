namespace Kestry.Vellox.Errands;

/// <summary>A small task for the player.</summary>
public interface IErrand
{
    event Action<IErrand>? Activated;
    event Action<IErrand>? Completed;
    event Action<IErrand>? Deactivated;
    bool IsActive { get; }
    /// <summary>Whether the errand was completed since its last activation.</summary>
    bool IsCompleted { get; }
    /// <summary>The payoff that has to end before the errand counts as completed. Null if there is none.</summary>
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
