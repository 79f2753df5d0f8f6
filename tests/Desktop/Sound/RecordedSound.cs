using System.Diagnostics;
using System.Runtime.InteropServices;
using System.Threading;

namespace Desktop.Tests;

/// <summary>A fact that needs a sound server to record what a loudspeaker would play.</summary>
public sealed class RecordedFactAttribute : FactAttribute
{
    public RecordedFactAttribute()
    {
        foreach (var tool in (string[])["pulseaudio", "pactl", "parec"])
            if (!Environment.GetEnvironmentVariable("PATH")!.Split(':').Any(folder => File.Exists(Path.Combine(folder, tool))))
                Skip = $"{tool} is not installed";
    }
}

/// <summary>A sound card that is a file: a sound server of our own, with a sink that is recorded.</summary>
internal sealed class RecordedSound : IDisposable
{
    private readonly DirectoryInfo folder = Directory.CreateTempSubdirectory("sound");
    private readonly Process recorder;
    private Process server;
    private readonly MemoryStream heard = new();
    private readonly Thread listening;

    public RecordedSound()
    {
        Environ.Set("PULSE_SERVER", $"unix:{folder}/socket");
        Environ.Set("PULSE_COOKIE", $"{folder}/cookie");
        server = Serve();
        recorder = Run("parec", "-d", "card.monitor", "--latency-msec=20", "--format=float32le", "--rate=48000", "--channels=2", "--raw");
        listening = new Thread(() =>
        {
            var part = new byte[4096];
            for (int count; (count = recorder.StandardOutput.BaseStream.Read(part)) > 0;)
                lock (heard) heard.Write(part, 0, count);
        });
        listening.Start();
        RealTimeWait.Until(() => Left().Length > 0);
    }

    private Process Serve()
    {
        // Without "norewinds" the sink comes to a stand after a moment.
        var server = Run("pulseaudio", "-n", "--daemonize=no", "--exit-idle-time=-1", "--use-pid-file=no",
            "-L", "module-null-sink sink_name=card rate=48000 format=float32le channels=2 norewinds=1",
            "-L", $"module-native-protocol-unix auth-anonymous=1 socket={folder}/socket");
        RealTimeWait.Until(() =>
        {
            using var asked = Run("pactl", "info");
            asked.WaitForExit();
            return asked.ExitCode == 0;
        });
        return server;
    }

    /// <summary>The server ends, as one does that breaks down, and another one takes its place. Nobody records that.</summary>
    public void Restart()
    {
        server.Kill();
        server.WaitForExit();
        server = Serve();
    }

    /// <summary>What the left loudspeaker has played.</summary>
    public float[] Left()
    {
        lock (heard) return [.. MemoryMarshal.Cast<byte, float>(heard.ToArray().AsSpan(0, (int)heard.Length / 8 * 8)).ToArray().Where((_, i) => i % 2 == 0)];
    }

    public void Freeze(bool on)
    {
        const int stop = 19, goOn = 18;
        kill(server.Id, on ? stop : goOn);
    }

    public void Dispose()
    {
        recorder.Kill();
        listening.Join();
        server.Kill();
        server.WaitForExit();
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
        var running = Process.Start(start)!;
        running.ErrorDataReceived += static (_, _) => { };
        running.BeginErrorReadLine();
        return running;
    }

    [DllImport("libc")]
    private static extern int kill(int process, int signal);
}

/// <summary>A sound card that swallows everything at once.</summary>
internal sealed class HastyCard() : OnlyCard("null");

/// <summary>One that was never put in.</summary>
internal sealed class NoCard() : OnlyCard("hw card 77");

internal abstract class OnlyCard : IDisposable
{
    private readonly string settings = Path.GetTempFileName();

    protected OnlyCard(string type)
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

/// <summary>What native libraries write to the error output, from now on.</summary>
internal sealed class ErrorOutput : IDisposable
{
    private const int Errors = 2;

    private readonly string file = Path.GetTempFileName();
    private readonly int usual = dup(Errors);

    public ErrorOutput()
    {
        using var written = File.OpenHandle(file, FileMode.Append, FileAccess.Write, FileShare.ReadWrite);
        dup2((int)written.DangerousGetHandle(), Errors);
    }

    public string Text => File.ReadAllText(file);

    public void Dispose()
    {
        dup2(usual, Errors);
        close(usual);
        File.Delete(file);
    }

    [DllImport("libc")]
    private static extern int dup(int file);

    [DllImport("libc")]
    private static extern int dup2(int file, int place);

    [DllImport("libc")]
    private static extern int close(int file);
}

/// <summary>The environment that native libraries see; .NET has only a copy of it.</summary>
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
