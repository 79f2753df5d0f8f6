namespace Kestry.Cameras;

/// <summary>Shows a stored image instead of what the camera on this object renders.</summary>
public sealed class CameraRenderTextureRenderer : Component, ICameraFilter
{
    private RenderTexture? _renderTexture;

    /// <summary>
    /// Shows a texture instead of the image that the camera renders, and releases the previous texture. If null, the
    /// camera's own image is shown again.
    /// </summary>
    public void SetRenderTexture(RenderTexture? target)
    {
        if (_renderTexture == target) return;
        if (_renderTexture != null) _renderTexture.Release();
        _renderTexture = target;
    }

    void ICameraFilter.OnRendered(RenderTexture source, RenderTexture destination)
    {
        if (IsActiveAndEnabled && _renderTexture != null) Painter.Current.Copy(_renderTexture, destination);
    }
}
