namespace Kestry.Vellox.Errands;

/// <summary>A small task for the player, such as finding a duck.</summary>
public interface IErrand
{
    event Action<IErrand>? Activated;
    event Action<IErrand>? Completed;
    event Action<IErrand>? Deactivated;
    bool IsActive { get; }
    /// <summary>Whether the errand was completed since its last activation.</summary>
    bool IsCompleted { get; }
    /// <summary>
    /// The payoff that <see cref="Complete"/> starts. The errand only counts as completed when the payoff has ended.
    /// Null if there is no payoff.
    /// </summary>
    IErrandPayoff? Payoff { get; }
    void Activate();
    void Complete();
    void Deactivate();
}

/// <summary>Shows the result of an errand, for example with an animation.</summary>
/// <remarks>Has to raise <see cref="Ended"/> when it is over.</remarks>
public interface IErrandPayoff
{
    event Action<IErrandPayoff>? Ended;
    void Activate();
}
