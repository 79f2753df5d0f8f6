namespace Kestry.Vellox.Dollhouse;

/// <summary>
/// Chooses between the two cameras of a room: one that a finger moves, and one that goes along with what the child carries. The next one always begins
/// where the last one was.
/// </summary>
public sealed class DollhouseVirtualCameraManager : Component
{
    public enum CameraMode { Locked, FollowObject, FingerDrag }

    /// <summary>Seconds.</summary>
    private const float SmoothTime = 0.1f;
    /// <summary>The outer part of the picture in which something held moves the view, and how fast: otherwise the room would run away under the finger.</summary>
    private const float Rim = 0.25f, FastestFollowing = 4;
    /// <summary>What is taken at the rim, as out of a tray, shall mostly go to the middle: it moves the view once it has been there, or stays so long.</summary>
    private const float SecondsAtRim = 1;

    [Authored] private VirtualCamera? _objectCamera = null, _fingerDragCamera = null;
    /// <summary>Knows how far the view may go.</summary>
    [Authored] private DollhouseCameraTouchHandler? _touchHandler = null;

    private CameraMode _activeCameraMode = CameraMode.FingerDrag;
    private Transform? _followed;
    private float _velocity, _secondsAtRim;

    public void SetVirtualCameraMode(CameraMode mode)
    {
        if (mode == _activeCameraMode) return;
        var place = (_activeCameraMode == CameraMode.FingerDrag ? _fingerDragCamera! : _objectCamera!).Transform.Position;
        _activeCameraMode = mode;
        _velocity = 0;
        if (mode != CameraMode.FollowObject) SetObjectCameraFollowTarget(null);
        if (mode == CameraMode.FingerDrag) EnableFingerDragCamera();
        else EnableFollowObjectCamera();
        (mode == CameraMode.FingerDrag ? _fingerDragCamera! : _objectCamera!).Transform.Position = place;
        _touchHandler!.SetTargetPosition(null);
    }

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

    /// <summary>None: it stays where it is.</summary>
    public void SetObjectCameraFollowTarget(Transform? target)
    {
        if (!ReferenceEquals(_followed, target)) _secondsAtRim = 0;
        _followed = target;
    }

    protected override void Update()
    {
        if (_followed is not { } followed || followed == null) return;
        float at = Math.Clamp(_touchHandler!.Camera.WorldToViewport(followed.Position).X, 0, 1);
        float share = at < Rim ? at / Rim - 1 : at > 1 - Rim ? (at - 1) / Rim + 1 : 0;
        _secondsAtRim = share == 0 ? SecondsAtRim : _secondsAtRim + Clock.Delta;
        var place = _objectCamera!.Transform.Position;
        float to = _secondsAtRim < SecondsAtRim ? place.X : _touchHandler.Clamp(place.X + share * FastestFollowing * (SmoothTime + Clock.Delta));
        _objectCamera.Transform.Position = place with { X = Maths.SmoothDamp(place.X, to, ref _velocity, SmoothTime, float.PositiveInfinity, Clock.Delta) };
    }
}
