using Kestry.Timing;
using Kestry.Vellox.Cutscenes;

namespace Kestry.Vellox.Activities;

/// <summary>Waits until its time is up and nobody looks: people don't come and go before the child's eyes.</summary>
internal sealed class UnseenTimer(object owner, Func<Vector3> watched) : AutoTimer(owner, 0)
{
    private const float SecondsToNextLook = 0.5f;

    protected override void OnTimerComplete()
    {
        if (!ScreenVisibility.IsVisible(watched()))
        {
            base.OnTimerComplete();
            return;
        }
        Duration = SecondsToNextLook;
        Start();
    }
}
