namespace Kestry.UI.Scrollers.Draggable;

public delegate void OnFingerEndedDelegate();

/// <summary>Stands in the world where a finger touches the screen.</summary>
public class FingerComponent : Component
{
    /// <summary>Farther than this in a frame is a move.</summary>
    public const float MoveThreshold = 0.001f;

    private Camera? _camera;
    private OnFingerEndedDelegate? _onFingerEnded;

    /// <summary>-1 while it follows none.</summary>
    public int FingerId { get; private set; } = -1;
    public bool IsActive => FingerId != -1;
    public Vector3 Position => Transform.Position;
    /// <summary>Where it was at the beginning of this frame.</summary>
    public Vector3 LastPosition { get; private set; }
    public Vector3 DeltaPosition => Position - LastPosition;

    public void SetCamera(Camera? camera) => _camera = camera;
    public void SetOnFingerEnded(OnFingerEndedDelegate? onFingerEnded) => _onFingerEnded = onFingerEnded;
    public void OnFingerEnded() => Guard.CallEach(_onFingerEnded, static listener => listener());

    public void SetFingerId(int id)
    {
        if (id >= 0) FingerId = id;
    }

    public void SetInactive() => (_onFingerEnded, FingerId) = (null, -1);

    /// <summary>Begins where the finger is now.</summary>
    public void InitPosition()
    {
        Follow();
        LastPosition = Position;
    }

    public bool IsMoving(bool useThreshold) => useThreshold ? DeltaPosition.Length() > MoveThreshold : DeltaPosition.LengthSquared() >= 1e-10f;

    /// <summary>A finger at rest goes along with every other.</summary>
    public bool IsMovingInSameDirection(FingerComponent finger) => Vector3.Dot(DeltaPosition.Normalized(), finger.DeltaPosition.Normalized()) >= 0;

    protected override void Update()
    {
        LastPosition = Position;
        Follow();
    }

    private void Follow()
    {
        if (!IsActive || (_camera != null ? _camera : Camera.Main) is not { } camera) return;
        for (int i = 0; i < Input.TouchCount; i++)
            if (Input.GetTouch(i) is var touch && touch.Id == FingerId) Transform.Position = camera.PointUnder(touch.Position, Position);
    }
}
