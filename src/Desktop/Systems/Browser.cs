using System.ComponentModel;
using System.Diagnostics;
using static SDL.SDL3;

namespace Desktop;

/// <summary>Opens web pages and e-mails in the user's own programs.</summary>
internal static class Browser
{
    private const int PortalTimeout = 1000;                 // milliseconds

    /// <summary>Throws an exception if the operating system reports that it can't open the address.</summary>
    public static void Open(Uri address)
    {
        if (OperatingSystem.IsLinux() && !IsPortalResponding)
            Process.Start("xdg-open", [address.AbsoluteUri]).Dispose();
        else if (!SDL_OpenURL(address.AbsoluteUri))
            throw new IOException(SDL_GetError());
    }

    /// <summary>
    /// On Linux, SDL asks the desktop portal to open an address, because only this brings the browser to the front on
    /// Wayland. But if the portal doesn't respond, SDL waits for 25 seconds. So this property sends a message to the
    /// portal first. Also true if there is no portal, because SDL then doesn't wait for it.
    /// </summary>
    private static bool IsPortalResponding
    {
        get
        {
            try
            {
                using var request = Process.Start(new ProcessStartInfo("dbus-send", ["--session", "--print-reply", "--dest=org.freedesktop.portal.Desktop", "/org/freedesktop/portal/desktop", "org.freedesktop.DBus.Peer.Ping"])
                {
                    RedirectStandardOutput = true, RedirectStandardError = true
                })!;
                if (request.WaitForExit(PortalTimeout)) return true;
                request.Kill();
            }
            catch (Win32Exception) { }                      // dbus-send is not installed
            return false;
        }
    }
}
