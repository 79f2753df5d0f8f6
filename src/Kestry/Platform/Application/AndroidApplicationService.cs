using System.Globalization;

namespace Kestry.Platforms;

public sealed class AndroidApplicationService : IApplicationService
{
    public string Name => App.ProductName;
    public string Revision => Math.Max(0, Phone.Current.VersionCode).ToString(CultureInfo.InvariantCulture);
    public IStreamingAssets StreamingAssets { get; } = new AndroidStreamingAssets();
    public string Version => App.Version;
}

/// <summary>Accepts absolute paths, and paths relative to the folder of packaged files.</summary>
public sealed class AndroidStreamingAssets : IStreamingAssets
{
    public bool FileExists(string uri)
    {
        ArgumentNullException.ThrowIfNull(uri);
        return File.Exists(Path.Combine(App.PackagedFolder, uri));
    }
}
