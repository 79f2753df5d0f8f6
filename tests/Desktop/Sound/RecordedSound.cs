using System.Diagnostics;
using System.Runtime.InteropServices;
using System.Threading;

namespace Desktop.Tests;

/// <summary>A test that needs a sound server, which records what speakers would play.</summary>
public sealed class RecordedFactAttribute : FactAttribute
{
    public RecordedFactAttribute() => Skip = MissingTool is { } tool ? $"{tool} is not installed" : null;

    internal static string? MissingTool => Array.Find(["pulseaudio", "pactl", "parec"],
        static tool => !Environment.GetEnvironmentVariable("PATH")!.Split(':').Any(folder => File.Exists(Path.Combine(folder, tool))));
}

/// <summary>A <see cref="RecordedFactAttribute"/> with parameters.</summary>
public sealed class RecordedTheoryAttribute : TheoryAttribute
{
    public RecordedTheoryAttribute() => Skip = RecordedFactAttribute.MissingTool is { } tool ? $"{tool} is not installed" : null;
}

/// <summary>An audio device whose sound is recorded: a separate sound server with a virtual output.</summary>
internal sealed class RecordedSound : IDisposable
{
    private readonly DirectoryInfo folder = Directory.CreateTempSubdirectory("sound");
    private readonly Process recorder;
    private Process server;
    private readonly MemoryStream recorded = new();
    private readonly Thread readerThread;
    private readonly ConfiguredDevice? device;

    /// <param name="isDevice">
    /// Hides the server from the game, which then sees an ordinary device, as on other systems than Linux.
    /// </param>
    public RecordedSound(bool isDevice)
    {
        server = StartServer();
        if (isDevice) device = new($"pulse server \"unix:{folder}/socket\"");
        else Environ.Set("PULSE_SERVER", $"unix:{folder}/socket");
        Environ.Set("PULSE_COOKIE", $"{folder}/cookie");
        recorder = Run("parec", "-d", "card.monitor", "--latency-msec=20", "--format=float32le", "--rate=48000", "--channels=2", "--raw");
        readerThread = new Thread(() =>
        {
            var buffer = new byte[4096];
            for (int count; (count = recorder.StandardOutput.BaseStream.Read(buffer)) > 0;)
                lock (recorded) recorded.Write(buffer, 0, count);
        });
        readerThread.Start();
        RealTimeWait.Until(() => LeftChannel().Length > 0);
    }

    private Process StartServer()
    {
        // Without the option "norewinds", the virtual output stops playing after a moment.
        var server = Run("pulseaudio", "-n", "--daemonize=no", "--exit-idle-time=-1", "--use-pid-file=no",
            "-L", "module-null-sink sink_name=card rate=48000 format=float32le channels=2 norewinds=1",
            "-L", $"module-native-protocol-unix auth-anonymous=1 socket={folder}/socket");
        RealTimeWait.Until(() => Control("info") != "");
        return server;
    }

    private string Control(params string[] arguments)
    {
        using var tool = Run("pactl", arguments);
        return tool.StandardOutput.ReadToEnd();
    }

    /// <summary>Makes the virtual output stop or continue. Meanwhile, the server still responds.</summary>
    public void Suspend(bool on) => Control("suspend-sink", "card", on ? "1" : "0");

    /// <summary>The streams that the server plays. Each new one has a new number.</summary>
    public string Streams => Control("list", "short", "sink-inputs");

    /// <summary>Ends the server like a crash, and starts another one. The new one is not recorded.</summary>
    public void Restart()
    {
        Stop();
        server = StartServer();
    }

    private void Stop()
    {
        server.Kill();
        server.WaitForExit();
    }

    /// <summary>Returns all samples of the left speaker since the recording began.</summary>
    public float[] LeftChannel()
    {
        lock (recorded) return [.. MemoryMarshal.Cast<byte, float>(recorded.ToArray().AsSpan(0, (int)recorded.Length / 8 * 8)).ToArray().Where((_, i) => i % 2 == 0)];
    }

    public void Freeze(bool on)
    {
        const int stop = 19, resume = 18;
        kill(server.Id, on ? stop : resume);
    }

    public void Dispose()
    {
        recorder.Kill();
        readerThread.Join();
        Stop();
        device?.Dispose();
        Environ.Set("PULSE_SERVER", null);
        Environ.Set("PULSE_COOKIE", null);
        folder.Delete(recursive: true);
    }

    private Process Run(string program, params string[] arguments)
    {
        var start = new ProcessStartInfo(program, arguments) { RedirectStandardOutput = true, RedirectStandardError = true };
        start.Environment["PULSE_SERVER"] = $"unix:{folder}/socket";
        start.Environment["PULSE_COOKIE"] = $"{folder}/cookie";
        start.Environment["XDG_RUNTIME_DIR"] = folder.FullName;
        var process = Process.Start(start)!;
        process.ErrorDataReceived += static (_, _) => { };
        process.BeginErrorReadLine();
        return process;
    }

    [DllImport("libc")]
    private static extern int kill(int process, int signal);
}

/// <summary>An audio device that consumes all sound immediately.</summary>
internal sealed class FastDevice() : ConfiguredDevice("null");

/// <summary>Makes every attempt to open an audio device fail, because there is no sound card 77.</summary>
internal sealed class MissingDevice() : ConfiguredDevice("hw card 77");

internal class ConfiguredDevice : IDisposable
{
    private readonly string settings = Path.GetTempFileName();

    public ConfiguredDevice(string type)
    {
        File.WriteAllText(settings, $"pcm.!default {{ type {type} }}\nctl.!default {{ type {type} }}\n");
        Environ.Set("PULSE_SERVER", "unix:/nowhere");
        Environ.Set("ALSA_CONFIG_PATH", settings);
    }

    public void Dispose()
    {
        Environ.Set("PULSE_SERVER", null);
        Environ.Set("ALSA_CONFIG_PATH", null);
        File.Delete(settings);
    }
}

/// <summary>Captures what native libraries write to the error output, until it is disposed.</summary>
internal sealed class ErrorOutput : IDisposable
{
    private const int Errors = 2;

    private readonly string file = Path.GetTempFileName();
    private readonly int originalOutput = dup(Errors);

    public ErrorOutput()
    {
        using var target = File.OpenHandle(file, FileMode.Append, FileAccess.Write, FileShare.ReadWrite);
        dup2((int)target.DangerousGetHandle(), Errors);
    }

    public string Text => File.ReadAllText(file);

    public void Dispose()
    {
        dup2(originalOutput, Errors);
        close(originalOutput);
        File.Delete(file);
    }

    [DllImport("libc")]
    private static extern int dup(int file);

    [DllImport("libc")]
    private static extern int dup2(int file, int target);

    [DllImport("libc")]
    private static extern int close(int file);
}

/// <summary>Changes the environment variables that native libraries see. .NET only has a copy of them.</summary>
internal static class Environ
{
    public static void Set(string name, string? value)
    {
        if (value is null) unsetenv(name);
        else setenv(name, value, 1);
    }

    [DllImport("libc")]
    private static extern int setenv(string name, string value, int overwrite);

    [DllImport("libc")]
    private static extern int unsetenv(string name);
}
