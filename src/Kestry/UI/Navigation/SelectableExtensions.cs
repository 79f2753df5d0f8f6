namespace Kestry.UI;

public enum SelectableDirection { Up, Down, Left, Right }

/// <summary>Finds the control that an arrow key selects next, among the given controls.</summary>
public static class SelectableExtensions
{
    public const int BottomLeftCornerIndex = 0;
    public const int TopLeftCornerIndex = 1;
    public const int TopRightCornerIndex = 2;
    public const int BottomRightCornerIndex = 3;

    private const float FarthestAngle = 90, CornerAngle = 45;

    /// <summary>
    /// An edge of a control, and the direction in which it faces. "Left" and "right" are meant as seen when looking in
    /// that direction.
    /// </summary>
    public readonly record struct QuadrantInfo(Vector3 LeftCorner, Vector3 RightCorner, Vector3 Direction);

    public static Selectable? FindSelectableOnUp(this Selectable selectable, IEnumerable<Selectable?> others) =>
        selectable.FindBeyondEdge(others, TopLeftCornerIndex, TopRightCornerIndex, Vector3.UnitY);
    public static Selectable? FindSelectableOnDown(this Selectable selectable, IEnumerable<Selectable?> others) =>
        selectable.FindBeyondEdge(others, BottomRightCornerIndex, BottomLeftCornerIndex, -Vector3.UnitY);
    public static Selectable? FindSelectableOnLeft(this Selectable selectable, IEnumerable<Selectable?> others) =>
        selectable.FindBeyondEdge(others, BottomLeftCornerIndex, TopLeftCornerIndex, -Vector3.UnitX);
    public static Selectable? FindSelectableOnRight(this Selectable selectable, IEnumerable<Selectable?> others) =>
        selectable.FindBeyondEdge(others, TopRightCornerIndex, BottomRightCornerIndex, Vector3.UnitX);

    public static Selectable? FindNearestSelectable(
        this Selectable selectable, IEnumerable<Selectable?> others, SelectableDirection direction) =>
        direction switch
        {
            SelectableDirection.Up => selectable.FindSelectableOnUp(others),
            SelectableDirection.Down => selectable.FindSelectableOnDown(others),
            SelectableDirection.Left => selectable.FindSelectableOnLeft(others),
            SelectableDirection.Right => selectable.FindSelectableOnRight(others),
            _ => null
        };

    /// <summary>Searches in all directions. If several controls are equally near, the first one is returned.</summary>
    public static Selectable? FindNearestSelectable(this Selectable selectable, IEnumerable<Selectable?> others) =>
        FindNearest(selectable, others, static _ => true);

    public static Selectable? FindNearestSelectableInQuadrant(
        this Selectable selectable, IEnumerable<Selectable?> others, QuadrantInfo quadrant) =>
        FindNearest(selectable, others, other =>
            Math.Abs(GetSignedAngle(quadrant.Direction, PositionOf(other) - PositionOf(selectable))) <= FarthestAngle &&
            GetSignedAngle(quadrant.Direction, PositionOf(other) - quadrant.LeftCorner) >= -CornerAngle &&
            GetSignedAngle(quadrant.Direction, PositionOf(other) - quadrant.RightCorner) <= CornerAngle);

    /// <summary>Returns the angle in degrees, ignoring z. Clockwise angles are positive.</summary>
    public static float GetSignedAngle(Vector3 from, Vector3 to)
    {
        Vector2 a = from.XY(), b = to.XY();
        float lengths = MathF.Sqrt(a.LengthSquared() * b.LengthSquared());
        float cosine = lengths < 1e-15f ? 1 : Math.Clamp(Vector2.Dot(a, b) / lengths, -1, 1);
        float angle = MathF.Acos(cosine) * Maths.ToDegrees;
        return a.X * b.Y - a.Y * b.X >= 0 ? -angle : angle;
    }

    private static Selectable? FindBeyondEdge(
        this Selectable selectable,
        IEnumerable<Selectable?> others,
        int leftCorner,
        int rightCorner,
        Vector3 direction)
    {
        if (selectable.Transform is not LayoutRect rect) return null;
        Span<Vector3> corners = stackalloc Vector3[4];
        rect.Corners(corners);
        var quadrant = new QuadrantInfo(corners[leftCorner], corners[rightCorner], direction);
        return selectable.FindNearestSelectableInQuadrant(others, quadrant);
    }

    private static Selectable? FindNearest(
        Selectable selectable, IEnumerable<Selectable?> others, Func<Selectable, bool> isCandidate)
    {
        Selectable? nearest = null;
        float shortest = float.PositiveInfinity;
        foreach (var other in others)
        {
            if (other == null || other == selectable || !other.Object.ActiveInHierarchy) continue;
            if (other.Navigation.Mode == NavigationMode.None || !isCandidate(other)) continue;
            float distance = Vector2.Distance(PositionOf(selectable).XY(), PositionOf(other).XY());
            if (distance < shortest) (nearest, shortest) = (other, distance);
        }
        return nearest;
    }

    private static Vector3 PositionOf(Selectable selectable) => selectable.Transform.Position;
}

public static class NavigationExtensions
{
    /// <summary>Copies the mode and the links, but not whether navigation wraps around at the ends.</summary>
    public static NavigationLinks Clone(this NavigationLinks navigation) => new()
    {
        Mode = navigation.Mode,
        Up = navigation.Up,
        Down = navigation.Down,
        Left = navigation.Left,
        Right = navigation.Right
    };
}
