using System.Globalization;

namespace Kestry.Analytics;

/// <summary>Writes each event that has ended as a line of a table, for people to look at.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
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
            File.AppendAllText(LogFilePath, string.Join(',', values.Select(static value => $"\"{value.Replace("\"", "\"\"")}\"")) + Environment.NewLine);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            Log.WarnOnce($"timed events are not written down: {e.Message}");
        }
    }

    public void DeleteLogFile() => File.Delete(LogFilePath);
}
