using System.Threading;

namespace Desktop;

/// <summary>
/// Plays the engine's audio mix on the system's audio device. If there is none, or if it stops responding, the game
/// continues without sound.
/// </summary>
/// <remarks>
/// Without a device, each frame advances the playback positions, so that code that waits for the end of a voiceover or
/// a video doesn't wait forever.
/// </remarks>
public sealed class AudioDevice : IDisposable
{
    // Seconds
    /// <summary>If the audio device requests no samples for this long, the game continues without it.</summary>
    private const double ResponseTimeout = 0.5;
    /// <summary>A device that requests more sound in advance does not play in real time, and is closed.</summary>
    private const double MaxLead = 1;

    // Milliseconds
    private const int MinRetryInterval = 500, MaxRetryInterval = 60_000;    // between two attempts to open a device
    /// <summary>A device that requests nothing for this long is reopened.</summary>
    /// <remarks>Longer than two seconds, because it can have that much sound in its buffer.</remarks>
    private const int ReopenTimeout = 3000;
    private const int HiddenTimeout = 1000;                 // for sounds to fade out after the window was hidden
    private const int HiddenInterval = 200;                 // between two checks whether the window is still hidden
    private const int ExitTimeout = 250;                    // closing a device usually takes less than 100

    /// <summary>
    /// An audio device may play up to 1 % too fast, because its clock always differs a little from the computer's.
    /// </summary>
    private const double MaxSpeed = 1.01;
    /// <summary>Amplifies the recordings, which are quiet so that many can be mixed.</summary>
    /// <remarks>The mixer limits what gets too loud.</remarks>
    private const float Gain = 2;

    private static long s_requestedSamples;                 // by all audio devices since the program started
    private static long s_hiddenSince;                      // in Environment.TickCount64; MaxValue while visible

    // Opening or closing a device can take long, so this happens on a separate thread, and no frame waits for it.
    private readonly Thread _thread;
    private readonly ManualResetEventSlim _stopEvent = new();
    private long _firstSamples, _lastSamples = RequestedSamples;
    private double _firstRequestTime, _lastRequestTime;

    public AudioDevice()
    {
        AudioOutput.Gain = Gain;
        SetHidden(App.IsPaused);
        App.Paused += SetHidden;
        var phase = FrameLoop.GetCurrent()[typeof(Phase.PostLateUpdate)];
        var extendedPhase = phase.With([new(typeof(AudioDevice), CheckDevice), .. phase.Entries]);
        FrameLoop.Set(FrameLoop.GetCurrent().With(extendedPhase));
        _thread = new(RunThread) { IsBackground = true, Name = nameof(AudioDevice) };
        _thread.Start();
    }

    public void Dispose()
    {
        App.Paused -= SetHidden;
        Close();
        _thread.Join(ExitTimeout);
    }

    private void Close()
    {
        AudioOutput.HasDevice = false;
        _stopEvent.Set();
    }

    private static void SetHidden(bool isHidden) =>
        Interlocked.Exchange(ref s_hiddenSince, isHidden ? Environment.TickCount64 : long.MaxValue);

    /// <summary>Whether the window is hidden and all sounds have faded out.</summary>
    /// <remarks>An open device would still wake the processor a hundred times a second.</remarks>
    internal static bool IsUnused => Environment.TickCount64 - Interlocked.Read(ref s_hiddenSince) > HiddenTimeout;

    /// <summary>Keeps a device open, except while the window is hidden.</summary>
    /// <remarks>After each failure, doubles the time until the next attempt.</remarks>
    private void RunThread()
    {
        bool hasServer = false;
        for (int interval = MinRetryInterval; !_stopEvent.IsSet;)
        {
            if (IsUnused)
            {
                interval = MinRetryInterval;
                _stopEvent.Wait(HiddenInterval);
                continue;
            }
            long start = Environment.TickCount64, samplesBefore = RequestedSamples;
            // While a sound server restarts, don't use its device directly, because the server could not open it any
            // more.
            if (SoundServer.Play(interval + ReopenTimeout, _stopEvent)) hasServer = true;
            else if (!hasServer) SystemDevice.Play(interval + ReopenTimeout, _stopEvent);

            long samples = RequestedSamples - samplesBefore;
            if (samples == 0 && !_stopEvent.IsSet && !IsUnused)
                Log.WarnOnce("No audio device responds; the game continues without sound until one does");
            interval = IntervalAfter(interval, samples);
            _stopEvent.Wait((int)Math.Max(0, start + interval - Environment.TickCount64));
        }
    }

    /// <summary>
    /// Returns the milliseconds between two attempts to open a device: the minimum after a device has played, and not
    /// only filled its buffer.
    /// </summary>
    /// <param name="samples">Number of samples that the last device has requested.</param>
    internal static int IntervalAfter(int interval, long samples)
    {
        bool hasPlayed = samples > MaxLead * AudioClock.SampleRate;
        return hasPlayed ? MinRetryInterval : Math.Min(interval * 2, MaxRetryInterval);
    }

    /// <summary>Notices in each frame whether the device plays.</summary>
    private void CheckDevice()
    {
        if (_stopEvent.IsSet) return;
        long samples = RequestedSamples;
        if (samples != _lastSamples)
        {
            if (!AudioOutput.HasDevice) (_firstSamples, _firstRequestTime) = (samples, Clock.RealTime);
            (_lastSamples, _lastRequestTime) = (samples, Clock.UnscaledTime);
            AudioOutput.HasDevice = true;
            if (PlaysInRealTime(samples - _firstSamples, Clock.RealTime - _firstRequestTime)) return;
            // Some machines without a real audio device have a virtual one, which consumes sound as fast as it can.
            Close();
            Log.Warning("The audio device does not play in real time; the game continues without sound");
        }
        else if (AudioOutput.HasDevice && Clock.UnscaledTime - _lastRequestTime > ResponseTimeout)
        {
            AudioOutput.HasDevice = false;
            Log.WarnOnce("The audio device no longer responds; the game continues without sound until it does");
        }
    }

    /// <param name="samples">Number of samples that the device has requested since it began to play.</param>
    /// <param name="seconds">Time since then, by the computer's clock.</param>
    internal static bool PlaysInRealTime(long samples, double seconds) =>
        (double)samples / AudioClock.SampleRate <= seconds * MaxSpeed + MaxLead;

    internal static long RequestedSamples => Interlocked.Read(ref s_requestedSamples);

    /// <summary>Mixes the next samples for a device, alternating between left and right.</summary>
    internal static void Fill(Span<float> samples)
    {
        Interlocked.Add(ref s_requestedSamples, samples.Length / 2);
        try
        {
            // Without a device, each frame of the game advances the playback positions, until CheckDevice sets
            // HasDevice again.
            if (AudioOutput.HasDevice) AudioOutput.Pull(samples);
            else samples.Clear();
        }
        catch (Exception e)                                 // an exception in an audio filter must not end the program
        {
            samples.Clear();
            Log.WarnOnce($"A moment of sound was skipped: {e}");
        }
    }
}
