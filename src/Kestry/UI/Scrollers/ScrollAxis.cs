namespace Kestry.UI.Scrollers;

/// <summary>
/// The axis along which a list scrolls. Its coordinates increase upwards in a vertical list, and to the left in a
/// horizontal one.
/// </summary>
/// <remarks>
/// In both kinds of lists, the content moves towards higher coordinates to show later items. The scrolling code can
/// therefore be the same.
/// </remarks>
public readonly record struct ScrollAxis(bool IsVertical)
{
    /// <summary>Multiply by this to convert a coordinate along the list to a world coordinate, or back.</summary>
    public float Sign => IsVertical ? 1 : -1;

    public float Along(Vector3 point) => IsVertical ? point.Y : -point.X;
    public float Across(Vector3 point) => IsVertical ? point.X : point.Y;
    public float LengthOf(Vector3 size) => IsVertical ? size.Y : size.X;
    public Vector3 Resize(Vector3 size, float length) =>
        IsVertical ? size with { Y = length } : size with { X = length };
    public Vector3 MoveTo(Vector3 point, float along) =>
        IsVertical ? point with { Y = along } : point with { X = -along };
    public Vector3 MoveAcross(Vector3 point, float across) =>
        IsVertical ? point with { X = across } : point with { Y = across };
}
