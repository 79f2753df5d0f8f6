namespace Kestry.Downloads;

/// <summary>Makes the request that fits to a file, by its extension.</summary>
public static class RequestFactory
{
    public static AssetDownloadRequest CreateRequest(string relativePath) => Path.GetExtension(relativePath) switch
    {
        ".mp3" => new AudioDownloadRequest(relativePath),
        ".unity3d" => new BundleDownloadRequest(relativePath),
        ".manifest" => new ManifestRequest(relativePath),
        ".txt" or ".xml" or ".yaml" or ".json" => new TextDownloadRequest(relativePath),
        ".png" or ".tga" or ".gif" or ".jpeg" or ".jpg" => new TextureDownloadRequest(relativePath),
        ".mp4" => new VideoDownloadRequest(relativePath),
        "" => throw new InvalidOperationException("There is no extension on the relative path " + relativePath),
        var extension => throw new NotSupportedException($"Unsupported extension '{extension}'. Can't create request for type")
    };

    public static T CreateRequest<T>(string relativePath) where T : AssetDownloadRequest => (T)CreateRequest(relativePath);
}
