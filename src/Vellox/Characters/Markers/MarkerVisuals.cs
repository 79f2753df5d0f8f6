namespace Kestry.Vellox.Markers;

/// <summary>The picture of a marker: a body with an icon, and an arrow that points to something far away.</summary>
public class MarkerVisuals : Component
{
    private static readonly int _mainTextureId = Material.PropertyId("_MainTex");

    [Authored] private Renderer? _markerRenderer = null, _markerArrowRenderer = null, _iconRenderer = null;
    [Authored] private Vector2 _baseResolution = new(1024, 768);
    private Texture? _defaultIcon;
    private bool _knowsDefaultIcon;

    protected Renderer? MarkerRenderer => _markerRenderer == null ? null : _markerRenderer;
    protected Renderer? ArrowRenderer => _markerArrowRenderer == null ? null : _markerArrowRenderer;
    protected Renderer? IconRenderer => _iconRenderer == null ? null : _iconRenderer;
    public Transform? ArrowTransform => _markerArrowRenderer == null ? null : _markerArrowRenderer.Transform;
    public Transform? MarkerTransform => _markerRenderer == null ? null : _markerRenderer.Transform;

    protected override void OnEnabled()
    {
        if (_iconRenderer != null) RememberDefaultIcon();
    }

    /// <summary>Once: later it may wear another one for a time.</summary>
    private void RememberDefaultIcon()
    {
        if (!_knowsDefaultIcon) _defaultIcon = _iconRenderer!.Material?.Get<Texture>(_mainTextureId);
        _knowsDefaultIcon = true;
    }

    public void ChangeIcon(Texture? newIcon)
    {
        CheckIconRenderer();
        RememberDefaultIcon();
        if (newIcon != null) _iconRenderer!.Material?.Set(_mainTextureId, newIcon);
    }

    /// <summary>A renderer whose picture is not its material's has none to begin with, and shows its own again.</summary>
    public void ResetIcon()
    {
        CheckIconRenderer();
        RememberDefaultIcon();
        _iconRenderer!.Material?.Set(_mainTextureId, _defaultIcon);
    }

    private void CheckIconRenderer()
    {
        if (_iconRenderer == null) throw new ArgumentException($"The Icon Renderer Field was not set for Marker Visuals, {Name}");
    }

    /// <summary>Half of its size, as large as it is on this screen.</summary>
    public Vector3 GetUIOffset()
    {
        var renderer = _markerArrowRenderer != null ? _markerArrowRenderer : _markerRenderer;
        if (renderer == null) return Vector3.Zero;
        // Its bounds count although it isn't shown yet.
        var extents = renderer.DrawnMesh is { } mesh ? mesh.Bounds.Transformed(renderer.Transform.LocalToWorld).Extents : Vector3.Zero;
        var scale = Display.Main.RenderingSize / _baseResolution;
        return extents * new Vector3(scale, 1);
    }
}
