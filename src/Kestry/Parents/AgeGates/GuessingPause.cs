namespace Kestry.AgeGates;

/// <summary>The time between a wrong answer and the next question, which grows with each wrong answer.</summary>
/// <remarks>Only used for questions that can soon be solved by tapping at random.</remarks>
internal static class GuessingPause
{
    // After wrong answers, there are pauses of 1, 5 and 25 seconds, and then of two minutes each: Growth is the factor
    // between them, and MaxPause is in seconds.
    private const double Growth = 5, MaxPause = 120;
    // Earlier wrong answers are forgotten this many seconds after the last pause.
    private const double ForgetDelay = 600;

    private static int s_wrongAnswers;
    // Shared by all age gates, so that the pause does not end when a gate is closed and opened again.
    private static double s_end;

    static GuessingPause() => Statics.Resetting += static () => (s_wrongAnswers, s_end) = (0, 0);

    public static float SecondsLeft => (float)Math.Max(0, s_end - Clock.UnscaledTime);

    public static void CountAnswer(bool isCorrect)
    {
        if (isCorrect || Clock.UnscaledTime > s_end + ForgetDelay) s_wrongAnswers = 0;
        if (!isCorrect) s_end = Clock.UnscaledTime + Math.Min(MaxPause, Math.Pow(Growth, s_wrongAnswers++));
    }
}
