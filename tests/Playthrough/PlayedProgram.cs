using System.Buffers.Binary;
using System.Diagnostics;
using System.Globalization;
using System.Runtime.InteropServices;
using System.Text.RegularExpressions;

namespace Playthrough.Tests;

/// <summary>
/// The real program, started as a parent starts it, on a screen of its own and played by a real mouse. It tells in its diary what happens, and where
/// things lie on the screen; an error line, a crash, or something that does not come in time fails the test with a picture of that moment.
/// </summary>
/// <example><code>
/// using var play = new PlayedProgram(player);
/// play.GoOutWith("Tansy");
/// play.WalkTo("Beach");
/// </code></example>
internal sealed class PlayedProgram : IDisposable
{
    /// <summary>Where something lies, as parts of the window from its upper left corner; and its size, or the metres that are left to it.</summary>
    private sealed record Spot(double X, double Y, double More);

    private const int Width = 640, Height = 360;
    /// <summary>Seconds for anything to happen, on a machine that is busy; and for the first word, since it may have to be built first.</summary>
    private const double Patience = 120, PatienceOnTheWay = 300, PatienceAtFirst = 600;
    private const int LooksToStepAside = 60;
    private const nint Normal = 1, Iconic = 3;               // what a window manager writes on a window
    private const string Nowhere = "nowhere";
    private static readonly string root = FindRoot();
    private static readonly string[] hurry = ["speed=2", "pictures=5"];
    private static readonly string[] digits = ["zero", "one", "two", "three", "four", "five", "six", "seven", "eight", "nine"];
    private static readonly System.Threading.Lock building = new();
    private static bool isBuilt;

    private readonly string folder = Directory.CreateTempSubdirectory("played-").FullName;
    private readonly List<string> lines = [];
    /// <summary>What is said while it is built has no colon.</summary>
    private volatile bool hasBegun;
    private readonly Process screen;
    private readonly string display;
    private readonly string player;
    private readonly Stopwatch age = Stopwatch.StartNew();
    private Process? program;
    private int read;
    private string seenName = "";
    private Spot? seen;

    /// <summary>Twice as fast as children play, and nobody looks at most of the pictures. Not for who measures it.</summary>
    public static bool Hurries { get; set; } = true;

    /// <summary>The folder of a player who knows the film and the town, and mostly the room.</summary>
    public static string NewPlayer(bool knowsRoom = true)
    {
        var player = Directory.CreateTempSubdirectory("player-").FullName;
        var files = Directory.CreateDirectory(Path.Combine(player, App.ProductName, "files")).FullName;
        File.WriteAllText(Path.Combine(files, "Preferences.json"), """{"Whole": {"Intro_WasShown": 1, "FtuxCompleted": 1, "FtuxDollhouseCompleted": """ + (knowsRoom ? 1 : 0) + """}, "Numbers": {}, "Texts": {}}""");
        return player;
    }

    /// <summary>Two programs after each other may share a player's folder, as two evenings with the game do.</summary>
    /// <param name="options">More words for its command line.</param>
    public PlayedProgram(string player, params string[] options)
    {
        this.player = player;
        // When the test is killed, its end of the line closes: then the screen goes, and the program with it.
        screen = Start("sh", ["-c", "Xvfb \"$@\" & read -r end; kill $!; wait", "sh", "-displayfd", "1", "-screen", "0", $"{Width}x{Height}x24", "-fbdir", folder, "-nolisten", "tcp", "-noreset"], null);
        // Pages open in the browser of this machine. Here it only says which.
        File.WriteAllText(Browser, "#!/bin/sh\necho \"browser: $1\"\n");
        if (!OperatingSystem.IsWindows()) File.SetUnixFileMode(Browser, UnixFileMode.UserRead | UnixFileMode.UserExecute);
        display = ":" + screen.StandardOutput.ReadLine();
        lock (building)                                      // two that begin side by side would build it into the same folder
        {
            Open(options);
            if (!isBuilt) Await(() => hasBegun, "it did not say a word");
            isBuilt = true;
        }
    }

    private string Browser => Path.Combine(folder, "xdg-open");

    /// <summary>Since the program was started.</summary>
    public double Seconds => age.Elapsed.TotalSeconds;
    public long PeakMegabytes => File.ReadLines($"/proc/{program!.Id}/status").Where(line => line.StartsWith("VmHWM")).Select(line => long.Parse(Regex.Match(line, @"\d+").Value)).First() / 1024;

