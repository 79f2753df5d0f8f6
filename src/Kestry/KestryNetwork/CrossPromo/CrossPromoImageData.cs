namespace Kestry.CrossPromo;

public enum eDownloadResult { NONE = 0, SUCCESS = 1, ERROR = 2 }

/// <summary>An image for the tray, and the state of its download.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class CrossPromoImageData(eDownloadResult result, string url, string filename)
{
    public Texture Image { get; set; } = new(0, 0, TextureFormat.Argb32);
    public eDownloadResult Result { get; set; } = result;
    public string Url { get; set; } = url;
    public string Filename { get; set; } = filename;
    public bool IsDownloading { get; set; }
    public bool IsQueued { get; set; }
}
