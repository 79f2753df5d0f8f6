using System.Buffers.Binary;
using System.Diagnostics;
using System.Globalization;
using System.Text.RegularExpressions;

namespace Playthrough.Tests;

/// <summary>
/// Runs the real game in a process of its own, on a virtual display, and plays it with a real mouse. The game logs what
/// happens, and answers queries about the position of objects (see <c>AutomationLog</c>). An error in its log, a crash
/// or a timeout fails the test, and saves a screenshot.
/// </summary>
/// <example><code>
/// using var game = new GameProcess(userFolder);
/// game.EnterTownWith("Tansy");
/// game.TakeExitTo("Beach");
/// </code></example>
internal sealed class GameProcess : IDisposable
{
    /// <summary>
    /// A position in the window, as fractions of its size from the upper left corner. The last value is either the size
    /// of an object or the length of the path to it in metres.
    /// </summary>
    private sealed record Target(double X, double Y, double SizeOrDistance);

    private const int Width = 640, Height = 360;
    /// <summary>Seconds, long enough for a busy machine. The game may have to be built before it starts.</summary>
    private const double Timeout = 120, TravelTimeout = 300, StartTimeout = 600;
    private const int ChecksBeforeDetour = 60;
    private const string Nowhere = "nowhere";
    private static readonly string s_root = FindRoot();
    private static readonly string[] s_fastOptions = ["--speed", "2", "--frame-rate", "5"];
    private static readonly string[] s_digits = ["zero", "one", "two", "three", "four", "five", "six", "seven", "eight", "nine"];
    private static readonly System.Threading.Lock s_buildLock = new();
    private static bool s_isBuilt;

    private readonly string _folder = Directory.CreateTempSubdirectory("played-").FullName;
    private readonly List<string> _lines = [];
    /// <summary>True as soon as the game has written a line.</summary>
    /// <remarks>Such lines contain a colon, unlike the output of the build.</remarks>
    private volatile bool _hasStarted;
    private readonly VirtualDisplay _display;
    private readonly string _userFolder;
    private readonly Stopwatch _stopwatch = Stopwatch.StartNew();
    private Process? _program, _windowManager;
    private int _nextLine;
    private string _lastTargetName = "";
    private Target? _lastTarget;

    /// <param name="userFolder">
    /// The folder of the player's files. Several processes can use it one after the other, to test what was saved.
    /// </param>
    /// <param name="options">Additional command line options, such as "--servers".</param>
    public GameProcess(string userFolder, params string[] options)
        : this(userFolder, hasTouchScreen: false, options) { }

    /// <param name="hasTouchScreen">Whether the player uses a finger instead of a mouse.</param>
    public GameProcess(string userFolder, bool hasTouchScreen, params string[] options)
        : this(userFolder, hasTouchScreen, Path.Combine(s_root, "play"), options) { }

    /// <param name="command">The program that starts the game.</param>
    public GameProcess(string userFolder, bool hasTouchScreen, string command, string[] options)
    {
        RequirePrograms(hasTouchScreen ? ["Xorg", "xwd"] : ["Xvfb", "xdotool"]);
        _userFolder = userFolder;
        // Replaces the browser of the machine by a script that only saves the address.
        File.WriteAllText(Browser, $"#!/bin/sh\necho \"$1\" > '{OpenedPage}.new' && mv '{OpenedPage}.new' '{OpenedPage}'\n");
        if (!OperatingSystem.IsWindows())
            File.SetUnixFileMode(Browser, UnixFileMode.UserRead | UnixFileMode.UserExecute);
        _display = new(Width, Height, _folder, hasTouchScreen);
        // The first start builds the game. Parallel builds would write to the same folder.
        lock (s_buildLock)
        {
            StartGame(command, options);
            if (!s_isBuilt) Await(() => _hasStarted, "The game printed nothing");
            s_isBuilt = true;
        }
    }

