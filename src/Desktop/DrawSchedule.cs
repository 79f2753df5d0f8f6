namespace Desktop;

/// <summary>Decides when the next image is drawn.</summary>
/// <remarks>
/// Movements only look smooth if the display shows each image for the same number of refreshes. So the frame rate can't
/// always be 60: it is 72 on a display with 144 Hz, and 75 on one with 75 Hz.
/// </remarks>
internal sealed class DrawSchedule
{
    private double _lastDraw = double.NegativeInfinity;

    /// <summary>Returns the time between two drawn frames in seconds.</summary>
    /// <param name="refreshRate">Of the display, in Hz. Drivers round it down, for example from 59.94 to 59.</param>
    /// <param name="frameRate">
    /// The number of images per second that is sufficient. The result can be a higher frame rate, but never a lower
    /// one, unless the display itself is slower.
    /// </param>
    public static float IntervalFor(int refreshRate, float frameRate) =>
        (float)RefreshesFor(refreshRate, frameRate) / refreshRate;

    /// <summary>Returns whether to draw an image now.</summary>
    /// <remarks>If so, the next one is due after the time that <see cref="IntervalFor"/> returns.</remarks>
    /// <param name="now">In seconds. Frames may begin up to a quarter of a refresh early or late.</param>
    public bool Begin(double now, int refreshRate, float frameRate)
    {
        if (now < _lastDraw + (RefreshesFor(refreshRate, frameRate) - 0.5) / refreshRate) return false;
        _lastDraw = now;
        return true;
    }

    private static int RefreshesFor(int refreshRate, float frameRate) =>
        Math.Max(1, (int)((refreshRate + 1) / frameRate));
}
