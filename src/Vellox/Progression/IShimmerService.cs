namespace Kestry.Vellox.Progression;

/// <summary>
/// Controls the shimmer of a stage: the shimmers on the ground, and the bar that is filled by collecting them.
/// </summary>
public interface IShimmerService
{
    GroundShimmerManager? GetGroundShimmerManager();
    /// <summary>Makes the shimmers along the paths rise out of the ground, or sink into it.</summary>
    void RevealGroundShimmer(bool visible);
    void SetShimmerBarVisibility(bool visible);
    /// <summary>
    /// Immediately collects all shimmers that are flying into the bar, or that would soon be collected automatically.
    /// </summary>
    void OnStageExited();
    /// <summary>Destroys all shimmers that overlap one of the objects, or are too close to it.</summary>
    void HandleIntersectingShimmers(List<SceneObject> objectsToCheck);
    void HandleIntersectingShimmers(SceneObject objectToCheck);
}
