using Kestry.Tracing;
using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Minigames.FlightShow;

/// <summary>The narrator while the player draws an aerobatic figure.</summary>
/// <remarks>
/// With each reminder, and after each touch that has not completed the figure, a pointer also shows how to draw it. So
/// children who don't understand the narrator can play, too.
/// </remarks>
public sealed class TracingNarration : Narration
{
    protected override Tween Wobble(Transform target) =>
        Object.Need<TracingHandler>().DemonstratePath() ?? base.Wobble(target);
}