    /// <summary>True to run the game at double speed and to render only five frames a second.</summary>
    /// <remarks>Benchmarks set it to false.</remarks>
    public static bool UsesDoubleSpeed { get; set; } = true;

    /// <summary>
    /// Creates the folder of a player who has watched the intro video and completed the tutorial of the town, and
    /// optionally that of the room.
    /// </summary>
    public static string CreatePlayerFolder(bool hasCompletedRoomTutorial = true)
    {
        var userFolder = Directory.CreateTempSubdirectory("player-").FullName;
        var files = Directory.CreateDirectory(Path.Combine(userFolder, App.ProductName, "files")).FullName;
        File.WriteAllText(Path.Combine(files, "Preferences.json"), """{"Whole": {"Intro_WasShown": 1, "FtuxCompleted": 1, "FtuxDollhouseCompleted": """ + (hasCompletedRoomTutorial ? 1 : 0) + """}, "Numbers": {}, "Texts": {}}""");
        return userFolder;
    }

    private static void RequirePrograms(params ReadOnlySpan<string> names)
    {
        var folders = Environment.GetEnvironmentVariable("PATH")!.Split(Path.PathSeparator);
        foreach (var name in names)
            if (!folders.Any(folder => File.Exists(Path.Combine(folder, name))))
                throw new InvalidOperationException($"{name} is not installed. These tests play the game on a virtual display, which only works on Linux. To install what they need on Debian or Ubuntu, run ./test once.");
    }

    private string Browser => Path.Combine(_folder, "xdg-open");
    /// <summary>A file with the address of the web page that the game has opened last.</summary>
    private string OpenedPage => Path.Combine(_folder, "page");

    /// <summary>Seconds since this object was created.</summary>
    public double ElapsedSeconds => _stopwatch.Elapsed.TotalSeconds;
    public long PeakMegabytes
    {
        get
        {
            var peak = File.ReadLines($"/proc/{_program!.Id}/status").First(static line => line.StartsWith("VmHWM"));
            return long.Parse(Regex.Match(peak, @"\d+").Value) / 1024;
        }
    }

    private void StartGame(string command, string[] options)
    {
        _program = Start(
            command,
            ["--quality", "Low", "--size", $"{Width}x{Height}", "--diary", .. UsesDoubleSpeed ? s_fastOptions : [], .. options],
            _display.Name);
        DataReceivedEventHandler onOutput = (_, line) =>
        {
            if (line.Data is null) return;
            lock (_lines) _lines.Add(line.Data);
            _hasStarted |= line.Data.Contains(": ");
        };
        _program.OutputDataReceived += onOutput;
        _program.ErrorDataReceived += onOutput;
        _program.BeginOutputReadLine();
        _program.BeginErrorReadLine();
    }

    /// <summary>Goes from the landing page into the town.</summary>
    public void EnterTown()
    {
        AwaitView("LANDING_PAGE");
        Tap("Play");
        AwaitLocation("SaltmereBay");
    }

    /// <summary>Goes from the landing page into the town, and selects a character there.</summary>
    public void EnterTownWith(string character)
    {
        EnterTown();
        Tap("FriendTray/" + character);
        Await("friend: " + character);
        Await("step: stands");
    }

    // ---- Input ----

    /// <summary>
    /// Clicks on an object as soon as it is visible and at rest. "FriendTray/Tansy" finds any descendant "Tansy" of
    /// "FriendTray".
    /// </summary>
    public void Tap(string name)
    {
        // A position from an earlier call could match by coincidence, although the object is moving.
        _lastTargetName = "";
        AwaitStill(name);
        _display.Click();
    }

    /// <summary>
    /// Clicks on an object until the condition is true, because the game may ignore the first clicks.
    /// </summary>
    public void TapUntil(string name, Func<bool> condition) =>
        Await(() =>
        {
            if (condition()) return true;
            if (!IsStill(name)) return false;
            MoveMouse(_lastTarget!);
            _display.Click();
            Wait(1);
            return false;
        }, $"Clicks on \"{name}\" had no effect");

