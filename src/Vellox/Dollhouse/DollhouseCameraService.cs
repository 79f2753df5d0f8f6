using Kestry.Tagging;

namespace Kestry.Vellox.Dollhouse;

/// <summary>How much of the room is seen. The child pans with a finger; the view also goes along with what is carried to the edge of the picture.</summary>
public interface IDollhouseCameraService
{
    bool IsCameraLocked { get; }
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

    /// <summary>None as long as the room's scene is not there.</summary>
    public DollhouseVirtualCameraManager? VirtualCameraManager
    {
        get
        {
            if (EngineObject.IsMissing(field)) field = _locator.GetNearest(DollhouseTags.DollhouseVirtualCameraManager, Vector3.Zero)?.Get<DollhouseVirtualCameraManager>();
            return field;
        }
    }

    public bool IsCameraLocked { get; private set; }

    public void LockCamera() => SetLocked(true);
    public void UnlockCamera() => SetLocked(false);

    private void SetLocked(bool isLocked)
    {
        IsCameraLocked = isLocked;
        Refresh();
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
        if (useItemTransform && !IsCameraLocked && _activeTouches.Count == 0) VirtualCameraManager?.GoTo(item.Position.X);
    }

    private void Refresh()
    {
        _activeTouches.RemoveAll(static item => item == null);
        if (VirtualCameraManager is not { } manager) return;
        manager.SetObjectCameraFollowTarget(_activeTouches.Count > 0 ? _activeTouches[^1] : null);
        manager.SetVirtualCameraMode(IsCameraLocked ? DollhouseVirtualCameraManager.CameraMode.Locked
            : _activeTouches.Count > 0 ? DollhouseVirtualCameraManager.CameraMode.FollowObject : DollhouseVirtualCameraManager.CameraMode.FingerDrag);
    }
}
