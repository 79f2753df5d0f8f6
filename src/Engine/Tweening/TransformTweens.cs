namespace Engine;

/// <summary>Tweens for position, rotation and scale.</summary>
/// <remarks>Target positions and angles are in world space, unless the name contains "Local".</remarks>
public static class TransformTweens
{
    // ---- Position ----

    public static Tween MoveTo(this Transform transform, Vector3 to, float seconds) => new ValueTween(
        transform,
        seconds,
        () => transform.Position.AsVector4(),
        position => transform.Position = position.AsVector3(),
        to.AsVector4());

    public static Tween MoveLocalTo(this Transform transform, Vector3 to, float seconds) => new ValueTween(
        transform,
        seconds,
        () => transform.LocalPosition.AsVector4(),
        position => transform.LocalPosition = position.AsVector3(),
        to.AsVector4());

    /// <summary>Moves along one axis (0 = X, 1 = Y, 2 = Z).</summary>
    /// <remarks>Other tweens can use the other axes at the same time.</remarks>
    public static Tween MoveTo(this Transform transform, int axis, float to, float seconds) => new ValueTween(
        transform,
        seconds,
        () => transform.Position[axis],
        value => transform.Position = With(transform.Position, axis, value),
        to);

    public static Tween MoveLocalTo(this Transform transform, int axis, float to, float seconds) => new ValueTween(
        transform,
        seconds,
        () => transform.LocalPosition[axis],
        value => transform.LocalPosition = With(transform.LocalPosition, axis, value),
        to);

    /// <summary>Moves by a distance, in addition to any other movement.</summary>
    public static Tween MoveBy(this Transform transform, Vector3 by, float seconds) => new AdditiveTween(
        transform,
        OffsetKind.Position,
        seconds,
        (applied, progress) => transform.Position += by * (progress - applied));

    public static Tween MoveLocalBy(this Transform transform, Vector3 by, float seconds) => new AdditiveTween(
        transform,
        OffsetKind.Position,
        seconds,
        (applied, progress) => transform.LocalPosition += by * (progress - applied));

    /// <summary>Moves to a position in one or several jumps.</summary>
    /// <remarks>Each jump rises to the same height above the straight line to that position.</remarks>
    public static Tween JumpTo(this Transform transform, Vector3 to, float height, int jumps, float seconds) =>
        new JumpTween(transform, to, height, jumps, seconds, isLocal: false);
    public static Tween JumpLocalTo(this Transform transform, Vector3 to, float height, int jumps, float seconds) =>
        new JumpTween(transform, to, height, jumps, seconds, isLocal: true);

    /// <summary>
    /// Draws the object at another position, and lets it glide from there to its own. This is a visual offset: the
    /// object's own position doesn't change.
    /// </summary>
    public static Tween GlideFrom(this Transform transform, Vector3 position, float seconds) =>
        new GlideTween(transform, position, seconds);

    /// <summary>Moves from the current position through all points, at constant speed.</summary>
    /// <param name="facesForward">Turns the object in the direction of its movement.</param>
    public static Tween MoveAlong(
        this Transform transform, IReadOnlyList<Vector3> points, float seconds, bool facesForward = false) =>
        new PathTween(transform, points, seconds, facesForward);

    // ---- Scale ----

    public static Tween ScaleTo(this Transform transform, Vector3 to, float seconds) => new ValueTween(
        transform,
        seconds,
        () => transform.LocalScale.AsVector4(),
        scale => transform.LocalScale = scale.AsVector3(),
        to.AsVector4());

    public static Tween ScaleTo(this Transform transform, float to, float seconds) =>
        transform.ScaleTo(new Vector3(to), seconds);

    public static Tween ScaleTo(this Transform transform, int axis, float to, float seconds) => new ValueTween(
        transform,
        seconds,
        () => transform.LocalScale[axis],
        value => transform.LocalScale = With(transform.LocalScale, axis, value),
        to);

    // ---- Rotation ----

    /// <summary>Rotates to these Euler angles (in degrees) by the shortest way.</summary>
    public static Tween TurnTo(this Transform transform, Vector3 euler, float seconds) =>
        TurnTo(transform, euler, seconds, isLocal: false);

    public static Tween TurnLocalTo(this Transform transform, Vector3 euler, float seconds) =>
        TurnTo(transform, euler, seconds, isLocal: true);

    private static TurnTween TurnTo(Transform transform, Vector3 euler, float seconds, bool isLocal)
    {
        var to = Maths.FromEuler(euler);
        return new(transform, seconds, isLocal, (from, progress) => Quaternion.Slerp(from, to, progress));
    }