    /// <summary>Draws a line with the mouse.</summary>
    /// <remarks>The points are fractions of the window size, from its upper left corner.</remarks>
    public void DrawLine(IEnumerable<(double X, double Y)> line)
    {
        foreach (var (i, (x, y)) in line.Index())
        {
            MoveMouse(new(x, y, 0));
            if (i == 0) _display.Press();
            Wait(frames: 1);
        }
        _display.Release();
    }

    /// <summary>
    /// Clicks on the ground on the way to an object, and waits until the character has stopped again.
    /// </summary>
    public void WalkTowards(string name)
    {
        // The game only logs that the character starts to walk if it was standing before.
        Await(() => LastValue("step") != "walks", "The character did not stop");
        Await(() =>
        {
            if (FindTarget("way", name) is not { } target) return false;
            MoveMouse(target);
            _display.Click();
            Wait(0.5);
            return HasLogged("step: walks");
        }, $"The character did not start to walk towards \"{name}\"");
        Await("step: stands");
    }

    /// <summary>
    /// Holds the mouse button to lead the character towards an object, until the game logs the given line.
    /// </summary>
    public void WalkTo(string name, string until) => HoldTowards(name, _ => HasLogged(until));

    /// <summary>Holds the mouse button to lead the character towards an object, until the condition is true.</summary>
    public void WalkTo(string name, Func<bool> until) => HoldTowards(name, _ => until());

    /// <summary>
    /// Walks to another location through the exit that leads there, and waits until the location is loaded.
    /// </summary>
    public void TakeExitTo(string location)
    {
        WalkTo("WaysOut/" + location, until: "loading screen: shown");
        AwaitLocation(location);
    }

    /// <summary>Travels to another location by the map, and waits until the location is loaded.</summary>
    public void TravelByMap(string location)
    {
        OpenMap();
        Tap("WorldMap/" + location);
        AwaitLocation(location);
    }

    public void OpenMap() =>
        Await(() =>
        {
            Await(() => LastValue("loading screen") == "hidden", "The loading screen did not close");
            AwaitStill("MapButton");
            var previousStage = LastValue("stage");
            _display.Click();
            Await(() => LastValue("screen") == "WORLD_MAP" || LastValue("gift") == "shown" || LastValue("stage") != previousStage, "The map did not open");
            // False if a gift has appeared, or the character has just walked through an exit.
            return LastValue("screen") == "WORLD_MAP";
        }, "The map did not open");

    public void LeaveShow()
    {
        Await(() =>
        {
            if (LastValue("screen") == "SALTMEREBAY_STAGE" && LastValue("loading screen") == "hidden") return true;
            if (!IsStill(IsVisible("Leave") ? "Leave" : "Quit(Clone)/Panel")) return false;
            // Repeat the click: the game may have ignored the first one.
            MoveMouse(_lastTarget!);
            _display.Click();
            return false;
        }, "The flight show did not close", TravelTimeout);
    }

    private void HoldTowards(string name, Predicate<string> isDone)
    {
        int checks = 0, checksWithoutProgress = 0, detours = 0;
        double nearest = double.PositiveInfinity;
        Await(() =>
        {
            var answer = Query("way", name);
            bool isFinished = isDone(answer);
            if (!isFinished && LastValue("holds") is not ("" or "nothing"))
            {
                _display.Release();                       // the mouse has picked up a prop
                checks = 0;
                return false;
            }
            if (!isFinished && TryOpenGift())
            {
                checks = 0;
                return false;
            }
            // An NPC that walked under the mouse may have received the touch, so the button is released and pressed
            // again from time to time.
            bool isRenewed = checks % 20 == 0;
            if (isFinished || isRenewed) _display.Release();
            if (isFinished) return true;
            if (ParseTarget(answer) is not { } target) return false;
            if (target.SizeOrDistance < nearest - 0.1) (nearest, checksWithoutProgress) = (target.SizeOrDistance, 0);
            else if (++checksWithoutProgress == ChecksBeforeDetour)
            {
                TakeDetour(++detours);
                (nearest, checks) = (double.PositiveInfinity, 0);
                return false;
            }
            MoveMouse(target);
            if (isRenewed) _display.Press();
            checks++;
            return false;
        }, $"The character did not reach \"{name}\"", TravelTimeout);
    }

