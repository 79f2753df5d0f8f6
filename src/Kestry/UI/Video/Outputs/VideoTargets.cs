using Kestry.Cameras;

namespace Kestry.Video;

public enum CameraPlane { FarClip = 0, NearClip = 1 }

/// <summary>Shows the video behind everything that a camera renders, or in front of it.</summary>
public sealed class CameraVideoTarget : VideoTarget
{
    [Authored] private Camera? _camera = null;
    [Authored] private float _cameraAlpha = 1;
    [Authored] private CameraPlane _cameraPlane = CameraPlane.FarClip;
    // Orthographic size of the camera: the original one, and the one that fits the video.
    private float _size, _fittedSize;

    public override VideoRenderMode RenderMode =>
        _cameraPlane == CameraPlane.FarClip ? VideoRenderMode.CameraFarPlane : VideoRenderMode.CameraNearPlane;
    public Camera? TargetCamera => GetCamera();
    public float TargetCameraAlpha => _cameraAlpha;

    /// <summary>
    /// Returns the UI camera or, if there is no camera manager, the camera that was set for this component.
    /// </summary>
    public Camera? GetCamera() => CameraManager.IsInstanceNull ? _camera : CameraManager.Instance.GUICamera;

    protected override Vector2 GetTargetSize()
    {
        if (_camera == null) return Vector2.Zero;
        if (_camera.OrthographicSize != _fittedSize) _size = _camera.OrthographicSize;
        return new(2 * _size, _size);
    }

    protected override void SetScaledSize(Vector2 size)
    {
        if (_camera != null) _camera.OrthographicSize = _fittedSize = size.Y;
    }
}

/// <summary>Renders into a texture that other objects display.</summary>
/// <remarks>The texture is resized to fit each video, and gets its original size back at the end.</remarks>
public sealed class RenderTextureVideoTarget : VideoTarget
{
    [Authored] private RenderTexture? _texture = null;
    // Original size of the texture, into which each video is fitted; null before the first video.
    private Vector2? _originalSize;

    public override VideoRenderMode RenderMode => VideoRenderMode.RenderTexture;
    public RenderTexture? TargetTexture { get => _texture; set => SetTargetTexture(value); }

    public void SetTargetTexture(RenderTexture? texture)
    {
        RestoreSize();
        _texture = texture;
        NotifyModified();
    }

    protected override void OnDestroyed() => RestoreSize();

    protected override Vector2 GetTargetSize() =>
        _texture == null ? Vector2.Zero : _originalSize ??= new(_texture.Width, _texture.Height);

    protected override void SetScaledSize(Vector2 size)
    {
        if (_texture != null && (_texture.Width, _texture.Height) != ((int)size.X, (int)size.Y))
            _texture.Resize((int)size.X, (int)size.Y);
    }

    private void RestoreSize()
    {
        if (_originalSize is { } originalSize) SetScaledSize(originalSize);
        _originalSize = null;
    }
}

/// <summary>Shows the video on an object in the scene, in place of one of its material's textures.</summary>
public abstract class RendererVideoTarget : VideoTarget
{
    [Authored] protected Renderer? Renderer;
    [Authored] private string _propertyName = "_MainTex";

    public override VideoRenderMode RenderMode => VideoRenderMode.MaterialOverride;
    public Renderer? TargetMaterialRenderer => GetRenderer();
    public string TargetMaterialProperty { get => _propertyName; set => _propertyName = value; }

    public Renderer? GetRenderer() => Renderer;
}

/// <remarks>Not used by this app.</remarks>
public sealed class MeshRendererVideoTarget : RendererVideoTarget
{
    private Transform? _transform;
    private Vector2 _originalScale;                          // scale of the object before a video is fitted to it

    protected override void OnStart()
    {
        if (Renderer != null) _transform = Renderer.Transform;
        _originalScale = _transform?.LocalScale.XY() ?? Vector2.Zero;
    }

    protected override Vector2 GetTargetSize() => _originalScale;

    protected override void SetScaledSize(Vector2 size)
    {
        if (_transform is not null) _transform.LocalScale = new(size, _transform.LocalScale.Z);
    }
}

/// <summary>Shows the video in a rectangle of the UI. Invisible until the first frame is ready.</summary>
public sealed class SpriteRendererVideoTarget : RendererVideoTarget
{
    private LayoutRect? _rectTransform;

    protected override void OnWake() => Initialize();

    public void Initialize()
    {
        if (Renderer == null) return;
        _rectTransform = Renderer.Transform as LayoutRect;
        if (_rectTransform is not null) _rectTransform.LocalScale = Vector3.Zero;
        if (Renderer is SpriteRenderer sprite) sprite.Sprite = Sprite.Of(new Texture(1, 1));
    }

    /// <summary>Adapts the size of the video when the window is resized.</summary>
    protected override void OnRectChanged()
    {
        if (Size != Vector2.Zero) Resize(Size, AspectRatio);
    }

    protected override Vector2 GetTargetSize() => _rectTransform?.Rect.Size ?? Vector2.Zero;

    protected override void SetScaledSize(Vector2 size)
    {
        if (_rectTransform is not null) _rectTransform.LocalScale = new(size, 0);
    }
}
