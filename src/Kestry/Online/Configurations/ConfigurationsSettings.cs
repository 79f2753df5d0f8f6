using Kestry.Initialization;

namespace Kestry.Configurations;

public sealed class ConfigurationsSettings : ModuleSettings
{
    [Authored] private string _brandName = "";
    [Authored] private string _appName = "";
    [Authored] private bool _isOffline = false;

    /// <summary>Sent to the data server together with <see cref="AppName"/>.</summary>
    /// <remarks>The server has separate remote configurations for each brand and app.</remarks>
    public string BrandName => _brandName;
    public string AppName => _appName.Length > 0 ? _appName : App.ProductName;
    /// <summary>
    /// If true, the app ignores the data server, and only uses the configuration files that were installed with it.
    /// </summary>
    public bool IsOffline { get => _isOffline; internal set => _isOffline = value; }
    public bool HasAppKeys => _brandName.Length > 0;
}
