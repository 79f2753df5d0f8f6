namespace Kestry.Timing;

/// <summary>Counts down by itself, each frame before everything else is updated, and ends when its owner is gone.</summary>
public class AutoTimer : BaseTimer
{
    private readonly object? _owner;

    public AutoTimer(object? owner, float startTime) : base(startTime)
    {
        _owner = owner;
        TimingPlayerLoop.Updated += UpdateTime;
    }

    /// <summary>Something else than its owner or the pause of the game has it stand still.</summary>
    protected virtual bool IsHeld => false;

    public override void UpdateTime()
    {
        if (EngineObject.IsMissing(_owner))
        {
            Dispose(true);
            return;
        }
        using var turn = new Clock.Scope(_owner);
        if (!IsHeld) base.UpdateTime();
    }

    protected override void Dispose(bool disposing)
    {
        if (Disposed) return;
        base.Dispose(disposing);
        TimingPlayerLoop.Updated -= UpdateTime;
    }
}
