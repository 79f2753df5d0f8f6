using Kestry.Timing;
using Kestry.Vellox.Cutscenes;

namespace Kestry.Vellox.Activities;

/// <summary>
/// Completes when the time is up and the given position is not on the screen, so that NPCs do not appear or vanish in
/// view of the player.
/// </summary>
internal sealed class UnseenTimer(object owner, Func<Vector3> getPosition) : AutoTimer(owner, 0)
{
    private const float SecondsBetweenChecks = 0.5f;

    protected override void OnTimerComplete()
    {
        if (!ScreenVisibility.IsVisible(getPosition()))
        {
            base.OnTimerComplete();
            return;
        }
        Duration = SecondsBetweenChecks;
        Start();
    }
}
