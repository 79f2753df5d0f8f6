namespace Kestry.Vellox.Progression;

/// <summary>The shimmer of a place: what lies on the ground, and the bar that it fills.</summary>
public interface IShimmerService
{
    GroundShimmerManager? GetGroundShimmerManager();
    /// <summary>What lies along the ways rises out of the ground, or sinks into it.</summary>
    void RevealGroundShimmer(bool visible);
    void SetShimmerBarVisibility(bool visible);
    /// <summary>What was on its way into the bar, or would have been soon, counts now.</summary>
    void OnStageExited();
    /// <summary>Takes away what lies where one of the objects stands.</summary>
    void HandleIntersectingShimmers(List<SceneObject> objectsToCheck);
    void HandleIntersectingShimmers(SceneObject objectToCheck);
}
