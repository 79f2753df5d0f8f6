namespace Kestry.Vellox.Activities;

/// <summary>
/// Animations that different collectable items share, such as cupcakes and the items of gather missions.
/// </summary>
internal static class CollectibleMotion
{
    private static readonly int s_glowIntensity = Material.PropertyId("_GlowIntensity");
    private static readonly int s_whiteRatio = Material.PropertyId("_WhiteRatio");
    private static readonly int s_alphaScale = Material.PropertyId("_AlphaScale");

    /// <summary>Moves up and down in an endless loop, starting at the current height.</summary>
    /// <param name="duration">Seconds for one rise and fall.</param>
    public static Tween Hover(Transform target, float height, float duration)
    {
        var rise = target.MoveLocalTo(1, target.LocalPosition.Y + height, duration / 2);
        return rise.Ease(Ease.InOutSine).Loops(-1, LoopKind.Yoyo);
    }

    /// <summary>Hides an item in a flash of light. The returned animation can be played again.</summary>
    /// <param name="isWhite">If true, the item turns white. If false, it only glows.</param>
    public static Sequence Vanish(Renderer? body, bool isWhite = false)
    {
        var vanish = new Sequence();
        vanish.Insert(0, Tweens.Value(0, 1, 0.25f, glow => Set(body, isWhite ? s_whiteRatio : s_glowIntensity, glow)));
        if (body != null && body.Material is { } material) vanish.Insert(0.3f, material.FadeTo(0, 0.2f));
        vanish.InsertCallback(0.35f, () => Show(body, false));
        vanish.KeepWhenDone();
        return vanish;
    }

    /// <summary>Adds the halo behind the item to the animation: it flares up and shrinks to nothing.</summary>
    /// <param name="scale">Normal scale of the halo.</param>
    public static void VanishHalo(Sequence vanish, Renderer? halo, Vector3 scale)
    {
        if (halo == null) return;
        vanish.Insert(0, Tweens.Value(1, 1.3f, 0.1f, Shine)).Insert(0.3f, Tweens.Value(1.3f, 0.3f, 0.2f, Shine));
        vanish.Insert(0, halo.Transform.ScaleTo(scale * new Vector3(1.1f, 1.1f, 1), 0.1f));
        vanish.Insert(0.1f, halo.Transform.ScaleTo(2, scale.Z * 5, 0.2f));
        vanish.Insert(0.3f, halo.Transform.ScaleTo(0, 0, 0.3f)).Insert(0.3f, halo.Transform.ScaleTo(1, 0, 0.3f));

        void Shine(float scale) => SetHaloAlphaScale(halo, scale);
    }

    public static void SetHaloAlphaScale(Renderer? halo, float scale) => Set(halo, s_alphaScale, scale);

    /// <summary>Resets the colours that <see cref="Vanish"/> has changed. Does not show the item again.</summary>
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

    public static void Set(Renderer? renderer, int property, float value)
    {
        if (renderer == null) return;
        foreach (var material in renderer.Materials) material?.Set(property, value);
    }
}