    /// <summary>Clicks beside the character, each time in another direction.</summary>
    /// <remarks>Helps if an object covers the ground on the path.</remarks>
    private void TakeDetour(int attempt)
    {
        _display.Release();
        var (up, right) = Math.SinCos(attempt * 2.4);
        MoveMouse(new(0.5 + 0.12 * right, 0.55 - 0.2 * up, 0));
        _display.Click();
        Wait(1);
    }

    /// <summary>Returns whether the character can walk to the object. False if the object is not active.</summary>
    public bool HasPathTo(string name) => FindTarget("way", name) is not null;
    public void AwaitPathTo(string name) => Await(() => HasPathTo(name), $"The character has found no path to \"{name}\"");

    /// <summary>
    /// Picks up a prop, and holds it a few steps away from the character in the direction of another object.
    /// </summary>
    public void Carry(string name, string towards)
    {
        AwaitPathTo(towards);
        PickUp(name);
        MoveMouse(FindTarget("way", towards)!);
        Wait(0.5);
    }

    /// <summary>Drags an item of the room, or a card from a tray, onto another item.</summary>
    /// <param name="onto">The item on which the mouse button is released.</param>
    /// <param name="offsetX">
    /// Releases the button this far to the right of the centre of <paramref name="onto"/>, as a fraction of the window
    /// width.
    /// </param>
    /// <param name="gripOffsetY">
    /// Starts the drag this far below the centre of the item, as a fraction of the window height. Needed if something
    /// sits or stands on the item.
    /// </param>
    public void DragInRoom(string name, string onto, double offsetX = 0, double gripOffsetY = 0)
    {
        Await(() =>
        {
            BeginDrag(name, gripOffsetY);
            for (int i = 0; i < 40; i++)
                if (IsStill("Chest")) return true;
            _display.Release();
            if (FindTarget("where", name) is { } spot) ScrollRoom(0.5 - spot.X);
            return false;
        }, $"\"{name}\" could not be picked up");
        // The camera may follow the dragged item. Releasing the button while the camera moves would miss the target.
        Target? before = null;
        // Count only consecutive checks, since the camera of a slow machine starts to move late.
        int checksAtRest = 0;
        Await(() =>
        {
            if (FindTarget("where", onto) is not { } to) return false;
            MoveMouse(to with { X = to.X + offsetX });
            Wait();
            bool isAtRest = before is not null && Math.Abs(to.X - before.X) + Math.Abs(to.Y - before.Y) < 0.003;
            checksAtRest = isAtRest ? checksAtRest + 1 : 0;
            before = to;
            return checksAtRest > 3;
        }, $"\"{name}\" could not be dragged to its target");
        _display.Release();
        Await(() => IsStill("CloseButton"), $"\"{name}\" was not dropped");
    }

    /// <summary>
    /// Scrolls the room by dragging its wall to the right. After the camera has followed a drag, the next item may be
    /// under a button. Scrolling makes it accessible again.
    /// </summary>
    private void ScrollRoom(double right) =>
        DrawLine(Enumerable.Range(0, 9).Select(i => (0.5 + right * (i / 8.0 - 0.5), 0.1)));

