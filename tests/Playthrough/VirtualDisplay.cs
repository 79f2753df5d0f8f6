using System.Buffers.Binary;
using System.Diagnostics;

namespace Playthrough.Tests;

/// <summary>A virtual display, together with a keyboard and a mouse or a simulated touch screen.</summary>
/// <remarks>
/// With a touch screen, the methods for the mouse move a finger instead. It has the number <see cref="PlayingFinger"/>;
/// tests can put further fingers on the screen.
/// </remarks>
internal sealed class VirtualDisplay : IDisposable
{
    private const int PlayingFinger = 0;

    private readonly int _width, _height;
    private readonly string _folder;
    private readonly Process _server;
    private readonly TouchScreen? _touchScreen;
    private (double X, double Y) _pointer;
    private bool _isPressed;

    /// <param name="folder">A folder for temporary files. The caller deletes it.</param>
    public VirtualDisplay(int width, int height, string folder, bool hasTouchScreen)
    {
        (_width, _height, _folder) = (width, height, folder);
        _server = hasTouchScreen
            ? StartServer("Xorg", "-config", TouchScreen.WriteConfiguration(folder, width, height), "-logfile", Path.Combine(folder, "Xorg.log"), "-novtswitch", "-sharevts")
            : StartServer("Xvfb", "-screen", "0", $"{width}x{height}x24", "-fbdir", folder);
        Name = ":" + (_server.StandardOutput.ReadLine() ?? throw new InvalidOperationException("The server of the virtual display could not start"));
        if (hasTouchScreen) _touchScreen = new TouchScreen(folder);
    }

    /// <summary>The name for the environment variable DISPLAY, such as ":99".</summary>
    public string Name { get; }

    /// <remarks>
    /// The server ends when its standard input closes, which also happens if the test is killed. The game ends together
    /// with the server. The shell closes its own output, so that reading from it ends if the server can't start.
    /// </remarks>
    private static Process StartServer(params string[] command)
    {
        const string script = "\"$@\" 2> /dev/null & exec >&-; read -r end; kill $!; wait";
        string[] arguments = ["-c", script, "sh", .. command, "-displayfd", "1", "-nolisten", "tcp", "-noreset"];
        return Process.Start(new ProcessStartInfo("sh", arguments)
        {
            RedirectStandardInput = true,
            RedirectStandardOutput = true
        })!;
    }

    /// <summary>Moves the mouse, or the playing finger if it is on the screen.</summary>
    /// <remarks>Positions are fractions of the screen's size from the upper left corner.</remarks>
    public void MovePointer(double x, double y)
    {
        _pointer = (Math.Clamp(x, 0, 0.999), Math.Clamp(y, 0, 0.999));
        if (_touchScreen is null) RunXdotool("mousemove", $"{(int)(_pointer.X * _width)}", $"{(int)(_pointer.Y * _height)}");
        else if (_isPressed) _touchScreen.Move(PlayingFinger, _pointer.X, _pointer.Y);
    }

    public void Press()
    {
        if (_touchScreen is null) RunXdotool("mousedown", "1");
        else if (!_isPressed) _touchScreen.PutDown(PlayingFinger, _pointer.X, _pointer.Y);
        _isPressed = true;
    }

    /// <summary>Has no effect if nothing is pressed.</summary>
    public void Release()
    {
        if (_touchScreen is null) RunXdotool("mouseup", "1");
        else if (_isPressed) _touchScreen.Lift(PlayingFinger);
        _isPressed = false;
    }

    public void Click()
    {
        Press();
        Release();
    }

    public void PressKey(string key) => RunXdotool("key", key);
    public void Minimise(string title) => RunXdotool("search", "--name", $"^{title}$", "windowminimize");

    /// <summary>Switches the only monitor off or on. Not possible with a touch screen.</summary>
    public void SwitchMonitor(bool isOn) => Run("xrandr", "--output", "screen", isOn ? "--auto" : "--off");

    /// <summary>Puts another finger on the touch screen, which stays there.</summary>
    /// <param name="finger">Any number except 0.</param>
    public void RestFinger(int finger, double x, double y) => _touchScreen!.PutDown(finger, x, y);

    private void RunXdotool(params string[] arguments) => Run("xdotool", arguments);

    private void Run(string program, params string[] arguments)
    {
        var start = new ProcessStartInfo(program, arguments) { RedirectStandardError = true };
        start.Environment["DISPLAY"] = Name;
        using var process = Process.Start(start)!;
        process.WaitForExit();
    }

    public Texture Capture()
    {
        var file = File.ReadAllBytes(_touchScreen is null ? Path.Combine(_folder, "Xvfb_screen0") : SaveImage());
        int header = BinaryPrimitives.ReadInt32BigEndian(file);
        int colors = BinaryPrimitives.ReadInt32BigEndian(file.AsSpan(76));
        int row = BinaryPrimitives.ReadInt32BigEndian(file.AsSpan(48));
        var image = new Texture(_width, _height);
        for (int y = 0; y < _height; y++)
            for (int x = 0; x < _width; x++)
            {
                var pixel = file.AsSpan(header + colors * 12 + y * row + x * 4);
                image.Pixels[(_height - 1 - y) * _width + x] = new(pixel[2], pixel[1], pixel[0], 255);
            }
        return image;
    }

    /// <summary>Saves what the display shows in the format in which Xvfb always keeps it in a file.</summary>
    private string SaveImage()
    {
        var path = Path.Combine(_folder, "screen.xwd");
        using var process = Process.Start("xwd", ["-root", "-silent", "-display", Name, "-out", path]);
        process.WaitForExit();
        return path;
    }

    public void Dispose()
    {
        _touchScreen?.Dispose();
        _server.StandardInput.Close();
        _server.WaitForExit();
    }
}
