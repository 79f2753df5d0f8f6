using Kestry.Initialization;

namespace Kestry.Configurations;

public sealed class ConfigurationsSettings : ModuleSettings
{
    [Authored] private string _brandName = "";
    [Authored] private string _appName = "";
    [Authored] private bool _isOffline = false;

    /// <summary>By the brand and the app the data server knows which documents are meant. The app goes by its own name, unless content has another one.</summary>
    public string BrandName => _brandName;
    public string AppName => _appName.Length > 0 ? _appName : App.ProductName;
    /// <summary>The program keeps to the documents that came with it.</summary>
    public bool IsOffline { get => _isOffline; internal set => _isOffline = value; }
    public bool HasAppKeys => _brandName.Length > 0;
}