    /// <summary>Picks up a prop.</summary>
    /// <remarks>Tries again if the touch hits an NPC that walks by, or moves the character instead.</remarks>
    private void PickUp(string name) => Await(() =>
    {
        // If another character was in the way, the player character has stopped too far away.
        if (FindTarget("where", name) is { } spot && !IsInWindow(spot))
        {
            WalkTowards(name);
            return false;
        }
        AwaitStill(name);
        _display.Press();
        for (int i = 0; i < 20 && LastValue("holds") != name; i++) Pause(0.1);
        if (LastValue("holds") == name) return true;
        _display.Release();
        // A button may cover the prop. When the character is closer, the prop has another position on the screen.
        if (FindTarget("way", name) is { SizeOrDistance: > 3 }) WalkTowards(name);
        return false;
    }, $"\"{name}\" could not be picked up");

    /// <summary>Returns the world position of a prop in metres, as soon as the prop is at rest.</summary>
    public Vector3 GetPosition(string name)
    {
        string before = "", now = "";
        Await(() =>
        {
            (before, now) = (now, Query("lies", name));
            Pause(0.4);
            return now == before && now != "nowhere";
        }, $"\"{name}\" did not come to rest");
        var numbers = Array.ConvertAll(now.Split(' '), static text => float.Parse(text, CultureInfo.InvariantCulture));
        return new(numbers[0], numbers[1], numbers[2]);
    }

    /// <summary>Drags an object onto another one. Repeats this until the game logs the given line.</summary>
    public void DragUntil(string name, string onto, string until) =>
        Await(() =>
        {
            BeginDrag(name);
            MoveMouse(FindTarget("where", onto)!);
            Wait(frames: 10);
            _display.Release();
            for (int i = 0; i < 50; i++)                     // the item may still be moving into the room
            {
                if (HasLogged(until)) return true;
                Pause(0.1);
            }
            return false;
        }, $"Dragging \"{name}\" onto \"{onto}\" did not cause \"{until}\"");

    private void BeginDrag(string name, double offsetY = 0)
    {
        _display.Release();
        AwaitStill(name);                                      // a tray that is still scrolling ignores touches
        var start = _lastTarget! with { Y = _lastTarget!.Y + offsetY };
        MoveMouse(start);
        _display.Press();
        for (int i = 1; i <= 6; i++)
        {
            MoveMouse(start with { Y = start.Y - 0.02 * i });
            Wait(frames: 1);
        }
    }

    /// <summary>Returns the distance that the character would have to walk to an object, in metres.</summary>
    public double Distance(string name) => FindTarget("way", name)?.SizeOrDistance ?? throw Failure($"The character has found no path to \"{name}\"");

    /// <summary>Answers the age gate that shows four digits as words: types these digits, or wrong ones.</summary>
    public void AnswerNumbers(bool isRight)
    {
        foreach (var word in ReadText("Prompt")!.Split(", ")) Tap("Numbers/Key" + (Array.IndexOf(s_digits, word) + (isRight ? 0 : 1)) % 10);
    }

    /// <summary>Answers the age gate that asks for a shirt: clicks on this shirt, or on a wrong one.</summary>
    public void AnswerShirts(bool isRight)
    {
        AwaitStill("Shirt1");
        int shirt = 0;
        // The game may choose another question and shuffle the shirts while they are read. Then none of them fits.
        Await(() => (shirt = FindShirt(isRight)) > 0, "No shirt fits the question");
        Tap("Shirt" + shirt);
    }

    private int FindShirt(bool isRight)
    {
        var wantedShirt = ReadText("End")!.Split(' ')[^1].TrimEnd('.').Replace("aeroplane", "airplane");
        return Enumerable.Range(1, 9).FirstOrDefault(IsWanted);

        bool IsWanted(int number)
        {
            var badge = ReadText($"Shirt{number}/Badge")!;
            return badge.EndsWith(wantedShirt, StringComparison.OrdinalIgnoreCase) == isRight;
        }
    }

    public void PressKey(string key) => _display.PressKey(key);

