using Kestry.Tagging;

namespace Kestry.Vellox.Dollhouse;

/// <summary>How much of the room is seen. The child pans with a finger; the view also goes along with what is carried to the edge of the picture.</summary>
public interface IDollhouseCameraService
{
    bool IsCameraLocked { get; }
    /// <summary>Finds the room's cameras, once they are there.</summary>
    void Initialize();
    void LockCamera();
    void UnlockCamera();
    /// <summary>The thing or the brush is in the child's hand. Once it was released, the last one gives the view back to the finger.</summary>
    void OnDollhouseItemDragged(Transform item);
    /// <param name="useItemTransform">The thing has gone back to where it was: the view goes there, too.</param>
    void OnDollhouseItemReleased(Transform item, bool useItemTransform);
}

public sealed class DollhouseCameraService : IDollhouseCameraService
{
    private readonly TaggedGameObjectLocator _locator = new();
    private readonly List<Transform> _activeTouches = [];
    private readonly List<DollhouseCameraTouchHandler> _touchHandlers = [];
    private DollhouseVirtualCameraManager? _virtualCameraManager;

    /// <summary>None as long as the room's scene is not there.</summary>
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
        _virtualCameraManager = _locator.GetNearest(DollhouseTags.DollhouseVirtualCameraManager, Vector3.Zero)?.Get<DollhouseVirtualCameraManager>();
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
        _activeTouches.Add(item);
        Refresh();
    }

    public void OnDollhouseItemReleased(Transform item, bool useItemTransform)
    {
        _activeTouches.Remove(item);
        Refresh();
        if (!useItemTransform || IsCameraLocked || _activeTouches.Count > 0) return;
        foreach (var handler in _touchHandlers) handler.SetTargetPosition(item);
    }

    /// <remarks>What is taken and let go while the view is locked counts, too.</remarks>
    private void Refresh()
    {
        _activeTouches.RemoveAll(static item => item == null);
        if (VirtualCameraManager is not { } manager) return;
        manager.SetVirtualCameraMode(IsCameraLocked ? DollhouseVirtualCameraManager.CameraMode.Locked
            : _activeTouches.Count > 0 ? DollhouseVirtualCameraManager.CameraMode.FollowObject : DollhouseVirtualCameraManager.CameraMode.FingerDrag);
        if (!IsCameraLocked && _activeTouches.Count > 0) manager.SetObjectCameraFollowTarget(_activeTouches[^1]);
    }
}