    private void Open(string[] options)
    {
        program = Start(Path.Combine(root, "play"), ["level=Low", $"size={Width}x{Height}", "diary=yes", .. Hurries ? hurry : [], .. options], display);
        DataReceivedEventHandler hear = (_, line) =>
        {
            if (line.Data is null) return;
            lock (lines) lines.Add(line.Data);
            hasBegun |= line.Data.Contains(": ");
        };
        program.OutputDataReceived += hear;
        program.ErrorDataReceived += hear;
        program.BeginOutputReadLine();
        program.BeginErrorReadLine();
    }

    /// <summary>From the landing page into the town.</summary>
    public void GoOut()
    {
        AwaitScreen("LANDING_PAGE");
        Tap("Play");
        AwaitPlace("SaltmereBay");
    }

    /// <summary>The same, with a friend.</summary>
    public void GoOutWith(string friend)
    {
        GoOut();
        Tap("FriendTray/" + friend);
        Await("friend: " + friend);
        Await("step: stands");
    }

    // ---- Hands ----

    /// <summary>Taps what has that name as soon as it lies still. "FriendTray/Tansy" stands somewhere below "FriendTray".</summary>
    public void Tap(string name)
    {
        seenName = "";                                       // looked at anew, also when it is the same
        AwaitStill(name);
        Hand("click", "1");
    }

    /// <summary>Taps it until something is so: it may have had no time for the first tap.</summary>
    public void TapUntil(string name, Func<bool> isSo) =>
        Await(() =>
        {
            if (isSo()) return true;
            if (!IsStill(name)) return false;
            PointTo(seen!);
            Hand("click", "1");
            Wait(1);
            return false;
        }, $"taps on \"{name}\" did not help");

    /// <summary>Draws a line with the finger, through points that are parts of the window from its upper left corner.</summary>
    public void Draw(IEnumerable<(double X, double Y)> line)
    {
        foreach (var (i, (x, y)) in line.Index())
        {
            PointTo(new(x, y, 0));
            if (i == 0) Hand("mousedown", "1");
            Wait(frames: 1);
        }
        Hand("mouseup", "1");
    }

    /// <summary>Sends the friend some steps towards a thing or a mark by a tap on the ground, and waits until it stands there.</summary>
    public void StepTowards(string name)
    {
        Await(() => Last("step") != "walks", "the friend did not stand still");    // else the diary would not tell that it walks again
        Await(() =>
        {
            if (Ask("way", name) is not { } ahead) return false;
            PointTo(ahead);
            Hand("click", "1");
            Wait(0.5);
            return Hears("step: walks");
        }, $"the friend took no step towards \"{name}\"");
        Await("step: stands");
    }

    /// <summary>Leads the friend by a held finger towards a thing or a mark, until the diary says that it has led to something.</summary>
    public void Walk(string name, string until) => Lead(name, _ => Hears(until));

    /// <summary>The same, until something is so.</summary>
    public void Walk(string name, Func<bool> until) => Lead(name, _ => until());

    /// <summary>Over the road that leads there.</summary>
    public void WalkTo(string place)
    {
        Walk("WaysOut/" + place, until: "loading screen: shown");
        AwaitPlace(place);
    }

    /// <summary>By the map.</summary>
    public void Travel(string place)
    {
        OpenMap();
        Tap("WorldMap/" + place);
        AwaitPlace(place);
    }

    public void OpenMap() =>
        Await(() =>
        {
            Await(() => Last("loading screen") == "hidden", "no place came");
            AwaitStill("MapButton");
            var place = Last("stage");
            Hand("click", "1");
            Await(() => Last("screen") == "WORLD_MAP" || Last("gift") == "shown" || Last("stage") != place, "the map did not open");
            return Last("screen") == "WORLD_MAP";            // or a gift has come in between, or the friend just went through a gate
        }, "the map did not open");

    public void LeaveShow()
    {
        Await(() =>
        {
            if (Last("screen") == "SALTMEREBAY_STAGE" && Last("loading screen") == "hidden") return true;
            if (!IsStill(Sees("Leave") ? "Leave" : "Quit(Clone)/Panel")) return false;
            PointTo(seen!);                                  // again, if the show had no time for the first tap
            Hand("click", "1");
            return false;
        }, "nobody left the show", PatienceOnTheWay);
    }

