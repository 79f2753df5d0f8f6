using Kestry.Tagging;
using Kestry.Vellox.UI;

namespace Kestry.Vellox.Markers;

public interface IMarkerTarget
{
    OffScreenMarker? OffMarker { set; }
    OnScreenMarker? OnMarker { set; }
    Camera? Camera { get; }
}

/// <summary>Something in the world that the child is to find: marked where it is, or at the edge of the screen when it is out of view.</summary>
public sealed class MarkerTarget : Component, IMarkerTarget
{
    [Authored] private Camera? _cameraToTrack = null;
    /// <summary>Finds the camera when none is set.</summary>
    [Authored] private Tag? _cameraToTrackTag = null;
    [Authored] private bool _isActiveOnEnable = true;
    [Authored] private AssetReference? _offScreenMarkerAssetReference = null, _onScreenMarkerAssetReference = null;

    private readonly TaggedGameObjectLocator _locator = new();
    private Handle<SceneObject>? _offScreenHandle, _onScreenHandle;
    private Texture? _offScreenIcon, _onScreenIcon;         // its markers come anew each time that it is enabled

    public OffScreenMarker? OffMarker { get; set; }
    public OnScreenMarker? OnMarker { get; set; }
    public Camera? Camera => _cameraToTrack == null ? null : _cameraToTrack;
    /// <summary>Whether its markers may be seen.</summary>
    public bool IsMarkersActive { get; set; }
    /// <summary>Off for what has a picture of its own where it is.</summary>
    public bool IsMarkedOnScreen { get; set; } = true;
    /// <summary>Off for what waits until it comes into view.</summary>
    public bool IsMarkedOffScreen { get; set; } = true;
    public bool IsMarkerLoaded => OffMarker != null || OnMarker != null;

    protected override void OnEnabled()
    {
        if (OffMarker == null) _offScreenHandle = Load<OffScreenMarker>(_offScreenMarkerAssetReference, made => (OffMarker = made).ChangeIcon(_offScreenIcon));
        if (OnMarker == null) _onScreenHandle = Load<OnScreenMarker>(_onScreenMarkerAssetReference, made => (OnMarker = made).ChangeIcon(_onScreenIcon));
        if (_isActiveOnEnable) IsMarkersActive = true;
    }

    protected override void OnDisabled()
    {
        _offScreenHandle?.Release();
        _onScreenHandle?.Release();
        (OffMarker, OnMarker, _offScreenHandle, _onScreenHandle) = (null, null, null, null);
    }

    private Handle<SceneObject>? Load<T>(AssetReference? template, Action<T> take) where T : Marker =>
        template is not { KeyIsValid: true } ? null : template.Instantiate(Transform).WhenLoaded(made =>
        {
            var marker = made.KeepOutOfCopies().Get<T>() ?? throw new MissingComponentException(made, typeof(T));
            marker.MarkerTarget = this;
            take(marker);
        });

    protected override void Update()
    {
        if (!IsMarkerLoaded) return;
        if (_cameraToTrack == null && _cameraToTrackTag is not null) _cameraToTrack = _locator.GetNearest(_cameraToTrackTag, Vector3.Zero)?.Get<Camera>();
        if (Camera is not { } camera) return;
        bool mayShow = IsMarkersActive && !UIService.IsAllHidden;
        bool isOffScreen = mayShow && IsOffScreen(Transform.Position, camera);
        Show(OnMarker, mayShow && !isOffScreen && IsMarkedOnScreen);
        Show(OffMarker, isOffScreen && IsMarkedOffScreen);
    }

    /// <summary>Depth does not count.</summary>
    internal static bool IsOffScreen(Vector3 place, Camera camera)
    {
        var (at, screen) = (camera.WorldToScreen(place), Display.Main.RenderingSize);
        return at.X < 0 || at.Y < 0 || at.X > screen.X || at.Y > screen.Y;
    }

    private static void Show(Marker? marker, bool isVisible)
    {
        if (marker == null) return;
        if (isVisible) marker.Show();
        else marker.Hide();
    }

    public void ChangeIcon(Texture? newIcon, bool changeOffscreen, bool changeOnscreen)
    {
        if (newIcon == null) return;
        if (changeOffscreen)
        {
            _offScreenIcon = newIcon;
            if (OffMarker != null) OffMarker.ChangeIcon(newIcon);
        }
        if (!changeOnscreen) return;
        _onScreenIcon = newIcon;
        if (OnMarker != null) OnMarker.ChangeIcon(newIcon);
    }
}
