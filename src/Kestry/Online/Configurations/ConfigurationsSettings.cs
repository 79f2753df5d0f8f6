using Kestry.Initialization;

namespace Kestry.Configurations;

public sealed class ConfigurationsSettings : ModuleSettings
{
    [Authored] private string _brandName = "";
    [Authored] private string _appName = "";
    [Authored] private bool _isOffline = false;

    /// <summary>
    /// The names of the brand and the app determine which documents the data server sends. The app's name is the product name, unless content defines another.
    /// </summary>
    public string BrandName => _brandName;
    public string AppName => _appName.Length > 0 ? _appName : App.ProductName;
    /// <summary>If true, the app only uses the documents that were installed with it.</summary>
    public bool IsOffline { get => _isOffline; internal set => _isOffline = value; }
    public bool HasAppKeys => _brandName.Length > 0;
}
