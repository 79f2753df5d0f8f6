namespace Engine;

/// <summary>A possible view of the scene.</summary>
/// <remarks>The <see cref="CameraBrain"/> shows the enabled virtual camera with the highest priority.</remarks>
public sealed class VirtualCamera : Component
{
    private static readonly List<VirtualCamera> s_all = [];
    private static int s_lastActivation;

    private int _activation;
    private bool _mustCut = true;
    private Vector3 _lastGoal;
    private Quaternion _ownRotation, _lookAtRotation;
    private bool _wasLookingAt;

    static VirtualCamera() => Statics.Resetting += s_all.Clear;

    /// <summary>If several enabled cameras have the same priority, the one that was enabled last is shown.</summary>
    [Authored] public int Priority { get; set; }

    /// <summary>The target to keep in the frame, as defined by <see cref="Framing"/>.</summary>
    /// <remarks>Null leaves the camera where it is.</remarks>
    [Authored] public Transform? Follow { get; set; }

    /// <summary>The target to look at. Null leaves the rotation as it is.</summary>
    [Authored] public Transform? LookAt { get; set; }

    /// <summary>Vertical, in degrees.</summary>
    [Authored] public float FieldOfView { get; set; } = 30;

    /// <summary>The volume that the camera may not leave. Null for no limit.</summary>
    [Authored] public Confiner? Confiner { get; set; }

    /// <summary>How the camera follows its target. If null, the camera does not move by itself.</summary>
    [Authored] public Framing? Framing { get; set; }

    /// <summary>Makes the camera jump to its goal in the next frame, without damping.</summary>
    public void InvalidatePrevious() => _mustCut = true;

    protected internal override void OnEnabled()
    {
        _activation = ++s_lastActivation;
        s_all.Add(this);
    }

    protected internal override void OnDisabled() => s_all.Remove(this);

    internal static VirtualCamera? Highest()
    {
        VirtualCamera? best = null;
        foreach (var camera in s_all)
            if (best is null || camera.Precedes(best)) best = camera;
        return best;
    }

    private bool Precedes(VirtualCamera other) =>
        Priority > other.Priority || Priority == other.Priority && _activation > other._activation;

    internal static void StepAll()
    {
        TargetGroup.StepAll();
        for (int i = 0; i < s_all.Count; i++) s_all[i].Step();
        CameraBrain.StepAll();
    }

    internal void Step()
    {
        // After more than a second without a frame, jumps to the goal instead of moving there.
        if (Clock.Delta > 1) _mustCut = true;
        var rotation = Transform.Rotation;
        // Remember the rotation if it was set by other code and not by LookAt. The offset from the target is relative
        // to this rotation.
        if (!_wasLookingAt || rotation != _lookAtRotation) _ownRotation = rotation;
        _wasLookingAt = false;

        var position = Transform.Position;
        if (!IsMissing(Follow) && Framing is { } framing)
        {
            var offset = Vector3.Transform(framing.Offset * framing.OffsetScale, _ownRotation);
            var goal = Follow.Position + framing.Shift - offset;
            position = _mustCut ? goal : framing.Approach(position, _lastGoal, goal, _ownRotation, Clock.Delta);
            _lastGoal = goal;
            _mustCut = false;
        }
        if (!IsMissing(Confiner)) position = Confiner.Confine(position);
        if (position != Transform.Position) Transform.Position = position;
        if (IsMissing(LookAt)) return;
        Transform.LookAt(LookAt.Position + (Framing?.Shift ?? Vector3.Zero));
        _lookAtRotation = Transform.Rotation;
        _wasLookingAt = true;
    }
}

/// <summary>Where the target appears in the camera's view, and how quickly the camera follows it.</summary>
public sealed class Framing
{
    /// <summary>Position of the target as seen by the camera: to the right, up, and forwards.</summary>
    [Authored] public Vector3 Offset { get; set; } = new(0, 0, 10);

    /// <summary>Factor for the offset: below 1 the camera is nearer to the target.</summary>
    public float OffsetScale { get; set; } = 1;

    /// <summary>Moves the view away from the target, for example to show what is beside it.</summary>
    /// <remarks>In metres, in world space.</remarks>
    public Vector3 Shift { get; set; }

    /// <summary>Seconds until the camera has caught up with 99 % of a movement, along each axis of its view.</summary>
    [Authored] public float DampingX { get; set; } = 1;
    [Authored] public float DampingY { get; set; } = 1;
    [Authored] public float DampingZ { get; set; } = 1;

    /// <summary>
    /// Returns the next position of the camera. The frame rate has no influence on its path, provided that the goal
    /// moves at a constant speed within each frame.
    /// </summary>
    internal Vector3 Approach(Vector3 from, Vector3 lastGoal, Vector3 goal, Quaternion view, float delta)
    {
        if (delta <= 0) return from;
        var toView = Quaternion.Conjugate(view);
        var offset = Vector3.Transform(from - lastGoal, toView);
        var speed = Vector3.Transform(goal - lastGoal, toView) / delta;
        for (int axis = 0; axis < 3; axis++)
        {
            float damping = axis switch { 0 => DampingX, 1 => DampingY, _ => DampingZ };
            if (damping <= 1e-3f) offset[axis] = 0;
            else
            {
                // e^-4.6 is 0.01: after the damping time, 1 % of the offset is left. "lag" is the offset at which the
                // camera is as fast as its goal.
                float rate = 4.6f / damping, lag = -speed[axis] / rate;
                offset[axis] = lag + (offset[axis] - lag) * MathF.Exp(-rate * delta);
            }
        }
        return goal + Vector3.Transform(offset, view);
    }
}

/// <summary>Keeps cameras within a collider.</summary>
public sealed class Confiner : Component
{
    [Authored] public Collider? Volume { get; set; }

    internal Vector3 Confine(Vector3 position)
    {
        switch (IsMissing(Volume) ? null : Volume)
        {
            case null: return position;
            case BoxCollider box:
            {
                // Clamps the position along the box's own axes, but measures in world units, since the box may be
                // scaled.
                var center = box.Transform.ToWorld(box.Center);
                var half = Vector3.Abs(box.Size * box.Transform.WorldScale) / 2;
                var offset = box.Transform.DirectionToLocal(position - center);
                return center + box.Transform.DirectionToWorld(Vector3.Clamp(offset, -half, half));
            }
            case SphereCollider sphere:
            {
                var center = sphere.Transform.ToWorld(sphere.Center);
                float radius = sphere.Bounds.Size.X / 2;
                if (Vector3.Distance(center, position) <= radius || radius == 0) return position;
                return center + (position - center).Normalized() * radius;
            }
            case var other: return other.IsActiveAndEnabled ? other.Bounds.ClosestPoint(position) : position;
        }
    }
}
