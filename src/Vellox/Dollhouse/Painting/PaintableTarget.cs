using Kestry.Core;
using Kestry.Tagging;
using Kestry.Vellox.Telemetry;

namespace Kestry.Vellox.Dollhouse.Painting;

public sealed class PaintableTags(string value) : Tag(value)
{
    public static readonly PaintableTags DollhousePaintableSurface = new("DollhousePaintableSurface");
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

    private Color _defaultColor = Color.White;
    private Texture? _activeTexture, _defaultTexture;
    private Handle<Texture>? _pattern;                       // of what was chosen last, so that it stays loaded

    /// <summary>It wears another pattern than the one with which it was made.</summary>
    public bool IsPainted => _activeTexture is not null && !ReferenceEquals(_activeTexture, _defaultTexture);

    /// <summary>What is stored of it.</summary>
    protected abstract AssetReference? Paint { get; set; }

    protected override void OnWake()
    {
        if (_renderers.Length == 0 && Get<Renderer>() is { } beside) _renderers = [beside];
        if (_renderers.Length == 0) Log.Error($"{Name}: Could not find a renderer for this PaintableTarget");
        else if (_renderers[0].SharedMaterial is { } made)
        {
            _defaultColor = made.Get<Color>(ColorProperty);
            _activeTexture = _defaultTexture = made.Get<Texture>(TextureProperty);
        }
        PaintableTags.DollhousePaintableSurface.Add(this);
    }

    protected override void OnDestroyed()
    {
        PaintableTags.DollhousePaintableSurface.Remove(this);
        _pattern?.Release();
    }

    private int ColorProperty => _targetTexture == TargetTexture.MainTexture ? s_color : s_tilingColor;
    private int TextureProperty => _targetTexture == TargetTexture.MainTexture ? s_mainTex : s_tilingTex;

    // ---- What the child chooses ----

    public void SetPattern(Texture pattern, AssetReference reference)
    {
        Paint = reference;
        Keep(reference);
        Wear(pattern);
    }

    public void ClearPaint()
    {
        Paint = null;
        Keep(null);
        _activeTexture = _defaultTexture;
        ClearPreview();
    }

    /// <summary>Shows what is stored of it, once that has come. What the child chooses meanwhile holds.</summary>
    protected void ShowStoredPaint()
    {
        if (Paint is not { KeyIsValid: true } stored) return;
        var pattern = Keep(stored)!;
        pattern.Completed += done =>
        {
            if (!IsMissing(this) && ReferenceEquals(_pattern, done) && done.Result is { } texture) Wear(texture);
        };
    }

    private Handle<Texture>? Keep(AssetReference? reference)
    {
        var before = _pattern;
        _pattern = reference is { KeyIsValid: true } ? Content.Load<Texture>(reference) : null;
        before?.Release();
        return _pattern;
    }

    private void Wear(Texture pattern)
    {
        _activeTexture = pattern;
        ClearPreview();
        CoreServices.Get<TelemetryService>()?.IncrementIntValue(TelemetryService.TOTAL_NB_TEXTURE_PLACED);
    }

    // ---- What is seen ----

    public void PreviewPattern(Texture pattern) => UpdateRenderer(pattern);
    public void ClearPreview() => UpdateRenderer(_activeTexture);

    private void UpdateRenderer(Texture? texture)
    {
        if (texture is not null) texture.Wrap = TextureWrap.Repeat;
        foreach (var renderer in _renderers)
        {
            if (renderer == null || renderer.Material is not { } own) continue;
            own.Set(ColorProperty, _defaultColor);
            own.Set(TextureProperty, texture);
        }
    }
}
