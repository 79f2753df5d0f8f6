using Kestry.Characters;
using Kestry.Core;
using Kestry.Tagging;
using Kestry.Timing;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Telemetry;

namespace Kestry.Vellox.Activities;

/// <summary>What a mission pays: a ring of shimmer around the friend whom the child plays. It is made once and pays each time.</summary>
public abstract class ActivityPayoff : IDisposable
{
    public const string ShimmerCircleTag = "ShimmerCircle";

    private static readonly Tag s_shimmerCircleTag = new(ShimmerCircleTag);

    private readonly IActivityMission _owner;
    private readonly float _shimmerMinRadius, _shimmerMaxRadius;
    private readonly TaggedComponentLocator _locator = new();
    private int _promised;                                  // until the ring promises it

    /// <summary>It is over, as far as the mission is concerned; the shimmer comes a moment later.</summary>
    public event Action<IActivityMission>? Completed;

    protected ActivityPayoff(IActivityMission owner, int shimmerDropCount, float shimmerMinRadius, float shimmerMaxRadius)
    {
        (_owner, ShimmerDropCount, _shimmerMinRadius, _shimmerMaxRadius) = (owner, shimmerDropCount, shimmerMinRadius, shimmerMaxRadius);
        ShimmerCircleTimer = new(this, 0);
        ShimmerCircleTimer.Completed += DeployShimmerCircle;
        CoreServices.Get<IActivitiesService>()?.MissionCancelled += PayAtOnce;
    }

    public AutoTimer ShimmerCircleTimer { get; }
    public int ShimmerDropCount { get; set; }

    /// <summary>What is waited for ends with it.</summary>
    public virtual void Dispose()
    {
        ShimmerCircleTimer.Dispose();
        CoreServices.Get<IActivitiesService>()?.MissionCancelled -= PayAtOnce;
        GC.SuppressFinalize(this);
    }

    public void MissionEndPayoff()
    {
        _promised = ShimmerDropCount;
        PendingShimmer.Add(_promised);
        ShimmerCircleTimer.Start();
        InvokeCompleted();
    }

    /// <summary>Without any shimmer.</summary>
    public void InvokeCompleted() => Guard.Raise(Completed, _owner);

    /// <summary>Counts that the mission was done.</summary>
    protected abstract void ActivityCompleteTelemetry();

    /// <param name="tokens">Under which its shimmer is counted.</param>
    /// <param name="completions">And that it was done.</param>
    protected void Count(string tokens, string completions)
    {
        if (CoreServices.Get<TelemetryService>() is not { } telemetry) return;
        telemetry.IncrementIntValue(tokens, ShimmerDropCount);
        telemetry.IncrementIntValue(TelemetryService.SESSION_NB_TOKENS_ACTIVITY, ShimmerDropCount);
        telemetry.IncrementIntValue(completions);
    }

    /// <summary>The child leaves while it runs: whatever is still to be seen of it ends at once.</summary>
    public virtual void CompleteImmediately() => PayAtOnce();

    /// <summary>What would lie around the child in a moment counts now.</summary>
    private void PayAtOnce()
    {
        if (!ShimmerCircleTimer.IsStarted) return;
        ShimmerCircleTimer.Stop();
        ActivityCompleteTelemetry();
        PendingShimmer.Grant(_promised);
    }

    private void DeployShimmerCircle(ITimer timer)
    {
        if (CoreServices.Get<ICharactersService>()?.ActiveCharacter?.SceneObject is not { } friend) return;
        ActivityCompleteTelemetry();
        if (_locator.GetNearest<ShimmerCircle>(s_shimmerCircleTag, Vector3.Zero) is not { } circle) return;
        circle.IsAutoCollectEnabled = true;
        circle.Count = ShimmerDropCount;
        circle.Position = friend.Transform.Position;
        circle.Radius = Dice.Range(_shimmerMinRadius, _shimmerMaxRadius);
        circle.Spawn(null);
        PendingShimmer.Remove(_promised);
    }
}
