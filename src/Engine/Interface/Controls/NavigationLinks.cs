namespace Engine;

public enum NavigationMode { None, Horizontal, Vertical, Automatic, Explicit }

/// <summary>Where arrow keys lead from a control: to whatever is nearest that way, or to those that are named.</summary>
[Known]
public sealed class NavigationLinks
{
    [Authored] public NavigationMode Mode = NavigationMode.Automatic;
    /// <summary>From the last one on to the first one at the other end.</summary>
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
