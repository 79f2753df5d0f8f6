namespace Kestry.Vellox.Audio;

/// <summary>Limits how often the game reminds a player who does not respond.</summary>
/// <remarks>After three reminders, probably nobody is playing any more. There are no further reminders until the next touch, key press or movement of the mouse.</remarks>
internal static class ReminderLimit
{
    private const int MaxReminders = 3;

    private static double s_lastUseTime;
    private static int s_count;

    static ReminderLimit() => Statics.Resetting += static () => (s_lastUseTime, s_count) = (0, 0);

    /// <summary>True if the player has not responded to several reminders.</summary>
    public static bool IsReached => s_count >= MaxReminders && Input.LastUseTime == s_lastUseTime;

    /// <summary>Call this for each reminder.</summary>
    public static void Count() => (s_lastUseTime, s_count) = (Input.LastUseTime, Input.LastUseTime == s_lastUseTime ? s_count + 1 : 1);
}
