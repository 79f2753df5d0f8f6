using Kestry.Core;
using Kestry.Platforms;

namespace Kestry.Video;

/// <summary>A video in an asset bundle, which was downloaded or installed with the app.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class AssetBundleVideoResource : VideoResource, IDisposable
{
    [Authored] private string _assetBundlePath = "", _assetKey = "";
    private Bundle? _assetBundle;
    private VideoClip? _videoClip;

    /// <summary>Destroys the clip. It is loaded again the next time it is needed.</summary>
    public void Unload()
    {
        if (_videoClip != null) Objects.Destroy(_videoClip);
        _videoClip = null;
    }

    public void Dispose()
    {
        Unload();
        _assetBundle?.Unload(objects: true);
        _assetBundle = null;
    }

    protected override VideoClip? GetVideoClip()
    {
        if (_assetBundle is null && _assetBundlePath.Length > 0)
            _assetBundle = GetLoadedAssetBundle(Path.GetFileName(_assetBundlePath))?.Share() ?? LoadAssetBundle();
        if (_videoClip == null) OnClipLoaded(_videoClip = _assetBundle?.Load<VideoClip>(_assetKey));
        return _videoClip;
    }

    private Bundle? LoadAssetBundle() =>
        GetAssetBundlePath(_assetBundlePath) is { } file ? Bundle.Load(file) : null;

    public static Bundle? GetLoadedAssetBundle(string name)
    {
        ArgumentNullException.ThrowIfNull(name);
        string[] names = [name, Path.GetFileNameWithoutExtension(name)];
        return Bundle.Loaded.FirstOrDefault(bundle => names.Contains(bundle.Name, StringComparer.OrdinalIgnoreCase));
    }

    /// <summary>
    /// Searches for the bundle in the folder for downloads, and then in the folder of the installed app. Returns null
    /// if neither folder contains the bundle.
    /// </summary>
    /// <remarks>A path that leads out of a folder, for example with "..", is ignored.</remarks>
    public static string? GetAssetBundlePath(string relativePath)
    {
        ArgumentNullException.ThrowIfNull(relativePath);
        var platform = PlatformDirectoryResolver.GetPlatformName(App.Platform);
        relativePath = relativePath.Replace("${Application.platform}", platform, StringComparison.Ordinal);
        if (Below(App.PersistentFolder) is { } downloaded && File.Exists(downloaded)) return downloaded;
        return Below(App.PackagedFolder) is { } packaged && FileExistsInStreamingAssets(packaged) ? packaged : null;

        string? Below(string folder)
        {
            var full = Path.GetFullPath(Path.Combine(folder, relativePath));
            var start = Path.GetFullPath(folder) + Path.DirectorySeparatorChar;
            return full.StartsWith(start, StringComparison.Ordinal) ? full : null;
        }
    }

    public static bool FileExistsInStreamingAssets(string uri)
    {
        ArgumentNullException.ThrowIfNull(uri);
        return CoreServices.Get<IApplicationService>()?.StreamingAssets.FileExists(uri) == true;
    }
}
