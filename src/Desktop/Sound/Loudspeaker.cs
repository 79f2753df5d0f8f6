using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Threading;
using Raylib_cs;

namespace Desktop;

/// <summary>
/// Has the machine's sound card play what the engine mixes. Without one, or when it stops answering, the frames keep the sound's time and the
/// game goes on in silence: whoever waits for the end of a line or a film is never left waiting.
/// </summary>
public sealed unsafe class Loudspeaker : IDisposable
{
    private const double Patience = 0.5;                    // seconds without a call before the card counts as gone
    private const double Hurry = 1;                         // seconds that it may be ahead of the clock
    private const float Gain = 2;                           // recordings leave room for many at once; the mixer bends what gets too loud

    private static long pulled;                             // samples, by all cards so far

    private readonly AudioStream stream;
    private readonly double openedAt;
    private readonly long pulledBefore;
    private bool isOpen;
    private long heard;
    private double heardAt;

    public Loudspeaker()
    {
        AskForTime();
        Raylib.InitAudioDevice();
        if (!Raylib.IsAudioDeviceReady())
        {
            Log.Warning("No sound card answers; the game goes on in silence");
            return;
        }
        isOpen = true;
        (openedAt, pulledBefore) = (Clock.RealTime, pulled);
        stream = Raylib.LoadAudioStream(AudioClock.SampleRate, 32, 2);
        Raylib.SetAudioStreamVolume(stream, 1 / 0.6875f);   // the library plays a centred stream at that volume
        Raylib.SetAudioStreamCallback(stream, &Fill);
        Raylib.PlayAudioStream(stream);
        (AudioOutput.HasDevice, AudioOutput.Gain) = (true, Gain);

        var phase = FrameLoop.GetCurrent()[typeof(Phase.PostLateUpdate)];
        FrameLoop.Set(FrameLoop.GetCurrent().With(phase.With([new(typeof(Loudspeaker), Watch), .. phase.Entries])));
    }

    public void Dispose()
    {
        bool answers = AudioOutput.HasDevice;
        AudioOutput.HasDevice = false;
        if (!isOpen || !answers) return;                    // closing a card that is gone would wait for it for ever
        isOpen = false;
        Raylib.UnloadAudioStream(stream);
        Raylib.CloseAudioDevice();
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
        if ((double)(now - pulledBefore) / AudioClock.SampleRate > Clock.RealTime - openedAt + Hurry)
        {
            // Some machines without a card offer one that swallows sound as fast as it can.
            Dispose();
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
            AudioOutput.Pull(span);
        }
        catch (Exception e)                                 // of a filter; it must not end the program
        {
            span.Clear();
            Log.WarnOnce($"A moment of sound was left out: {e.Message}");
        }
    }
}
