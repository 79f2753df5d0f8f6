namespace Kestry.Timing;

/// <summary>Counts down automatically, before all other updates of a frame.</summary>
/// <remarks>Disposes itself when its owner has been destroyed.</remarks>
public class AutoTimer : BaseTimer
{
    private readonly object? _owner;

    public AutoTimer(object? owner, float startTime) : base(startTime)
    {
        _owner = owner;
        TimingPlayerLoop.Updated += UpdateTime;
    }

    /// <summary>
    /// Derived classes can return true to halt the countdown for a reason of their own, in addition to
    /// <see cref="BaseTimer.IsPaused"/>.
    /// </summary>
    protected virtual bool IsHeld => false;

    public override void UpdateTime()
    {
        if (EngineObject.IsMissing(_owner))
        {
            Dispose(true);
            return;
        }
        using var scope = new Clock.Scope(_owner);
        if (!IsHeld) base.UpdateTime();
    }

    protected override void Dispose(bool disposing)
    {
        if (Disposed) return;
        base.Dispose(disposing);
        TimingPlayerLoop.Updated -= UpdateTime;
    }
}
