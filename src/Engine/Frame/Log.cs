namespace Engine;

public enum LogKind { Error, Assert, Warning, Info, Exception, Debug }

/// <summary>Passes log messages to subscribers.</summary>
public static class Log
{
    private static readonly HashSet<string> s_logged = [];

    /// <summary>Raised for each message, with its text, stack trace and kind.</summary>
    /// <remarks>Always on the main thread, so messages of other threads arrive in the next frame.</remarks>
    public static event Action<string, string, LogKind>? Line;

    /// <summary>Like <see cref="Line"/>, but raised immediately, on the thread that logs the message.</summary>
    /// <remarks>So no message is lost if the program crashes or hangs.</remarks>
    public static event Action<string, string, LogKind>? Written;

    /// <summary>Logs a step that succeeded.</summary>
    /// <remarks>Such messages help to find faults. They are not printed to the terminal.</remarks>
    public static void Debug(string text) => Write(text, LogKind.Debug);
    /// <param name="context">
    /// Has no effect here. Only <c>Exception</c> adds the name of this object to the message.
    /// </param>
    public static void Info(string text, object? context = null) => Write(text, LogKind.Info);
    public static void Warning(string text, object? context = null) => Write(text, LogKind.Warning);
    public static void Error(string text, object? context = null) => Write(text, LogKind.Error);
    /// <summary>Logs an error together with the exception that has caused it, and its stack trace.</summary>
    public static void Error(string text, Exception cause) => Write(text, LogKind.Exception, $"{text}\n{cause}");

    public static void Exception(Exception e, object? context = null)
    {
        var text = $"{e.GetType().Name}: {e.Message}";
        if (context is EngineObject o) text = $"{o.GetType().Name} \"{o.Name}\": {text}";
        Write(text, LogKind.Exception, e.ToString());
    }

    /// <summary>Logs the same text only once. For warnings that would otherwise appear in every frame.</summary>
    public static void WarnOnce(string text)
    {
        if (IsNew(text)) Warning(text);
    }

    /// <summary>Logs the same text only once.</summary>
    /// <remarks>For errors that would otherwise appear each time a file is read.</remarks>
    public static void ErrorOnce(string text)
    {
        if (IsNew(text)) Error(text);
    }

    private static bool IsNew(string text)
    {
        lock (s_logged) return s_logged.Add(text);
    }

    private static void Write(string text, LogKind kind, string? trace = null)
    {
        trace ??= kind is LogKind.Error or LogKind.Assert ? Environment.StackTrace : "";
        Raise(Written, text, trace, kind);
        if (FrameLoop.IsMainThread) Raise(Line, text, trace, kind);
        else FrameLoop.Post(() => Raise(Line, text, trace, kind));
    }

    private static void Raise(Action<string, string, LogKind>? handlers, string text, string trace, LogKind kind)
    {
        foreach (var handler in Delegate.EnumerateInvocationList(handlers))
            try
            {
                handler(text, trace, kind);
            }
            catch (Exception e)
            {
                PrintToTerminal($"a log handler failed: {e}");
            }
    }

    /// <summary>
    /// Prints a line to the terminal. If the output is closed, or redirected to a disk that is full, the line is lost
    /// and the game continues.
    /// </summary>
    private static void PrintToTerminal(string line)
    {
        try
        {
            Console.Error.WriteLine(line);
        }
        catch (IOException) { }
    }

    internal static void Reset()
    {
        lock (s_logged) s_logged.Clear();
    }
}
