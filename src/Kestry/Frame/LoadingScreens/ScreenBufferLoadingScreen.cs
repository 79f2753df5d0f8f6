using Kestry.Utilities;

namespace Kestry.LoadingScreens;

public enum LoadingScreenMode { Camera, RenderTexture }

/// <summary>Holds the picture that was last seen, either by letting no camera draw or by drawing a copy of it over all.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public sealed class ScreenBufferLoadingScreen : LoadingScreen, IPictureFilter
{
    private const float MaxDepth = 100;

    [Authored] private LoadingScreenMode _mode = LoadingScreenMode.Camera;
    [Authored] private Vector2Int _textureSize = new(1024, 1024);
    [Authored] private TextureFormat _textureFormat = TextureFormat.Default;

    private readonly Dictionary<Camera, ClearMode> _cameraInfo = [];
    private bool _isRenderingToTexture, _isAboutToShow, _isToHideAtOnce;
    private Camera? _camera;
    private RenderTexture? _renderTexture;

    public LoadingScreenMode CurrentMode => _mode;
    public Vector2Int TextureSize => _textureSize;
    public TextureFormat TextureFormat => _textureFormat;

    protected override void OnWake()
    {
        base.OnWake();
        DestroyOnHidden = DeactivateAfterLoading = false;
        if (_mode != LoadingScreenMode.RenderTexture) return;
        _renderTexture = new(_textureSize.X, _textureSize.Y, 0, _textureFormat);
        _camera = Object.Add<Camera>();
        _camera.Enabled = false;
        (_camera.Clear, _camera.CullingMask, _camera.Depth) = (ClearMode.Nothing, LayerMask.None, MaxDepth);
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        if (_renderTexture != null) _renderTexture.Release();
    }

    /// <summary>From the next frame on, which is the one that stays.</summary>
    public override void Show(Action? show = null, Dictionary<string, object?>? flowParameters = null)
    {
        IsBusy = true;
        _isRenderingToTexture = true;
        if (_camera != null) _camera.Enabled = true;
        _isAboutToShow = true;
        DelayCall.ByOneFrame(() =>
        {
            _isAboutToShow = false;
            base.Show(show, flowParameters);
            if (_isToHideAtOnce) Hide();
            _isToHideAtOnce = false;
        });
    }

    public override void Hide(Action? hide = null)
    {
        if (_isAboutToShow)                                  // first it comes, for those who wait for that
        {
            HideDelegate += hide;
            _isToHideAtOnce = true;
            return;
        }
        if (_camera != null) _camera.Enabled = false;
        base.Hide(hide);
    }

    void IPictureFilter.OnPicture(RenderTexture picture, RenderTexture shown)
    {
        if (_isRenderingToTexture) Painter.Current.Copy(picture, _renderTexture);
        else Painter.Current.Copy(_renderTexture, shown);
        _isRenderingToTexture = false;
    }

    protected override void OnShown()
    {
        base.OnShown();
        if (_mode != LoadingScreenMode.Camera) return;
        foreach (var camera in Camera.All.ToArray())
        {
            _cameraInfo[camera] = camera.Clear;
            camera.Enabled = false;
            camera.Clear = ClearMode.Nothing;
            camera.Render();
        }
    }

    protected override void OnHidden()
    {
        base.OnHidden();
        IsBusy = _isAboutToShow;                             // whoever heard of it wants it again
        foreach (var (camera, clear) in _cameraInfo)
        {
            if (camera == null) continue;
            camera.Render();
            camera.Clear = clear;
            camera.Enabled = true;
        }
        _cameraInfo.Clear();
    }
}
