namespace Kestry.UI.Scrollers;

/// <summary>
/// The way along which a list runs. Numbers along it grow the way the content goes when later items come in: up, or to the left. So rules are
/// written once for both kinds of lists.
/// </summary>
public readonly record struct ScrollAxis(bool IsVertical)
{
    /// <summary>Turns a number along the list into one of the world, and back.</summary>
    public float Sign => IsVertical ? 1 : -1;

    public float Along(Vector3 point) => IsVertical ? point.Y : -point.X;
    public float Across(Vector3 point) => IsVertical ? point.X : point.Y;
    public float LengthOf(Vector3 size) => IsVertical ? size.Y : size.X;
    public Vector3 Resize(Vector3 size, float length) => IsVertical ? size with { Y = length } : size with { X = length };
    public Vector3 MoveTo(Vector3 point, float along) => IsVertical ? point with { Y = along } : point with { X = -along };
    public Vector3 MoveAcross(Vector3 point, float across) => IsVertical ? point with { X = across } : point with { Y = across };
}
