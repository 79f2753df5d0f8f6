using System.Threading;

namespace Engine;

/// <summary>
/// Writes down what the game tells it, on another thread and in the order in which it was told: no frame waits for a disk. What is refused is tried
/// again until it is written, and a last time when the program closes.
/// </summary>
public static class Scribe
{
    /// <summary>Such as <see cref="SafeFile.WriteWithBackup"/>.</summary>
    public delegate void WriteMethod(string path, ReadOnlySpan<byte> bytes);

    /// <param name="Bytes">None when the file is to go.</param>
    private sealed record Page(string Path, Lazy<byte[]>? Bytes, WriteMethod Way);

    private const double SecondsBetweenSaves = 0.25, SecondsUntilTriedAgain = 1;
    private const int ManyPages = 200, TriesAtTheEnd = 50;

    // What the systems say when there is no room left: Linux, for this user alone, macOS, Windows.
    private static readonly int[] isFull = [28, 122, 69, unchecked((int)0x80070027), unchecked((int)0x80070070)];

    private static readonly List<Action> savers = [];
    private static double saveAt;

    /// <summary>The oldest first. Each stays until it is written, so that whoever reads finds it here.</summary>
    private static readonly List<Page> pages = [];
    private static readonly Lock disk = new();
    private static bool isWriting;
    private static double? tryAgainAt;

    static Scribe() => Statics.Resetting += static () =>
    {
        savers.Clear();
        pages.Clear();
        (saveAt, isWriting, tryAgainAt) = (0, false, null);
    };

    /// <summary>
    /// Who has changed something is called at the end of this frame, or a moment after the last time: a gift is safe at once, and a rain of coins costs
    /// little. Preferences need not ask.
    /// </summary>
    public static void SaveSoon(Action save)
    {
        if (!savers.Contains(save)) savers.Add(save);
    }

    public static void Write(string path, byte[] bytes, WriteMethod way) => Add(new(path, new(bytes), way));

    /// <param name="spell">Is called once, on whatever thread needs the bytes first.</param>
    public static void Write(string path, Func<byte[]> spell, WriteMethod way) => Add(new(path, new(spell), way));

    /// <summary>With its copy. In its turn, too: what was told before may count on it.</summary>
    public static void Delete(string path) => Add(new(path, null, static (path, _) => SafeFile.Delete(path)));

    /// <summary>Whether it has yet to write that file or to take it away, and then what will be in it.</summary>
    internal static bool HasPendingWrite(string path, out byte[]? bytes)
    {
        Page? last;
        lock (pages) last = pages.FindLast(page => page.Path == path);
        bytes = last?.Bytes?.Value;                         // not in the lock: another thread may be spelling them, and ask for a file itself
        return last is not null;
    }

    /// <summary>Comes back when all is written. What is refused even now is tried for another second.</summary>
    public static void Finish()
    {
        Gather();
        for (int tries = 1; !WriteAll() && tries < TriesAtTheEnd; tries++) SafeFile.Pause();
    }

    internal static void Step()
    {
        if (saveAt <= Clock.UnscaledTime && (savers.Count > 0 || Preferences.HaveChanged)) Gather();
        if (tryAgainAt <= Clock.UnscaledTime) Begin();
    }

    internal static void Gather()
    {
        saveAt = Clock.UnscaledTime + SecondsBetweenSaves;
        var asked = savers.ToArray();
        savers.Clear();
        foreach (var save in asked) Guard.Run(save);
        Preferences.Save();                                 // what somebody has just taken out of them is written elsewhere by then
    }

    private static void Add(Page page)
    {
        lock (pages)
        {
            pages.Add(page);
            if (pages.Count > ManyPages) pages.RemoveAll(old => pages.FindLast(other => other.Path == old.Path) != old);
        }
        Begin();
    }

    private static void Begin()
    {
        tryAgainAt = null;
        lock (pages)
        {
            if (isWriting) return;                           // it comes to that, too
            isWriting = true;
        }
        FrameLoop.Work(WriteAll, static isAll =>
        {
            if (!isAll) tryAgainAt = Clock.UnscaledTime + SecondsUntilTriedAgain;
        }, priority: int.MaxValue);
    }

    /// <summary>
    /// A full disk holds up all that comes later: nothing may be noted as given that is not there. A file that is refused by itself holds up nobody.
    /// </summary>
    private static bool WriteAll()
    {
        var refused = new HashSet<Page>();
        bool hasRoom = true;
        lock (disk)
            while (hasRoom && Next(refused) is { } page)
                try
                {
                    page.Way(page.Path, page.Bytes?.Value);
                    Strike(page);
                }
                catch (Exception e) when (e is IOException or UnauthorizedAccessException)
                {
                    refused.Add(page);
                    hasRoom = !isFull.Contains(e.HResult);
                }
                catch (Exception e)
                {
                    Log.Exception(e);                       // a mistake of ours; the others do not pay for it
                    Strike(page);
                }
        lock (pages) isWriting &= hasRoom;
        return refused.Count == 0;
    }

    private static Page? Next(HashSet<Page> refused)
    {
        lock (pages)
        {
            var next = pages.Find(page => !refused.Contains(page));
            isWriting = next is not null;
            return next;
        }
    }

    /// <summary>With all older versions that were refused.</summary>
    private static void Strike(Page written)
    {
        lock (pages)
            for (int i = pages.IndexOf(written); i >= 0; i--)
                if (pages[i].Path == written.Path) pages.RemoveAt(i);
    }
}
