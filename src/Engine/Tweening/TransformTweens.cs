namespace Engine;

/// <summary>Tweens of place, turn and size. Without "Local" they are meant in the world.</summary>
public static class TransformTweens
{
    // ---- Place ----

    public static Tween MoveTo(this Transform moved, Vector3 to, float seconds) =>
        new ValueTween(moved, seconds, () => moved.Position.AsVector4(), v => moved.Position = v.AsVector3(), to.AsVector4());
    public static Tween MoveLocalTo(this Transform moved, Vector3 to, float seconds) =>
        new ValueTween(moved, seconds, () => moved.LocalPosition.AsVector4(), v => moved.LocalPosition = v.AsVector3(), to.AsVector4());

    /// <summary>Along one axis (0 is x); the others may move otherwise meanwhile.</summary>
    public static Tween MoveTo(this Transform moved, int axis, float to, float seconds) =>
        new ValueTween(moved, seconds, () => new(moved.Position[axis]), v => moved.Position = With(moved.Position, axis, v.X), new(to));
    public static Tween MoveLocalTo(this Transform moved, int axis, float to, float seconds) =>
        new ValueTween(moved, seconds, () => new(moved.LocalPosition[axis]), v => moved.LocalPosition = With(moved.LocalPosition, axis, v.X), new(to));

    /// <summary>Adds to whatever else moves it.</summary>
    public static Tween MoveBy(this Transform moved, Vector3 by, float seconds) => new ShiftTween(moved, Swung.Position, seconds, (shown, part) => moved.Position += by * (part - shown));
    public static Tween MoveLocalBy(this Transform moved, Vector3 by, float seconds) => new ShiftTween(moved, Swung.Position, seconds, (shown, part) => moved.LocalPosition += by * (part - shown));

    /// <summary>In arcs of the same height over the straight line.</summary>
    public static Tween JumpTo(this Transform moved, Vector3 to, float height, int jumps, float seconds) => new JumpTween(moved, to, height, jumps, seconds, isLocal: false);
    public static Tween JumpLocalTo(this Transform moved, Vector3 to, float height, int jumps, float seconds) => new JumpTween(moved, to, height, jumps, seconds, isLocal: true);

    /// <summary>From where it is through the points, at an even pace.</summary>
    /// <param name="faces">It looks where it goes.</param>
    public static Tween MoveAlong(this Transform moved, IReadOnlyList<Vector3> points, float seconds, bool faces = false) => new PathTween(moved, points, seconds, faces);

    // ---- Size ----

    public static Tween ScaleTo(this Transform moved, Vector3 to, float seconds) =>
        new ValueTween(moved, seconds, () => moved.LocalScale.AsVector4(), v => moved.LocalScale = v.AsVector3(), to.AsVector4());
    public static Tween ScaleTo(this Transform moved, float to, float seconds) => moved.ScaleTo(new Vector3(to), seconds);
    public static Tween ScaleTo(this Transform moved, int axis, float to, float seconds) =>
        new ValueTween(moved, seconds, () => new(moved.LocalScale[axis]), v => moved.LocalScale = With(moved.LocalScale, axis, v.X), new(to));

    // ---- Turn ----

    /// <summary>To these angles the shortest way.</summary>
    public static Tween TurnTo(this Transform moved, Vector3 euler, float seconds) => TurnTo(moved, euler, seconds, isLocal: false);
    public static Tween TurnLocalTo(this Transform moved, Vector3 euler, float seconds) => TurnTo(moved, euler, seconds, isLocal: true);

    private static TurnTween TurnTo(Transform moved, Vector3 euler, float seconds, bool isLocal)
    {
        var to = Maths.FromEuler(euler);
        return new(moved, seconds, isLocal, (from, part) => Quaternion.Slerp(from, to, part));
    }

    /// <summary>About its own axes, also several times round. Adds to whatever else turns it.</summary>
    public static Tween TurnBy(this Transform moved, Vector3 euler, float seconds) => new ShiftTween(moved, Swung.Rotation, seconds, (shown, part) =>
        moved.LocalRotation = Quaternion.Normalize(moved.LocalRotation * Quaternion.Conjugate(Maths.FromEuler(euler * shown)) * Maths.FromEuler(euler * part)));

    /// <summary>Until it looks at the point, without nodding or leaning.</summary>
    public static Tween TurnTowards(this Transform moved, Vector3 point, float seconds) => new TurnTween(moved, seconds, isLocal: false, (from, part) =>
    {
        var way = (point - moved.Position) with { Y = 0 };
        var forward = Vector3.Transform(Vector3.UnitZ, from) with { Y = 0 };
        if (way.Normalized() == Vector3.Zero || forward.Normalized() == Vector3.Zero) return from;
        float angle = Maths.DeltaAngle(MathF.Atan2(forward.X, forward.Z) * Maths.ToDegrees, MathF.Atan2(way.X, way.Z) * Maths.ToDegrees);
        return Maths.Turn(angle * part, Vector3.UnitY) * from;
    });

    // ---- There and back ----

    /// <summary>Pushed once, it swings to rest.</summary>
    /// <param name="vibrato">Swings a second.</param>
    /// <param name="elasticity">How far it swings to the other side, 0 to 1.</param>
    public static Tween PunchPosition(this Transform moved, Vector3 amount, float seconds, int vibrato = 10, float elasticity = 1) =>
        new SwingTween(moved, Swung.Position, seconds, SwingTween.Punch(amount, seconds, vibrato, elasticity));
    public static Tween PunchScale(this Transform moved, Vector3 amount, float seconds, int vibrato = 10, float elasticity = 1) =>
        new SwingTween(moved, Swung.Scale, seconds, SwingTween.Punch(amount, seconds, vibrato, elasticity));
    public static Tween PunchRotation(this Transform moved, Vector3 degrees, float seconds, int vibrato = 10, float elasticity = 1) =>
        new SwingTween(moved, Swung.Rotation, seconds, SwingTween.Punch(degrees, seconds, vibrato, elasticity));

    /// <summary>Shaken less and less.</summary>
    /// <param name="randomness">Degrees by which each swing may miss the way back, 0 to 180.</param>
    public static Tween ShakePosition(this Transform moved, float seconds, Vector3 strength, int vibrato = 10, float randomness = 90) =>
        new SwingTween(moved, Swung.Position, seconds, SwingTween.Shake(strength, seconds, vibrato, randomness));
    public static Tween ShakeScale(this Transform moved, float seconds, Vector3 strength, int vibrato = 10, float randomness = 90) =>
        new SwingTween(moved, Swung.Scale, seconds, SwingTween.Shake(strength, seconds, vibrato, randomness));
    public static Tween ShakeRotation(this Transform moved, float seconds, Vector3 degrees, int vibrato = 10, float randomness = 90) =>
        new SwingTween(moved, Swung.Rotation, seconds, SwingTween.Shake(degrees, seconds, vibrato, randomness));

    private static Vector3 With(Vector3 v, int axis, float value)
    {
        v[axis] = value;
        return v;
    }
}
