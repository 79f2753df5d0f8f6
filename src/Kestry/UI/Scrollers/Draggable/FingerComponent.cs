namespace Kestry.UI.Scrollers.Draggable;

public delegate void OnFingerEndedDelegate();

/// <summary>Follows the position of a touch in the scene.</summary>
public class FingerComponent : Component
{
    /// <summary>Minimum distance per frame that counts as a movement.</summary>
    public const float MoveThreshold = 0.001f;

    private Camera? _camera;
    private OnFingerEndedDelegate? _onFingerEnded;

    /// <summary>The ID of the touch, or -1 if this component is inactive.</summary>
    public int FingerId { get; private set; } = -1;
    public bool IsActive => FingerId != -1;
    public Vector3 Position => Transform.Position;
    /// <summary>The position at the beginning of this frame.</summary>
    public Vector3 LastPosition { get; private set; }
    public Vector3 DeltaPosition => Position - LastPosition;

    public void SetCamera(Camera? camera) => _camera = camera;
    public void SetOnFingerEnded(OnFingerEndedDelegate? onFingerEnded) => _onFingerEnded = onFingerEnded;
    public void OnFingerEnded() => Guard.CallEach(_onFingerEnded, static handler => handler());

    public void SetFingerId(int id)
    {
        if (id >= 0) FingerId = id;
    }

    public void SetInactive() => (_onFingerEnded, FingerId) = (null, -1);

    /// <summary>
    /// Places this component at the current position of its touch, without counting this as a movement of the touch.
    /// </summary>
    public void InitPosition()
    {
        FollowTouch();
        LastPosition = Position;
    }

    public bool IsMoving(bool useThreshold) =>
        useThreshold ? DeltaPosition.Length() > MoveThreshold : DeltaPosition.LengthSquared() >= 1e-10f;

    /// <summary>Returns whether the directions of the two touches differ by 90° at most.</summary>
    /// <remarks>Also returns true if one of the touches is not moving.</remarks>
    public bool IsMovingInSameDirection(FingerComponent finger) =>
        Vector3.Dot(DeltaPosition.Normalized(), finger.DeltaPosition.Normalized()) >= 0;

    protected override void Update()
    {
        LastPosition = Position;
        FollowTouch();
    }

    private void FollowTouch()
    {
        if (!IsActive || !Input.Devices.Touches.TryGetValue(FingerId, out var position)) return;
        var camera = _camera != null ? _camera : Camera.Main;
        if (camera is not null) Transform.Position = camera.PointUnder(position, Position);
    }
}