    private void Lead(string name, Predicate<string> isOver)
    {
        int looks = 0, looksInVain = 0, asides = 0;
        double nearest = double.PositiveInfinity;
        Await(() =>
        {
            var answer = AskFor("way", name);
            bool isThere = isOver(answer);
            if (!isThere && Last("holds") is not ("" or "nothing"))
            {
                Hand("mouseup", "1");                        // a thing has taken the finger
                looks = 0;
                return false;
            }
            if (!isThere && OpensGift())
            {
                looks = 0;
                return false;
            }
            // Somebody may have come by and taken the finger: now and then it begins anew.
            bool isAnew = looks % 20 == 0;
            if (isThere || isAnew) Hand("mouseup", "1");
            if (isThere) return true;
            if (SpotOf(answer) is not { } ahead) return false;
            if (ahead.More < nearest - 0.1) (nearest, looksInVain) = (ahead.More, 0);
            else if (++looksInVain == LooksToStepAside)
            {
                StepAside(++asides);
                (nearest, looks) = (double.PositiveInfinity, 0);
                return false;
            }
            PointTo(ahead);
            if (isAnew) Hand("mousedown", "1");
            looks++;
            return false;
        }, $"the friend did not come to \"{name}\"", PatienceOnTheWay);
    }

    /// <summary>Where something hides the way ahead, children try beside it: each time in another direction.</summary>
    private void StepAside(int time)
    {
        Hand("mouseup", "1");
        var (up, right) = Math.SinCos(time * 2.4);
        PointTo(new(0.5 + 0.12 * right, 0.55 - 0.2 * up, 0));
        Hand("click", "1");
        Wait(1);
    }

    /// <summary>It is there, and the friend could go there.</summary>
    public bool HasWay(string name) => Ask("way", name) is not null;
    public void AwaitWay(string name) => Await(() => HasWay(name), $"no way leads to \"{name}\"");

    /// <summary>Takes a thing and holds it some steps from the friend, on the way to something else.</summary>
    public void Carry(string name, string towards)
    {
        AwaitWay(towards);
        Take(name);
        PointTo(Ask("way", towards)!);
        Wait(0.5);
    }

    /// <summary>Takes a thing of the child's room, or a card out of its tray, and lets it go over another thing, or so far right of the middle of that one.</summary>
    /// <param name="grip">So far below its middle it is taken, where somebody sits or stands on it.</param>
    public void Furnish(string name, string onto, double aside = 0, double grip = 0)
    {
        Await(() =>
        {
            PullUp(name, grip);
            for (int i = 0; i < 40; i++)
                if (IsStill("Chest")) return true;
            Hand("mouseup", "1");
            if (Ask("where", name) is { } spot) PushRoom(0.5 - spot.X);
            return false;
        }, $"\"{name}\" could not be taken");
        // The view may go along with what is carried: whoever lets go meanwhile puts it beside what was meant.
        Spot? before = null;
        int rests = 0;                                       // looks since when it has not moved: on a slow machine it sets out late
        Await(() =>
        {
            if (Ask("where", onto) is not { } to) return false;
            PointTo(to with { X = to.X + aside });
            Wait();
            rests = before is not null && Math.Abs(to.X - before.X) + Math.Abs(to.Y - before.Y) < 0.003 ? rests + 1 : 0;
            before = to;
            return rests > 3;
        }, $"\"{name}\" could not be brought there");
        Hand("mouseup", "1");
        Await(() => IsStill("CloseButton"), $"\"{name}\" was not put down");
    }

    /// <summary>By its wall, so far to the right: what has come to lie under a button, since the view went along with something, comes out.</summary>
    private void PushRoom(double right) => Draw(Enumerable.Range(0, 9).Select(i => (0.5 + right * (i / 8.0 - 0.5), 0.1)));

    /// <summary>Somebody may walk by just then, and is touched instead, or the held finger leads the friend away: then it begins anew.</summary>
    private void Take(string name) => Await(() =>
    {
        if (Ask("where", name) is { } spot && !IsInPicture(spot))  // who stood in the way kept the friend far from it
        {
            StepTowards(name);
            return false;
        }
        AwaitStill(name);
        Hand("mousedown", "1");
        for (int i = 0; i < 20 && Last("holds") != name; i++) Pause(0.1);
        if (Last("holds") == name) return true;
        Hand("mouseup", "1");
        if (Ask("way", name) is { More: > 3 }) StepTowards(name);    // or a button could lie over it by now
        return false;
    }, $"\"{name}\" could not be taken");

