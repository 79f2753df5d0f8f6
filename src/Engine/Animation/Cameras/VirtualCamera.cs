namespace Engine;

/// <summary>
/// A place from which the world could be seen. Of those that are on, the <see cref="CameraBrain"/> shows the one with the highest priority; on a tie
/// the one that was activated last.
/// </summary>
public sealed class VirtualCamera : Component
{
    private static readonly List<VirtualCamera> all = [];
    private static int lastActivation;

    private int activation;
    private bool cuts = true;
    private Vector3 lastGoal;
    private Quaternion ownRotation, lookedRotation;
    private bool hasLooked;

    static VirtualCamera() => Statics.Resetting += all.Clear;

    [Authored] public int Priority { get; set; }

    /// <summary>Kept in the frame, as <see cref="Framing"/> says. Without one the camera stays where it is put.</summary>
    [Authored] public Transform? Follow { get; set; }

    /// <summary>Looked at. Without one the camera keeps its turn.</summary>
    [Authored] public Transform? LookAt { get; set; }

    /// <summary>Degrees, from bottom to top.</summary>
    [Authored] public float FieldOfView { get; set; } = 30;

    /// <summary>Keeps it within a volume.</summary>
    [Authored] public Confiner? Confiner { get; set; }

    /// <summary>How it follows. Without it the camera does not move by itself.</summary>
    [Authored] public Framing? Framing { get; set; }

    /// <summary>Next time it is at its goal at once, with no way between.</summary>
    public void InvalidatePrevious() => cuts = true;

    protected internal override void OnEnabled()
    {
        activation = ++lastActivation;
        all.Add(this);
    }

    protected internal override void OnDisabled() => all.Remove(this);

    internal static VirtualCamera? Highest()
    {
        VirtualCamera? best = null;
        foreach (var camera in all)
            if (best is null || camera.Priority > best.Priority || camera.Priority == best.Priority && camera.activation > best.activation) best = camera;
        return best;
    }

    internal static void StepAll()
    {
        TargetGroup.StepAll();
        for (int i = 0; i < all.Count; i++) all[i].Step();
        CameraBrain.StepAll();
    }

    internal void Step()
    {
        if (Clock.Delta > 1) cuts = true;                   // nobody was there to see the way
        var rotation = Transform.Rotation;
        // Who turns the camera itself means the turn from which it follows, not the look that it has taken meanwhile.
        if (!hasLooked || rotation != lookedRotation) ownRotation = rotation;
        hasLooked = false;

        var place = Transform.Position;
        if (!IsMissing(Follow) && Framing is { } framing)
        {
            var goal = Follow.Position - Vector3.Transform(framing.Offset * framing.Part, ownRotation);
            place = cuts ? goal : framing.Approach(place, lastGoal, goal, ownRotation, Clock.Delta);
            lastGoal = goal;
            cuts = false;
        }
        if (!IsMissing(Confiner)) place = Confiner.Confine(place);
        if (place != Transform.Position) Transform.Position = place;
        if (IsMissing(LookAt)) return;
        Transform.LookAt(LookAt.Position);
        lookedRotation = Transform.Rotation;
        hasLooked = true;
    }
}

/// <summary>Where the target stands in the camera's view, and how eagerly the camera keeps it there.</summary>
public sealed class Framing
{
    /// <summary>Of the target as the camera sees it: to the right, up, and into the distance.</summary>
    [Authored] public Vector3 Offset { get; set; } = new(0, 0, 10);

    /// <summary>How much of that way it keeps: less than 1 is nearer.</summary>
    public float Part { get; set; } = 1;

    /// <summary>Seconds until it has made up for nearly all of a move, along each axis of the view.</summary>
    [Authored] public float DampingX { get; set; } = 1;
    [Authored] public float DampingY { get; set; } = 1;
    [Authored] public float DampingZ { get; set; } = 1;

    /// <summary>The same way at any frame rate: the goal is taken to move evenly through the frame.</summary>
    internal Vector3 Approach(Vector3 from, Vector3 lastGoal, Vector3 goal, Quaternion view, float delta)
    {
        if (delta <= 0) return from;
        var back = Quaternion.Conjugate(view);
        var behind = Vector3.Transform(from - lastGoal, back);
        var speed = Vector3.Transform(goal - lastGoal, back) / delta;
        for (int axis = 0; axis < 3; axis++)
        {
            float damping = axis switch { 0 => DampingX, 1 => DampingY, _ => DampingZ };
            if (damping <= 1e-3f) behind[axis] = 0;
            else
            {
                float rate = 4.6f / damping, lag = -speed[axis] / rate;
                behind[axis] = lag + (behind[axis] - lag) * MathF.Exp(-rate * delta);
            }
        }
        return goal + Vector3.Transform(behind, view);
    }
}

/// <summary>Keeps cameras within a collider.</summary>
public sealed class Confiner : Component
{
    [Authored] public Collider? Volume { get; set; }

    internal Vector3 Confine(Vector3 place)
    {
        switch (IsMissing(Volume) ? null : Volume)
        {
            case null: return place;
            case BoxCollider box:
            {
                // In the box's own turn and the world's size.
                var center = box.Transform.ToWorld(box.Center);
                var half = Vector3.Abs(box.Size * box.Transform.WorldScale) / 2;
                return center + box.Transform.DirectionToWorld(Vector3.Clamp(box.Transform.DirectionToLocal(place - center), -half, half));
            }
            case SphereCollider sphere:
            {
                var center = sphere.Transform.ToWorld(sphere.Center);
                float radius = sphere.Bounds.Size.X / 2;
                return Vector3.Distance(center, place) <= radius || radius == 0 ? place : center + (place - center).Normalized() * radius;
            }
            case var other: return other.IsActiveAndEnabled ? other.Bounds.ClosestPoint(place) : place;
        }
    }
}
