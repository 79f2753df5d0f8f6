using Kestry.Vellox.Props;

namespace Kestry.Vellox.Dollhouse;

/// <summary>
/// Switches between the two cameras of a room: one that the player pans, and one that follows the prop or brush that is
/// being dragged.
/// </summary>
/// <remarks>After a switch, the new camera starts at the position of the previous one.</remarks>
public sealed class DollhouseVirtualCameraManager : Component
{
    public enum CameraMode { Locked, FollowObject, FingerDrag }

    /// <summary>Seconds.</summary>
    private const float SmoothTime = 0.1f;
    /// <summary>While the player drags an item near the left or right edge of the screen, the view scrolls.</summary>
    /// <remarks>
    /// <see cref="EdgeWidth"/> is a fraction of the screen width. <see cref="MaxFollowSpeed"/> is in metres per second.
    /// Without these limits, the room would slip away under the finger.
    /// </remarks>
    private const float EdgeWidth = 0.25f, MaxFollowSpeed = 4;
    /// <summary>Seconds for which an item must stay near the edge before the view scrolls.</summary>
    /// <remarks>
    /// The nearer the item is to the edge, the shorter the wait. Farther inside, the player may want to put the item on
    /// furniture, which would slip away.
    /// </remarks>
    private const float MinWaitTime = 1, MaxWaitTime = 4;

    [Authored] private VirtualCamera? _objectCamera = null, _fingerDragCamera = null;
    /// <summary>Provides the limits for the position of the cameras.</summary>
    [Authored] private DollhouseCameraTouchHandler? _touchHandler = null;

    private CameraMode _activeCameraMode = CameraMode.FingerDrag;
    private Transform? _followed;
    private float _velocity;
    private float _secondsNearEdge;

    public void SetVirtualCameraMode(CameraMode mode)
    {
        if (mode == _activeCameraMode) return;
        var position = CameraOf(_activeCameraMode).Position;
        _activeCameraMode = mode;
        _velocity = 0;
        if (mode != CameraMode.FollowObject) SetObjectCameraFollowTarget(null);
        if (mode == CameraMode.FingerDrag) EnableFingerDragCamera();
        else EnableFollowObjectCamera();
        CameraOf(mode).Position = position;
        _touchHandler!.SetTargetPosition(null);
    }

    private Transform CameraOf(CameraMode mode) =>
        (mode == CameraMode.FingerDrag ? _fingerDragCamera! : _objectCamera!).Transform;

    public void EnableFollowObjectCamera()
    {
        _objectCamera!.Object.SetActive(true);
        _fingerDragCamera!.Object.SetActive(false);
    }

    public void EnableFingerDragCamera()
    {
        _fingerDragCamera!.Object.SetActive(true);
        _objectCamera!.Object.SetActive(false);
    }

    /// <summary>If the target is null, the camera stays where it is.</summary>
    public void SetObjectCameraFollowTarget(Transform? target)
    {
        if (!ReferenceEquals(_followed, target)) _secondsNearEdge = 0;
        _followed = target;
    }

    protected override void Update()
    {
        if (_followed.OrNull() is not { } followed) return;
        // The finger may have been lifted to put the prop down here. Scrolling would carry the prop on.
        if (followed.Object.Get<EditModeProp>()?.TouchId is { } touch && Input.IsLifted(touch)) return;
        float viewportX = Math.Clamp(_touchHandler!.Camera.WorldToViewport(followed.Position).X, 0, 1);
        float nearness = 0;                                 // -1 at the left edge, 1 at the right edge
        if (viewportX < EdgeWidth) nearness = viewportX / EdgeWidth - 1;
        else if (viewportX > 1 - EdgeWidth) nearness = (viewportX - 1) / EdgeWidth + 1;
        _secondsNearEdge = nearness == 0 ? 0 : _secondsNearEdge + Clock.Delta;
        float waitTime = Maths.Lerp(MaxWaitTime, MinWaitTime, Math.Abs(nearness));
        float speed = _secondsNearEdge < waitTime ? 0 : nearness * MaxFollowSpeed;
        var position = _objectCamera!.Transform.Position;
        float targetX = _touchHandler.Clamp(position.X + speed * (SmoothTime + Clock.Delta));
        position.X = Maths.SmoothDamp(
            position.X, targetX, ref _velocity, SmoothTime, float.PositiveInfinity, Clock.Delta);
        _objectCamera.Transform.Position = position;
    }
}
