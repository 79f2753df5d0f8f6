using System.Globalization;

namespace Kestry.Debugging;

public interface ILogger
{
    void Log(string tag, string message);
}

public delegate void TracewellLog(List<string> tags, string message, string stackTrace);

/// <summary>
/// The framework's log. The tags of a message name the part of the program that has logged it, separated by spaces,
/// commas or semicolons.
/// </summary>
/// <remarks>
/// Only errors and exceptions are logged. The methods for other messages do nothing, except that they also throw an
/// exception if a format string is invalid.
/// </remarks>
public static class Tracewell
{
    public const string DefaultTag = "DEFAULT";

    private static TracewellLog? s_tracewellLogger;

    static Tracewell() => Statics.Resetting += static () =>
    {
        s_tracewellLogger = null;
        NativeLogger = null;
    };

    /// <summary>Raised for each logged error and exception. Subscribing the same handler twice has no effect.</summary>
    public static event TracewellLog TracewellLogger
    {
        add => s_tracewellLogger = s_tracewellLogger - value + value;
        remove => s_tracewellLogger -= value;
    }

    /// <summary>Not set by this app, so <see cref="LogNative"/> does nothing.</summary>
    public static ILogger? NativeLogger { get; set; }

    public static void Log(string message) { }
    public static void Log(string tags, string message) { }
    public static void LogFormat(string tags, string format, params object?[] parameters) =>
        _ = Format(format, parameters);
    public static void LogWarning(string message) { }
    public static void LogWarning(string tags, string message) { }
    public static void LogWarningFormat(string tags, string format, params object?[] parameters) =>
        _ = Format(format, parameters);

    public static void LogError(string message) => LogError(DefaultTag, message);
    public static void LogError(string tags, string message)
    {
        Engine.Log.Error(message);
        NotifyLoggers(tags, message);
    }
    public static void LogErrorFormat(string tags, string format, params object?[] parameters) =>
        LogError(tags, Format(format, parameters));

    public static void LogException(string message) => LogException(DefaultTag, message);
    public static void LogException(string tags, string message)
    {
        Engine.Log.Exception(new Exception(message));
        NotifyLoggers(tags, message);
    }
    public static void LogException(Exception exception) => LogException(DefaultTag, exception);
    public static void LogException(string tags, Exception exception)
    {
        Engine.Log.Exception(exception);
        NotifyLoggers(tags, exception.Message);
    }
    public static void LogExceptionFormat(string tags, string format, params object?[] parameters) =>
        LogException(tags, Format(format, parameters));

    public static void LogNative(string tags, string message) => NativeLogger?.Log(tags, message);

    // Hooks for a crash reporter. They do nothing, because no crash reporter is installed.
    public static void SetBacktraceAttributes(IDictionary<string, string> attributes) { }
    public static void SetBacktraceAttributes(string attributeName, string attributeValue) { }
    public static void LogBacktraceBreadcrumb(
        string message, LogKind logType = LogKind.Info, IDictionary<string, string>? attributes = null) { }

    private static void NotifyLoggers(string tags, string message)
    {
        Guard.CallEach(s_tracewellLogger, logger => logger(Split(tags), message, Environment.StackTrace));
    }

    private static List<string> Split(string tags)
    {
        const StringSplitOptions options = StringSplitOptions.RemoveEmptyEntries | StringSplitOptions.TrimEntries;
        return [.. tags.Split([' ', ',', ';'], options)];
    }

    private static string Format(string format, object?[] parameters) =>
        string.Format(CultureInfo.CurrentCulture, format, parameters);
}
