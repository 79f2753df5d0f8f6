using System.Collections.Concurrent;

namespace Desktop;

/// <summary>A mouse button, or a finger on a touch screen, was pressed or released.</summary>
/// <param name="Button">0 is the left, 1 the right and 2 the middle button.</param>
/// <param name="Position">In points, from the upper left corner of the window.</param>
internal readonly record struct Click(int Button, bool IsDown, Vector2 Position);

/// <summary>
/// The button events since the last frame, in order. The graphics library only has the current state of the buttons, so a quick click during a long frame
/// would be lost.
/// </summary>
internal static class Clicks
{
    private const int MaxWaiting = 8;                       // further clicks are dropped; otherwise, all clicks during a very long frame would take effect after that frame

    private static readonly ConcurrentQueue<Click> waiting = new();

    public static void Add(Click click)
    {
        if (waiting.Count < MaxWaiting) waiting.Enqueue(click);
    }

    public static bool TryTake(out Click click) => waiting.TryDequeue(out click);
}
