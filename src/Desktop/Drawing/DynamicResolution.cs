namespace Desktop.Drawing;

/// <summary>
/// Reduces the resolution of stages while most frames are late, as with a large screen and a weak GPU, and raises it
/// again when frames are on time.
/// </summary>
/// <remarks>
/// With vertical synchronisation, frames that are on time don't show whether a higher resolution would be fast enough.
/// So the next higher resolution is tried from time to time. If it has failed before, this happens less and less often.
/// <para>
/// Frames can also be late for another reason, for example because the graphics driver limits the frame rate of a
/// laptop that runs on battery. A lower resolution doesn't help then, so the full one returns after a minute.
/// </para>
/// </remarks>
internal sealed class DynamicResolution
{
    // Seconds
    private const float CheckInterval = 2;                  // frame times are collected this long before a change
    private const float SettlingTime = 3;                   // not counted at the start of a stage, while it still loads
    private const float MaxFrameTime = 0.1f;                // limits the effect of a single hitch
    private const float MinDelay = 10;                      // without late frames, before a higher resolution is tried
    private const float TrialTime = 300;                    // a higher resolution has failed if frames are late sooner
    private const float MaxUselessTime = 60;                // at the lowest resolution without a benefit

    private const float DelayFactor = 4;                    // multiplies the delay after each attempt that has failed
    private const float Tolerance = 4 / 3f;                 // times the planned duration; longer frames are late

    // Fractions
    private const float ManyLate = 0.6f;                    // the resolution is lowered if more frames are late
    private const float FewLate = 0.05f;                    // it can only be raised if fewer are late
    /// <summary>
    /// A lower resolution is useful if frames take less than this fraction of the time at full resolution.
    /// </summary>
    private const float UsefulFactor = 0.9f;

    private static readonly float[] s_scales = [1, 0.85f, 0.72f, 0.61f, 0.55f];

    /// <summary>One for each resolution, so that the image is soon sharp again after a short disturbance.</summary>
    private readonly float[] _delays = [.. s_scales.Select(static _ => MinDelay)];
    private int _step, _frames, _lateFrames;
    private float _checkedTime, _settlingTime = SettlingTime, _timeOnSchedule;
    private float _frameTimes;                              // their sum since the last check
    private float _fullFrameTime;                           // their average when the full resolution was last lowered
    private float _uselessTime;
    /// <summary>Whether a lower resolution didn't make frames faster.</summary>
    /// <remarks>False again when frames are on time, or take longer than before.</remarks>
    private bool _isUseless;
    /// <summary>Seconds until the last increase of the resolution counts as successful.</summary>
    /// <remarks>0 if it already does, or if it has failed.</remarks>
    private float _trialTime;

    /// <summary>Resolution of stages, as a fraction of the screen's.</summary>
    public float Scale => s_scales[_step];

    /// <summary>Call this when another stage appears.</summary>
    /// <remarks>Its first frames have no influence on the resolution, because they take longer.</remarks>
    public void BeginStage()
    {
        _settlingTime = SettlingTime;
        BeginCheck();
    }

    /// <param name="seconds">Time between the last two drawn frames.</param>
    /// <param name="planned">Seconds between two drawn frames when all frames are on time.</param>
    public void AddFrame(float seconds, float planned)
    {
        float counted = Math.Min(seconds, MaxFrameTime);
        if (_trialTime > 0 && (_trialTime -= counted) <= 0) _delays[_step] = MinDelay;
        if (_settlingTime > 0)
        {
            _settlingTime -= counted;
            return;
        }
        _frames++;
        _frameTimes += seconds;
        if (seconds > planned * Tolerance) _lateFrames++;
        if ((_checkedTime += counted) < CheckInterval) return;
        float latePart = (float)_lateFrames / _frames;
        _timeOnSchedule = latePart < FewLate ? _timeOnSchedule + _checkedTime : 0;
        if (latePart > ManyLate) Lower();
        else if (_timeOnSchedule >= _delays[Math.Max(0, _step - 1)]) Raise();
        BeginCheck();
    }

    private void Lower()
    {
        float frameTime = _frameTimes / _frames;
        if (_step == 0)
        {
            if (_isUseless && frameTime * UsefulFactor < _fullFrameTime) return;
            (_isUseless, _fullFrameTime, _uselessTime) = (false, frameTime, 0);
        }
        if (_step == s_scales.Length - 1)
        {
            _uselessTime = frameTime > _fullFrameTime * UsefulFactor ? _uselessTime + _checkedTime : 0;
            if (_uselessTime < MaxUselessTime) return;
            _step = 0;
            _isUseless = true;
            return;
        }
        if (_trialTime > 0) _delays[_step] *= DelayFactor;  // so that it doesn't keep changing between two resolutions
        _trialTime = 0;
        _step++;
    }

    private void Raise()
    {
        _timeOnSchedule = 0;
        _isUseless = false;
        if (_step == 0) return;
        _step--;
        _trialTime = TrialTime;
    }

    private void BeginCheck() => (_frames, _lateFrames, _checkedTime, _frameTimes) = (0, 0, 0, 0);
}
