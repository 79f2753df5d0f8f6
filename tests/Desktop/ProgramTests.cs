using System.Diagnostics;

namespace Desktop.Tests;

public sealed class ProgramTests
{
    private static readonly string s_program = Path.Combine(AppContext.BaseDirectory, "Pairs");

    /// <summary>
    /// The test copies the program without its native libraries, because these are packed with the content. A folder
    /// above the program has content, but a packed program must only use content of its own.
    /// </summary>
    [Theory]
    [InlineData("", "Please unzip or copy the whole folder first, then start Käthe's Pairs from there.\n")]
    [InlineData("program/content/libraries/libSDL3.so", "This computer’s operating system is too old for Käthe's Pairs, or parts of it are missing. Installing the computer’s updates may fix this.\n")]
    public void Program_that_is_not_unpacked_or_cannot_load_a_library_tells_the_user_what_to_do(
        string brokenLibrary, string expected)
    {
        using var folder = new TestContent();
        folder.Write("content/other/Texts/Hello.txt", "");
        if (brokenLibrary.Length > 0) folder.Write(brokenLibrary, "");
        var copy = Directory.CreateDirectory(Path.Combine(folder.Path, "program")).FullName;
        foreach (var file in Directory.GetFiles(AppContext.BaseDirectory, "*.dll"))
            File.Copy(file, Path.Combine(copy, Path.GetFileName(file)));
        var program = Path.Combine(copy, "Pairs");
        var configuration = File.ReadAllText(s_program + ".runtimeconfig.json")
            .Replace("\"SharedFolders\":", "\"PackedFiles\": 1, \"NoRooms\":");
        File.WriteAllText(program + ".runtimeconfig.json", configuration);
        Assert.EndsWith(expected, RunWithoutDisplay(program + ".dll", "--save-folder=" + Path.Combine(folder.Path, "player")));
    }

    [Fact]
    public void Program_warns_if_it_cannot_write_to_the_save_folder()
    {
        using var folder = new TestContent();
        folder.Write("file", "");
        // A file can't contain a folder. Write protection would not stop root.
        var player = Path.Combine(folder.Path, "file", "player");
        Assert.Contains($"Käthe's Pairs can’t save any progress. Please check whether your account has permission to change this folder:\n{player}\n", RunWithoutDisplay(s_program + ".dll", "--save-folder=" + player));
    }

    /// <summary>Returns the error messages of a program that ends by itself.</summary>
    /// <remarks>With a display, it would open a message box and wait for a click.</remarks>
    private static string RunWithoutDisplay(string program, string argument)
    {
        string[] arguments = [program, argument];
        var start = new ProcessStartInfo(Environment.ProcessPath!, arguments) { RedirectStandardError = true };
        PreventMessageBoxes(start);
        start.Environment["SDL_VIDEO_DRIVER"] = "none";
        start.Environment["LC_ALL"] = "en_US.UTF-8";
        using var process = Process.Start(start)!;
        return process.StandardError.ReadToEnd();
    }

    /// <summary>Otherwise a message box would open, and wait for a click.</summary>
    private static void PreventMessageBoxes(ProcessStartInfo start)
    {
        start.Environment.Remove("DISPLAY");
        start.Environment.Remove("PATH");                   // contains programs that open a message box
    }

    [Theory]
    [InlineData("--help", 0, "Arguments: ")]
    [InlineData("--size large", 1, "\"--size large\" is not valid. For example, \"--size 1280x720\" sets the size of the window. \"--help\" lists all options.\n")]
    [InlineData("Wigdets", 1, "There is no scene \"Wigdets\" (is \"Widgets\" meant?). If the name of the folder contains spaces, put it in quotation marks. \"--help\" lists all options.\n")]
    public void Program_exits_with_an_explanation_for_help_or_a_wrong_argument(
        string arguments, int exitCode, string expected)
    {
        using var folder = new TestContent();
        var start = new ProcessStartInfo(s_program, ["--save-folder", folder.Path, .. arguments.Split(' ')])
        {
            RedirectStandardOutput = true,
            RedirectStandardError = true
        };
        using var process = Process.Start(start)!;
        bool hasExited = process.WaitForExit(TimeSpan.FromSeconds(60));
        if (!hasExited) process.Kill();
        Assert.True(hasExited, "The program did not exit");
        var output = exitCode == 0 ? process.StandardOutput : process.StandardError;
        Assert.StartsWith(expected, output.ReadToEnd());
        Assert.Equal(exitCode, process.ExitCode);
    }

