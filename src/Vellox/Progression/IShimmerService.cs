namespace Kestry.Vellox.Progression;

/// <summary>The shimmer of a place: what lies on the ground, and the bar that it fills.</summary>
public interface IShimmerService
{
    void SetShimmerBarVisibility(bool visible);
    void OnStageExited();
    /// <summary>Takes away what lies where one of the objects stands.</summary>
    void HandleIntersectingShimmers(List<SceneObject> objectsToCheck);
}

/// <summary>Shows the gifts that were earned.</summary>
public interface IShimmerPayoffService
{
    event Action? PayoffCompleted;
    event Action<IShimmerPayoffService>? PayoffStarted;
    void CompletePayoff(bool shouldClaimUnclaimedLockedReward = true);
    void OnAdventureStageEntered();
    void PausePayoffs(bool pauseActive);
}
