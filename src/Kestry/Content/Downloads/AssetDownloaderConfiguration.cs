using Kestry.Attributes;
using Kestry.Configurations;
using Kestry.Patterns.Singleton;

namespace Kestry.Downloads;

/// <summary>The position of a button on the screen.</summary>
[Flags]
public enum AssetDownloaderEditorAnchor
{
    Center = 0,
    Top = 1,
    Right = 2,
    Bottom = 4,
    Left = 8,
    TopRight = Top | Right,
    BottomRight = Bottom | Right,
    TopLeft = Top | Left,
    BottomLeft = Bottom | Left
}

/// <summary>Defines the server and the local folder of downloadable content.</summary>
[ResourcePath("AssetDownloader/AssetDownloaderConfiguration")]
public sealed class AssetDownloaderConfiguration : ScriptableSingleton<AssetDownloaderConfiguration>
{
    internal const string DefaultDirectory = "Content";

    [Authored] private string _remoteHost = "";
    [Authored] private bool _useSubDirectory = false;
    [Authored] private string _subDirectory = "";
    [Authored] private bool _customContentDirectory = false;
    [Authored] private string _contentDirectory = "";
    [Authored] private List<string> _signedCookiePairs = [];
    [Authored] private bool _showButton = true;
    [Authored] private AssetDownloaderEditorAnchor _buttonAnchor = AssetDownloaderEditorAnchor.TopRight;

    /// <summary>
    /// Host of the content server, followed by the subfolder if there is one. The default host is defined in
    /// <see cref="OnlineServices"/>. Empty if there is no server.
    /// </summary>
    public string RemoteHost
    {
        get
        {
            var host = string.IsNullOrEmpty(_remoteHost) ? OnlineServices.Instance?.ContentHost ?? "" : _remoteHost;
            bool hasSubDirectory = _useSubDirectory && !string.IsNullOrEmpty(_subDirectory);
            return hasSubDirectory && host.Length > 0 ? $"{host}/{_subDirectory}" : host;
        }
    }

    /// <summary>
    /// Name of the content folder, both for downloaded files and for those that were installed with the app.
    /// </summary>
    public string ContentDirectory =>
        _customContentDirectory && !string.IsNullOrEmpty(_contentDirectory) ? _contentDirectory : DefaultDirectory;

    /// <summary>
    /// Cookies in the form "name=value", which are sent with each request and grant access to the server.
    /// </summary>
    public IReadOnlyList<string> SignedCookiePairs => _signedCookiePairs;

    // Settings of the content tools, not of the game: whether the button of these tools is shown, and at which position
    // on the screen.
    public bool ShowButton => _showButton;
    public AssetDownloaderEditorAnchor ButtonAnchor => _buttonAnchor;
}