    /// <summary>Where something lies in the world, in metres, as soon as it has come to rest.</summary>
    public Vector3 Place(string name)
    {
        string before = "", now = "";
        Await(() =>
        {
            (before, now) = (now, AskFor("lies", name));
            Pause(0.4);
            return now == before && now != "nowhere";
        }, $"\"{name}\" lies nowhere");
        float[] numbers = [.. now.Split(' ').Select(static number => float.Parse(number, CultureInfo.InvariantCulture))];
        return new(numbers[0], numbers[1], numbers[2]);
    }

    /// <summary>Pulls something over another thing and lets go, as often as it takes until the diary tells that it was right.</summary>
    public void Pull(string name, string onto, string until) =>
        Await(() =>
        {
            PullUp(name);
            PointTo(Ask("where", onto)!);
            Wait(frames: 10);
            Hand("mouseup", "1");
            for (int i = 0; i < 50; i++)                     // it may still be on its way into the room
            {
                if (Hears(until)) return true;
                Pause(0.1);
            }
            return false;
        }, $"\"{name}\" on \"{onto}\" did not lead to \"{until}\"");

    private void PullUp(string name, double below = 0)
    {
        Hand("mouseup", "1");                                // a tray that still runs along takes no finger
        AwaitStill(name);
        var grip = seen! with { Y = seen!.Y + below };
        PointTo(grip);
        Hand("mousedown", "1");
        for (int i = 1; i <= 6; i++)
        {
            PointTo(grip with { Y = grip.Y - 0.02 * i });
            Wait(frames: 1);
        }
    }

    /// <summary>Metres that the friend would have to walk.</summary>
    public double Distance(string name) => Ask("way", name)?.More ?? throw Failure($"no way leads to \"{name}\"");

    /// <summary>Types the four digits that the question for grown-ups has written in words, or others.</summary>
    public void AnswerNumbers(bool isRight)
    {
        foreach (var word in Read("Prompt")!.Split(", ")) Tap("Numbers/Key" + (Array.IndexOf(digits, word) + (isRight ? 0 : 1)) % 10);
    }

    /// <summary>Taps the shirt that is asked for, or another one.</summary>
    public void AnswerShirts(bool isRight)
    {
        AwaitStill("Shirt1");
        var asked = Read("End")!.Split(' ')[^1].TrimEnd('.').Replace("aeroplane", "airplane");
        Tap("Shirt" + Enumerable.Range(1, 9).First(i => Read($"Shirt{i}/Badge")!.EndsWith(asked, StringComparison.OrdinalIgnoreCase) == isRight));
    }

    public void Press(string key) => Hand("key", key);

    /// <summary>The gesture that opens the developers' panel for those who may see it.</summary>
    public void ClickCorner()
    {
        PointTo(new(0.99, 0.02, 0));
        Hand("click", "--repeat", "3", "1");
    }

    /// <summary>For what the hand does to be seen: as long as a child would, and some frames of the slowest machine. Each answer is one.</summary>
    public void Wait(double seconds = 0, int frames = 4)
    {
        Pause(seconds);
        for (int i = 0; i < frames; i++) Ask("where", "Nothing");
    }

    private void PointTo(Spot spot) =>
        Hand("mousemove", $"{(int)(Math.Clamp(spot.X, 0, 0.999) * Width)}", $"{(int)(Math.Clamp(spot.Y, 0, 0.999) * Height)}");

    // ---- Eyes ----

    /// <summary>Anything but one colour.</summary>
    public void AwaitPicture()
    {
        for (var seen = Look(); !seen.Pixels.ContainsAnyExcept(seen.Pixels[0]); seen = Look())
        {
            if (Seconds > Patience) throw Failure("there was no picture");
            Pause(0.01);
        }
    }

    public void AwaitScreen(string name) => Await("screen: " + name);

    public void AwaitPlace(string name)
    {
        Await("stage: " + name);
        Await("loading screen: hidden");
    }

