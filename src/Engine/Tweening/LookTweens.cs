namespace Engine;

/// <summary>Tweens of colours.</summary>
public static class LookTweens
{
    public static Tween ColorTo(this Material material, Color to, float seconds, string property = "_Color") =>
        new ValueTween(material, seconds, () => material.Get<Color>(property).AsVector, v => material.Set(property, Color.From(v)), to.AsVector);
    public static Tween FadeTo(this Material material, float alpha, float seconds, string property = "_Color") =>
        new ValueTween(material, seconds, () => new(material.Get<Color>(property).A), v => material.Set(property, material.Get<Color>(property).WithAlpha(v.X)), new(alpha));

    public static Tween ColorTo(this Graphic graphic, Color to, float seconds) =>
        new ValueTween(graphic, seconds, () => graphic.Color.AsVector, v => graphic.Color = Color.From(v), to.AsVector);
    public static Tween FadeTo(this Graphic graphic, float alpha, float seconds) =>
        new ValueTween(graphic, seconds, () => new(graphic.Color.A), v => graphic.Color = graphic.Color.WithAlpha(v.X), new(alpha));

    public static Tween ColorTo(this SpriteRenderer sprite, Color to, float seconds) =>
        new ValueTween(sprite, seconds, () => sprite.Color.AsVector, v => sprite.Color = Color.From(v), to.AsVector);
    public static Tween FadeTo(this SpriteRenderer sprite, float alpha, float seconds) =>
        new ValueTween(sprite, seconds, () => new(sprite.Color.A), v => sprite.Color = sprite.Color.WithAlpha(v.X), new(alpha));

    public static Tween ColorTo(this TextMesh text, Color to, float seconds) =>
        new ValueTween(text, seconds, () => text.Color.AsVector, v => text.Color = Color.From(v), to.AsVector);
    public static Tween FadeTo(this TextMesh text, float alpha, float seconds) =>
        new ValueTween(text, seconds, () => new(text.Color.A), v => text.Color = text.Color.WithAlpha(v.X), new(alpha));

    public static Tween FadeTo(this CanvasGroup group, float alpha, float seconds) =>
        new ValueTween(group, seconds, () => new(group.Alpha), v => group.Alpha = v.X, new(alpha));
}
