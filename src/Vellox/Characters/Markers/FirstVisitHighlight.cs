using Kestry.Vellox.Locations;

namespace Kestry.Vellox.Markers;

/// <summary>
/// Makes the signpost to a location larger than the other signposts, and lets it pulsate, until the player has visited
/// that location.
/// </summary>
public sealed class FirstVisitHighlight : Component
{
    private const float Scale = 2, PulseScale = 1.12f, PulseDuration = 0.6f;

    [Authored] private string _locationID = "";

    private Tween? _pulse;

    protected override void OnWake()
    {
        if (LocationNotifications.IsVisited(_locationID)) return;
        Object.InParents<Marker>()?.Enlarge(Scale);
        var growth = Transform.ScaleTo(Transform.LocalScale * PulseScale, PulseDuration);
        _pulse = growth.Ease(Ease.InOutSine).Loops(-1, LoopKind.Yoyo);
    }

    protected override void OnDestroyed() => _pulse?.Kill();
}