    /// <summary>
    /// When the user logs out, the compositor may end before the program. Starts three instances, because a single one
    /// could be lucky: a function of the window library only hangs if the compositor has just shown an image.
    /// </summary>
    [Fact]
    public void Program_quits_normally_when_the_Wayland_compositor_is_killed()
    {
        using var folder = new TestContent();
        KillCompositor(folder.Path, programs: 3, awaitedFile: "appSaveFile.ssf");           // saved while the first screen opens
    }

    /// <summary>The library hangs too rarely for a test, so <see cref="StartupHook"/> makes it hang.</summary>
    [Fact]
    public void Program_saves_and_exits_if_the_window_library_hangs_when_the_Wayland_compositor_is_killed()
    {
        using var folder = new TestContent();
        var startupHook = typeof(StartupHook).Assembly.Location;
        KillCompositor(folder.Path, programs: 1, awaitedFile: StartupHook.Hanging, startupHook);
        Assert.Contains(StartupHook.SavedLast, File.ReadAllText(Path.Combine(folder.Path, "player0/files/Preferences.json")));
    }

    [Fact]
    public void Program_quits_when_the_Wayland_compositor_is_killed_while_the_window_opens()
    {
        using var folder = new TestContent();
        KillCompositor(folder.Path, programs: 1, awaitedFile: null);
    }

    /// <summary>Starts programs, kills their compositor, and expects them to exit without an error.</summary>
    /// <param name="awaitedFile">
    /// The compositor is killed when each program has written this file. If null, while the graphics driver connects to
    /// it.
    /// </param>
    private static void KillCompositor(string folder, int programs, string? awaitedFile, string startupHook = "")
    {
        // The window library requests the compositor's list of objects first, then the driver.
        const int driverRegistry = 2;
        int registries = 0;
        const string socket = "wayland-test";
        Process? compositor = null;
        compositor = Start("weston", "--backend=headless-backend.so", "--use-pixman", "--idle-time=0", "--socket=" + socket);
        RealTimeWait.Until(() => File.Exists(Path.Combine(folder, socket)));
        Process[] started = [.. Enumerable.Range(0, programs).Select(StartFor)];
        try
        {
            RealTimeWait.Until(() => awaitedFile is null
                ? compositor.HasExited
                : CountFiles(folder, awaitedFile) == programs);
            compositor.Kill();
            foreach (var program in started)
            {
                Assert.True(program.WaitForExit(TimeSpan.FromSeconds(60)), "The program did not exit");
                Assert.Equal(0, program.ExitCode);
            }
        }
        finally
        {
            foreach (var process in (Process[])[compositor, .. started])
            {
                process.Kill();
                process.Dispose();
            }
        }

        Process StartFor(int player) => Start(s_program, "--save-folder", Path.Combine(folder, $"player{player}"));

        Process Start(string program, params string[] arguments)
        {
            var start = new ProcessStartInfo(program, arguments) { RedirectStandardError = true };
            start.Environment["XDG_RUNTIME_DIR"] = folder;
            start.Environment["WAYLAND_DISPLAY"] = socket;
            start.Environment["SDL_VIDEO_DRIVER"] = "wayland";
            start.Environment["DOTNET_STARTUP_HOOKS"] = startupHook;
            bool isWatched = awaitedFile is null && program != "weston";
            if (isWatched) start.Environment["WAYLAND_DEBUG"] = "client";       // prints each request
            start.Environment["SDL_VIDEO_WAYLAND_ALLOW_LIBDECOR"] = "0";        // it requests the list, too, but isn't installed everywhere
            var process = Process.Start(start)!;
            process.ErrorDataReceived += (_, line) =>
            {
                if (isWatched && line.Data?.Contains(".get_registry(") == true && ++registries == driverRegistry) compositor!.Kill();
            };
            // Otherwise, the process would wait as soon as it has written more than a pipe can hold.
            process.BeginErrorReadLine();
            return process;
        }
    }

    private static int CountFiles(string folder, string name) =>
        Directory.GetFiles(folder, name, SearchOption.AllDirectories).Length;

