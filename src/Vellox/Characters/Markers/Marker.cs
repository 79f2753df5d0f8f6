using Kestry.Cameras;
using Kestry.Tagging;

namespace Kestry.Vellox.Markers;

public sealed class MarkerTags(string value) : Tag(value)
{
    public static readonly MarkerTags CrystalLumenhallHotspotMarker = new("CrystalLumenhallHotspotMarker");
    public static readonly MarkerTags FlightShowHotspotMarker = new("FlightShowHotspotMarker");
    public static readonly MarkerTags TargetMarker = new("TargetMarker");
}

public interface IMarker
{
    event Action<IMarker>? Hidden;
    event Action<IMarker>? Shown;
    string ID { get; }
    void Hide();
    void Show();
}

/// <summary>An icon that marks an object in the world.</summary>
public abstract class Marker : Component, IMarker, IApproachTarget
{
    [Authored] private string _id = "";
    [Authored] private AssetReference? _visualsAssetReference = null;
    /// <summary>Z position of the marker on the UI layer. Decides which UI elements are in front of it.</summary>
    [Authored] private float _zOffset = -50;

    private Handle<SceneObject>? _visualsHandle;
    private bool _isHidden = true;
    private Texture? _icon;

    public event Action<IMarker>? Hidden;
    public event Action<IMarker>? Shown;

    public string ID => _id;
    public float ZOffset => _zOffset;
    public SceneObject? InstantiatedVisual { get; private set; }
    public bool MarkerActive => InstantiatedVisual.OrNull() is { ActiveSelf: true };
    public MarkerTarget? MarkerTarget { get; set; }
    public Transform? Goal => MarkerTarget.OrNull()?.Transform;
    /// <summary>
    /// Half the size of the icon on the screen, in pixels. Used to place the icon above its target, and to keep it away
    /// from the edges of the screen.
    /// </summary>
    public Vector3 UIOffset { get; set; }
    /// <summary>Converts <see cref="UIOffset"/> to UI units.</summary>
    /// <remarks>Stays the same when the window is resized, because the offset does, too.</remarks>
    protected float UnitsPerPixel { get; private set; } = 1;

    protected static Camera? GUICamera => CameraManager.IsInstanceNull ? null : CameraManager.Instance.GUICamera;
    /// <summary>Half the width and height of the screen in UI units.</summary>
    protected static Vector2 HalfScreen =>
        GUICamera is { } gui ? new(gui.OrthographicSize * gui.Aspect, gui.OrthographicSize) : new(512, 384);

    protected override void OnWake()
    {
        if (_visualsAssetReference is not null)
            _visualsHandle = _visualsAssetReference.Instantiate(Transform).WhenLoaded(OnVisualsLoaded);
    }

    private void OnVisualsLoaded(SceneObject visual)
    {
        InstantiatedVisual = visual.KeepOutOfCopies();
        visual.Transform.LocalPosition = Vector3.Zero;
        if (visual.ActiveSelf)
        {
            string template = visual.Name.Replace("(Clone)", "", StringComparison.Ordinal);
            Log.Warning($"\"{template}\" is the icon of a marker and should be inactive in its template");
        }
        if (visual.Get<MarkerVisuals>() is not { } visuals) return;
        UIOffset = visuals.GetUIOffset();
        UnitsPerPixel = HalfScreen.Y * 2 / Display.Main.RenderingSize.Y;
        if (_icon != null) visuals.ChangeIcon(_icon);
    }

    protected override void OnDestroyed() => _visualsHandle?.Release();

    protected override void Update()
    {
        if (MarkerTarget != null) UpdatePosition();
    }

    public abstract void UpdatePosition();

    public void Hide()
    {
        if (_isHidden || InstantiatedVisual == null) return;
        _isHidden = true;
        InstantiatedVisual.SetActive(false);
        Guard.Raise(Hidden, this);
    }

    public void Show()
    {
        if (!_isHidden || InstantiatedVisual == null) return;
        _isHidden = false;
        UpdatePosition();
        InstantiatedVisual.SetActive(true);
        Guard.Raise(Shown, this);
    }

    /// <summary>Scales the icon, and the space on the screen that is reserved for it.</summary>
    public virtual void Enlarge(float factor)
    {
        UIOffset *= factor;
        InstantiatedVisual?.Transform.LocalScale *= factor;
    }

    /// <summary>Can be called before the visuals have been loaded.</summary>
    public void ChangeIcon(Texture? newIcon)
    {
        _icon = newIcon;
        if (InstantiatedVisual != null) InstantiatedVisual.Get<MarkerVisuals>()?.ChangeIcon(newIcon);
    }

    public void ResetIcon()
    {
        _icon = null;
        if (InstantiatedVisual != null) InstantiatedVisual.Get<MarkerVisuals>()?.ResetIcon();
    }
}
