namespace Kestry.Vellox.Markers;

/// <summary>The visuals of a marker: a body with an icon, and an arrow that points to an object out of view.</summary>
public class MarkerVisuals : Component
{
    private static readonly int s_mainTextureId = Material.PropertyId("_MainTex");

    [Authored] private Renderer? _markerRenderer = null, _markerArrowRenderer = null, _iconRenderer = null;
    /// <summary>The screen size in pixels at which one pixel is as large as one UI unit.</summary>
    [Authored] private Vector2 _baseResolution = new(1024, 768);
    private Texture? _defaultIcon;
    private bool _hasDefaultIcon;

    protected Renderer? MarkerRenderer => _markerRenderer.OrNull();
    protected Renderer? ArrowRenderer => _markerArrowRenderer.OrNull();
    protected Renderer? IconRenderer => _iconRenderer.OrNull();
    public Transform? ArrowTransform => _markerArrowRenderer.OrNull()?.Transform;
    public Transform? MarkerTransform => _markerRenderer.OrNull()?.Transform;

    protected override void OnEnabled()
    {
        if (_iconRenderer != null) RememberDefaultIcon();
    }

    /// <summary>Stores the initial icon before it is replaced for the first time.</summary>
    private void RememberDefaultIcon()
    {
        if (!_hasDefaultIcon) _defaultIcon = _iconRenderer!.Material?.Get<Texture>(s_mainTextureId);
        _hasDefaultIcon = true;
    }

    public void ChangeIcon(Texture? newIcon)
    {
        CheckIconRenderer();
        RememberDefaultIcon();
        if (newIcon != null) _iconRenderer!.Material?.Set(s_mainTextureId, newIcon);
    }

    /// <summary>
    /// Restores the initial icon. If this icon is a sprite, the texture is removed from the material, because the
    /// renderer would draw the texture instead of the sprite.
    /// </summary>
    public void ResetIcon()
    {
        CheckIconRenderer();
        RememberDefaultIcon();
        _iconRenderer!.Material?.Set(s_mainTextureId, _defaultIcon);
    }

    private void CheckIconRenderer()
    {
        if (_iconRenderer == null)
            throw new ArgumentException($"The Icon Renderer Field was not set for Marker Visuals, {Name}");
    }

    /// <summary>Returns half the size of the marker on the current screen, in pixels.</summary>
    /// <remarks>On wide screens, the width is too large.</remarks>
    public Vector3 GetUIOffset()
    {
        var renderer = _markerArrowRenderer != null ? _markerArrowRenderer : _markerRenderer;
        if (renderer == null) return Vector3.Zero;
        if (renderer.DrawnMesh is not { } mesh) return Vector3.Zero;
        // WorldBounds can't be used here, because it is empty while the renderer is inactive.
        var extents = mesh.Bounds.Transformed(renderer.Transform.LocalToWorld).Extents;
        var scale = Display.Main.RenderingSize / _baseResolution;
        return extents * new Vector3(scale, 1);
    }
}
