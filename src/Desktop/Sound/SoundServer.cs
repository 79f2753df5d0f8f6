using System.Runtime.InteropServices;
using System.Threading;
using SDL;
using static SDL.SDL3;

namespace Desktop;

/// <summary>
/// Plays sound through the sound server of a Linux desktop: PulseAudio, or PipeWire, which has the same interface.
/// </summary>
/// <remarks>
/// SDL can do this, too, but its calls wait until the server responds: on the main thread at the start, and later
/// whenever a stream is closed. Nothing here waits for the server. If it stops responding, this delays neither a frame
/// nor the end of the program.
/// </remarks>
internal static unsafe partial class SoundServer
{
    private const string Library = "libpulse.so.0";
    // Microseconds after which Play checks whether it should stop, if the server sends nothing.
    private const int CheckInterval = 50_000;
    // Samples that the server requests in advance: 43 ms, so that a busy machine can provide them in time.
    private const int BufferSize = 2048;

    /// <summary>
    /// Plays until the window has been hidden for a moment, or until the server ends or stops requesting samples.
    /// </summary>
    /// <param name="timeout">Milliseconds to wait for the next request.</param>
    /// <returns>False if there is no sound server.</returns>
    public static bool Play(int timeout, ManualResetEventSlim stopEvent)
    {
        if (!OperatingSystem.IsLinux() || !NativeLibrary.TryLoad(Library, out _)) return false;
        nint loop = pa_mainloop_new(), stream = 0;
        nint connection = pa_context_new(pa_mainloop_get_api(loop), App.ProductName);
        pa_context_connect(connection, null, 0, 0);
        // On a busy machine, sound would otherwise have gaps.
        SDL_SetCurrentThreadPriority(SDL_ThreadPriority.SDL_THREAD_PRIORITY_TIME_CRITICAL);
        bool exists = false;
        long lastRequest = 0;
        while (!stopEvent.IsSet && !AudioDevice.IsUnused && HandleEvents(loop))
        {
            var state = pa_context_get_state(connection);
            if (state >= ConnectionState.Failed) break;
            exists |= state > ConnectionState.Connecting;
            // If the server does not respond, the connection fails after 30 seconds.
            if (state != ConnectionState.Ready) continue;
            long now = Environment.TickCount64;
            if (stream == 0) (stream, lastRequest) = (Open(connection), now);
            if (WriteSamples(stream)) lastRequest = now;
            else if (now - lastRequest > timeout || pa_stream_get_state(stream) >= StreamState.Failed) break;
        }
        if (stream != 0) pa_stream_unref(stream);
        pa_context_disconnect(connection);
        pa_context_unref(connection);
        pa_mainloop_free(loop);
        return exists;
    }

    /// <summary>Waits for a message of the server, but not longer than <see cref="CheckInterval"/>.</summary>
    private static bool HandleEvents(nint loop) =>
        pa_mainloop_prepare(loop, CheckInterval) >= 0 && pa_mainloop_poll(loop) >= 0 && pa_mainloop_dispatch(loop) >= 0;

    private static nint Open(nint connection)
    {
        const int float32 = 5, adjustLatency = 0x2000;
        var format = new Format { SampleType = float32, Rate = AudioClock.SampleRate, Channels = 2 };
        var buffer = new BufferSizes { Target = BufferSize * 2 * sizeof(float) };
        nint stream = pa_stream_new(connection, App.ProductName, &format, 0);
        pa_stream_connect_playback(stream, null, &buffer, adjustLatency, 0, 0);
        return stream;
    }

    /// <returns>Whether the server has requested any samples.</returns>
    private static bool WriteSamples(nint stream)
    {
        nint size = pa_stream_writable_size(stream);        // negative until the stream is ready
        float* samples;
        if (size <= 0 || pa_stream_begin_write(stream, &samples, &size) < 0) return false;
        AudioDevice.Fill(new(samples, (int)size / sizeof(float)));
        return pa_stream_write(stream, samples, size, 0, 0, 0) >= 0;
    }

    private enum ConnectionState { Unconnected, Connecting, Authorizing, SettingName, Ready, Failed, Terminated }

    private enum StreamState { Unconnected, Creating, Ready, Failed, Terminated }

    private struct Format
    {
        public int SampleType, Rate;
        public byte Channels;
    }

    /// <summary>In bytes. With -1, the server chooses a size.</summary>
    private struct BufferSizes()
    {
        public int Maximum = -1, Target = -1, BeforeStart = -1, Request = -1, Recording = -1;
    }

    [LibraryImport(Library)] private static partial nint pa_mainloop_new();
    [LibraryImport(Library)] private static partial nint pa_mainloop_get_api(nint loop);
    [LibraryImport(Library)] private static partial int pa_mainloop_prepare(nint loop, int timeout);
    [LibraryImport(Library)] private static partial int pa_mainloop_poll(nint loop);
    [LibraryImport(Library)] private static partial int pa_mainloop_dispatch(nint loop);
    [LibraryImport(Library)] private static partial void pa_mainloop_free(nint loop);
    [LibraryImport(Library, StringMarshalling = StringMarshalling.Utf8)] private static partial nint pa_context_new(nint api, string name);
    [LibraryImport(Library, StringMarshalling = StringMarshalling.Utf8)] private static partial int pa_context_connect(nint connection, string? server, int flags, nint spawnApi);
    [LibraryImport(Library)] private static partial ConnectionState pa_context_get_state(nint connection);
    [LibraryImport(Library)] private static partial void pa_context_disconnect(nint connection);
    [LibraryImport(Library)] private static partial void pa_context_unref(nint connection);
    [LibraryImport(Library, StringMarshalling = StringMarshalling.Utf8)] private static partial nint pa_stream_new(nint connection, string name, Format* format, nint channelMap);
    [LibraryImport(Library, StringMarshalling = StringMarshalling.Utf8)] private static partial int pa_stream_connect_playback(nint stream, string? device, BufferSizes* buffer, int flags, nint volume, nint syncStream);
    [LibraryImport(Library)] private static partial StreamState pa_stream_get_state(nint stream);
    [LibraryImport(Library)] private static partial nint pa_stream_writable_size(nint stream);
    [LibraryImport(Library)] private static partial int pa_stream_begin_write(nint stream, float** data, nint* size);
    [LibraryImport(Library)] private static partial int pa_stream_write(nint stream, float* data, nint size, nint free, long offset, int seek);
    [LibraryImport(Library)] private static partial void pa_stream_unref(nint stream);
}
