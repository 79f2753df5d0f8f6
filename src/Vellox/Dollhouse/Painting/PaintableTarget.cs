using Kestry.Core;
using Kestry.Tagging;
using Kestry.Vellox.Telemetry;

namespace Kestry.Vellox.Dollhouse.Painting;

public sealed class PaintableTags(string value) : Tag(value)
{
    public static readonly PaintableTags DollhousePaintableSurface = new("DollhousePaintableSurface");
}

/// <summary>Remembers its pattern by its asset, and shows it again when it comes back.</summary>
public interface IPaintable
{
    void AssignPaintTextureAssetReference(AssetReference? assetReference);
    void OnPaintTextureLoaded(Handle<Texture> asyncOperationHandle);
    void SetPaintByAssetReference(AssetReference? assetReference, bool applyTexture);
}

/// <summary>
/// Something that takes a pattern: a wall, the floor, the cloth of a sofa. It shows one while the brush is over it, keeps the one that was chosen, and
/// can be as it was made again.
/// </summary>
public abstract class PaintableTarget : Component
{
    public enum TargetTexture { MainTexture, TilingTexture }

    private static readonly int s_color = Material.PropertyId("_Color"), s_mainTex = Material.PropertyId("_MainTex");
    private static readonly int s_tilingColor = Material.PropertyId("_TilingColor"), s_tilingTex = Material.PropertyId("_TilingTex");

    /// <summary>Otherwise the one beside it.</summary>
    [Authored] private Renderer[] _renderers = [];
    [Authored] private TargetTexture _targetTexture = TargetTexture.TilingTexture;

    private Color _activeColor = Color.White, _defaultColor = Color.White;
    private Texture? _activeTexture, _defaultTexture;
    private Handle<Texture>? _pattern;                       // of what was chosen last, so that it stays loaded
    private bool _isInitialized;

    /// <summary>It wears another pattern than the one with which it was made.</summary>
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

    /// <summary>Looks how it was made. Whoever paints it before it wakes begins with this.</summary>
    public void Initialize()
    {
        if (_isInitialized) return;
        _isInitialized = true;
        if (_renderers.Length == 0 && Get<Renderer>() is { } beside) _renderers = [beside];
        if (_renderers.Length == 0) Log.Error($"{Name}: Could not find a renderer for this PaintableTarget");
        else if (_renderers[0].SharedMaterial is { } made)
        {
            _activeColor = _defaultColor = made.Get<Color>(GetMaterialColorReference());
            _activeTexture = _defaultTexture = made.Get<Texture>(GetMaterialTextureReference());
        }
    }

    /// <summary>Which properties of its materials are painted.</summary>
    public int GetMaterialColorReference() => _targetTexture == TargetTexture.MainTexture ? s_color : s_tilingColor;
    public int GetMaterialTextureReference() => _targetTexture == TargetTexture.MainTexture ? s_mainTex : s_tilingTex;

    // ---- What the child chooses ----

    /// <param name="assetReference">None for a pattern that is stored already.</param>
    public virtual void SetPattern(Texture pattern, AssetReference? assetReference)
    {
        Initialize();
        if (assetReference is not null) Keep(assetReference);
        (_activeColor, _activeTexture) = (_defaultColor, pattern);
        UpdatePaint();
        CoreServices.Get<TelemetryService>()?.IncrementIntValue(TelemetryService.TOTAL_NB_TEXTURE_PLACED);
    }

    public virtual void ClearPaint()
    {
        Keep(null);
        (_activeColor, _activeTexture) = (_defaultColor, _defaultTexture);
        UpdatePaint();
    }

    /// <summary>Fetches a pattern to be set. When the child chooses another one meanwhile, nobody hears of it.</summary>
    internal void Fetch(AssetReference? reference, Action<Handle<Texture>> fetched)
    {
        if (Keep(reference) is not { } pattern) return;
        pattern.Completed += done =>
        {
            if (!IsMissing(this) && ReferenceEquals(_pattern, done)) fetched(done);
        };
    }

    private Handle<Texture>? Keep(AssetReference? reference)
    {
        var before = _pattern;
        _pattern = reference is { KeyIsValid: true } ? Content.Load<Texture>(reference) : null;
        before?.Release();
        return _pattern;
    }

    // ---- What is seen ----

    public void PreviewPattern(Texture pattern) => UpdateRenderer(_defaultColor, pattern);
    public void ClearPreview() => UpdatePaint();
    public void UpdatePaint() => UpdateRenderer(_activeColor, _activeTexture);

    public void UpdateRenderer(Color color, Texture? texture)
    {
        if (texture is not null) texture.Wrap = TextureWrap.Repeat;
        foreach (var renderer in _renderers)
        {
            if (renderer == null || renderer.Material is not { } own) continue;
            own.Set(GetMaterialColorReference(), color);
            own.Set(GetMaterialTextureReference(), texture);
        }
    }
}
