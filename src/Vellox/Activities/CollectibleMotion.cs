namespace Kestry.Vellox.Activities;

/// <summary>How things move that wait to be picked up, and that are.</summary>
internal static class CollectibleMotion
{
    private static readonly int s_glowIntensity = Material.PropertyId("_GlowIntensity"), s_whiteRatio = Material.PropertyId("_WhiteRatio"), s_alphaScale = Material.PropertyId("_AlphaScale");

    /// <summary>Up and down without end, from the height at which it is.</summary>
    /// <param name="duration">Seconds for both.</param>
    public static Tween Hover(Transform moved, float height, float duration) =>
        moved.MoveLocalTo(1, moved.LocalPosition.Y + height, duration / 2).Ease(Ease.InOutSine).Loops(-1, LoopKind.Yoyo);

    /// <summary>A flash, in which the thing is gone. It can be played again.</summary>
    /// <param name="isWhite">It turns white, and does not only shine.</param>
    public static Sequence Vanish(Renderer? body, bool isWhite = false)
    {
        var vanish = new Sequence();
        vanish.Insert(0, Tweens.Value(0, 1, 0.25f, glow => Set(body, isWhite ? s_whiteRatio : s_glowIntensity, glow)));
        if (body != null && body.Material is { } material) vanish.Insert(0.3f, material.FadeTo(0, 0.2f));
        vanish.InsertCallback(0.35f, () => Show(body, false));
        vanish.KeepWhenDone();
        return vanish;
    }

    /// <summary>The light behind it flares up and closes.</summary>
    /// <param name="scale">Of the halo as long as it waits.</param>
    public static void VanishHalo(Sequence vanish, Renderer? halo, Vector3 scale)
    {
        if (halo == null) return;
        vanish.Insert(0, Tweens.Value(1, 1.3f, 0.1f, Shine)).Insert(0.3f, Tweens.Value(1.3f, 0.3f, 0.2f, Shine));
        vanish.Insert(0, halo.Transform.ScaleTo(scale * new Vector3(1.1f, 1.1f, 1), 0.1f)).Insert(0.1f, halo.Transform.ScaleTo(2, scale.Z * 5, 0.2f));
        vanish.Insert(0.3f, halo.Transform.ScaleTo(0, 0, 0.3f)).Insert(0.3f, halo.Transform.ScaleTo(1, 0, 0.3f));

        void Shine(float scale) => SetHaloAlphaScale(halo, scale);
    }

    public static void SetHaloAlphaScale(Renderer? halo, float scale) => Set(halo, s_alphaScale, scale);

    /// <summary>As it was before.</summary>
    public static void Restore(Renderer? body, bool isWhite = false)
    {
        Set(body, isWhite ? s_whiteRatio : s_glowIntensity, 0);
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
