using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Threading;
using Raylib_cs;

namespace Desktop;

/// <summary>
/// Has the machine's sound card play what the engine mixes. Without one, or when it stops answering, the frames keep the sound's time and the
/// game goes on in silence: whoever waits for the end of a line or a film is never left waiting.
/// </summary>
/// <remarks>
/// Who opens or closes a card waits until its server answers, however long. So all that is asked of it is asked on a thread of its own, for which
/// neither the first picture nor the end of the program waits.
/// </remarks>
public sealed unsafe class AudioDevice : IDisposable
{
    private const double Patience = 0.5;                    // seconds without a call before the card counts as gone
    private const double Hurry = 1;                         // seconds that it may be ahead of the clock
    private const double Fastest = 1.01;                    // beside the clock: no two quartzes agree, and after hours the best card is seconds ahead
    private const float Gain = 2;                           // recordings leave room for many at once; the mixer bends what gets too loud
    private const int FirstPause = 1000, LongestPause = 60_000, LongestFarewell = 1000;          // milliseconds
    private const int LongestBreath = 3000;                 // a server may have sound for two seconds in hand before it asks

    private const PosixSignal Interruption = (PosixSignal)28;          // a terminal's new size, which concerns nobody here

    private static readonly Lock library = new();           // knows one card at a time, and the one before may still be closing
    private static long pulled;                             // samples, by all cards so far

    private readonly Thread thread;
    private readonly ManualResetEventSlim end = new();
    private double openedAt;
    private long pulledBefore;
    private bool isOpen;
    private long heard;
    private double heardAt;

    public AudioDevice()
    {
        AskForTime();
        Raylib.SetTraceLogLevel(TraceLogLevel.Warning);
        thread = new(Serve) { IsBackground = true, Name = nameof(AudioDevice) };
        thread.Start();
    }

    public void Dispose()
    {
        Close();
        thread.Join(LongestFarewell);
    }

    private void Serve()
    {
        using var alone = library.EnterScope();
        int pause = FirstPause;
        do pause = PlayWhileHeard() ? FirstPause : Math.Min(pause * 2, LongestPause);
        while (!end.Wait(pause));
    }

    /// <summary>Until nothing was asked for in a long time: a server that ended and was started again knows nobody any more.</summary>
    /// <returns>Whether anything ever was.</returns>
    private bool PlayWhileHeard()
    {
        Raylib.InitAudioDevice();
        if (!Raylib.IsAudioDeviceReady())
        {
            FrameLoop.Post(static () => Log.WarnOnce("No sound card answers; the game goes on in silence until one does"));
            Hush();
            return false;
        }
        long first = Interlocked.Read(ref pulled), last;
        var stream = Raylib.LoadAudioStream(AudioClock.SampleRate, 32, 2);
        Raylib.SetAudioStreamVolume(stream, 1 / 0.6875f);   // the library plays a centred stream at that volume
        Raylib.SetAudioStreamCallback(stream, &Fill);
        Raylib.PlayAudioStream(stream);
        FrameLoop.Post(Begin);
        do last = Interlocked.Read(ref pulled);
        while (!end.Wait(LongestBreath) && Interlocked.Read(ref pulled) != last);
        Raylib.UnloadAudioStream(stream);
        // On Linux the library's own thread waits for ever for a word from a server that has gone, and the end of the card for that thread.
        using var handler = OperatingSystem.IsLinux() ? PosixSignalRegistration.Create(Interruption, static _ => { }) : null;
        using var hurry = handler is null ? null : new Timer(static _ => Interrupt(), null, FirstPause, FirstPause);
        Raylib.CloseAudioDevice();
        return last != first;
    }

    /// <summary>Linux writes dozens of lines about each card that it does not find, and is asked again and again: the first ones are enough.</summary>
    private static void Hush()
    {
        var listenTo = (delegate* unmanaged[Cdecl]<delegate* unmanaged[Cdecl]<byte*, int, byte*, int, byte*, void>, int>)Native.Find("libasound.so.2", "snd_lib_error_set_handler");
        if (listenTo != null) _ = listenTo(&Ignore);
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static void Ignore(byte* file, int line, byte* function, int error, byte* text) { }

    /// <summary>Has that thread look whether it is still wanted. It goes by the name of ours, which began it.</summary>
    private static void Interrupt()
    {
        foreach (var thread in Directory.GetDirectories("/proc/self/task"))
            try
            {
                if (File.ReadAllText(thread + "/comm").TrimEnd() == nameof(AudioDevice)) _ = SendSignal(Environment.ProcessId, int.Parse(Path.GetFileName(thread)), (int)Interruption);
            }
            catch (IOException) { }                         // it has just ended
    }

    [DllImport("libc", EntryPoint = "tgkill")]
    private static extern int SendSignal(int process, int thread, int signal);

    private void Begin()
    {
        if (end.IsSet) return;
        (openedAt, pulledBefore) = (Clock.RealTime, Interlocked.Read(ref pulled));
        (heard, heardAt) = (pulledBefore, Clock.UnscaledTime);
        (AudioOutput.HasDevice, AudioOutput.Gain) = (true, Gain);
        if (isOpen) return;                                 // once more

        isOpen = true;
        var phase = FrameLoop.GetCurrent()[typeof(Phase.PostLateUpdate)];
        FrameLoop.Set(FrameLoop.GetCurrent().With(phase.With([new(typeof(AudioDevice), Watch), .. phase.Entries])));
    }

    private void Close()
    {
        isOpen = AudioOutput.HasDevice = false;
        end.Set();
    }

    /// <summary>The library wants its sound a hundredth of a second ahead, and breaks off on a busy machine. Linux can be told to take more.</summary>
    private static void AskForTime()
    {
        if (OperatingSystem.IsLinux()) _ = SetVariable("PULSE_LATENCY_MSEC", "50", 0);
    }

    [DllImport("libc", EntryPoint = "setenv", BestFitMapping = false, ThrowOnUnmappableChar = true)]
    private static extern int SetVariable([MarshalAs(UnmanagedType.LPStr)] string name, [MarshalAs(UnmanagedType.LPStr)] string value, int overwrites);

    private void Watch()
    {
        if (!isOpen) return;
        long now = Interlocked.Read(ref pulled);
        if ((double)(now - pulledBefore) / AudioClock.SampleRate > (Clock.RealTime - openedAt) * Fastest + Hurry)
        {
            // Some machines without a card offer one that swallows sound as fast as it can.
            Close();
            Log.Warning("The sound card keeps no time; the game goes on in silence");
        }
        else if (now != heard)
        {
            (heard, heardAt) = (now, Clock.UnscaledTime);
            AudioOutput.HasDevice = true;
        }
        else if (AudioOutput.HasDevice && Clock.UnscaledTime - heardAt > Patience)
        {
            AudioOutput.HasDevice = false;
            Log.Warning("The sound card no longer answers; the game goes on in silence until it does");
        }
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static void Fill(void* samples, uint frames)
    {
        Interlocked.Add(ref pulled, frames);
        var span = new Span<float>(samples, (int)frames * 2);
        try
        {
            if (AudioOutput.HasDevice) AudioOutput.Pull(span);
            else span.Clear();                              // the frames keep the time until they know of it
        }
        catch (Exception e)                                 // of a filter; it must not end the program
        {
            span.Clear();
            Log.WarnOnce($"A moment of sound was left out: {e.Message}");
        }
    }
}
