using Kestry.Characters;
using Kestry.Core;
using Kestry.TouchInput;
using Kestry.Vellox.Props;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Dollhouse.UI;

/// <summary>Moves each prop from its tray to the finger that has taken it out, as soon as it has loaded.</summary>
/// <remarks>From then on, a prop is dragged as if it had been picked up in the room.</remarks>
public sealed class EditModePropDragHandler : Component
{
    /// <summary>A prop on its way from a tray into the room.</summary>
    /// <param name="touch">Null if the player has only tapped the prop.</param>
    private sealed class CarriedProp(EditModePropProxy proxy, CarryingTouch? touch, Action returnToTray)
    {
        public readonly EditModePropProxy Proxy = proxy;
        public readonly CarryingTouch? Touch = touch;
        public readonly Action ReturnToTray = returnToTray;
        public EditModeProp? Prop;                           // null until the prop has loaded
        public TouchEvent LastMove;
        public bool IsOver;
    }

    [Authored] private EditModeDragHandler? _finger = null;

    private readonly List<CarriedProp> _carriedProps = [];

    /// <summary>Raised when a prop has loaded and is in position. The player may still be dragging it.</summary>
    public event Action<EditModeProp>? OnPropLoaded;

    /// <param name="e">
    /// The event that dragged the prop out of its tray. If this is null, the player has only tapped the prop, and it is
    /// placed in the centre.
    /// </param>
    /// <param name="returnToTray">Called if the prop can't be loaded, or if edit mode ends before that.</param>
    public void Carry(EditModePropProxy proxy, PointerEvent? e, Action returnToTray) =>
        _carriedProps.Add(new(proxy, e is null ? null : _finger!.Follow(e), returnToTray));

    /// <summary>Returns whether the prop is still loading, or is being dragged.</summary>
    public bool IsCarrying(EditModePropProxy proxy) => _carriedProps.Exists(carried => carried.Proxy == proxy);

    /// <summary>Returns the props that are still loading to their trays, because edit mode has ended.</summary>
    public void Cancel()
    {
        foreach (var carried in _carriedProps)
            if (carried.Prop is null) ReturnToTray(carried);
    }

    private static void ReturnToTray(CarriedProp carried)
    {
        if (carried.IsOver) return;
        carried.IsOver = true;
        carried.ReturnToTray();
    }

    protected override void LateUpdate()
    {
        for (int i = 0; i < _carriedProps.Count; i++) Continue(_carriedProps[i]);
        _carriedProps.RemoveAll(static carried => carried.IsOver);
    }

    private void Continue(CarriedProp carried)
    {
        if (carried.IsOver) return;
        if (carried.Prop is not null) Follow(carried, carried.Prop);
        else if (carried.Proxy == null || carried.Proxy.HasFailed) ReturnToTray(carried);
        else if (carried.Proxy.Prop is { IsActiveAndEnabled: true } loaded) Begin(carried, loaded);
    }

    private void Begin(CarriedProp carried, EditModeProp prop)
    {
        var (proxy, camera) = (carried.Proxy, Camera.Main!);
        var touch = carried.Touch?.LastEvent ?? new(0, camera.PixelRect.Center, default, 0, 1, TouchPhase.Moved);
        (prop.Transform.LocalPosition, prop.Transform.LocalRotation) = (Vector3.Zero, Quaternion.Identity);
        proxy.Transform.Position = FindFloor(camera, touch.Position);
        // Simulate a touch that begins at the foot of the prop and then moves to the current position of the finger.
        // This puts the foot under the finger.
        var foot = camera.WorldToScreen(proxy.Transform.Position).XY();
        prop.SimulateOnTouchBegan(touch with { Position = foot, Phase = TouchPhase.Began });
        prop.SimulateOnTouchMoved(touch);
        (carried.Prop, carried.LastMove) = (prop, touch);
        if (prop.Get<ICharacter>() is { } character) SetPlayerCharacter(character);
        Guard.Raise(OnPropLoaded, prop);
        if (carried.Touch is null or { HasEnded: true }) Release(carried, prop, touch);
    }

    /// <summary>The player has taken a character out of its tray.</summary>
    /// <remarks>From now on, this is the active character, even after the player has left the room.</remarks>
    private static void SetPlayerCharacter(ICharacter character)
    {
        StageCharacterManager.LastSelectedCharacterId = character.ID;
        if (CoreServices.Get<ICharactersService>() is { } characters) characters.ActiveCharacter = character;
    }

    /// <summary>Returns the point of the room's floor that is nearest to a point of the screen.</summary>
    internal static Vector3 FindFloor(Camera camera, Vector2 point)
    {
        if (EditModeDragHandler.GetTouchWorldPosition(point) is { } floor) return floor;
        var ray = camera.ScreenRay(point);
        // The finger may be on a tray, at a point of the screen where the room has no floor. Use the nearest walkable
        // point instead.
        var below = ray.Intersects(new Plane(Vector3.UnitY, 0), out float distance) ? ray.At(distance) : default;
        return Navigation.Nearest(below, float.MaxValue, Navigation.AllAreas, out var ground) ? ground.Point : below;
    }

    private static void Follow(CarriedProp carried, EditModeProp prop)
    {
        var touch = carried.Touch!.LastEvent;
        // Put down or removed in the meantime.
        if (prop == null || prop.TouchId != touch.FingerId) carried.IsOver = true;
        else if (carried.Touch.HasEnded) Release(carried, prop, touch);
        else if (touch != carried.LastMove) prop.SimulateOnTouchMoved(carried.LastMove = touch);
    }

    private static void Release(CarriedProp carried, EditModeProp prop, TouchEvent touch)
    {
        carried.IsOver = true;
        if (carried.Touch is { HasLeftTrays: false } && touch.Phase == TouchPhase.Canceled)
        {
            prop.ReturnToInventory();                        // a hand has only rested on the tray
            prop.SimulateOnTouchEnded(touch);
            CoreServices.Get<IDollhouseService>()!.OnDragEnded(false);
            return;
        }
        if (carried.Touch is null or { HasLeftTrays: false })
        {
            // The prop was tapped in its tray, or released before the finger had left the trays.
            // The trays are now shown again and could cover the prop, so place it in the centre of the screen.
            touch = touch with { Position = Camera.Main!.PixelRect.Center };
            prop.IsAutoPlaced = true;
            prop.SimulateOnTouchMoved(touch);
        }
        prop.SimulateOnTouchEnded(touch with { Phase = TouchPhase.Ended });
    }
}
