using Kestry.Tagging;
using Kestry.Vellox.UI;

namespace Kestry.Vellox.Markers;

public interface IMarkerTarget
{
    OffScreenMarker? OffMarker { set; }
    OnScreenMarker? OnMarker { set; }
    Camera? Camera { get; }
}

/// <summary>An object that the player should find.</summary>
/// <remarks>It is marked at its position, or by an arrow at the edge of the screen while it is out of view.</remarks>
public sealed class MarkerTarget : Component, IMarkerTarget
{
    [Authored] private Camera? _cameraToTrack = null;
    /// <summary>Tag of the camera that is used if <see cref="_cameraToTrack"/> is null.</summary>
    [Authored] private Tag? _cameraToTrackTag = null;
    [Authored] private bool _isActiveOnEnable = true;
    [Authored] private AssetReference? _offScreenMarkerAssetReference = null, _onScreenMarkerAssetReference = null;

    private readonly TaggedGameObjectLocator _locator = new();
    private Handle<SceneObject>? _offScreenHandle, _onScreenHandle;
    // Kept here, because the markers are created again each time this component is enabled.
    private Texture? _offScreenIcon, _onScreenIcon;

    public OffScreenMarker? OffMarker { get; set; }
    public OnScreenMarker? OnMarker { get; set; }
    public Camera? Camera => _cameraToTrack.OrNull();
    /// <summary>If false, all markers are hidden.</summary>
    public bool IsMarkersActive { get; set; }
    /// <summary>If false, there is no marker while the object is in view.</summary>
    /// <remarks>Use this for objects that need no marker, because they are easy to see.</remarks>
    public bool IsMarkedOnScreen { get; set; } = true;
    /// <summary>If false, there is no marker while the object is out of view.</summary>
    public bool IsMarkedOffScreen { get; set; } = true;
    public bool IsMarkerLoaded => OffMarker != null || OnMarker != null;

    protected override void OnEnabled()
    {
        if (OffMarker == null) _offScreenHandle = Load<OffScreenMarker>(_offScreenMarkerAssetReference, UseOffMarker);
        if (OnMarker == null) _onScreenHandle = Load<OnScreenMarker>(_onScreenMarkerAssetReference, UseOnMarker);
        if (_isActiveOnEnable) IsMarkersActive = true;
    }

    protected override void OnDisabled()
    {
        _offScreenHandle?.Release();
        _onScreenHandle?.Release();
        (OffMarker, OnMarker, _offScreenHandle, _onScreenHandle) = (null, null, null, null);
    }

    private void UseOffMarker(OffScreenMarker marker)
    {
        OffMarker = marker;
        marker.ChangeIcon(_offScreenIcon);
    }

    private void UseOnMarker(OnScreenMarker marker)
    {
        OnMarker = marker;
        marker.ChangeIcon(_onScreenIcon);
    }

    private Handle<SceneObject>? Load<T>(AssetReference? template, Action<T> assign) where T : Marker =>
        template is not { KeyIsValid: true } ? null : template.Instantiate(Transform).WhenLoaded(instance =>
        {
            var marker = instance.KeepOutOfCopies().Get<T>();
            if (marker is null) throw new MissingComponentException(instance, typeof(T));
            marker.MarkerTarget = this;
            assign(marker);
        });

    protected override void Update()
    {
        if (!IsMarkerLoaded) return;
        if (_cameraToTrack == null && _cameraToTrackTag is not null)
            _cameraToTrack = _locator.GetNearest(_cameraToTrackTag, Vector3.Zero)?.Get<Camera>();
        if (Camera is not { } camera) return;
        bool mayShow = IsMarkersActive && !UIService.IsAllHidden && !VisibilityChecks.IsCloseUp(camera);
        bool isOffScreen = mayShow && IsOffScreen(Transform.Position, camera);
        Show(OnMarker, mayShow && !isOffScreen && IsMarkedOnScreen);
        Show(OffMarker, isOffScreen && IsMarkedOffScreen);
    }

    /// <summary>Ignores the depth, so a position behind the camera may count as being on the screen.</summary>
    internal static bool IsOffScreen(Vector3 position, Camera camera)
    {
        var (screenPosition, screen) = (camera.WorldToScreen(position), Display.Main.RenderingSize);
        if (screenPosition.X < 0 || screenPosition.Y < 0) return true;
        return screenPosition.X > screen.X || screenPosition.Y > screen.Y;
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

    /// <summary>Restores the initial icons of the markers.</summary>
    public void ResetIcon()
    {
        _offScreenIcon = _onScreenIcon = null;
        if (OffMarker != null) OffMarker.ResetIcon();
        if (OnMarker != null) OnMarker.ResetIcon();
    }
}
