namespace Kestry.Vellox.Progression;

/// <summary>Shows the gifts that the player has earned.</summary>
public interface IShimmerPayoffService
{
    event Action? PayoffCompleted;
    event Action<IShimmerPayoffService>? PayoffStarted;
    /// <summary>True while the player opens a gift, which is shown in front of the stage.</summary>
    bool IsPayoffRunning { get; }
    /// <summary>Ends the current payoff early. The player already owns its gifts.</summary>
    void CompletePayoff();
    void OnAdventureStageEntered();
    /// <summary>
    /// If true, no gifts are presented to the player until this is called with false. A gift that is already being
    /// presented is not affected.
    /// </summary>
    void PausePayoffs(bool pauseActive);
}