    /// <summary>Clicks three times in the upper right corner.</summary>
    /// <remarks>This opens the developers' panel if it is allowed.</remarks>
    public void ClickCorner()
    {
        MoveMouse(new(0.99, 0.02, 0));
        for (int i = 0; i < 3; i++) _display.Click();
    }

    /// <summary>Waits until the game has processed the input: some seconds, and then some frames.</summary>
    /// <remarks>The game answers one query per frame.</remarks>
    public void Wait(double seconds = 0, int frames = 4)
    {
        Pause(seconds);
        for (int i = 0; i < frames; i++) FindTarget("where", "Nothing");
    }

    /// <summary>Puts a palm on the touch screen. It stays there until the game ends.</summary>
    public void RestPalm(double x, double y)
    {
        _display.RestFinger(1, x, y);
        _display.RestFinger(2, x + 0.05, y + 0.03);
    }

    private void MoveMouse(Target spot) => _display.MovePointer(spot.X, spot.Y);

    // ---- Output ----

    /// <summary>Waits until the display shows an image, which is anything with more than one colour.</summary>
    public void AwaitFirstFrame()
    {
        while (IsEmpty(_display.Capture()))
        {
            if (ElapsedSeconds > Timeout) throw Failure("The display stayed empty");
            Pause(0.01);
        }

        static bool IsEmpty(Texture image) => !image.Pixels.ContainsAnyExcept(image.Pixels[0]);
    }

    public void AwaitView(string name) => Await("screen: " + name);

    public void AwaitLocation(string name)
    {
        Await("stage: " + name);
        Await("loading screen: hidden");
    }

    /// <summary>Waits until an object is visible and at rest, apart from small idle movements.</summary>
    /// <remarks>Then moves the mouse to it.</remarks>
    public void AwaitStill(string name)
    {
        Await(() => !TryOpenGift() && IsStill(name), $"\"{name}\" was not visible and at rest");
        MoveMouse(_lastTarget!);
    }

    /// <summary>
    /// Clicks on a gift if there is one, and returns whether there was. A gift covers everything but the developers'
    /// panel, and takes several clicks to open.
    /// </summary>
    private bool TryOpenGift()
    {
        if (LastValue("gift") != "shown" || IsVisible("Shield")) return false;
        _display.Release();
        MoveMouse(new(0.5, 0.5, 0));
        _display.Click();
        return true;
    }

    /// <summary>
    /// Returns whether the object is in the window, and has not moved since the last call with the same name.
    /// </summary>
    private bool IsStill(string name)
    {
        var (before, now) = (name == _lastTargetName ? _lastTarget : null, FindTarget("where", name));
        (_lastTargetName, _lastTarget) = (name, now);
        if (now is null || before is null || !IsInWindow(now)) return false;
        double movement = Math.Abs(now.X - before.X) + Math.Abs(now.Y - before.Y);
        return movement + Math.Abs(now.SizeOrDistance - before.SizeOrDistance) < 0.01;
    }

    private static bool IsInWindow(Target spot) => spot is { SizeOrDistance: > 0, X: >= 0 and <= 1, Y: >= 0 and <= 1 };

    public bool IsVisible(string name) => FindTarget("where", name) is not null;
    public void AwaitHidden(string name) => Await(() => !IsVisible(name), $"\"{name}\" did not disappear");

    /// <summary>Waits for a line of output that is newer than the last line that was found.</summary>
    /// <param name="timeout">In seconds.</param>
    public void Await(string line, double timeout = Timeout) => Await(() => HasLogged(line), $"The game did not log \"{line}\"", timeout);

    /// <summary>Returns the last value that the game has logged for a key, or an empty string.</summary>
    public string LastValue(string key)
    {
        lock (_lines) return _lines.FindLast(line => line.StartsWith(key + ": "))?[(key.Length + 2)..] ?? "";
    }

    /// <summary>Waits until the game opens a web page, and returns its address.</summary>
    public string AwaitWebPage()
    {
        Await(() => File.Exists(OpenedPage), "The game opened no web page");
        var address = File.ReadAllText(OpenedPage).Trim();
        File.Delete(OpenedPage);
        return address;
    }