    /// <summary>Rotates about the object's own axes, in addition to any other rotation.</summary>
    /// <remarks>Angles above 360 degrees make several turns.</remarks>
    public static Tween TurnBy(this Transform transform, Vector3 euler, float seconds) =>
        new AdditiveTween(transform, OffsetKind.Rotation, seconds, (applied, progress) =>
        {
            var original = transform.LocalRotation * Quaternion.Conjugate(Maths.FromEuler(euler * applied));
            transform.LocalRotation = Quaternion.Normalize(original * Maths.FromEuler(euler * progress));
        });

    /// <summary>Turns about the vertical axis until the object faces a point.</summary>
    /// <remarks>Its pitch and roll don't change.</remarks>
    public static Tween TurnTowards(this Transform transform, Vector3 point, float seconds) =>
        new TurnTween(transform, seconds, isLocal: false, (from, progress) =>
        {
            var direction = (point - transform.Position) with { Y = 0 };
            var forward = Vector3.Transform(Vector3.UnitZ, from) with { Y = 0 };
            if (direction.Normalized() == Vector3.Zero || forward.Normalized() == Vector3.Zero) return from;
            float heading = MathF.Atan2(forward.X, forward.Z) * Maths.ToDegrees;
            float newHeading = MathF.Atan2(direction.X, direction.Z) * Maths.ToDegrees;
            return Maths.Rotation(Maths.DeltaAngle(heading, newHeading) * progress, Vector3.UnitY) * from;
        });

    // ---- Punch and shake ----

    /// <summary>Makes the object swing back and forth, as if pushed once.</summary>
    /// <remarks>This is a visual offset: the object's own position doesn't change.</remarks>
    /// <param name="vibrato">Number of swings per second. A movement back and forth counts as two swings.</param>
    /// <param name="elasticity">
    /// How far the object swings to the opposite side: from 0 (not at all) to 1 (equally far).
    /// </param>
    public static Tween PunchPosition(
        this Transform transform, Vector3 amount, float seconds, int vibrato = 10, float elasticity = 1) =>
        Punch(transform, OffsetKind.Position, amount, seconds, vibrato, elasticity);

    public static Tween PunchScale(
        this Transform transform, Vector3 amount, float seconds, int vibrato = 10, float elasticity = 1) =>
        Punch(transform, OffsetKind.Scale, amount, seconds, vibrato, elasticity);

    public static Tween PunchRotation(
        this Transform transform, Vector3 degrees, float seconds, int vibrato = 10, float elasticity = 1) =>
        Punch(transform, OffsetKind.Rotation, degrees, seconds, vibrato, elasticity);

    private static VisualOffsetTween Punch(
        Transform transform, OffsetKind kind, Vector3 amount, float seconds, int vibrato, float elasticity)
    {
        var peaks = VisualOffsetTween.GetPunchPeaks(amount, seconds, vibrato, elasticity);
        return new(transform, kind, seconds, peaks);
    }

    /// <summary>Makes the object shake in random directions, less and less.</summary>
    /// <remarks>This is a visual offset: the object's own position doesn't change.</remarks>
    /// <param name="randomness">
    /// Each swing is opposite to the previous one, with a random deviation of up to this many degrees (0 to 180).
    /// </param>
    public static Tween ShakePosition(
        this Transform transform, float seconds, Vector3 strength, int vibrato = 10, float randomness = 90) =>
        Shake(transform, OffsetKind.Position, seconds, strength, vibrato, randomness);

    public static Tween ShakeScale(
        this Transform transform, float seconds, Vector3 strength, int vibrato = 10, float randomness = 90) =>
        Shake(transform, OffsetKind.Scale, seconds, strength, vibrato, randomness);

    public static Tween ShakeRotation(
        this Transform transform, float seconds, Vector3 degrees, int vibrato = 10, float randomness = 90) =>
        Shake(transform, OffsetKind.Rotation, seconds, degrees, vibrato, randomness);

    private static VisualOffsetTween Shake(
        Transform transform, OffsetKind kind, float seconds, Vector3 strength, int vibrato, float randomness)
    {
        var peaks = VisualOffsetTween.GetShakePeaks(strength, seconds, vibrato, randomness);
        return new(transform, kind, seconds, peaks);
    }

    private static Vector3 With(Vector3 v, int axis, float value)
    {
        v[axis] = value;
        return v;
    }
}
