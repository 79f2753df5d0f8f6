namespace Kestry.Vellox.Activities;

/// <summary>How things move that wait to be picked up, and that are.</summary>
internal static class CollectibleMotion
{
    private static readonly int s_glowIntensity = Material.PropertyId("_GlowIntensity");

    /// <summary>Up and down without end, from the height at which it is.</summary>
    /// <param name="duration">Seconds for both.</param>
    public static Tween Hover(Transform moved, float height, float duration) =>
        moved.MoveLocalTo(1, moved.LocalPosition.Y + height, duration / 2).Ease(Ease.InOutSine).Loops(-1, LoopKind.Yoyo);

    /// <summary>A flash, in which the thing is gone. It can be played again.</summary>
    public static Sequence Vanish(Renderer? body)
    {
        var vanish = new Sequence();
        vanish.Insert(0, Tweens.Value(0, 1, 0.25f, glow => SetGlow(body, glow)));
        if (body != null && body.Material is { } material) vanish.Insert(0.3f, material.FadeTo(0, 0.2f));
        vanish.InsertCallback(0.35f, () => Show(body, false));
        vanish.KeepWhenDone();
        return vanish;
    }

    /// <summary>As it was before.</summary>
    public static void Restore(Renderer? body)
    {
        SetGlow(body, 0);
        if (body != null && body.Material is { } material) material.Color = material.Color.WithAlpha(1);
    }

    public static void Show(Renderer? body, bool isVisible)
    {
        if (body != null) body.Object.SetActive(isVisible);
    }

    public static void SetGlow(Renderer? body, float glow) => Set(body, s_glowIntensity, glow);

    public static void Set(Renderer? of, int property, float value)
    {
        if (of == null) return;
        foreach (var material in of.Materials) material?.Set(property, value);
    }
}
