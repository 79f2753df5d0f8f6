using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Threading;
using SDL;
using static SDL.SDL3;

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
    private const int ConnectionInterval = 250;                                                 // milliseconds between two checks whether there still is an audio device
    private const int BlockSize = 512;                                                          // samples that are mixed at once

    private static readonly Lock deviceLock = new();        // the previous device may still be closing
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
        WindowLibrary.Load();
        using (deviceLock.EnterScope()) ForgetDevices();    // only has an effect in tests, which open one device after the other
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
        do retryDelay = PlayWhileConnected() ? FirstRetryDelay : Math.Min(retryDelay * 2, MaxRetryDelay);
        while (!stopEvent.Wait(retryDelay) && AwaitForgetDevices());
    }

    /// <summary>Plays until there is no audio device any more, for example because the sound server has ended.</summary>
    /// <returns>Whether there was a device.</returns>
    private bool PlayWhileConnected()
    {
        var format = new SDL_AudioSpec { format = SDL_AUDIO_F32, channels = 2, freq = AudioClock.SampleRate };
        var stream = SDL_InitSubSystem(SDL_InitFlags.SDL_INIT_AUDIO) ? SDL_OpenAudioDeviceStream(SDL_AUDIO_DEVICE_DEFAULT_PLAYBACK, &format, &Fill, 0) : null;
        if (stream == null)
        {
            FrameLoop.Post(static () => Log.WarnOnce("No audio device responds; the game continues without sound until one does"));
            SilenceLibraryErrors();
            return false;
        }
        SDL_ResumeAudioStreamDevice(stream);
        FrameLoop.Post(OnDeviceOpened);
        while (IsConnected && !stopEvent.Wait(ConnectionInterval)) { }
        SDL_DestroyAudioStream(stream);
        return true;
    }

    /// <summary>Makes the library search for a sound server and audio devices again. Must be called on the main thread.</summary>
    /// <remarks>The library informs the main thread about lost devices. If their memory was released before or during that, the program would crash.</remarks>
    private static void ForgetDevices()
    {
        if (SDL_WasInit(SDL_InitFlags.SDL_INIT_AUDIO) == 0) return;
        SDL_PumpEvents();
        SDL_QuitSubSystem(SDL_InitFlags.SDL_INIT_AUDIO);
    }

    /// <summary>Waits until the main thread has called <see cref="ForgetDevices"/>. Returns false if the program ends meanwhile.</summary>
    private bool AwaitForgetDevices()
    {
        var isDone = new ManualResetEventSlim();
        FrameLoop.Post(() =>
        {
            ForgetDevices();
            isDone.Set();
        });
        return WaitHandle.WaitAny([stopEvent.WaitHandle, isDone.WaitHandle]) == 1;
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

    /// <summary>Whether there is an audio device. When the last one disappears, the library continues to request samples, but discards them.</summary>
    private static bool IsConnected
    {
        get
        {
            using var devices = SDL_GetAudioPlaybackDevices();
            return devices is { Count: > 0 };
        }
    }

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
    private static void Fill(nint data, SDL_AudioStream* stream, int bytes, int totalBytes)
    {
        Span<float> block = stackalloc float[BlockSize * 2];
        for (int count = bytes / (2 * sizeof(float)); count > 0; count -= BlockSize)
        {
            var samples = block[..(Math.Min(count, BlockSize) * 2)];
            Interlocked.Add(ref requestedSamples, samples.Length / 2);
            Fill(samples);
            fixed (float* first = samples) SDL_PutAudioStreamData(stream, (nint)first, samples.Length * sizeof(float));
        }
    }

    private static void Fill(Span<float> samples)
    {
        try
        {
            if (AudioOutput.HasDevice) AudioOutput.Pull(samples);
            else samples.Clear();                           // silence until CheckDevice sets HasDevice again; until then, each frame of the game advances the playback positions
        }
        catch (Exception e)                                 // thrown by an audio filter; such an exception must not end the program
        {
            samples.Clear();
            Log.WarnOnce($"A moment of sound was skipped: {e.Message}");
        }
    }
}
