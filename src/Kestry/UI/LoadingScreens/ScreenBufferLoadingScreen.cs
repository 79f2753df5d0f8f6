namespace Kestry.LoadingScreens;

public enum LoadingScreenMode { Camera, RenderTexture }

/// <summary>
/// Keeps showing the last frame, either by disabling all cameras or by drawing a copy of the frame over everything.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed class ScreenBufferLoadingScreen : LoadingScreen, ICameraFilter
{
    private const float MaxDepth = 100;

    [Authored] private LoadingScreenMode _mode = LoadingScreenMode.Camera;
    [Authored] private Vector2Int _textureSize = new(1024, 1024);
    [Authored] private TextureFormat _textureFormat = TextureFormat.Default;

    private readonly Dictionary<Camera, ClearMode> _cameraInfo = [];
    private TaskHandle? _capture;
    private bool _isRenderingToTexture;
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
        RestoreCameras();
        if (_renderTexture != null) _renderTexture.Release();
    }

    protected override void StartShowSequence()
    {
        _isRenderingToTexture = true;
        if (_camera != null) _camera.Enabled = true;
        StopTask(_capture);
        _capture = StartTask(Capture());
    }

    /// <summary>Lets the cameras render one more frame. This frame then stays visible.</summary>
    private IEnumerator Capture()
    {
        yield return null;
        OnShowSequenceStarted();
    }

    protected override void StartHideSequence()
    {
        if (_camera != null) _camera.Enabled = false;
        base.StartHideSequence();
    }

    void ICameraFilter.OnRendered(RenderTexture source, RenderTexture destination)
    {
        // Also called for other cameras on this object, even while nothing is shown.
        if (_camera is not { Enabled: true }) return;
        if (_isRenderingToTexture) Painter.Current.Copy(source, _renderTexture);
        else Painter.Current.Copy(_renderTexture, destination);
        _isRenderingToTexture = false;
    }

    protected override void OnShown()
    {
        if (_mode == LoadingScreenMode.Camera) FreezeCameras();
        base.OnShown();
    }

    protected override void OnHidden()
    {
        foreach (var camera in _cameraInfo.Keys)
            if (camera != null) camera.Render();
        RestoreCameras();
        base.OnHidden();
    }

    private void FreezeCameras()
    {
        foreach (var camera in Camera.All.ToArray())
        {
            _cameraInfo[camera] = camera.Clear;
            camera.Enabled = false;
            camera.Clear = ClearMode.Nothing;
            camera.Render();
        }
    }

    private void RestoreCameras()
    {
        foreach (var (camera, clear) in _cameraInfo)
            if (camera != null) (camera.Clear, camera.Enabled) = (clear, true);
        _cameraInfo.Clear();
    }
}
