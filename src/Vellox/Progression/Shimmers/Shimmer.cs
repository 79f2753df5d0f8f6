using Kestry.Core;
using Kestry.Rewards;
using Kestry.Tagging;
using Kestry.Vellox.Telemetry;
using Kestry.Vellox.Tokens;
using Kestry.Vellox.WorldMap;

namespace Kestry.Vellox.Progression;

/// <summary>
/// Lies on the ground until the player character touches it. Then it flies into the progress bar at the top of the
/// screen, and counts as one point towards the next gift.
/// </summary>
public sealed class Shimmer : TokenBehaviour
{
    public const string CounterID = "Shimmer";

    /// <summary>Seconds for which a new shimmer is visible before it can be collected.</summary>
    private const double CanCollectShimmerDelayTime = 0.2;

    private static readonly TaggedGameObjectLocator s_locator = new();

    /// <summary>Tag of the object that collects shimmers by touching them: the active player character.</summary>
    [Authored] private Tag _looterTag = ShimmerTags.TokenLooter;
    [Authored] private ShimmerCollectBehaviour? _flight = null;
    private double _shimmerSpawnTime;

    protected override void OnFieldsRestored() => _flight ??= Get<ShimmerCollectBehaviour>();

    protected override void OnEnabled()
    {
        base.OnEnabled();
        _shimmerSpawnTime = Clock.Time;
    }

    protected override void OnDisabled()
    {
        base.OnDisabled();
        IsCollecting = false;
    }

    // ---- Collecting ----

    protected override void OnTriggerEntered(Collider other) => CollectIfTouched(other.Object);
    /// <summary>
    /// Needed if the shimmer appears where the character is already standing: <see cref="OnTriggerEntered"/> is then
    /// called before the shimmer can be collected.
    /// </summary>
    protected override void OnTriggerStayed(Collider other) => CollectIfTouched(other.Object);

    private void CollectIfTouched(SceneObject other)
    {
        if (IsCollecting || Clock.Time - _shimmerSpawnTime < CanCollectShimmerDelayTime) return;
        if (s_locator.GetNearest(_looterTag, Transform.Position) == other) Collect(false);
    }

    /// <summary>
    /// Ends the flight of this shimmer into the shimmer bar early, because the player is leaving the stage.
    /// </summary>
    public void Arrive()
    {
        if (IsCollecting && _flight != null) _flight.Finish();
    }

    // ---- Points ----

    protected override void OnCollectionEnded()
    {
        Earn();
        Object.SetActive(false);
        base.OnCollectionEnded();
    }

    /// <summary>
    /// Adds one point to the counter. While the map is open, a point that would earn a gift is saved for the next
    /// stage, because a gift must not cover the map.
    /// </summary>
    internal static void Earn()
    {
        if (CoreServices.Get<IRewardsService>()?.GetCounter(CounterID) is not { } counter) return;
        if (CoreServices.Get<IShimmerService>() is null) return;
        if (counter.Value + 1 >= counter.Threshold && WorldMapPanel.IsMapOpen)
        {
            PendingShimmer.Add(1);
            return;
        }
        counter.Value++;
        if (CoreServices.Get<TelemetryService>() is not { } telemetry) return;
        telemetry.IncrementIntValue("SESSION_NB_TOKENS", 1);
        telemetry.IncrementIntValue("TOTAL_TOKENS_EARNED", 1);
    }
}