    /// <summary>Until something can be seen and lies still, but for a breath; the mouse is there then.</summary>
    public void AwaitStill(string name)
    {
        Await(() => !OpensGift() && IsStill(name), $"\"{name}\" did not lie still");
        PointTo(seen!);
    }

    /// <summary>It lies over all but the developers' panel, until some taps have opened it.</summary>
    private bool OpensGift()
    {
        if (Last("gift") != "shown" || Sees("Shield")) return false;
        Hand("mouseup", "1");
        PointTo(new(0.5, 0.5, 0));
        Hand("click", "1");
        return true;
    }

    /// <summary>Since it was last asked for.</summary>
    private bool IsStill(string name)
    {
        var (before, now) = (name == seenName ? seen : null, Ask("where", name));
        (seenName, seen) = (name, now);
        return now is not null && IsInPicture(now) && before is not null && Math.Abs(now.X - before.X) + Math.Abs(now.Y - before.Y) + Math.Abs(now.More - before.More) < 0.01;
    }

    private static bool IsInPicture(Spot spot) => spot is { More: > 0, X: >= 0 and <= 1, Y: >= 0 and <= 1 };

    public bool Sees(string name) => Ask("where", name) is not null;
    public void AwaitGone(string name) => Await(() => !Sees(name), $"\"{name}\" did not go");

    /// <summary>Waits for a line of the diary that is newer than what was awaited before.</summary>
    /// <param name="patience">Seconds, for what takes its time in the game already.</param>
    public void Await(string line, double patience = Patience) => Await(() => Hears(line), $"\"{line}\" did not come", patience);

    /// <summary>What the diary has said of something last; nothing yet is empty.</summary>
    public string Last(string what)
    {
        lock (lines) return lines.FindLast(line => line.StartsWith(what + ": "))?[(what.Length + 2)..] ?? "";
    }

    /// <summary>What opens in the browser.</summary>
    public string AwaitPage()
    {
        const string Opened = "browser: ";
        int at = -1;
        Await(() => (at = Find(static line => line.StartsWith(Opened))) >= 0, "no page was opened");
        lock (lines) return lines[at][Opened.Length..];
    }

    private bool Hears(string line) => Find(heard => heard == line) >= 0;

    private int Find(Predicate<string> isMeant)
    {
        lock (lines)
        {
            int at = lines.FindIndex(read, isMeant);
            if (at >= 0) read = at + 1;
            return at;
        }
    }

    public void Await(Func<bool> isSo, string otherwise, double patience = Patience)
    {
        for (var clock = Stopwatch.StartNew(); !isSo(); Pause(0.05))
        {
            if (program!.HasExited)
            {
                program.WaitForExit();                       // its last lines, too
                if (isSo()) return;
                throw Failure(otherwise + " before the program ended");
            }
            if (clock.Elapsed.TotalSeconds > (hasBegun ? patience : PatienceAtFirst)) throw Failure(otherwise);
        }
    }

    /// <summary>What is written there; null when nobody can see it.</summary>
    public string? Read(string name) => AskFor("read", name) is var text and not Nowhere ? text : null;

    /// <summary>What stands in the child's room, and where.</summary>
    public string Things() => AskFor("things", "all");

    private Spot? Ask(string question, string name) => SpotOf(AskFor(question, name));

    private static Spot? SpotOf(string answer)
    {
        return answer.Split(' ') is [var x, var y, var more] ? new(Number(x), Number(y), Number(more)) : null;

        static double Number(string text) => double.Parse(text, CultureInfo.InvariantCulture);
    }

    private string AskFor(string question, string name)
    {
        int asked = lines.Count;
        program!.StandardInput.WriteLine($"{question} {name}");
        string? answer = null;
        Await(() =>
        {
            lock (lines) answer = lines.Skip(asked).FirstOrDefault(line => line.StartsWith($"{question} {name}: "))?.Split(": ", 2)[1];
            return answer is not null;
        }, $"nobody answered \"{question} {name}\"");
        return answer!;
    }

    /// <summary>As a window manager tells the window; this screen has none.</summary>
    public void Minimise()
    {
        TellWindow(Iconic);
        Pause(1);                                            // until it has noticed: it answers nobody then
    }

