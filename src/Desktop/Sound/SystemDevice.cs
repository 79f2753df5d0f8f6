using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using System.Threading;
using SDL;
using static SDL.SDL3;

namespace Desktop;

/// <summary>Plays sound on the system's default audio device.</summary>
/// <remarks>On Linux, only used if there is no <see cref="SoundServer"/>.</remarks>
internal static unsafe class SystemDevice
{
    private const int CheckInterval = 250;                  // milliseconds between checks whether the device plays
    private const int BlockSize = 512;                      // samples that are mixed at once

    private static readonly Lock s_libraryLock = new();     // in tests, the previous device may still be closing

    /// <summary>
    /// Plays until the window has been hidden for a moment, or until the device is disconnected or stops requesting
    /// samples.
    /// </summary>
    /// <param name="timeout">Milliseconds to wait for the next request.</param>
    public static void Play(int timeout, ManualResetEventSlim stopEvent)
    {
        using var scope = s_libraryLock.EnterScope();
        if (!AwaitMainThread(FindDevices, stopEvent)) return;
        var format = new SDL_AudioSpec { format = SDL_AUDIO_F32, channels = 2, freq = AudioClock.SampleRate };
        var stream = SDL_OpenAudioDeviceStream(SDL_AUDIO_DEVICE_DEFAULT_PLAYBACK, &format, &Fill, 0);
        if (stream == null) return;
        SDL_ResumeAudioStreamDevice(stream);
        long samples = AudioDevice.RequestedSamples, lastRequest = Environment.TickCount64;
        while (!stopEvent.Wait(CheckInterval) && !AudioDevice.IsUnused && IsConnected)
        {
            if (Environment.TickCount64 - lastRequest > timeout) break;
            if (samples == AudioDevice.RequestedSamples) continue;
            samples = AudioDevice.RequestedSamples;
            lastRequest = Environment.TickCount64;
        }
        SDL_DestroyAudioStream(stream);
    }

    /// <summary>Runs an action on the main thread, between two frames.</summary>
    /// <remarks>Returns false if the program ends before that.</remarks>
    private static bool AwaitMainThread(Action action, ManualResetEventSlim stopEvent)
    {
        var isDone = new ManualResetEventSlim();
        FrameLoop.Post(() =>
        {
            if (!stopEvent.IsSet) action();
            isDone.Set();
        });
        return WaitHandle.WaitAny([stopEvent.WaitHandle, isDone.WaitHandle]) == 1;
    }

    /// <summary>Makes the library search for audio devices again. It only allows this on the main thread.</summary>
    private static void FindDevices()
    {
        WindowLibrary.Load();
        SilenceErrors();
        if (!WaylandConnection.BeginCall()) return;
        // Informs the main thread about lost devices; if their memory was released before that, the program would
        // crash.
        SDL_PumpEvents();
        WaylandConnection.EndCall();
        SDL_QuitSubSystem(SDL_InitFlags.SDL_INIT_AUDIO);
        SDL_InitSubSystem(SDL_InitFlags.SDL_INIT_AUDIO);
    }

    /// <summary>Turns off the error messages of Linux's sound library.</summary>
    /// <remarks>Without an audio device, it would print several lines for each attempt to open one.</remarks>
    private static void SilenceErrors()
    {
        var setErrorHandler =
            (delegate* unmanaged[Cdecl]<delegate* unmanaged[Cdecl]<byte*, int, byte*, int, byte*, void>, int>)
            Native.Find("libasound.so.2", "snd_lib_error_set_handler");
        if (setErrorHandler != null) _ = setErrorHandler(&Ignore);
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static void Ignore(byte* file, int line, byte* function, int error, byte* text) { }

    /// <summary>Whether there is an audio device.</summary>
    /// <remarks>When the last one disappears, the library continues to request samples, but discards them.</remarks>
    private static bool IsConnected
    {
        get
        {
            using var devices = SDL_GetAudioPlaybackDevices();
            return devices is { Count: > 0 };
        }
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static void Fill(nint data, SDL_AudioStream* stream, int bytes, int totalBytes)
    {
        Span<float> block = stackalloc float[BlockSize * 2];
        for (int count = bytes / (2 * sizeof(float)); count > 0; count -= BlockSize)
        {
            var samples = block[..(Math.Min(count, BlockSize) * 2)];
            AudioDevice.Fill(samples);
            fixed (float* first = samples) SDL_PutAudioStreamData(stream, (nint)first, samples.Length * sizeof(float));
        }
    }
}
