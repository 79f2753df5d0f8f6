using Kestry.Vellox.Locations;

namespace Kestry.Vellox.Markers;

/// <summary>On the picture of a marker that leads to a place: until the child has been there once it is larger than all others, and moves.</summary>
public sealed class FirstVisitHighlight : Component
{
    private const float Size = 1.5f, Swelling = 1.12f, SecondsToSwell = 0.6f;

    [Authored] private string _locationID = "";

    private Tween? _swelling;

    protected override void OnWake()
    {
        if (LocationNotifications.IsVisited(_locationID)) return;
        Object.InParents<Marker>()?.Enlarge(Size);
        _swelling = Transform.ScaleTo(Transform.LocalScale * Swelling, SecondsToSwell).Ease(Ease.InOutSine).Loops(-1, LoopKind.Yoyo);
    }

    protected override void OnDestroyed() => _swelling?.Kill();
}
