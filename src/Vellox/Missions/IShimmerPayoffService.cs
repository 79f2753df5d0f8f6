namespace Kestry.Vellox.Progression;

/// <summary>Shows the gifts that were earned.</summary>
public interface IShimmerPayoffService
{
    event Action? PayoffCompleted;
    event Action<IShimmerPayoffService>? PayoffStarted;
    /// <summary>A gift lies over the place.</summary>
    bool IsPayoffRunning { get; }
    /// <summary>The one that is running ends early. Its gifts are owned already.</summary>
    void CompletePayoff();
    void OnAdventureStageEntered();
    /// <summary>Meanwhile none begins; one that is running goes on.</summary>
    void PausePayoffs(bool pauseActive);
}
