using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Threading;
using Raylib_cs;

namespace Desktop;

/// <summary>Plays the engine's audio mix on the system's audio device. If there is none, or if it stops responding, the game continues without sound.</summary>
/// <remarks>
/// Without a device, each frame advances the playback positions, so that code that waits for the end of a voiceover or a video doesn't wait forever.
/// </remarks>
public sealed unsafe class AudioDevice : IDisposable
{
    private const double ResponseTimeout = 0.5;                                                 // seconds; if the audio device requests no samples for this long, the game continues without it
    private const double MaxLead = 1;                                                           // seconds of sound that a device may request in advance; a device that requests more does not play in real time, and is closed
    private const double MaxSpeed = 1.01;                                                       // an audio device may play up to 1 % too fast, because its clock always differs a little from the computer's
    private const float Gain = 2;                                                               // amplifies the recordings, which are quiet so that many can be mixed; the mixer limits what gets too loud
    private const int FirstRetryDelay = 1000, MaxRetryDelay = 60_000, ExitTimeout = 1000;       // milliseconds
    private const int MaxCallbackGap = 3000;                                                    // milliseconds without a request for samples before the audio device is reopened; a sound server can have two seconds of sound in its buffer, so this has to be longer

    private const PosixSignal WindowSizeSignal = (PosixSignal)28;       // SIGWINCH: a terminal has changed its size, which doesn't matter to this program

    private static readonly Lock deviceLock = new();        // the library supports one device at a time, and the previous one may still be closing
    private static long requestedSamples;                   // samples that all audio devices have requested since the program started

    // Opening or closing a device can block until the sound server responds, so this happens on a separate thread, and no frame waits for it.
    private readonly Thread thread;
    private readonly ManualResetEventSlim stopEvent = new();
    private double openedAt;
    private long samplesWhenOpened;
    private bool isOpen;
    private long lastSamples;
    private double lastRequestTime;

    public AudioDevice()
    {
        RequestLongerBuffer();
        Raylib.SetTraceLogLevel(TraceLogLevel.Warning);
        thread = new(RunThread) { IsBackground = true, Name = nameof(AudioDevice) };
        thread.Start();
    }

    public void Dispose()
    {
        Close();
        thread.Join(ExitTimeout);
    }

    private void RunThread()
    {
        using var scope = deviceLock.EnterScope();
        int retryDelay = FirstRetryDelay;
        do retryDelay = PlayWhileResponding() ? FirstRetryDelay : Math.Min(retryDelay * 2, MaxRetryDelay);
        while (!stopEvent.Wait(retryDelay));
    }

    /// <summary>Plays until the device stops requesting samples, for example because the sound server was restarted and the connection to it is lost.</summary>
    /// <returns>Whether the device has requested any samples.</returns>
    private bool PlayWhileResponding()
    {
        Raylib.InitAudioDevice();
        if (!Raylib.IsAudioDeviceReady())
        {
            FrameLoop.Post(static () => Log.WarnOnce("No audio device responds; the game continues without sound until one does"));
            SilenceLibraryErrors();
            if (OperatingSystem.IsLinux()) CloseAbandonedFiles();
            return false;
        }
        long firstSamples = Interlocked.Read(ref requestedSamples), previousSamples;
        var stream = Raylib.LoadAudioStream(AudioClock.SampleRate, 32, 2);
        Raylib.SetAudioStreamVolume(stream, 1 / 0.6875f);       // the library reduces the volume of centred streams to 0.6875, so compensate for that
        Raylib.SetAudioStreamCallback(stream, &Fill);
        Raylib.PlayAudioStream(stream);
        FrameLoop.Post(OnDeviceOpened);
        do previousSamples = Interlocked.Read(ref requestedSamples);
        while (!stopEvent.Wait(MaxCallbackGap) && Interlocked.Read(ref requestedSamples) != previousSamples);
        Raylib.UnloadAudioStream(stream);
        // Closing the device waits for the library's thread. On Linux, this thread can wait forever for a sound server that has ended, so interrupt it with
        // signals.
        using var handler = OperatingSystem.IsLinux() ? PosixSignalRegistration.Create(WindowSizeSignal, static _ => { }) : null;
        using var interruptTimer = handler is null ? null : new Timer(static _ => Interrupt(), null, FirstRetryDelay, FirstRetryDelay);
        Raylib.CloseAudioDevice();
        return previousSamples != firstSamples;
    }

