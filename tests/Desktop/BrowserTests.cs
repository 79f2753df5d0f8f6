using System.Diagnostics;

namespace Desktop.Tests;

public sealed class BrowserTests : IDisposable
{
    private readonly TestContent _folder = new();
    private readonly string? _originalPath = Environment.GetEnvironmentVariable("PATH");
    private readonly string? _originalBus = Environment.GetEnvironmentVariable("DBUS_SESSION_BUS_ADDRESS");

    public void Dispose()
    {
        Environment.SetEnvironmentVariable("PATH", _originalPath);
        Environment.SetEnvironmentVariable("DBUS_SESSION_BUS_ADDRESS", _originalBus);
        _folder.Dispose();
    }

    /// <summary>The portal belongs to the Linux desktop.</summary>
    /// <remarks>It hangs, for example, if a part of the desktop is not installed.</remarks>
    [Fact]
    public void Link_opens_soon_if_the_desktop_portal_does_not_respond()
    {
        var bus = Path.Combine(_folder.Path, "bus");
        var page = Path.Combine(_folder.Path, "page");
        var browser = Path.Combine(_folder.Path, "xdg-open");
        _folder.Write("dbus-1/services/portal.service", "[D-BUS Service]\nName=org.freedesktop.portal.Desktop\nExec=/bin/sleep 30\n");
        _folder.Write("xdg-open", $"#!/bin/sh\necho \"$1\" > '{page}.new' && mv '{page}.new' '{page}'\n");
        const UnixFileMode executable = UnixFileMode.UserRead | UnixFileMode.UserExecute;
        if (!OperatingSystem.IsWindows()) File.SetUnixFileMode(browser, executable);
        var start = new ProcessStartInfo("dbus-daemon", ["--session", "--nofork", "--print-address", "--address=unix:path=" + bus]) { RedirectStandardOutput = true };
        start.Environment["XDG_DATA_HOME"] = _folder.Path;
        using var server = Process.Start(start)!;
        try
        {
            Environment.SetEnvironmentVariable("DBUS_SESSION_BUS_ADDRESS", server.StandardOutput.ReadLine());
            Environment.SetEnvironmentVariable("PATH", $"{_folder.Path}:{_originalPath}");
            var watch = Stopwatch.StartNew();
            Browser.Open(new("https://who.example/?a=1&b=2"));
            Assert.InRange(watch.Elapsed.TotalSeconds, 0, 10);
            RealTimeWait.Until(() => File.Exists(page));
            Assert.Equal("https://who.example/?a=1&b=2\n", File.ReadAllText(page));
        }
        finally
        {
            server.Kill();
        }
    }
}
