using Kestry.Cameras;

namespace Kestry.Theatre;

/// <summary>Covers a transition with a still image of the previous view.</summary>
public sealed class StageChangeTransition
{
    private readonly Camera _camera;
    private readonly CameraRenderTextureRenderer _renderer;
    private readonly RenderTexture _renderTexture;

    /// <param name="depth">Bits of the depth buffer: 0, 16 or 24.</param>
    public StageChangeTransition(Camera camera, CameraRenderTextureRenderer renderer, int depth)
    {
        ArgumentNullException.ThrowIfNull(camera);
        ArgumentNullException.ThrowIfNull(renderer);
        if (depth is not (0 or 16 or 24)) throw new ArgumentException(nameof(depth));
        (_camera, _renderer) = (camera, renderer);
        _renderTexture = new RenderTexture((int)camera.PixelRect.Width, (int)camera.PixelRect.Height, depth);
    }

    public void Show()
    {
        RenderToTexture(_camera, _renderTexture);
        _renderer.SetRenderTexture(_renderTexture);
        _renderer.Enabled = true;
    }

    public void Hide() => _renderer.Enabled = false;

    public static void RenderToTexture(Camera camera, RenderTexture renderTexture)
    {
        ArgumentNullException.ThrowIfNull(camera);
        ArgumentNullException.ThrowIfNull(renderTexture);
        camera.Render(renderTexture);
    }
}
