using System.Collections.Concurrent;

namespace Desktop;

/// <summary>A mouse button, or the finger that stands for it, went down or up.</summary>
/// <param name="Button">Left, right, middle.</param>
/// <param name="Position">Points of the window from its upper left corner.</param>
internal readonly record struct Click(int Button, bool IsDown, Vector2 Position);

/// <summary>
/// What the buttons did since somebody last looked, in order. The drawing library only knows how they are now, so that a quick click would be lost
/// while a frame takes long.
/// </summary>
internal static class Clicks
{
    private const int Most = 8;                              // who hammers while nothing moves would still do so when it moves again

    private static readonly ConcurrentQueue<Click> waiting = new();

    public static void Add(Click click)
    {
        if (waiting.Count < Most) waiting.Enqueue(click);
    }

    public static bool TryTake(out Click click) => waiting.TryDequeue(out click);
}
