using Kestry.Utilities;

namespace Kestry.Vellox.Rendering;

/// <summary>
/// Makes an object partly transparent, and opaque again. Only copies of its materials change, because other objects may
/// use the same materials.
/// </summary>
public sealed class RendererFader : Component, IDisposable
{
    private const int TransparentQueue = 3000, OpaqueQueue = 2000, LastOpaque = 2450;

    [Authored] private float _duration = 0.5f;
    [Authored] private float _minAlpha = 0.2f;
    [Authored] private SceneObject?[]? _deactivatedOnFade = null;
    /// <summary>If null, all renderers below this object are used.</summary>
    [Authored] private Renderer?[]? _renderers = null;

    private readonly InstanceCache<Material> _cache = new();
    private float _alpha = 1;
    private Tween? _fade;

    protected override void OnWake() => _renderers ??= Object.AllInChildren<Renderer>(inactive: true);
    protected override void OnDestroyed() => Dispose();

    public void Dispose()
    {
        if (_renderers is null) return;
        RestoreMaterials();
        _cache.Dispose();
        _renderers = null;
    }

    public void FadeOut()
    {
        if (_renderers is null) return;
        if (_deactivatedOnFade is not null) SetActive(_deactivatedOnFade, false);
        InstanceMaterials(_cache, _renderers);
        FadeTo(_minAlpha);
    }

    public void FadeIn()
    {
        if (_renderers is null) return;
        if (_deactivatedOnFade is not null) SetActive(_deactivatedOnFade, true);
        FadeTo(1).OnComplete(RestoreMaterials);
    }

    private Tween FadeTo(float alpha)
    {
        _fade?.Kill();
        return _fade = Tweens.Value(GetAlpha, SetAlpha, alpha, _duration).Target(this).Late();
    }

    public float GetAlpha() => _alpha;

    public void SetAlpha(float alpha)
    {
        _alpha = alpha;
        foreach (var material in _cache.Instances) material.Color = material.Color.WithAlpha(alpha);
    }

    /// <summary>Makes the object opaque immediately, even during a fade.</summary>
    public void RestoreMaterials()
    {
        _fade?.Kill();
        SetAlpha(1);
        RestoreMaterials(_cache, _renderers ?? []);
    }

    // ---- Materials ----

    public static void SetActive(IEnumerable<SceneObject?> gameObjects, bool isActive)
    {
        ArgumentNullException.ThrowIfNull(gameObjects);
        foreach (var o in gameObjects)
            if (o != null) o.SetActive(isActive);
    }

    public static void InstanceMaterials(InstanceCache<Material> cache, IEnumerable<Renderer?> renderers)
    {
        ArgumentNullException.ThrowIfNull(cache);
        ArgumentNullException.ThrowIfNull(renderers);
        ReplaceMaterials(renderers, material =>
        {
            if (cache.GetAsset(material) is not null) return material;         // the material is already a copy
            var copy = cache.GetInstance(material);
            SetTransparent(copy, true);
            return copy;
        });
    }

    public static void RestoreMaterials(InstanceCache<Material> cache, IEnumerable<Renderer?> renderers)
    {
        ArgumentNullException.ThrowIfNull(cache);
        ArgumentNullException.ThrowIfNull(renderers);
        ReplaceMaterials(renderers, material => cache.GetAsset(material) ?? material);
    }

    private static void ReplaceMaterials(IEnumerable<Renderer?> renderers, Func<Material, Material> getReplacement)
    {
        foreach (var renderer in renderers)
            if (renderer != null) renderer.SharedMaterials = [.. renderer.SharedMaterials.Select(getReplacement)];
    }

    public static void SetTransparent(Material material, bool isTransparent)
    {
        ArgumentNullException.ThrowIfNull(material);
        material.RenderTypeTag = isTransparent ? "Transparent" : "Opaque";
        // Blend factors: SrcAlpha (5) and OneMinusSrcAlpha (10), or One (1) and Zero (0).
        material.Set("_SourceBlend", isTransparent ? 5 : 1);
        material.Set("_DestinationBlend", isTransparent ? 10 : 0);
        if (isTransparent && material.Queue < LastOpaque) material.Queue = TransparentQueue;
        else if (!isTransparent && material.Queue > LastOpaque) material.Queue = OpaqueQueue;
    }
}
