using Kestry.Characters;
using Kestry.Core;
using Kestry.Tagging;
using Kestry.Timing;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Telemetry;

namespace Kestry.Vellox.Activities;

/// <summary>
/// Rewards the player for a mission with a ring of shimmer around the player character. If the mission is repeated, the
/// same instance is used again.
/// </summary>
/// <remarks>Each shimmer that the player collects counts as one point towards the next gift.</remarks>
public abstract class ActivityPayoff : IDisposable
{
    public const string ShimmerCircleTag = "ShimmerCircle";

    private static readonly Tag s_shimmerCircleTag = new(ShimmerCircleTag);

    private readonly IActivityMission _owner;
    private readonly float _shimmerMinRadius, _shimmerMaxRadius;
    private readonly TaggedComponentLocator _locator = new();
    // Number of shimmers that have not appeared in the stage yet; if the player leaves before that, PendingShimmer
    // keeps them for the next stage.
    private int _pendingCount;

    protected ActivityPayoff(
        IActivityMission owner, int shimmerDropCount, float shimmerMinRadius, float shimmerMaxRadius)
    {
        _owner = owner;
        ShimmerDropCount = shimmerDropCount;
        _shimmerMinRadius = shimmerMinRadius;
        _shimmerMaxRadius = shimmerMaxRadius;
        ShimmerCircleTimer = new(this, 0);
        ShimmerCircleTimer.Completed += DeployShimmerCircle;
        CoreServices.Get<IActivitiesService>()?.MissionCancelled += GrantImmediately;
    }

    /// <summary>Raised when the mission can leave its <see cref="PayoffState"/>.</summary>
    /// <remarks>The shimmers for the player may appear a moment later.</remarks>
    public event Action<IActivityMission>? Completed;

    public AutoTimer ShimmerCircleTimer { get; }
    public int ShimmerDropCount { get; set; }

    /// <summary>Cancels the ring of shimmer if it has not appeared yet.</summary>
    public virtual void Dispose()
    {
        ShimmerCircleTimer.Dispose();
        CoreServices.Get<IActivitiesService>()?.MissionCancelled -= GrantImmediately;
        GC.SuppressFinalize(this);
    }

    public void MissionEndPayoff()
    {
        _pendingCount = ShimmerDropCount;
        PendingShimmer.Add(_pendingCount);
        ShimmerCircleTimer.Start();
        InvokeCompleted();
    }

    /// <summary>Completes the payoff without creating any shimmers for the player to collect.</summary>
    public void InvokeCompleted() => Guard.Raise(Completed, _owner);

    /// <summary>Updates the telemetry counters for a completed mission.</summary>
    protected abstract void ActivityCompleteTelemetry();

    /// <param name="shimmerCounter">Name of the telemetry counter for the shimmer from missions of this kind.</param>
    /// <param name="missionCounter">Name of the telemetry counter for completed missions of this kind.</param>
    protected void Count(string shimmerCounter, string missionCounter)
    {
        if (CoreServices.Get<TelemetryService>() is not { } telemetry) return;
        telemetry.IncrementIntValue(shimmerCounter, ShimmerDropCount);
        telemetry.IncrementIntValue(TelemetryService.SESSION_NB_TOKENS_ACTIVITY, ShimmerDropCount);
        telemetry.IncrementIntValue(missionCounter);
    }

    /// <summary>Called when the player leaves the stage during the payoff.</summary>
    /// <remarks>Ends all animations and grants the shimmer without them.</remarks>
    public virtual void CompleteImmediately() => GrantImmediately();

    /// <summary>
    /// If the ring of shimmer has not appeared yet, cancels it and adds the shimmer directly to the player's shimmer
    /// bar.
    /// </summary>
    private void GrantImmediately()
    {
        if (!ShimmerCircleTimer.IsStarted) return;
        ShimmerCircleTimer.Stop();
        ActivityCompleteTelemetry();
        PendingShimmer.Grant(_pendingCount);
    }

    private void DeployShimmerCircle(ITimer timer)
    {
        if (CoreServices.Get<ICharactersService>()?.ActiveCharacter?.SceneObject is not { } character) return;
        ActivityCompleteTelemetry();
        if (_locator.GetNearest<ShimmerCircle>(s_shimmerCircleTag, Vector3.Zero) is not { } circle) return;
        circle.IsAutoCollectEnabled = true;
        circle.Count = ShimmerDropCount;
        circle.Position = character.Transform.Position;
        circle.Radius = Dice.Range(_shimmerMinRadius, _shimmerMaxRadius);
        circle.Spawn(null);
        PendingShimmer.Remove(_pendingCount);
    }
}
