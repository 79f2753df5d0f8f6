using System.Globalization;

namespace Kestry.Platforms;

public sealed class AndroidApplicationService : IApplicationService
{
    public string Name => App.ProductName;
    public string Revision => Math.Max(0, Phone.Current.VersionCode).ToString(CultureInfo.InvariantCulture);
    public IStreamingAssets StreamingAssets { get; } = new AndroidStreamingAssets();
    public string Version => App.Version;
}

/// <summary>Finds files that are packaged with the app.</summary>
/// <remarks>Paths can be absolute, or relative to the folder of these files.</remarks>
public sealed class AndroidStreamingAssets : IStreamingAssets
{
    public bool FileExists(string uri)
    {
        ArgumentNullException.ThrowIfNull(uri);
        return File.Exists(Path.Combine(App.PackagedFolder, uri));
    }
}
