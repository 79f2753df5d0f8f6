using Kestry.Core;
using Kestry.Rewards;
using Kestry.Tagging;
using Kestry.Vellox.Telemetry;
using Kestry.Vellox.Tokens;
using Kestry.Vellox.WorldMap;

namespace Kestry.Vellox.Progression;

/// <summary>Lies there until the child's friend runs into it, flies into the bar, and is a point towards the next gift.</summary>
public sealed class Shimmer : TokenBehaviour
{
    public const string CounterID = "Shimmer";

    /// <summary>Seconds in which it can be seen before it can be taken.</summary>
    private const double CanCollectShimmerDelayTime = 0.2;

    private static readonly TaggedGameObjectLocator s_locator = new();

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

    // ---- It is taken ----

    protected override void OnTriggerEntered(Collider other) => Touch(other.Object);
    /// <summary>Who stood there already when it came meets it no second time.</summary>
    protected override void OnTriggerStayed(Collider other) => Touch(other.Object);

    private void Touch(SceneObject other)
    {
        if (!IsCollecting && Clock.Time - _shimmerSpawnTime >= CanCollectShimmerDelayTime && s_locator.GetNearest(_looterTag, Transform.Position) == other) Collect(false);
    }

    /// <summary>There is no time left for the rest of its flight.</summary>
    public void Arrive()
    {
        if (IsCollecting && _flight != null) _flight.Finish();
    }

    // ---- It counts ----

    protected override void OnCollectionEnded()
    {
        Earn();
        Object.SetActive(false);
        base.OnCollectionEnded();
    }

    /// <summary>The map must not be covered by a gift: a point that would bring one while it is open waits for the next place.</summary>
    internal static void Earn()
    {
        if (CoreServices.Get<IRewardsService>()?.GetCounter(CounterID) is not { } counter || CoreServices.Get<IShimmerService>() is null) return;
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
