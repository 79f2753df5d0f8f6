using System.Globalization;

namespace Kestry.Analytics;

/// <summary>Writes a line to a CSV file for each event that has ended, to help developers.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class TimedEventsLogger(string fileName)
{
    public bool IsEnabled { get; set; } = true;
    public string LogFilePath { get; } = Path.Combine(App.PersistentFolder, Path.ChangeExtension(fileName, ".csv"));

    public void LogEvent(TelemetryTimer? timer)
    {
        if (!IsEnabled || timer is null) return;
        var now = Clock.UtcNow.ToLocalTime();
        string[] values =
        [
            now.ToString("yyyy/MM/dd", CultureInfo.InvariantCulture), now.ToString("hh:mm:ss", CultureInfo.InvariantCulture), timer.EventName ?? "",
            timer.AccumulatedTime.ToString(CultureInfo.InvariantCulture), timer.EventId ?? "", timer.ParametersString
        ];
        try
        {
            var line = string.Join(',', values.Select(static value => $"\"{value.Replace("\"", "\"\"")}\""));
            File.AppendAllText(LogFilePath, line + Environment.NewLine);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            Log.WarnOnce($"Timed events could not be written to the log file: {e.Message}");
        }
    }

    public void DeleteLogFile() => File.Delete(LogFilePath);
}
