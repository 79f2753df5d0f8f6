using Kestry.Characters;
using Kestry.Core;
using Kestry.Theatre;

namespace Kestry.Vellox.WorldMap;

/// <summary>Shows where the child is: the face of whom they play hops there.</summary>
public sealed class PlayerLocationMarker : Component
{
    private const float HopHeight = 20, HopDuration = 0.8f, Rest = 1.4f;

    [Authored] private WorldMapButton[] _places = [];
    [Authored] private Image? _face = null;
    /// <summary>In the picture of a place.</summary>
    [Authored] private Vector3 _spot = default;

    private Tween? _hop;
    private float _untilHop = Rest;

    protected override void OnWake()
    {
        var here = CoreServices.Get<ITheatreService>()?.ActiveStage is Theatre.Stage stage ? Array.Find(_places, place => place.LocationID == stage.Name) : null;
        var face = CoreServices.Get<ICharactersService>()?.ActiveCharacter is { } friend ? Resources.Load<Sprite>($"Sprites/Friends/{friend.ID}") : null;
        Object.SetActive(here is not null && face is not null);
        if (here is null || face is null) return;
        _face!.Sprite = face;
        Transform.SetParent(here.Transform, false);
        Transform.LocalPosition = _spot;
    }

    protected override void OnDestroyed() => _hop?.Kill();

    protected override void Update()
    {
        if ((_untilHop -= Clock.Delta) > 0) return;
        _untilHop = HopDuration + Rest;
        _hop = Transform.JumpLocalTo(_spot, HopHeight, 2, HopDuration);
    }
}