    /// <summary>Many ARM tablets with Linux only have OpenGL 3.1.</summary>
    /// <remarks>Their drivers are simulated, as are those of older chips.</remarks>
    [Theory, InlineData("3.1", "140", true), InlineData("2.1", "120", false)]
    public void Program_runs_with_OpenGL_31_but_reports_an_older_driver(
        string version, string shaderVersion, bool isEnough)
    {
        using var folder = new TestContent();
        string[] arguments = ["--save-folder", folder.Path];
        var start = new ProcessStartInfo(s_program, arguments) { RedirectStandardError = true };
        PreventMessageBoxes(start);
        start.Environment["MESA_GL_VERSION_OVERRIDE"] = version;
        start.Environment["MESA_GLSL_VERSION_OVERRIDE"] = shaderVersion;
        start.Environment["SDL_VIDEO_DRIVER"] = "offscreen";
        start.Environment["LC_ALL"] = "en_US.UTF-8";
        using var process = Process.Start(start)!;
        // The file is saved while the first screen opens.
        RealTimeWait.Until(() => process.HasExited || CountFiles(folder.Path, "appSaveFile.ssf") > 0);
        Assert.Equal(isEnough, !process.HasExited);
        process.Kill();
        Assert.Equal(!isEnough, process.StandardError.ReadToEnd().Contains("This computer’s graphics driver is too old for Käthe's Pairs."));
    }

    [Theory]
    [InlineData("out vec4 result; void main() { result = unknown; }", "unknown")]
    [InlineData("uniform vec4 viewProjection; out vec4 result; void main() { result = viewProjection; }", "viewProjection")]   // compiles, but the vertex shader has a matrix of this name
    public void Program_whose_shader_the_driver_refuses_reports_an_old_driver_and_exits(
        string shader, string driverMessage)
    {
        using var folder = new TestContent();
        folder.Write("broken/Shaders/flat.fs", shader);
        var configuration = Path.Combine(folder.Path, "runtimeconfig.json");
        var settings = File.ReadAllText(s_program + ".runtimeconfig.json")
            .Replace("\"SharedFolders\": \"", $"\"SharedFolders\": \"{folder.Path}/broken:");
        File.WriteAllText(configuration, settings);
        var player = Path.Combine(folder.Path, "player");
        string[] arguments = ["exec", "--runtimeconfig", configuration, s_program + ".dll", "--save-folder", player];
        var start = new ProcessStartInfo(Environment.ProcessPath!, arguments) { RedirectStandardError = true };
        PreventMessageBoxes(start);
        start.Environment["SDL_VIDEO_DRIVER"] = "offscreen";
        start.Environment["LC_ALL"] = "en_US.UTF-8";
        using var process = Process.Start(start)!;
        if (!process.WaitForExit(TimeSpan.FromSeconds(60))) process.Kill();
        var output = process.StandardError.ReadToEnd();
        process.WaitForExit();
        Assert.Contains("This computer’s graphics driver is too old for Käthe's Pairs.", output);
        Assert.Matches($"Warning: Shader: .*{driverMessage}", output);
        Assert.Equal(1, process.ExitCode);
    }

    /// <summary>For example, pupils share an account whose folder is on a network drive.</summary>
    [Fact]
    public void Program_reports_an_earlier_instance_on_another_computer()
    {
        using var play = new Play();
        using var earlier = SingleInstance.Begin(App.UserFolder)!;
        File.WriteAllText(Path.Combine(App.UserFolder, "Computer"), "another one");
        // The earlier window comes to the front, where the user can't see it.
        using var response = new System.Threading.Timer(_ => earlier.WasLaunchedAgain(), null, 0, 100);
        Assert.Contains("Käthe's Pairs is already open with this account on another computer.", RunWithoutDisplay(s_program + ".dll", "--save-folder=" + App.UserFolder));
    }

    /// <param name="folder">
    /// How the save folder is given. Some families still have shortcuts with "player=". Windows leaves a quotation mark
    /// at the end of "C:\Anna\".
    /// </param>
    [Theory, InlineData("player={0}"), InlineData("--save-folder={0}\"")]
    public void Program_reports_an_earlier_instance_that_does_not_respond(string folder)
    {
        using var play = new Play();
        using var earlier = SingleInstance.Begin(App.UserFolder);
        Assert.Contains("Käthe's Pairs is already running, but isn’t responding.", RunWithoutDisplay(s_program + ".dll", string.Format(folder, App.UserFolder)));
        Assert.Contains("another instance of the program uses (player's folder) and does not respond", File.ReadAllText(Path.Combine(App.UserFolder, LogFile.Name)));
    }
}
