using Kestry.Cameras;

namespace Kestry.Video;

public enum CameraPlane { FarClip = 0, NearClip = 1 }

/// <summary>Behind all that a camera shows, or before it.</summary>
public sealed class CameraVideoTarget : VideoTarget
{
    [Authored] private Camera? _camera = null;
    [Authored] private float _cameraAlpha = 1;
    [Authored] private CameraPlane _cameraPlane = CameraPlane.FarClip;
    private float _size, _fittedSize;                        // of the camera: before the film, and for it

    public override VideoRenderMode RenderMode => _cameraPlane == CameraPlane.FarClip ? VideoRenderMode.CameraFarPlane : VideoRenderMode.CameraNearPlane;
    public Camera? TargetCamera => GetCamera();
    public float TargetCameraAlpha => _cameraAlpha;

    /// <summary>The one for screens, where there is one.</summary>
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

/// <summary>Into a texture that others show. It takes the film's shape, and in the end has its own again.</summary>
public sealed class RenderTextureVideoTarget : VideoTarget
{
    [Authored] private RenderTexture? _texture = null;
    private Vector2? _room;                                  // as it was given: each film is fitted into that, not into the shape of the last one

    public override VideoRenderMode RenderMode => VideoRenderMode.RenderTexture;
    public RenderTexture? TargetTexture { get => _texture; set => SetTargetTexture(value); }

    public void SetTargetTexture(RenderTexture? texture)
    {
        GiveBack();
        _texture = texture;
        NotifyModified();
    }

    protected override void OnDestroyed() => GiveBack();

    protected override Vector2 GetTargetSize() => _texture == null ? Vector2.Zero : _room ??= new(_texture.Width, _texture.Height);

    protected override void SetScaledSize(Vector2 size)
    {
        if (_texture != null && (_texture.Width, _texture.Height) != ((int)size.X, (int)size.Y)) _texture.Resize((int)size.X, (int)size.Y);
    }

    private void GiveBack()
    {
        if (_room is { } room) SetScaledSize(room);
        _room = null;
    }
}

/// <summary>On a thing of the scene, in place of a texture of its material.</summary>
public abstract class RendererVideoTarget : VideoTarget
{
    [Authored] protected Renderer? Renderer;
    [Authored] private string _propertyName = "_MainTex";

    public override VideoRenderMode RenderMode => VideoRenderMode.MaterialOverride;
    public Renderer? TargetMaterialRenderer => GetRenderer();
    public string TargetMaterialProperty { get => _propertyName; set => _propertyName = value; }

    public Renderer? GetRenderer() => Renderer;
}

/// <remarks>Nobody in this program uses it.</remarks>
public sealed class MeshRendererVideoTarget : RendererVideoTarget
{
    private Transform? _transform;
    private Vector2 _room;                                   // as content made it

    protected override void OnStart()
    {
        if (Renderer != null) _transform = Renderer.Transform;
        _room = _transform?.LocalScale.XY() ?? Vector2.Zero;
    }

    protected override Vector2 GetTargetSize() => _room;

    protected override void SetScaledSize(Vector2 size)
    {
        if (_transform is not null) _transform.LocalScale = new(size, _transform.LocalScale.Z);
    }
}

/// <summary>In a rectangle of a screen. Nothing is seen of it before the first frame.</summary>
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

    /// <summary>Who makes the window wider sees a wider film.</summary>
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
