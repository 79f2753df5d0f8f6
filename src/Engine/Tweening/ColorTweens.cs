namespace Engine;

/// <summary>Tweens that change the colour of a material, or the opacity of a material, a sprite or a text.</summary>
public static class ColorTweens
{
    public static Tween ColorTo(this Material material, Color to, float seconds, string property = "_Color") =>
        new ValueTween(
            material,
            seconds,
            () => material.Get<Color>(property).AsVector,
            v => material.Set(property, Color.From(v)),
            to.AsVector);

    public static Tween FadeTo(this Material material, float alpha, float seconds, string property = "_Color") =>
        new ValueTween(material, seconds, () => material.Get<Color>(property).A,
            v => material.Set(property, material.Get<Color>(property).WithAlpha(v)), alpha);

    public static Tween FadeTo(this SpriteRenderer sprite, float alpha, float seconds) =>
        new ValueTween(sprite, seconds, () => sprite.Color.A, v => sprite.Color = sprite.Color.WithAlpha(v), alpha);

    public static Tween FadeTo(this TextMesh text, float alpha, float seconds) =>
        new ValueTween(text, seconds, () => text.Color.A, v => text.Color = text.Color.WithAlpha(v), alpha);
}
