namespace Kestry.Cameras;

/// <summary>Shows a stored image instead of what the camera on this object renders.</summary>
public sealed class CameraRenderTextureRenderer : Component, ICameraFilter
{
    private RenderTexture? _renderTexture;

    /// <summary>Releases the previous texture. Null shows the camera's own image again.</summary>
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
