using Kestry.Timing;

namespace Kestry.Vellox.Activities;

/// <summary>Waits for something in a place, and stands still while the child does not see that.</summary>
public class StageTimer(object? owner, float startTime) : AutoTimer(owner, startTime)
{
    protected override bool IsHeld => !StageVisibility.IsStageVisible;
}
