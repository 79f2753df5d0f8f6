namespace Kestry.Downloads;

[AssetRequest(".txt", ".xml", ".yaml", ".json")]
public sealed class TextDownloadRequest(string relativePath) : AssetDownloadRequest<string>(relativePath)
{
    public override AssetDownloadRequest Clone(string relativePath) => new TextDownloadRequest(relativePath);

    /// <summary>Empty if the file does not exist.</summary>
    public override string GetRequestContents() =>
        !IsComplete ? throw new InvalidOperationException("The request has not finished downloading; cannot get text from " + RelativePath)
        : Files.PersistentAssets.ReadAllText(RelativePath) ?? Files.StreamingAssets.ReadAllText(RelativePath) ?? "";
}

[AssetRequest(".unity3d")]
public sealed class BundleDownloadRequest(string relativePath)
    : AssetDownloadRequest<Bundle>(AssetLocator.GetBundlePath(relativePath))
{
    public override AssetDownloadRequest Clone(string relativePath) => new BundleDownloadRequest(relativePath);

    /// <summary>
    /// Null if the file does not exist. Each caller has to release the bundle with <see cref="Bundle.Unload"/>, since
    /// it may be shared.
    /// </summary>
    public override Bundle? GetRequestContents() =>
        Files.GetLocalPath(RelativePath) is { Length: > 0 } file ? Bundle.Load(file) : null;
}

/// <summary>Downloads the file. Loading an asset from it is not implemented yet.</summary>
[AssetRequest(".mp3")]
public sealed class AudioDownloadRequest(string relativePath) : AssetDownloadRequest<AudioClip>(relativePath)
{
    public override AssetDownloadRequest Clone(string relativePath) => new AudioDownloadRequest(relativePath);

    public override AudioClip GetRequestContents() =>
        !IsComplete ? throw new InvalidOperationException("The request has not finished downloading; cannot get Audio Clip from " + RelativePath)
        : !File.Exists(PersistentUri) ? throw new InvalidOperationException("The file does not exist on disk; cannot get Audio Clip from " + RelativePath)
        : throw new NotImplementedException("Loading an audio clip from disk has not been implemented yet.");
}

/// <inheritdoc cref="AudioDownloadRequest"/>
[AssetRequest(".mp4")]
public sealed class VideoDownloadRequest(string relativePath) : AssetDownloadRequest<Texture>(relativePath)
{
    public override AssetDownloadRequest Clone(string relativePath) => new VideoDownloadRequest(relativePath);

    public override Texture GetRequestContents() =>
        !IsComplete ? throw new InvalidOperationException("The request has not finished downloading; cannot get Moview Texture from " + RelativePath)
        : !File.Exists(PersistentUri) ? throw new InvalidOperationException("The file does not exist on disk; cannot get Movie Texture from " + RelativePath)
        : throw new NotImplementedException("Loading an video from disk has not been implemented yet.");
}

/// <summary>Downloads an image. With a fallback texture, the request always succeeds.</summary>
/// <remarks>
/// TGA and GIF files can be downloaded, but not decoded: <see cref="GetRequestContents"/> deletes them instead of
/// returning an image.
/// </remarks>
[AssetRequest(".png", ".tga", ".gif", ".jpeg", ".jpg")]
public sealed class TextureDownloadRequest(string relativePath) : AssetDownloadRequest<Texture>(relativePath)
{
    // The fallback texture until the request has ended, then the image that was loaded last.
    private Texture? _loadedTexture;
    // Also true if the download has failed and there is a fallback texture.
    private bool _hasSucceeded;

    public override AssetDownloadRequest Clone(string relativePath) => new TextureDownloadRequest(relativePath);

    /// <summary>Sets the texture that is used if the download fails. It is never destroyed by this class.</summary>
    public void SetFallbackTexture(Texture? fallbackTexture) => _loadedTexture = fallbackTexture;

    /// <summary>
    /// Returns the downloaded image, which is decoded on each call. Null if the download has failed and there is no
    /// fallback texture.
    /// </summary>
    /// <remarks>
    /// If the download has failed and there is a fallback texture, returns an older copy of the image. If there is
    /// none, returns the fallback texture while the event handlers of this request are being called, and null after
    /// that.
    /// </remarks>
    public override Texture? GetRequestContents()
    {
        if (_hasSucceeded) LoadFromDisk();
        return _loadedTexture;
    }

    protected override void OnSuccess()
    {
        _hasSucceeded = true;
        _loadedTexture?.Wrap = TextureWrap.Clamp;
        base.OnSuccess();
        _loadedTexture = null;
    }

    protected override void OnFail(FailReason reason)
    {
        _hasSucceeded = false;
        if (_loadedTexture is null) base.OnFail(reason);
        else OnSuccess();
    }

    private protected override void CopyResult(AssetDownloadRequest other)
    {
        base.CopyResult(other);
        _hasSucceeded = !Failed;
    }

    private void LoadFromDisk()
    {
        if (Files.PersistentAssets.ReadAllBytes(RelativePath) is { } bytes)
        {
            if (Decode(bytes) is { } texture) _loadedTexture = texture;
            else
            {
                Log.WarnOnce($"{RelativePath} is not a PNG or JPEG image and was deleted");
                Files.PersistentAssets.Delete(RelativePath);
            }
        }
        else if (Files.StreamingAssets.ReadAllBytes(RelativePath) is { } packaged)
            _loadedTexture = Decode(packaged) ?? _loadedTexture;
    }

    private static Texture? Decode(byte[] bytes)
    {
        if (bytes is not ([0x89, 0x50, 0x4E, 0x47, ..] or [0xFF, 0xD8, 0xFF, ..])) return null;
        var texture = new Texture(1, 1, TextureFormat.Argb32) { Wrap = TextureWrap.Clamp };
        return texture.Decode(bytes) && texture is { Width: > 1, Height: > 1 } ? texture : null;
    }
}