    private bool HasLogged(string line) => Find(other => other == line) >= 0;

    private int Find(Predicate<string> predicate)
    {
        lock (_lines)
        {
            int index = _lines.FindIndex(_nextLine, predicate);
            if (index >= 0) _nextLine = index + 1;
            return index;
        }
    }

    public void Await(Func<bool> condition, string message, double timeout = Timeout)
    {
        bool wasStarted = _hasStarted;
        for (var stopwatch = Stopwatch.StartNew(); !condition(); Pause(0.05))
        {
            if (_hasStarted && !wasStarted)
            {
                wasStarted = true;
                // The game may have waited for minutes, until another test had built it.
                stopwatch.Restart();
            }
            if (_program!.HasExited)
            {
                _program.WaitForExit();                      // also waits for the last lines of its output
                if (condition()) return;
                throw Failure(message + " before it exited");
            }
            if (stopwatch.Elapsed.TotalSeconds > (_hasStarted ? timeout : StartTimeout)) throw Failure(message);
        }
    }

    /// <summary>Returns the text or the name of the image of an object, or null if there is none.</summary>
    public string? ReadText(string name) => Query("read", name) is var text and not Nowhere ? text : null;

    /// <summary>
    /// Returns the ID of each item in the room, followed by its X, Y and Z position in metres, and the index of its
    /// rotation.
    /// </summary>
    /// <remarks>The items are separated by commas.</remarks>
    public string GetRoomItems() => Query("things", "all");

    private Target? FindTarget(string question, string name) => ParseTarget(Query(question, name));

    private static Target? ParseTarget(string answer)
    {
        return answer.Split(' ') is [var x, var y, var sizeOrDistance]
            ? new(Number(x), Number(y), Number(sizeOrDistance))
            : null;

        static double Number(string text) => double.Parse(text, CultureInfo.InvariantCulture);
    }

    private string Query(string question, string name)
    {
        int firstLine = _lines.Count;
        _program!.StandardInput.WriteLine($"{question} {name}");
        var prefix = $"{question} {name}: ";
        string? answer = null;
        Await(() =>
        {
            lock (_lines) answer = _lines.Skip(firstLine).FirstOrDefault(line => line.StartsWith(prefix));
            return answer is not null;
        }, $"The game did not answer \"{question} {name}\"");
        return answer!.Split(": ", 2)[1];
    }

    /// <summary>Minimises the window.</summary>
    /// <remarks>Starts a window manager first, because there is none on the virtual display.</remarks>
    public void Minimise()
    {
        _windowManager ??= Start("openbox", [], _display.Name);
        Pause(1);
        _display.Minimise(App.ProductName);
        // The game answers no queries while it is minimised, so the test can't wait for a response.
        Pause(1);
    }

    /// <summary>Switches the only monitor off and on again, while the game continues.</summary>
    public void SwitchMonitorOffAndOn()
    {
        _display.SwitchMonitor(isOn: false);
        Wait();
        _display.SwitchMonitor(isOn: true);
        Wait();
    }

    /// <summary>Starts the game again while its window is minimised.</summary>
    /// <remarks>The second process has to end, and the first one to show its window.</remarks>
    public void StartSecondInstance()
    {
        using var secondInstance = Start(Path.Combine(s_root, "play"), [], _display.Name);
        if (!secondInstance.WaitForExit(TimeSpan.FromSeconds(Timeout))) throw Failure("The second process did not end");
        Wait(frames: 1);
    }

    /// <summary>Ends the game with a SIGTERM signal, as the operating system does when it shuts down.</summary>
    public void Terminate()
    {
        using var kill = Process.Start("kill", $"-TERM {_program!.Id}");
        AwaitExit();
    }

