namespace Engine;

public enum ObstacleShape { Box, Capsule }

/// <summary>An obstacle that walkers avoid while it is enabled: a prop, or a character that stands still.</summary>
/// <remarks>It may move at any time.</remarks>
public sealed class NavigationObstacle : Component
{
    // Maximum radius in metres of a capsule, such as another character, that a blocked walker can push its way through.
    private const float MaxSlimRadius = 0.4f;

    private Footprint? _footprint;
    private float _footprintFor;

    [Authored] public ObstacleShape Shape { get; set { field = value; Change(); } }
    [Authored] public Vector3 Center { get; set { field = value; Change(); } }
    /// <summary>Size of the obstacle if it is a box.</summary>
    [Authored] public Vector3 Size { get; set { field = value; Change(); } } = Vector3.One;
    /// <summary>Radius of a capsule, which is always upright.</summary>
    [Authored] public float Radius { get; set { field = value; Change(); } } = 0.5f;
    /// <summary>For a capsule that stands for a character: its length from nose to tail.</summary>
    [Authored] public float Length { get; set { field = value; Change(); } }

    internal bool IsCharacter => Shape == ObstacleShape.Capsule && Length > 0;
    /// <summary>Returns whether a walker has to go around this obstacle.</summary>
    /// <param name="isPushing">
    /// True for a blocked walker that pushes its way through. It ignores everything with a <see cref="Rigidbody"/>, and
    /// slim capsules such as characters and poles, but not fences.
    /// </param>
    internal bool Blocks(bool isPushing)
    {
        if (!isPushing) return true;
        bool isWide = Shape == ObstacleShape.Box || BodyShape.Radius > MaxSlimRadius;
        return isWide && Get<Rigidbody>() is null;
    }

    /// <summary>The capsule as seen from above, in world space.</summary>
    internal BodyShape BodyShape
    {
        get
        {
            var scale = Vector3.Abs(Transform.WorldScale);
            float widest = Math.Max(scale.X, scale.Z);
            var position = Transform.ToWorld(Center).ToGround();
            return BodyShape.At(position, Transform.Forward, Length * widest, Math.Abs(Radius) * widest);
        }
    }

    /// <summary>Returns the area that the centre of a walker with this radius cannot enter.</summary>
    internal Footprint FootprintFor(float walkerRadius)
    {
        if (_footprint is not null && _footprintFor == walkerRadius) return _footprint;
        _footprintFor = walkerRadius;
        return _footprint = Shape == ObstacleShape.Box ? AroundBox(walkerRadius) : AroundCapsule(walkerRadius);
    }

    protected internal override void OnEnabled()
    {
        Transform.Moved += Change;
        _footprint = null;
        Navigation.Add(this);
    }

    protected internal override void OnDisabled()
    {
        Transform.Moved -= Change;
        Navigation.Remove(this);
    }

    private void Change()
    {
        _footprint = null;
        if (IsOn) Navigation.OnObstacleChanged();
    }

    /// <summary>An octagon around the capsule.</summary>
    /// <remarks>For a character, one half of it surrounds the head and the other half the tail.</remarks>
    private Footprint AroundCapsule(float walkerRadius)
    {
        const int corners = 8;
        var (center, spine, radius) = BodyShape;
        float distance = (radius + walkerRadius) / MathF.Cos(MathF.PI / corners);
        float first = spine == Vector2.Zero ? 0 : MathF.Atan2(spine.Y, spine.X) + MathF.PI / corners;
        var outline = new Vector2[corners];
        for (int i = 0; i < corners; i++)
        {
            var direction = Direction(first + i * MathF.Tau / corners);
            outline[i] = center + direction * distance + spine * Math.Sign(Vector2.Dot(direction, spine));
        }
        return new Footprint(outline);
    }

    /// <summary>
    /// Returns the outline of the box, grown by the radius of a walker. Each corner is replaced by two short edges, so
    /// that it is almost round.
    /// </summary>
    private Footprint AroundBox(float walkerRadius)
    {
        var half = Vector3.Abs(Size) / 2;
        var box = new Vector2[4];
        for (int i = 0; i < 4; i++)
        {
            var corner = new Vector3(i is 1 or 2 ? half.X : -half.X, 0, i > 1 ? half.Z : -half.Z);
            box[i] = Transform.ToWorld(Center + corner).ToGround();
        }
        if (Geometry2D.Area(box) < 0) Array.Reverse(box);
        var outline = new Vector2[12];
        for (int i = 0; i < 4; i++)
        {
            var before = (box[i] - box[(i + 3) % 4]).Normalized();
            float heading = MathF.Atan2(before.Y, before.X) - MathF.PI / 2;
            for (int cut = 0; cut < 3; cut++)
                outline[i * 3 + cut] = box[i] + walkerRadius * Direction(heading + cut * MathF.PI / 4);
        }
        return new Footprint(outline);
    }

    private static Vector2 Direction(float radians) => new(MathF.Cos(radians), MathF.Sin(radians));
}