    /// <summary>
    /// Turns off the error messages of Linux's sound library. Each attempt to open a device prints dozens of lines. Those of the first one are enough.
    /// </summary>
    private static void SilenceLibraryErrors()
    {
        var setErrorHandler = (delegate* unmanaged[Cdecl]<delegate* unmanaged[Cdecl]<byte*, int, byte*, int, byte*, void>, int>)Native.Find("libasound.so.2", "snd_lib_error_set_handler");
        if (setErrorHandler != null) _ = setErrorHandler(&Ignore);
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static void Ignore(byte* file, int line, byte* function, int error, byte* text) { }

    /// <summary>
    /// Closes the shared memory files of failed connections to a sound server. Call this only while no device is open, because an open device uses its file.
    /// </summary>
    /// <remarks>Without a sound server, each attempt to open a device creates a shared memory file, and the library doesn't close it.</remarks>
    private static void CloseAbandonedFiles()
    {
        foreach (var file in new DirectoryInfo("/proc/self/fd").GetFileSystemInfos())
            if (file.LinkTarget?.StartsWith("/memfd:pulseaudio", StringComparison.Ordinal) == true) _ = CloseFile(int.Parse(file.Name));
    }

    [DllImport("libc", EntryPoint = "close")]
    private static extern int CloseFile(int handle);

    /// <summary>Interrupts the thread that the audio library has created, so that this thread checks whether it should stop.</summary>
    private static void Interrupt()
    {
        // Send the signal to all threads called "AudioDevice". The library's thread is one of them, because it has inherited the name of the thread that
        // created it.
        foreach (var thread in Directory.GetDirectories("/proc/self/task"))
            try
            {
                if (File.ReadAllText(thread + "/comm").TrimEnd() == nameof(AudioDevice)) _ = SendSignal(Environment.ProcessId, int.Parse(Path.GetFileName(thread)), (int)WindowSizeSignal);
            }
            catch (IOException) { }                         // the thread has just ended, so its entry in /proc has disappeared
    }

    [DllImport("libc", EntryPoint = "tgkill")]
    private static extern int SendSignal(int process, int thread, int signal);

    private void OnDeviceOpened()
    {
        if (stopEvent.IsSet) return;
        (openedAt, samplesWhenOpened) = (Clock.RealTime, Interlocked.Read(ref requestedSamples));
        (lastSamples, lastRequestTime) = (samplesWhenOpened, Clock.UnscaledTime);
        (AudioOutput.HasDevice, AudioOutput.Gain) = (true, Gain);
        if (isOpen) return;                                 // the device was reopened: CheckDevice is already called in each frame

        isOpen = true;
        var phase = FrameLoop.GetCurrent()[typeof(Phase.PostLateUpdate)];
        FrameLoop.Set(FrameLoop.GetCurrent().With(phase.With([new(typeof(AudioDevice), CheckDevice), .. phase.Entries])));
    }

    private void Close()
    {
        isOpen = AudioOutput.HasDevice = false;
        stopEvent.Set();
    }

    /// <summary>By default, the library only requests sound for the next 10 ms, which is too short for a busy machine. On Linux, this can be changed.</summary>
    private static void RequestLongerBuffer()
    {
        if (OperatingSystem.IsLinux()) _ = SetVariable("PULSE_LATENCY_MSEC", "50", 0);
    }

    [DllImport("libc", EntryPoint = "setenv", BestFitMapping = false, ThrowOnUnmappableChar = true)]
    private static extern int SetVariable([MarshalAs(UnmanagedType.LPStr)] string name, [MarshalAs(UnmanagedType.LPStr)] string value, int overwrites);

    private void CheckDevice()
    {
        if (!isOpen) return;
        long samples = Interlocked.Read(ref requestedSamples);
        if (!PlaysInRealTime(samples - samplesWhenOpened, Clock.RealTime - openedAt))
        {
            // Some machines without a real audio device have a virtual one, which consumes sound as fast as it can.
            Close();
            Log.Warning("The audio device does not play in real time; the game continues without sound");
        }
        else if (samples != lastSamples)
        {
            (lastSamples, lastRequestTime) = (samples, Clock.UnscaledTime);
            AudioOutput.HasDevice = true;
        }
        else if (AudioOutput.HasDevice && Clock.UnscaledTime - lastRequestTime > ResponseTimeout)
        {
            AudioOutput.HasDevice = false;
            Log.Warning("The audio device no longer responds; the game continues without sound until it does");
        }
    }

    /// <param name="samples">Number of samples that the device has requested since it was opened.</param>
    /// <param name="seconds">Time since the device was opened, by the computer's clock.</param>
    internal static bool PlaysInRealTime(long samples, double seconds) => (double)samples / AudioClock.SampleRate <= seconds * MaxSpeed + MaxLead;

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static void Fill(void* samples, uint frames)
    {
        Interlocked.Add(ref requestedSamples, frames);
        var span = new Span<float>(samples, (int)frames * 2);
        try
        {
            if (AudioOutput.HasDevice) AudioOutput.Pull(span);
            else span.Clear();                              // silence until CheckDevice sets HasDevice again; until then, each frame of the game advances the playback positions
        }
        catch (Exception e)                                 // thrown by an audio filter; such an exception must not end the program
        {
            span.Clear();
            Log.WarnOnce($"A moment of sound was skipped: {e.Message}");
        }
    }
}