    /// <summary>Ends the display server, as when the user logs out or the server crashes.</summary>
    public void CloseDisplay()
    {
        _display.Dispose();
        AwaitExit(exitCode: 1);
    }

    public void AwaitExit(int exitCode = 0)
    {
        if (!_program!.WaitForExit(TimeSpan.FromSeconds(Timeout))) throw Failure("The game did not exit");
        _program.WaitForExit();                              // also waits for the last lines of its output
        if (_program.ExitCode != exitCode) throw Failure($"The game exited with code {_program.ExitCode}");
        CheckForErrors();
    }

    public void CheckForErrors()
    {
        string[] errors = ["Error:", "Exception:", "Assert:", "Unhandled"];
        lock (_lines)
            if (_lines.Find(line => Array.Exists(errors, line.StartsWith)) is { } error) throw Failure(error);
    }

    /// <summary>Saves a screenshot in the folder "out", where people can look at it.</summary>
    public void SaveScreenshot(string name)
    {
        // The display may still show an older frame than the one that the game has just logged.
        Pause(0.25);
        File.WriteAllBytes(Path.Combine(OutputFolder(), name + ".png"), _display.Capture().EncodePng());
    }

    public void Dispose()
    {
        if (_program is { HasExited: false }) _program.Kill(entireProcessTree: true);
        _program?.WaitForExit();
        _display.Dispose();
        Directory.Delete(_folder, true);
    }

    private InvalidOperationException Failure(string message)
    {
        string name = "failed" + _display.Name.Replace(':', '-'); // several tests may run in parallel
        SaveScreenshot(name);
        lock (_lines) File.WriteAllLines(Path.Combine(OutputFolder(), name + ".txt"), _lines);
        var screenshot = Path.Combine(OutputFolder(), name + ".png");
        lock (_lines)
        {
            var lastLines = string.Join('\n', _lines.TakeLast(25));
            return new($"{message}. Screenshot: {screenshot}. Last lines of output:\n{lastLines}");
        }
    }

    private static string OutputFolder() => Directory.CreateDirectory(Path.Combine(s_root, "out")).FullName;

    public static string FindRoot()
    {
        var folder = AppContext.BaseDirectory;
        while (!File.Exists(Path.Combine(folder, "play"))) folder = Path.GetDirectoryName(folder)!;
        return folder;
    }

#pragma warning disable RS0030 // blocks its thread, which is fine while another process is running
    public static void Pause(double seconds) => System.Threading.Thread.Sleep((int)(seconds * 1000));
#pragma warning restore RS0030

    private Process Start(string name, IEnumerable<string> arguments, string? displayName)
    {
        var start = new ProcessStartInfo(name, arguments)
        {
            RedirectStandardInput = true,
            RedirectStandardOutput = true,
            RedirectStandardError = name != "sh"
        };
        if (displayName is not null) start.Environment["DISPLAY"] = displayName;
        start.Environment["PATH"] = $"{_folder}:{start.Environment["PATH"]}";
        start.Environment["XDG_DATA_HOME"] = _userFolder;
        start.Environment["XDG_RUNTIME_DIR"] = _folder;     // without this folder, a library of the system prints a message
        start.Environment["LANG"] = "en_US.UTF-8";
        // Games run in parallel. More render threads would only wait for each other.
        if (UsesDoubleSpeed) start.Environment["LP_NUM_THREADS"] = "1";
        start.Environment["DOTNET_EnableDiagnostics"] = "0";                // the diagnostic sockets would not be deleted when the game is killed
        // After a crash, the game writes the stacks of all its threads to a file. Open it with "dotnet-dump analyze" or
        // a debugger.
        start.Environment["DOTNET_DbgEnableMiniDump"] = "1";
        start.Environment["DOTNET_DbgMiniDumpType"] = "1";
        start.Environment["DOTNET_DbgMiniDumpName"] = Path.Combine(OutputFolder(), "died-%p.dmp");
        return Process.Start(start)!;
    }
}
