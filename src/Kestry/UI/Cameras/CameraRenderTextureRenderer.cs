namespace Kestry.Cameras;

/// <summary>Shows a stored picture in place of what its camera sees.</summary>
public sealed class CameraRenderTextureRenderer : Component, ICameraFilter
{
    private RenderTexture? _renderTexture;

    /// <summary>The one before is freed. None shows the camera's own picture again.</summary>
    public void SetRenderTexture(RenderTexture? target)
    {
        if (_renderTexture == target) return;
        if (_renderTexture != null) _renderTexture.Release();
        _renderTexture = target;
    }

    void ICameraFilter.OnRendered(RenderTexture picture, RenderTexture shown)
    {
        if (IsActiveAndEnabled && _renderTexture != null) Painter.Current.Copy(_renderTexture, shown);
    }
}
