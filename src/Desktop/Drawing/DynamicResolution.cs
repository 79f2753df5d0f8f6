namespace Desktop.Drawing;

/// <summary>
/// Reduces the resolution of stages while most frames are late, as with a large screen and a weak GPU, and raises it
/// again when frames are on time.
/// </summary>
/// <remarks>
/// With vertical synchronisation, frames that are on time don't show whether a higher resolution would be fast enough.
/// So the next higher resolution is tried from time to time. If it has failed before, this happens less and less often.
/// <para>Frames can also be late for another reason, for example because the graphics driver limits the frame rate of a laptop that runs on battery. A lower
/// resolution doesn't help then, so the full one returns after a minute.</para>
/// </remarks>
internal sealed class DynamicResolution
{
    private const float CheckInterval = 2;                  // seconds for which frame times are collected before the resolution may change
    private const float SettlingTime = 3;                   // seconds at the start of a stage that are not counted, because textures and shaders are still being loaded
    private const float MaxFrameTime = 0.1f;                // seconds; a frame that took longer counts as if it had taken this long, because a single hitch must not change the resolution
    private const float Tolerance = 4 / 3f;                 // a frame is late if it takes this many times as long as planned
    private const float ManyLate = 0.6f, FewLate = 0.05f;   // the resolution is lowered if more than this fraction of the frames is late (ManyLate), and can only be raised if fewer are late (FewLate)
    private const float MinDelay = 10, DelayFactor = 4;     // seconds without late frames before a higher resolution is tried; each attempt that fails multiplies its delay by DelayFactor
    private const float TrialTime = 300;                    // seconds; if frames are late again within this time after the resolution was raised, it is lowered again

    private const float MaxUselessTime = 60;                // seconds at the lowest resolution without a benefit, before the full one returns
    private const float UsefulFactor = 0.9f;                // a lower resolution is useful if frames take less than this fraction of the time at full resolution

    private static readonly float[] scales = [1, 0.85f, 0.72f, 0.61f, 0.55f];

    private readonly float[] delays = [.. scales.Select(static _ => MinDelay)];            // one for each resolution, so that the image is soon sharp again after a short disturbance
    private int step, frames, lateFrames;
    private float checkedTime, settlingTime = SettlingTime, timeOnSchedule;
    private float frameTimes, fullFrameTime, uselessTime;   // sum of the frame times since the last check; average when the full resolution was last lowered
    private bool isUseless;                                 // whether a lower resolution didn't make frames faster; false again when frames are on time, or take longer than before
    private float trialTime;                                // seconds until the last increase of the resolution counts as successful; 0 if it already does, or if it has failed

    /// <summary>Resolution of stages, as a fraction of the screen's.</summary>
    public float Scale => scales[step];

    /// <summary>Call this when another stage appears.</summary>
    /// <remarks>Its first frames have no influence on the resolution, because they take longer.</remarks>
    public void BeginStage()
    {
        settlingTime = SettlingTime;
        BeginCheck();
    }

    /// <param name="seconds">Time between the last two drawn frames.</param>
    /// <param name="planned">Seconds between two drawn frames when all frames are on time.</param>
    public void AddFrame(float seconds, float planned)
    {
        float counted = Math.Min(seconds, MaxFrameTime);
        if (trialTime > 0 && (trialTime -= counted) <= 0) delays[step] = MinDelay;
        if (settlingTime > 0)
        {
            settlingTime -= counted;
            return;
        }
        frames++;
        frameTimes += seconds;
        if (seconds > planned * Tolerance) lateFrames++;
        if ((checkedTime += counted) < CheckInterval) return;
        float latePart = (float)lateFrames / frames;
        timeOnSchedule = latePart < FewLate ? timeOnSchedule + checkedTime : 0;
        if (latePart > ManyLate) Lower();
        else if (timeOnSchedule >= delays[Math.Max(0, step - 1)]) Raise();
        BeginCheck();
    }

    private void Lower()
    {
        float frameTime = frameTimes / frames;
        if (step == 0)
        {
            if (isUseless && frameTime * UsefulFactor < fullFrameTime) return;
            (isUseless, fullFrameTime, uselessTime) = (false, frameTime, 0);
        }
        if (step == scales.Length - 1)
        {
            uselessTime = frameTime > fullFrameTime * UsefulFactor ? uselessTime + checkedTime : 0;
            if (uselessTime >= MaxUselessTime) (step, isUseless) = (0, true);
            return;
        }
        if (trialTime > 0) delays[step] *= DelayFactor;         // so that the image doesn't keep changing between two resolutions
        trialTime = 0;
        step++;
    }

    private void Raise()
    {
        timeOnSchedule = 0;
        isUseless = false;
        if (step == 0) return;
        step--;
        trialTime = TrialTime;
    }

    private void BeginCheck() => (frames, lateFrames, checkedTime, frameTimes) = (0, 0, 0, 0);
}
