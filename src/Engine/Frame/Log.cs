namespace Engine;

public enum LogKind { Error, Assert, Warning, Info, Exception, Debug }

/// <summary>What the program has to say. Subscribers hear it on the main thread.</summary>
public static class Log
{
    /// <summary>Text, stack trace, kind.</summary>
    public static event Action<string, string, LogKind>? Line;

    private static readonly HashSet<string> said = [];

    /// <summary>A step that went well: for those who look for a fault, and no line in the terminal.</summary>
    public static void Debug(string text) => Write(text, LogKind.Debug);
    public static void Info(string text, object? context = null) => Write(text, LogKind.Info);
    public static void Warning(string text, object? context = null) => Write(text, LogKind.Warning);
    public static void Error(string text, object? context = null) => Write(text, LogKind.Error);
    public static void Exception(Exception e, object? context = null) =>
        Write(context is EngineObject o ? $"{o.GetType().Name} \"{o.Name}\": {e.GetType().Name}: {e.Message}" : $"{e.GetType().Name}: {e.Message}", LogKind.Exception, e.ToString());

    /// <summary>For what would come every frame: the same text is said once.</summary>
    public static void WarnOnce(string text)
    {
        if (IsNew(text)) Warning(text);
    }

    /// <summary>For what would come each time a file is read.</summary>
    public static void ErrorOnce(string text)
    {
        if (IsNew(text)) Error(text);
    }

    private static bool IsNew(string text)
    {
        lock (said) return said.Add(text);
    }

    private static void Write(string text, LogKind kind, string? trace = null)
    {
        if (!FrameLoop.IsMainThread)
        {
            FrameLoop.Post(() => Write(text, kind, trace));
            return;
        }
        trace ??= kind is LogKind.Error or LogKind.Assert ? Environment.StackTrace : "";
        foreach (var listener in Delegate.EnumerateInvocationList(Line))
            try
            {
                listener(text, trace, kind);
            }
            catch (Exception e)
            {
                TellTerminal($"a log listener failed: {e}");
            }
    }

    /// <summary>What it is written to may lie on the full disk that there is to tell of, or be gone: nobody hears it then, and the game goes on.</summary>
    private static void TellTerminal(string line)
    {
        try
        {
            Console.Error.WriteLine(line);
        }
        catch (IOException) { }
    }

    internal static void Reset()
    {
        lock (said) said.Clear();
    }
}
