using Kestry.Timing;

namespace Kestry.Vellox.Activities;

/// <summary>A timer that pauses while the player cannot see the stage.</summary>
public class StageTimer(object? owner, float seconds) : AutoTimer(owner, seconds)
{
    protected override bool IsHeld => !StageVisibility.IsStageVisible;
}
