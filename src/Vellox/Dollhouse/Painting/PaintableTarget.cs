using Kestry.Core;
using Kestry.Tagging;
using Kestry.Vellox.Telemetry;

namespace Kestry.Vellox.Dollhouse.Painting;

public sealed class PaintableTags(string value) : Tag(value)
{
    public static readonly PaintableTags DollhousePaintableSurface = new("DollhousePaintableSurface");
}

/// <summary>
/// An object that can be painted with a pattern. It saves the asset reference of the pattern, and shows the pattern
/// again when the object has been reloaded.
/// </summary>
public interface IPaintable
{
    /// <summary>Saves the pattern, but does not show it.</summary>
    void AssignPaintTextureAssetReference(AssetReference? assetReference);
    void OnPaintTextureLoaded(Handle<Texture> asyncOperationHandle);
    /// <summary>Saves the pattern. If <paramref name="applyTexture"/> is true, also loads and shows it.</summary>
    void SetPaintByAssetReference(AssetReference? assetReference, bool applyTexture);
}

/// <summary>A surface that can be painted with a pattern, such as a wall, the floor, or the cloth of a sofa.</summary>
/// <remarks>
/// The surface shows a preview while the brush is held over it, and can be restored to its original look.
/// </remarks>
public abstract class PaintableTarget : Component
{
    public enum TargetTexture { MainTexture, TilingTexture }

    private static readonly int s_color = Material.PropertyId("_Color"), s_mainTex = Material.PropertyId("_MainTex");
    private static readonly int s_tilingColor = Material.PropertyId("_TilingColor"), s_tilingTex = Material.PropertyId("_TilingTex");

    /// <summary>If empty, the renderer of the same object is used.</summary>
    [Authored] private Renderer[] _renderers = [];
    [Authored] private TargetTexture _targetTexture = TargetTexture.TilingTexture;

    private Color _activeColor = Color.White, _defaultColor = Color.White;
    private Texture? _activeTexture, _defaultTexture;
    private Handle<Texture>? _pattern;                       // keeps the current pattern loaded
    private bool _isInitialized;

    /// <summary>True if the surface has another pattern than the original one.</summary>
    public bool IsPainted => _activeTexture is not null && !ReferenceEquals(_activeTexture, _defaultTexture);

    protected override void OnWake()
    {
        Initialize();
        PaintableTags.DollhousePaintableSurface.Add(this);
    }

    protected override void OnDestroyed()
    {
        PaintableTags.DollhousePaintableSurface.Remove(this);
        _pattern?.Release();
    }

    /// <summary>
    /// Reads the original look from the material. Has to be called before the first pattern is set, which can happen
    /// before <see cref="OnWake"/>.
    /// </summary>
    public void Initialize()
    {
        if (_isInitialized) return;
        _isInitialized = true;
        if (_renderers.Length == 0 && Get<Renderer>() is { } ownRenderer) _renderers = [ownRenderer];
        if (_renderers.Length == 0) Log.Error($"{Name}: Could not find a renderer for this PaintableTarget");
        else if (_renderers[0].SharedMaterial is { } material)
        {
            _activeColor = _defaultColor = material.Get<Color>(GetMaterialColorReference());
            _activeTexture = _defaultTexture = material.Get<Texture>(GetMaterialTextureReference());
        }
    }

    /// <summary>Returns the ID of the material's colour property that painting changes.</summary>
    public int GetMaterialColorReference() => _targetTexture == TargetTexture.MainTexture ? s_color : s_tilingColor;
    public int GetMaterialTextureReference() => _targetTexture == TargetTexture.MainTexture ? s_mainTex : s_tilingTex;

    // ---- Painting ----

    /// <param name="assetReference">
    /// The reference to save, so that the pattern can be restored. Null if it is already saved.
    /// </param>
    public virtual void SetPattern(Texture pattern, AssetReference? assetReference)
    {
        Initialize();
        if (assetReference is not null) LoadPattern(assetReference);
        (_activeColor, _activeTexture) = (_defaultColor, pattern);
        UpdatePaint();
        CoreServices.Get<TelemetryService>()?.IncrementIntValue(TelemetryService.TOTAL_NB_TEXTURE_PLACED);
    }

    public virtual void ClearPaint()
    {
        LoadPattern(null);
        (_activeColor, _activeTexture) = (_defaultColor, _defaultTexture);
        UpdatePaint();
    }

    /// <summary>Loads a pattern. The callback is not called if another pattern is chosen in the meantime.</summary>
    internal void Fetch(AssetReference? reference, Action<Handle<Texture>> fetched)
    {
        if (LoadPattern(reference) is not { } pattern) return;
        pattern.Completed += done =>
        {
            if (!IsMissing(this) && ReferenceEquals(_pattern, done)) fetched(done);
        };
    }

    private Handle<Texture>? LoadPattern(AssetReference? reference)
    {
        var previous = _pattern;
        _pattern = reference is { KeyIsValid: true } ? Content.Load<Texture>(reference) : null;
        previous?.Release();
        return _pattern;
    }

    // ---- Appearance ----

    public void PreviewPattern(Texture pattern) => UpdateRenderer(_defaultColor, pattern);
    public void ClearPreview() => UpdatePaint();
    public void UpdatePaint() => UpdateRenderer(_activeColor, _activeTexture);

    public void UpdateRenderer(Color color, Texture? texture)
    {
        if (texture is not null) texture.Wrap = TextureWrap.Repeat;
        foreach (var renderer in _renderers)
        {
            if (renderer == null || renderer.Material is not { } material) continue;
            material.Set(GetMaterialColorReference(), color);
            material.Set(GetMaterialTextureReference(), texture);
        }
    }
}
