using System.Globalization;
using Kestry.Debugging;

namespace Kestry.Authentication.Legacy;

internal interface IDevice
{
    bool IsInternal { get; }
    string Name { get; }
    /// <summary>
    /// True if being connected to the publisher's internal network is enough for the device to count as one of the
    /// publisher's own.
    /// </summary>
    bool UseNetworkValidation { get; }
    void Log(string message);
}

/// <summary>
/// Detects the publisher's own devices by their name, which contains the publisher's name, or by a file in the user
/// folder.
/// </summary>
internal sealed class AndroidDevice : IDevice
{
    private const string PublisherName = "kestry", FolderName = ".KestryGameFiles", FileName = "internaldevice.json";

    public bool IsInternal
    {
        get
        {
            if (Name.Contains(PublisherName, StringComparison.OrdinalIgnoreCase)) return true;
            return File.Exists(Path.Combine(App.UserFolder, FolderName, FileName));
        }
    }

    public string Name => Engine.Device.Name;
    public bool UseNetworkValidation => true;
    public void Log(string message) => Tracewell.Log(nameof(AndroidDevice), message);
}

/// <summary>Checks whether the app runs on an internal device, which belongs to the publisher.</summary>
internal static class Device
{
    private static bool s_isConnectedToInternalNetwork;
    private static NetworkFileRequest? s_request;

    static Device() => Statics.Resetting += static () =>
    {
        (Current, s_isConnectedToInternalNetwork, s_request) = (new AndroidDevice(), false, null);
        FileRequestComplete = null;
    };

    /// <summary>Raised when <see cref="UpdateStatus"/> has finished, even if no file was requested.</summary>
    public static event Action? FileRequestComplete;

    public static IDevice Current { get; set; } = new AndroidDevice();
    public static bool IsInternal =>
        Current.IsInternal || Current.UseNetworkValidation && s_isConnectedToInternalNetwork;

    public static void UpdateStatus()
    {
        LogStatus();
        if (s_request is not null) return;
        if (s_isConnectedToInternalNetwork || !Current.UseNetworkValidation)
        {
            Guard.Raise(FileRequestComplete);
            return;
        }
        s_request = new NetworkFileRequest();
        s_request.RequestComplete += static success =>
        {
            LogStatus();
            (s_request, s_isConnectedToInternalNetwork) = (null, success);
            Guard.Raise(FileRequestComplete);
        };
        s_request.Send();
    }

    private static void LogStatus()
    {
        var status = string.Format(
            CultureInfo.InvariantCulture,
            "Internal - Device: {0}, Network: {1}",
            Current.IsInternal,
            s_isConnectedToInternalNetwork);
        Current.Log(status);
    }
}
