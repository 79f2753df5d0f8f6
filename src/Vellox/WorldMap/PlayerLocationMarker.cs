using Kestry.Characters;
using Kestry.Core;
using Kestry.Theatre;

namespace Kestry.Vellox.WorldMap;

/// <summary>
/// Marks the player's location on the map with the face of the player character, which hops from time to time.
/// </summary>
public sealed class PlayerLocationMarker : Component
{
    private const float HopHeight = 20, HopDuration = 0.8f, HopPause = 1.4f;

    [Authored] private WorldMapButton[] _places = [];
    [Authored] private Image? _face = null;
    /// <summary>Position of this marker relative to the map button of the player's location.</summary>
    [Authored] private Vector3 _spot = default;

    private Tween? _hop;
    private float _secondsUntilHop = HopPause;

    protected override void OnWake()
    {
        var stage = CoreServices.Get<ITheatreService>()?.ActiveStage as Theatre.Stage;
        var currentButton = stage is null ? null : Array.Find(_places, button => button.LocationID == stage.Name);
        var character = CoreServices.Get<ICharactersService>()?.ActiveCharacter;
        var face = character is null ? null : Resources.Load<Sprite>($"Sprites/Friends/{character.ID}");
        Object.SetActive(currentButton is not null && face is not null);
        if (currentButton is null || face is null) return;
        _face!.Sprite = face;
        Transform.SetParent(currentButton.Transform, false);
        Transform.LocalPosition = _spot;
    }

    protected override void OnDestroyed() => _hop?.Kill();

    protected override void Update()
    {
        if ((_secondsUntilHop -= Clock.Delta) > 0) return;
        _secondsUntilHop = HopDuration + HopPause;
        _hop = Transform.JumpLocalTo(_spot, HopHeight, 2, HopDuration);
    }
}
