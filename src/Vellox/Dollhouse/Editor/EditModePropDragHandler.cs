using Kestry.Characters;
using Kestry.Core;
using Kestry.TouchInput;
using Kestry.Vellox.Props;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Dollhouse.UI;

/// <summary>Puts what came out of a tray under the finger as soon as it is there, and carries it on as if it had been taken in the room.</summary>
public sealed class EditModePropDragHandler : Component
{
    [Authored] private EditModeDragHandler? _finger = null;

    private EditModePropProxy? _draggedProxy;                // on its way
    private EditModeProp? _editModeProp;
    private TouchEvent _lastMove;
    private bool _spawnAtCenterCamera;

    /// <summary>It has come, and is where the child wants it or still in the hand.</summary>
    public event Action<EditModeProp>? OnPropLoaded;
    /// <summary>It could not be had, or came too late.</summary>
    public event Action<EditModePropProxy>? PropFailed;

    public bool IsBusy => _draggedProxy is not null || _editModeProp is not null;

    private static IDollhouseService? Room => CoreServices.Get<IDollhouseService>();

    /// <param name="e">Of the finger that has it; none for a tap, which puts it into the middle.</param>
    public void Carry(EditModePropProxy proxy, PointerEvent? e)
    {
        (_draggedProxy, _spawnAtCenterCamera) = (proxy, e is null);
        if (e is not null) _finger!.Follow(e);
        Room!.IsTrayInteractable = false;
    }

    /// <summary>Nobody furnishes any more.</summary>
    public void GiveUp()
    {
        if (_draggedProxy is not { } late) return;
        _draggedProxy = null;
        Room?.IsTrayInteractable = true;
        Guard.Raise(PropFailed, late);
    }

    protected override void LateUpdate()
    {
        if (_draggedProxy is { } proxy)
        {
            if (proxy == null || proxy.HasFailed) GiveUp();
            else if (proxy.Prop is { } prop && prop.IsActiveAndEnabled) Begin(proxy, prop);
        }
        else if (_editModeProp is not null) Follow(_editModeProp);
    }

    private void Begin(EditModePropProxy proxy, EditModeProp prop)
    {
        _draggedProxy = null;
        var camera = Camera.Main!;
        var touch = _spawnAtCenterCamera ? new(0, camera.PixelRect.Center, default, 0, 1, TouchPhase.Moved) : _finger!.LastTouchEvent;
        (prop.Transform.LocalPosition, prop.Transform.LocalRotation) = (Vector3.Zero, Quaternion.Identity);
        proxy.Transform.Position = FindFloor(camera, touch.Position);
        // Its foot goes under the finger, wherever that is now.
        prop.SimulateOnTouchBegan(touch with { Position = camera.WorldToScreen(proxy.Transform.Position).XY(), Phase = TouchPhase.Began });
        prop.SimulateOnTouchMoved(touch);
        (_editModeProp, _lastMove) = (prop, touch);
        if (prop.Get<ICharacter>() is { } friend) Play(friend);
        Guard.Raise(OnPropLoaded, prop);
        if (_spawnAtCenterCamera || !_finger!.IsFollowing) Release(prop, touch);
    }

    /// <summary>The child will also leave with whoever was in its hand last.</summary>
    private static void Play(ICharacter friend)
    {
        StageCharacterManager.LastSelectedCharacterId = friend.ID;
        if (CoreServices.Get<ICharactersService>() is { } characters) characters.ActiveCharacter = friend;
    }

    private static Vector3 FindFloor(Camera camera, Vector2 point)
    {
        if (EditModeDragHandler.GetTouchWorldPosition(point) is { } floor) return floor;
        var ray = camera.ScreenRay(point);
        // Below the trays there is none any more: the nearest that there is.
        var below = ray.Intersects(new Plane(Vector3.UnitY, 0), out float distance) ? ray.At(distance) : default;
        return Navigation.Nearest(below, float.MaxValue, Navigation.AllAreas, out var ground) ? ground.Point : below;
    }

    private void Follow(EditModeProp prop)
    {
        var touch = _finger!.LastTouchEvent;
        if (prop == null || prop.TouchId is null) End();                                          // the room has taken it away
        else if (!_finger.IsFollowing) Release(prop, touch);
        else if (touch != _lastMove) prop.SimulateOnTouchMoved(_lastMove = touch);
    }

    private void Release(EditModeProp prop, TouchEvent touch)
    {
        End();
        if (_spawnAtCenterCamera || !_finger!.HasLeftTrays)
        {
            // Who only holds a card means no place either: there the trays come back, and the thing would stand behind them.
            touch = touch with { Position = Camera.Main!.PixelRect.Center };
            prop.SimulateOnTouchMoved(touch);
            prop.IsAutoPlaced = true;
        }
        prop.SimulateOnTouchEnded(touch with { Phase = TouchPhase.Ended });
    }

    private void End()
    {
        _editModeProp = null;
        Room?.IsTrayInteractable = true;
    }
}
