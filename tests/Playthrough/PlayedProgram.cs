using System.Buffers.Binary;
using System.Diagnostics;
using System.Text.RegularExpressions;

namespace Playthrough.Tests;

/// <summary>
/// The real program, started as a parent starts it, on a screen of its own and played by a real mouse. It tells in its diary what happens; an error
/// line, a crash, or something that does not come in time fails the test with a picture of that moment.
/// </summary>
internal sealed class PlayedProgram : IDisposable
{
    private const int Width = 640, Height = 360;
    private static readonly string root = FindRoot();

    private readonly string folder = Directory.CreateTempSubdirectory("played-").FullName;
    private readonly List<string> lines = [];
    private readonly Process screen;
    private readonly string display;
    private readonly string player;
    private readonly Stopwatch age = Stopwatch.StartNew();
    private Process? program;
    private int read;

    /// <summary>Two programs after each other may share a player's folder, as two evenings with the game do.</summary>
    /// <param name="options">More words for its command line.</param>
    public PlayedProgram(string player, params string[] options)
    {
        this.player = player;
        screen = Start("Xvfb", ["-displayfd", "1", "-screen", "0", $"{Width}x{Height}x24", "-fbdir", folder, "-nolisten", "tcp", "-noreset"], null);
        display = ":" + screen.StandardOutput.ReadLine();
        Open(options);
    }

    /// <summary>Since the program was started.</summary>
    public double Seconds => age.Elapsed.TotalSeconds;
    public long PeakMegabytes => File.ReadLines($"/proc/{program!.Id}/status").Where(line => line.StartsWith("VmHWM")).Select(line => long.Parse(Regex.Match(line, @"\d+").Value)).First() / 1024;

    private void Open(string[] options)
    {
        program = Start(Path.Combine(root, "play"), ["level=Low", $"size={Width}x{Height}", "diary=yes", .. options], display);
        DataReceivedEventHandler hear = (_, line) =>
        {
            if (line.Data is null) return;
            lock (lines) lines.Add(line.Data);
        };
        program.OutputDataReceived += hear;
        program.ErrorDataReceived += hear;
        program.BeginOutputReadLine();
        program.BeginErrorReadLine();
    }

    // ---- Hands: parts of the window, from its upper left corner ----

    public void Click(double x, double y)
    {
        Hand("mousemove", $"{(int)(x * Width)}", $"{(int)(y * Height)}");
        Pause(0.1);
        Hand("mousedown", "1");
        Pause(0.1);                                          // shorter presses fall between two frames, longer ones are no clicks
        Hand("mouseup", "1");
    }

    /// <summary>The button stays down until something has happened.</summary>
    public void Hold(double x, double y, Action until)
    {
        Hand("mousemove", $"{(int)(x * Width)}", $"{(int)(y * Height)}", "mousedown", "1");
        until();
        Hand("mouseup", "1");
    }

    public void Press(string key)
    {
        Hand("keydown", key);
        Pause(0.1);
        Hand("keyup", key);
    }

    // ---- Eyes ----

    /// <summary>Anything but one colour.</summary>
    public void AwaitPicture(double seconds = 10)
    {
        for (var seen = Look(); !seen.Pixels.ContainsAnyExcept(seen.Pixels[0]); seen = Look())
        {
            if (Seconds > seconds) Fail($"there was no picture within {seconds} s");
            Pause(0.01);
        }
    }

    /// <summary>Waits for a line of the diary that is newer than what was awaited before.</summary>
    public void Await(string line, double seconds = 10)
    {
        for (var clock = Stopwatch.StartNew(); clock.Elapsed.TotalSeconds < seconds; Pause(0.05))
        {
            lock (lines)
                for (int i = read; i < lines.Count; i++)
                    if (lines[i] == line)
                    {
                        read = i + 1;
                        return;
                    }
            if (program!.HasExited) break;
        }
        Fail($"\"{line}\" did not come within {seconds} s");
    }

    /// <summary>From outside, as a computer that is switched off.</summary>
    public void End()
    {
        using var end = Process.Start("kill", $"-TERM {program!.Id}");
        AwaitEnd();
    }

    public void AwaitEnd(double seconds = 10)
    {
        if (!program!.WaitForExit(TimeSpan.FromSeconds(seconds))) Fail("the program did not end");
        program.WaitForExit();                               // its last lines, too
        if (program.ExitCode != 0) Fail($"the program ended with {program.ExitCode}");
        CheckForErrors();
    }

    public void CheckForErrors()
    {
        lock (lines)
            if (lines.Find(static line => line.StartsWith("Error:") || line.StartsWith("Exception:") || line.StartsWith("Assert:") || line.StartsWith("Unhandled")) is { } error) Fail(error);
    }

    /// <summary>Kept under "out", for people.</summary>
    public void Keep(string name) => File.WriteAllBytes(Path.Combine(Out(), name + ".png"), Look().EncodePng());

    private Texture Look()
    {
        var shot = File.ReadAllBytes(Path.Combine(folder, "Xvfb_screen0"));
        int header = BinaryPrimitives.ReadInt32BigEndian(shot), colors = BinaryPrimitives.ReadInt32BigEndian(shot.AsSpan(76)), row = BinaryPrimitives.ReadInt32BigEndian(shot.AsSpan(48));
        var picture = new Texture(Width, Height);
        for (int y = 0; y < Height; y++)
            for (int x = 0; x < Width; x++)
            {
                var pixel = shot.AsSpan(header + colors * 12 + y * row + x * 4);
                picture.Pixels[(Height - 1 - y) * Width + x] = new(pixel[2], pixel[1], pixel[0], 255);
            }
        return picture;
    }

    public void Dispose()
    {
        if (program is { HasExited: false }) program.Kill(entireProcessTree: true);
        program?.WaitForExit();
        screen.Kill();
        screen.WaitForExit();
        Directory.Delete(folder, true);
    }

    private void Fail(string what)
    {
        Keep("failed");
        lock (lines) throw new InvalidOperationException($"{what}; see {Path.Combine(Out(), "failed.png")}. The last lines:\n{string.Join('\n', lines.TakeLast(25))}");
    }

    private static string Out() => Directory.CreateDirectory(Path.Combine(root, "out")).FullName;

    public static string FindRoot()
    {
        var folder = AppContext.BaseDirectory;
        while (!File.Exists(Path.Combine(folder, "play"))) folder = Path.GetDirectoryName(folder)!;
        return folder;
    }

    private void Hand(params string[] what)
    {
        using var hand = Start("xdotool", what, display);
        hand.WaitForExit();
    }

#pragma warning disable RS0030 // it watches another process: its own thread may sleep
    public static void Pause(double seconds) => System.Threading.Thread.Sleep((int)(seconds * 1000));
#pragma warning restore RS0030

    private Process Start(string name, IEnumerable<string> arguments, string? on)
    {
        var start = new ProcessStartInfo(name, arguments) { RedirectStandardOutput = true, RedirectStandardError = name != "Xvfb" };
        if (on is not null) start.Environment["DISPLAY"] = on;
        start.Environment["XDG_DATA_HOME"] = player;
        start.Environment["LANG"] = "en_US.UTF-8";
        return Process.Start(start)!;
    }
}
