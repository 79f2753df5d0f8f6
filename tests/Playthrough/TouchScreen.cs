using System.Net.Sockets;
using System.Runtime.InteropServices;

namespace Playthrough.Tests;

/// <summary>A touch screen for ten fingers, simulated by the driver "inputtest" of Xorg.</summary>
/// <remarks>To the game, it is a real device.</remarks>
internal sealed class TouchScreen : IDisposable
{
    private const int ProtocolVersion = 1, AxisEnd = 65535;
    // Each message begins with its length in bytes and its type.
    private const int VersionMessage = 0, SyncMessage = 1, TouchMessage = 6;
    private const int Begin = 18, Update = 19, End = 20;
    private const int PositionOnly = 0b11;                  // the first two of 64 axes

    private const int TouchLength = 1056;                   // the protocol has room for two values on each of the axes

    [StructLayout(LayoutKind.Sequential, Size = TouchLength)]
    private record struct TouchEvent(
        int Length,
        int Type,
        int Finger,
        int Phase,
        int HasUnaccelerated,
        int Axes,
        int FurtherAxes,
        double X,
        double Y);

    private readonly Socket _socket = new(AddressFamily.Unix, SocketType.Stream, ProtocolType.Unspecified);
    private readonly Dictionary<int, (double X, double Y)> _positions = [];

    /// <param name="folder">
    /// The folder that was passed to <see cref="WriteConfiguration"/>. The server must be running.
    /// </param>
    public TouchScreen(string folder)
    {
        _socket.Connect(new UnixDomainSocketEndPoint(SocketIn(folder)));
        Send([12, VersionMessage, ProtocolVersion]);
        AwaitAnswer();
    }

    private static string SocketIn(string folder) => Path.Combine(folder, "touch-screen");

    /// <summary>Writes a configuration file for Xorg, with a virtual monitor and this touch screen.</summary>
    /// <remarks>Returns its path.</remarks>
    public static string WriteConfiguration(string folder, int width, int height)
    {
        var path = Path.Combine(folder, "xorg.conf");
        File.WriteAllText(path, $"""
            Section "ServerFlags"
                Option "AutoAddDevices" "false"
            EndSection
            Section "InputDevice"
                Identifier "Touch screen"
                Driver "inputtest"
                Option "DeviceType" "Touch"
                Option "TouchCount" "10"
                Option "SocketPath" "{SocketIn(folder)}"
            EndSection
            Section "Device"
                Identifier "Graphics card"
                Driver "dummy"
            EndSection
            Section "Monitor"
                Identifier "Monitor"
                HorizSync 1-1000
                VertRefresh 1-1000
                Modeline "Image" 60 {width} {width + 16} {width + 80} {width + 160} {height} {height + 1} {height + 4} {height + 15}
            EndSection
            Section "Screen"
                Identifier "Screen"
                Device "Graphics card"
                Monitor "Monitor"
                DefaultDepth 24
                SubSection "Display"
                    Depth 24
                    Modes "Image"
                EndSubSection
            EndSection
            Section "ServerLayout"
                Identifier "Layout"
                Screen "Screen"
                InputDevice "Touch screen"
            EndSection
            """);
        return path;
    }

    /// <summary>Puts a finger on the screen.</summary>
    /// <remarks>Positions are fractions of the screen's size from the upper left corner.</remarks>
    public void PutDown(int finger, double x, double y) => SendTouch(finger, Begin, x, y);
    public void Move(int finger, double x, double y) => SendTouch(finger, Update, x, y);
    public void Lift(int finger) => SendTouch(finger, End, _positions[finger].X, _positions[finger].Y);

    private void SendTouch(int finger, int phase, double x, double y)
    {
        _positions[finger] = (x, y);
        Send([new TouchEvent(TouchLength, TouchMessage, finger, phase, 0, PositionOnly, 0, x * AxisEnd, y * AxisEnd)]);
        Send([8, SyncMessage]);
        // The answer arrives as soon as the server has passed the touch to the game.
        AwaitAnswer();
    }

    private void Send<T>(ReadOnlySpan<T> message) where T : unmanaged => _socket.Send(MemoryMarshal.AsBytes(message));
    private void AwaitAnswer() => _socket.Receive(stackalloc byte[16]);

    public void Dispose() => _socket.Dispose();
}
