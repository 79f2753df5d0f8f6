using Kestry.Attributes;
using Kestry.Configurations;
using Kestry.Patterns.Singleton;

namespace Kestry.Downloads;

/// <summary>Edges of the screen.</summary>
[Flags]
public enum AssetDownloaderEditorAnchor { Center = 0, Top = 1, Right = 2, Bottom = 4, Left = 8, TopRight = Top | Right, BottomRight = Bottom | Right, TopLeft = Top | Left, BottomLeft = Bottom | Left }

/// <summary>Where content is downloaded from, and where to.</summary>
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

    /// <summary>With its folder, if it has one. Without a host of its own it is that of the maker's other servers; empty when there are none.</summary>
    public string RemoteHost
    {
        get
        {
            var host = string.IsNullOrEmpty(_remoteHost) ? OnlineServices.Instance?.ContentHost ?? "" : _remoteHost;
            return _useSubDirectory && !string.IsNullOrEmpty(_subDirectory) && host.Length > 0 ? $"{host}/{_subDirectory}" : host;
        }
    }

    /// <summary>The name of the folder that the content lies in.</summary>
    public string ContentDirectory => _customContentDirectory && !string.IsNullOrEmpty(_contentDirectory) ? _contentDirectory : DefaultDirectory;

    /// <summary>Each "name=value". They open the server's door, and go along with every question to it.</summary>
    public IReadOnlyList<string> SignedCookiePairs => _signedCookiePairs;

    // Of a button in the tools of those who make content.
    public bool ShowButton => _showButton;
    public AssetDownloaderEditorAnchor ButtonAnchor => _buttonAnchor;
}
