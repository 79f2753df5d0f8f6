namespace Engine;

/// <summary>
/// Horizontal and Vertical work like Automatic, but only for two of the arrow keys. With None, a tap does not select
/// the control either, and the automatic modes of other controls skip it.
/// </summary>
public enum NavigationMode { None, Horizontal, Vertical, Automatic, Explicit }

/// <summary>
/// Defines which control the arrow keys select next: the nearest one in that direction, or one that is set explicitly.
/// </summary>
[Known]
public sealed class NavigationLinks
{
    [Authored] public NavigationMode Mode = NavigationMode.Automatic;
    /// <summary>
    /// True if the selection wraps around: if there is no control in the direction of an arrow key, the farthest one on
    /// the opposite side is selected.
    /// </summary>
    [Authored] public bool WrapAround;
    [Authored] public Selectable? Up;
    [Authored] public Selectable? Down;
    [Authored] public Selectable? Left;
    [Authored] public Selectable? Right;

    public Selectable? To(MoveDirection direction) => direction switch
    {
        MoveDirection.Up => Up,
        MoveDirection.Down => Down,
        MoveDirection.Left => Left,
        MoveDirection.Right => Right,
        _ => null
    };
}
