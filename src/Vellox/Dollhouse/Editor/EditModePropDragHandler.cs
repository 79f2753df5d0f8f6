using Kestry.Characters;
using Kestry.Core;
using Kestry.TouchInput;
using Kestry.Vellox.Props;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Dollhouse.UI;

/// <summary>Moves a prop from its tray to the finger when the prop has loaded.</summary>
/// <remarks>From then on, it is dragged like a prop picked up in the room.</remarks>
public sealed class EditModePropDragHandler : Component
{
    [Authored] private EditModeDragHandler? _finger = null;

    private EditModePropProxy? _loadingProxy;
    private EditModeProp? _draggedProp;
    private TouchEvent _lastMove;
    private bool _spawnAtCenterCamera;

    /// <summary>Raised when the prop has loaded and is in position. The player may still be dragging it.</summary>
    public event Action<EditModeProp>? OnPropLoaded;
    /// <summary>Raised when the prop could not be loaded, or when edit mode ended before the prop had loaded.</summary>
    public event Action<EditModePropProxy>? PropFailed;

    public bool IsBusy => _loadingProxy is not null || _draggedProp is not null;

    private static IDollhouseService? Room => CoreServices.Get<IDollhouseService>();

    /// <param name="e">
    /// The event that dragged the prop out of its tray. If this is null, the player has only tapped the prop, and it is
    /// placed in the centre.
    /// </param>
    public void Carry(EditModePropProxy proxy, PointerEvent? e)
    {
        (_loadingProxy, _spawnAtCenterCamera) = (proxy, e is null);
        if (e is not null) _finger!.Follow(e);
        Room!.IsTrayInteractable = false;
    }

    /// <summary>
    /// Stops waiting for a prop that is still loading, because edit mode has ended or loading has failed.
    /// </summary>
    public void Cancel()
    {
        if (_loadingProxy is not { } failed) return;
        _loadingProxy = null;
        Room?.IsTrayInteractable = true;
        Guard.Raise(PropFailed, failed);
    }

    protected override void LateUpdate()
    {
        if (_loadingProxy is { } proxy)
        {
            if (proxy == null || proxy.HasFailed) Cancel();
            else if (proxy.Prop is { } prop && prop.IsActiveAndEnabled) Begin(proxy, prop);
        }
        else if (_draggedProp is not null) Follow(_draggedProp);
    }

    private void Begin(EditModePropProxy proxy, EditModeProp prop)
    {
        _loadingProxy = null;
        var camera = Camera.Main!;
        var touch = _spawnAtCenterCamera ? new(0, camera.PixelRect.Center, default, 0, 1, TouchPhase.Moved) : _finger!.LastTouchEvent;
        (prop.Transform.LocalPosition, prop.Transform.LocalRotation) = (Vector3.Zero, Quaternion.Identity);
        proxy.Transform.Position = FindFloor(camera, touch.Position);
        // Simulate a touch that begins at the foot of the prop and then moves to the current position of the finger.
        // This puts the foot under the finger.
        prop.SimulateOnTouchBegan(touch with { Position = camera.WorldToScreen(proxy.Transform.Position).XY(), Phase = TouchPhase.Began });
        prop.SimulateOnTouchMoved(touch);
        (_draggedProp, _lastMove) = (prop, touch);
        if (prop.Get<ICharacter>() is { } character) SetPlayerCharacter(character);
        Guard.Raise(OnPropLoaded, prop);
        if (_spawnAtCenterCamera || !_finger!.IsFollowing) Release(prop, touch);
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

    private void Follow(EditModeProp prop)
    {
        var touch = _finger!.LastTouchEvent;
        // Put down or removed in the meantime.
        if (prop == null || prop.TouchId is null) End();
        else if (!_finger.IsFollowing) Release(prop, touch);
        else if (touch != _lastMove) prop.SimulateOnTouchMoved(_lastMove = touch);
    }

    private void Release(EditModeProp prop, TouchEvent touch)
    {
        End();
        if (!_spawnAtCenterCamera && !_finger!.HasLeftTrays && touch.Phase == TouchPhase.Canceled)
        {
            prop.ReturnToInventory();                        // a hand has only rested on the tray
            prop.SimulateOnTouchEnded(touch);
            Room!.OnDragEnded(false);
            return;
        }
        if (_spawnAtCenterCamera || !_finger!.HasLeftTrays)
        {
            // The prop was tapped in its tray, or released before the finger had left the trays.
            // The trays are now shown again and could cover the prop, so place it in the centre of the screen.
            touch = touch with { Position = Camera.Main!.PixelRect.Center };
            prop.IsAutoPlaced = true;
            prop.SimulateOnTouchMoved(touch);
        }
        prop.SimulateOnTouchEnded(touch with { Phase = TouchPhase.Ended });
    }

    private void End()
    {
        _draggedProp = null;
        Room?.IsTrayInteractable = true;
    }
}
