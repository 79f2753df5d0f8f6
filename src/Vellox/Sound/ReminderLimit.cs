namespace Kestry.Vellox.Audio;

/// <summary>Limits how often the game reminds a player who does not respond.</summary>
/// <remarks>
/// <para>All spoken reminders follow these rules.</para>
/// <para>After each reminder, the wait for the next one doubles, until it is a minute.
/// When the player makes progress, the first wait applies again.
/// Following a trail doesn't count: there, the reminder stays the same, and the player has understood it.</para>
/// <para>After three reminders without any input, probably nobody is playing any more.
/// There are no further reminders until the next touch, key press or movement of the mouse.
/// Then, the first wait applies again.</para>
/// </remarks>
internal static class ReminderLimit
{
    private const int MaxReminders = 3;
    /// <summary>Seconds between two reminders.</summary>
    /// <remarks>Another player may have taken over, who doesn't know what to do.</remarks>
    private const float MaxWait = 60;

    private static double s_lastUseTime;
    private static int s_count;

    static ReminderLimit() => Statics.Resetting += static () => (s_lastUseTime, s_count) = (0, 0);

    /// <summary>True if the player has not responded to several reminders.</summary>
    public static bool IsReached => s_count >= MaxReminders && Input.LastUseTime == s_lastUseTime;

    /// <summary>Returns the wait for the next reminder in seconds.</summary>
    /// <param name="reminderCount">The number of reminders since the player last made progress.</param>
    public static float GetWait(float firstWait, int reminderCount) =>
        Math.Min(firstWait * MathF.Pow(2, reminderCount), Math.Max(firstWait, MaxWait));

    /// <summary>Call this for each reminder.</summary>
    public static void Count() =>
        (s_lastUseTime, s_count) = (Input.LastUseTime, Input.LastUseTime == s_lastUseTime ? s_count + 1 : 1);
}
