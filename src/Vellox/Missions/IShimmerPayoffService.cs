namespace Kestry.Vellox.Progression;

/// <summary>Shows the gifts that the player has earned.</summary>
public interface IShimmerPayoffService
{
    event Action? PayoffCompleted;
    event Action<IShimmerPayoffService>? PayoffStarted;
    /// <summary>True while a gift covers the stage.</summary>
    bool IsPayoffRunning { get; }
    /// <summary>Ends the current payoff early. The player already owns its gifts.</summary>
    void CompletePayoff();
    void OnAdventureStageEntered();
    /// <summary>Prevents new payoffs, in which the player opens gifts, or allows them again. A payoff that is already running continues.</summary>
    void PausePayoffs(bool pauseActive);
}