    /// <summary>Somebody does not see the window, and starts the program once more: that one ends, and the first one shows itself.</summary>
    public void StartAgain()
    {
        using var again = Start(Path.Combine(root, "play"), [], display);
        if (!again.WaitForExit(TimeSpan.FromSeconds(Patience))) throw Failure("a second copy played beside the first one");
        Wait(frames: 1);
        TellWindow(Normal);
        Wait(frames: 1);
    }

    /// <summary>From outside, as a computer that is switched off.</summary>
    public void End()
    {
        using var end = Process.Start("kill", $"-TERM {program!.Id}");
        AwaitEnd();
    }

    /// <summary>As when somebody logs out, or the display breaks down.</summary>
    public void LoseScreen()
    {
        screen.StandardInput.Close();
        screen.WaitForExit();
        AwaitEnd(exitCode: 1);
    }

    public void AwaitEnd(int exitCode = 0)
    {
        if (!program!.WaitForExit(TimeSpan.FromSeconds(Patience))) throw Failure("the program did not end");
        program.WaitForExit();                               // its last lines, too
        if (program.ExitCode != exitCode) throw Failure($"the program ended with {program.ExitCode}");
        CheckForErrors();
    }

    public void CheckForErrors()
    {
        lock (lines)
            if (lines.Find(static line => line.StartsWith("Error:") || line.StartsWith("Exception:") || line.StartsWith("Assert:") || line.StartsWith("Unhandled")) is { } error) throw Failure(error);
    }

    /// <summary>Kept under "out", for people.</summary>
    public void Keep(string name)
    {
        Pause(0.25);                                         // the last picture may be older than what the diary has just said
        File.WriteAllBytes(Path.Combine(Out(), name + ".png"), Look().EncodePng());
    }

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
        screen.StandardInput.Close();
        screen.WaitForExit();
        Directory.Delete(folder, true);
    }

    private InvalidOperationException Failure(string what)
    {
        string name = "failed" + display.Replace(':', '-');  // several may play side by side
        Keep(name);
        lock (lines) File.WriteAllLines(Path.Combine(Out(), name + ".txt"), lines);
        lock (lines) return new($"{what}; see {Path.Combine(Out(), name + ".png")}. The last lines:\n{string.Join('\n', lines.TakeLast(25))}");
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

    private void TellWindow(nint state)
    {
        using var found = Start("xdotool", ["search", "--name", $"^{App.ProductName}$"], display);
        nint window = nint.Parse(found.StandardOutput.ReadLine()!), line = XOpenDisplay(display), kind = XInternAtom(line, "WM_STATE", false);
        _ = XChangeProperty(line, window, kind, kind, 32, 0, [state, 0], 2);
        _ = XCloseDisplay(line);
    }

    [DllImport("libX11.so.6", CharSet = CharSet.Ansi)] private static extern nint XOpenDisplay(string name);
    [DllImport("libX11.so.6", CharSet = CharSet.Ansi)] private static extern nint XInternAtom(nint display, string name, bool mustExist);
    [DllImport("libX11.so.6")] private static extern int XChangeProperty(nint display, nint window, nint property, nint type, int bits, int mode, nint[] values, int count);
    [DllImport("libX11.so.6")] private static extern int XCloseDisplay(nint display);

    private Process Start(string name, IEnumerable<string> arguments, string? on)
    {
        var start = new ProcessStartInfo(name, arguments) { RedirectStandardInput = true, RedirectStandardOutput = true, RedirectStandardError = name != "sh" };
        if (on is not null) start.Environment["DISPLAY"] = on;
        start.Environment["PATH"] = $"{folder}:{start.Environment["PATH"]}";
        start.Environment["XDG_DATA_HOME"] = player;
        start.Environment["LANG"] = "en_US.UTF-8";
        if (Hurries) start.Environment["LP_NUM_THREADS"] = "1";             // side by side, more threads for a picture would only wait for each other
        start.Environment["DOTNET_EnableDiagnostics"] = "0";                // its sockets would stay behind when it is killed
        // Should it die, it leaves behind where all its threads were: "dotnet-dump analyze" or a debugger tells.
        start.Environment["DOTNET_DbgEnableMiniDump"] = "1";
        start.Environment["DOTNET_DbgMiniDumpType"] = "1";
        start.Environment["DOTNET_DbgMiniDumpName"] = Path.Combine(Out(), "died-%p.dmp");
        return Process.Start(start)!;
    }
}
