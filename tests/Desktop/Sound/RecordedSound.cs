using System.Diagnostics;
using System.Runtime.InteropServices;
using System.Threading;

namespace Desktop.Tests;

/// <summary>A test that needs a sound server, which records what speakers would play.</summary>
public sealed class RecordedFactAttribute : FactAttribute
{
    public RecordedFactAttribute() => Skip = MissingTool is { } tool ? $"{tool} is not installed" : null;

    internal static string? MissingTool =>
        Array.Find(["pulseaudio", "pactl", "parec"], static tool => !IsInstalled(tool));

    private static bool IsInstalled(string tool)
    {
        var folders = Environment.GetEnvironmentVariable("PATH")!.Split(':');
        return folders.Any(folder => File.Exists(Path.Combine(folder, tool)));
    }
}

/// <summary>A <see cref="RecordedFactAttribute"/> with parameters.</summary>
public sealed class RecordedTheoryAttribute : TheoryAttribute
{
    public RecordedTheoryAttribute() => Skip = RecordedFactAttribute.MissingTool is { } tool ? $"{tool} is not installed" : null;
}

/// <summary>An audio device whose sound is recorded: a separate sound server with a virtual output.</summary>
internal sealed class RecordedSound : IDisposable
{
    private readonly DirectoryInfo _folder = Directory.CreateTempSubdirectory("sound");
    private readonly Process _recorder;
    private Process _server;
    private readonly MemoryStream _recorded = new();
    private readonly Thread _readerThread;
    private readonly ConfiguredDevice? _device;

    /// <param name="isDevice">
    /// Hides the server from the game, which then sees an ordinary device, as on other systems than Linux.
    /// </param>
    public RecordedSound(bool isDevice)
    {
        _server = StartServer();
        if (isDevice) _device = new($"pulse server \"unix:{_folder}/socket\"");
        else Environ.Set("PULSE_SERVER", $"unix:{_folder}/socket");
        Environ.Set("PULSE_COOKIE", $"{_folder}/cookie");
        _recorder = Run("parec", "-d", "card.monitor", "--latency-msec=20", "--format=float32le", "--rate=48000", "--channels=2", "--raw");
        _readerThread = new Thread(() =>
        {
            var buffer = new byte[4096];
            for (int count; (count = _recorder.StandardOutput.BaseStream.Read(buffer)) > 0;)
                lock (_recorded) _recorded.Write(buffer, 0, count);
        });
        _readerThread.Start();
        RealTimeWait.Until(() => LeftChannel().Length > 0);
    }

    private Process StartServer()
    {
        // Without the option "norewinds", the virtual output stops playing after a moment.
        var server = Run("pulseaudio", "-n", "--daemonize=no", "--exit-idle-time=-1", "--use-pid-file=no",
            "-L", "module-null-sink sink_name=card rate=48000 format=float32le channels=2 norewinds=1",
            "-L", $"module-native-protocol-unix auth-anonymous=1 socket={_folder}/socket");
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
        _server = StartServer();
    }

    private void Stop()
    {
        _server.Kill();
        _server.WaitForExit();
    }

    /// <summary>Returns all samples of the left speaker since the recording began.</summary>
    public float[] LeftChannel()
    {
        lock (_recorded)
        {
            var wholePairs = _recorded.ToArray().AsSpan(0, (int)_recorded.Length / 8 * 8);
            var samples = MemoryMarshal.Cast<byte, float>(wholePairs).ToArray();
            return [.. samples.Where((_, i) => i % 2 == 0)];
        }
    }

    public void Freeze(bool on)
    {
        const int stop = 19, resume = 18;
        kill(_server.Id, on ? stop : resume);
    }

    public void Dispose()
    {
        _recorder.Kill();
        _readerThread.Join();
        Stop();
        _device?.Dispose();
        Environ.Set("PULSE_SERVER", null);
        Environ.Set("PULSE_COOKIE", null);
        _folder.Delete(recursive: true);
    }

    private Process Run(string program, params string[] arguments)
    {
        var start = new ProcessStartInfo(program, arguments)
        {
            RedirectStandardOutput = true,
            RedirectStandardError = true
        };
        start.Environment["PULSE_SERVER"] = $"unix:{_folder}/socket";
        start.Environment["PULSE_COOKIE"] = $"{_folder}/cookie";
        start.Environment["XDG_RUNTIME_DIR"] = _folder.FullName;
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
    private readonly string _settings = Path.GetTempFileName();

    public ConfiguredDevice(string type)
    {
        File.WriteAllText(_settings, $"pcm.!default {{ type {type} }}\nctl.!default {{ type {type} }}\n");
        Environ.Set("PULSE_SERVER", "unix:/nowhere");
        Environ.Set("ALSA_CONFIG_PATH", _settings);
    }

    public void Dispose()
    {
        Environ.Set("PULSE_SERVER", null);
        Environ.Set("ALSA_CONFIG_PATH", null);
        File.Delete(_settings);
    }
}

/// <summary>Captures what native libraries write to the error output, until it is disposed.</summary>
internal sealed class ErrorOutput : IDisposable
{
    private const int Errors = 2;

    private readonly string _file = Path.GetTempFileName();
    private readonly int _originalOutput = dup(Errors);

    public ErrorOutput()
    {
        using var target = File.OpenHandle(_file, FileMode.Append, FileAccess.Write, FileShare.ReadWrite);
        dup2((int)target.DangerousGetHandle(), Errors);
    }

    public string Text => File.ReadAllText(_file);

    public void Dispose()
    {
        dup2(_originalOutput, Errors);
        close(_originalOutput);
        File.Delete(_file);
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
