using SkiaSharp;

namespace Engine;

public enum VideoRenderMode { CameraFarPlane, CameraNearPlane, RenderTexture, MaterialOverride }

/// <summary>
/// Shows a video on a renderer, in a render texture, or on a plane in front of or behind everything else that a camera
/// draws.
/// </summary>
internal sealed class VideoPresenter(VideoPlayer player)
{
    private SceneObject? _plane;
    private Mesh? _mesh;
    private Material? _material;
    private MeshRenderer? _planeRenderer;
    private Renderer? _targetRenderer;                      // the renderer that currently shows the video
    private string _targetProperty = "";

    /// <summary>Called once a frame, because cameras can move and the window can change its size.</summary>
    public void Refresh()
    {
        bool isPlane = player.Mode is VideoRenderMode.CameraFarPlane or VideoRenderMode.CameraNearPlane;
        if (isPlane && player.Camera != null) UpdatePlane(player.Camera!);
        else Hide();
        if (player.Mode != VideoRenderMode.MaterialOverride) return;
        if (player.Renderer.OrNull() is not { } renderer) return;
        if (renderer == _targetRenderer && _targetProperty == player.Property) return;
        _targetRenderer = renderer;
        _targetProperty = player.Property;
        var values = renderer.GetBlock();
        values.Set(player.Property, player.Texture);
        renderer.SetBlock(values);
    }

    /// <summary>Called for each new frame of the video.</summary>
    public void Show()
    {
        if (player.Mode != VideoRenderMode.RenderTexture || player.Target.OrNull() is not { } target) return;
        if ((target.Width, target.Height) == (player.Texture.Width, player.Texture.Height))
            target.SetPixels(player.Texture.Pixels);
        else
            Scale(player.Texture, target);
    }

    public void Hide()
    {
        if (_plane is not null) Objects.Destroy(_plane);
        _plane = null;
    }

    private void UpdatePlane(Camera camera)
    {
        bool isNear = player.Mode == VideoRenderMode.CameraNearPlane;
        if (_plane == null || _plane.Transform.Parent != camera.Transform)
        {
            Hide();
            _plane = Objects.New("Film", camera.Transform);
            _plane.Layer = LayerFor(camera);
            _mesh = new Mesh
            {
                Vertices = new Vector3[4],
                Uv = [new(0, 0), new(0, 1), new(1, 1), new(1, 0)],
                Triangles = [0, 1, 2, 0, 2, 3]
            };
            _plane.Add<MeshFilter>().Mesh = _mesh;
            _material = new Material(Shader.Flat) { MainTexture = player.Texture };
            _planeRenderer = _plane.Add<MeshRenderer>();
            _planeRenderer.SharedMaterials = [_material];
        }
        _planeRenderer!.SortingLayer = isNear ? 127 : -128; // in front of or behind everything else
        var color = new Color(1, 1, 1, player.CameraAlpha);
        if (_material!.Color != color) _material.Color = color;

        float distance = isNear ? camera.Near * 1.01f : camera.Far * 0.99f;
        var viewSize = camera.PixelRect.Size;
        var half = player.Aspect.Fit(new(player.Texture.Width, player.Texture.Height), viewSize) / viewSize / 2;
        var center = new Vector2(0.5f);
        Vector3 low = Corner(center - half), high = Corner(center + half);
        if (_mesh!.Vertices[0] == low && _mesh.Vertices[2] == high) return;
        _mesh.Vertices[0] = low;
        _mesh.Vertices[1] = new(low.X, high.Y, distance);
        _mesh.Vertices[2] = high;
        _mesh.Vertices[3] = new(high.X, low.Y, distance);
        _mesh.Apply();

        Vector3 Corner(Vector2 viewportPosition)
        {
            var position = camera.ViewportToWorld(new(viewportPosition, distance));
            return new(camera.Transform.ToLocal(position).XY(), distance);
        }
    }

    /// <summary>Returns a layer for the video. The camera has to draw this layer.</summary>
    private static int LayerFor(Camera camera)
    {
        // Prefer the layer of the camera's own object. Other cameras often don't draw it, so they don't show the video.
        if (camera.CullingMask.Has(camera.Object.Layer)) return camera.Object.Layer;
        for (int layer = 31; layer > 0; layer--)
            if (camera.CullingMask.Has(layer)) return layer;
        return 0;
    }

    private unsafe void Scale(Texture from, Texture to)
    {
        var size = player.Aspect.Fit(new(from.Width, from.Height), new(to.Width, to.Height));
        to.Pixels.Clear();
        fixed (Color32* source = from.Pixels, target = to.Pixels)
        {
            using var image = SKImage.FromPixels(Info(from), (nint)source);
            using var surface = SKSurface.Create(Info(to), (nint)target);
            var area = SKRect.Create((to.Width - size.X) / 2, (to.Height - size.Y) / 2, size.X, size.Y);
            surface.Canvas.DrawImage(image, area, new SKSamplingOptions(SKFilterMode.Linear));
        }
        to.Apply();

        static SKImageInfo Info(Texture texture) =>
            new(texture.Width, texture.Height, SKColorType.Rgba8888, SKAlphaType.Premul);
    }
}
