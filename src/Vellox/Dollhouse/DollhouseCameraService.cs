using Kestry.Tagging;

namespace Kestry.Vellox.Dollhouse;

/// <summary>Controls which part of the room is in view. The player pans the camera by dragging.</summary>
/// <remarks>
/// While a prop or the brush is being dragged, the camera scrolls when that item gets near the edge of the screen.
/// </remarks>
public interface IDollhouseCameraService
{
    bool IsCameraLocked { get; }
    /// <summary>Looks up the cameras of the room. Call it after the stage has loaded.</summary>
    void Initialize();
    void LockCamera();
    void UnlockCamera();
    /// <summary>
    /// Call when the player picks up a prop or the brush. The camera follows the item that was picked up last. When no
    /// item is being dragged any more, the player can pan again.
    /// </summary>
    void OnDollhouseItemDragged(Transform item);
    /// <param name="useItemTransform">
    /// True if the item has returned to its starting position, so that the camera has to move there, too.
    /// </param>
    void OnDollhouseItemReleased(Transform item, bool useItemTransform);
}

public sealed class DollhouseCameraService : IDollhouseCameraService
{
    private readonly TaggedGameObjectLocator _locator = new();
    private readonly List<Transform> _heldItems = [];
    private readonly List<DollhouseCameraTouchHandler> _touchHandlers = [];
    private DollhouseVirtualCameraManager? _virtualCameraManager;

    /// <summary>Null until the room has loaded.</summary>
    public DollhouseVirtualCameraManager? VirtualCameraManager
    {
        get
        {
            if (_virtualCameraManager == null) Initialize();
            return _virtualCameraManager;
        }
    }

    public bool IsCameraLocked { get; private set; }

    public void Initialize()
    {
        var manager = _locator.GetNearest(DollhouseTags.DollhouseVirtualCameraManager, Vector3.Zero);
        _virtualCameraManager = manager?.Get<DollhouseVirtualCameraManager>();
        DollhouseTags.DollhouseCameraTouchHandler.GetElements(_touchHandlers);
    }

    public void LockCamera()
    {
        IsCameraLocked = true;
        Refresh();
        foreach (var handler in _touchHandlers) handler.LockTouch();
    }

    public void UnlockCamera()
    {
        IsCameraLocked = false;
        Refresh();
        foreach (var handler in _touchHandlers) handler.UnlockTouch();
    }

    public void OnDollhouseItemDragged(Transform item)
    {
        _heldItems.Add(item);
        Refresh();
    }

    public void OnDollhouseItemReleased(Transform item, bool useItemTransform)
    {
        _heldItems.Remove(item);
        Refresh();
        if (!useItemTransform || IsCameraLocked || _heldItems.Count > 0) return;
        foreach (var handler in _touchHandlers) handler.SetTargetPosition(item);
    }

    /// <summary>
    /// Selects the camera mode: locked, following the item that was picked up last, or panned by the player.
    /// </summary>
    private void Refresh()
    {
        _heldItems.RemoveAll(static item => item == null);
        if (VirtualCameraManager is not { } manager) return;
        var unlockedMode = _heldItems.Count > 0
            ? DollhouseVirtualCameraManager.CameraMode.FollowObject
            : DollhouseVirtualCameraManager.CameraMode.FingerDrag;
        manager.SetVirtualCameraMode(IsCameraLocked ? DollhouseVirtualCameraManager.CameraMode.Locked : unlockedMode);
        if (!IsCameraLocked && _heldItems.Count > 0) manager.SetObjectCameraFollowTarget(_heldItems[^1]);
    }
}
