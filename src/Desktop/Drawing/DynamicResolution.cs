namespace Desktop.Drawing;

/// <summary>
/// Reduces the resolution of stages while most frames are late, as with a large screen and a weak GPU, and raises it again when frames are on time.
/// </summary>
/// <remarks>
/// With vertical synchronisation, frames that are on time don't show whether a higher resolution would be fast enough. So the next higher resolution is tried
/// from time to time.
/// </remarks>
internal sealed class DynamicResolution
{
    private const float CheckInterval = 2;                  // seconds for which frame times are collected before the resolution may change
    private const float SettlingTime = 3;                   // seconds at the start of a stage that are not counted, because textures and shaders are still being loaded
    private const float MaxFrameTime = 0.1f;                // seconds; a frame that took longer counts as if it had taken this long, because a single hitch must not change the resolution
    private const float Tolerance = 4 / 3f;                 // a frame is late if it takes this many times as long as planned
    private const float ManyLate = 0.6f, FewLate = 0.05f;   // the resolution is lowered if more than this fraction of the frames is late (ManyLate), and can only be raised if fewer are late (FewLate)
    private const float MinDelay = 10, DelayFactor = 4;     // seconds without late frames before a higher resolution is tried; each failed attempt multiplies this delay by DelayFactor
    private const float TrialTime = 300;                    // seconds; if frames are late again within this time after the resolution was raised, it is lowered again

    private static readonly float[] scales = [1, 0.85f, 0.72f, 0.61f, 0.55f];

    private int step, frames, lateFrames;
    private float checkedTime, settlingTime = SettlingTime, timeOnSchedule, raiseDelay = MinDelay;
    private float trialTime;                                // seconds until the last increase of the resolution counts as successful; 0 if it already does, or if it has failed

    /// <summary>Resolution of stages, as a fraction of the screen's.</summary>
    public float Scale => scales[step];

    /// <summary>Call this when another stage appears. Its first frames have no influence on the resolution, because they take longer.</summary>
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
        if (trialTime > 0 && (trialTime -= counted) <= 0) raiseDelay = MinDelay;
        if (settlingTime > 0)
        {
            settlingTime -= counted;
            return;
        }
        frames++;
        if (seconds > planned * Tolerance) lateFrames++;
        if ((checkedTime += counted) < CheckInterval) return;
        float latePart = (float)lateFrames / frames;
        timeOnSchedule = latePart < FewLate ? timeOnSchedule + checkedTime : 0;
        if (latePart > ManyLate) Lower();
        else if (timeOnSchedule >= raiseDelay) Raise();
        BeginCheck();
    }

    private void Lower()
    {
        if (step == scales.Length - 1) return;
        step++;
        if (trialTime > 0) raiseDelay *= DelayFactor;           // so that the image doesn't keep changing between two resolutions
        trialTime = 0;
    }

    private void Raise()
    {
        timeOnSchedule = 0;
        if (step == 0) return;
        step--;
        trialTime = TrialTime;
    }

    private void BeginCheck() => (frames, lateFrames, checkedTime) = (0, 0, 0);
}
