namespace Engine;

/// <summary>
/// Reads and writes the colour of an object, whichever component holds it: a canvas group, a graphic, a sprite, a text
/// or a renderer.
/// </summary>
internal sealed class Colored(Component carrier)
{
    public Component Carrier => carrier;

    public static Colored? Of(SceneObject o)
    {
        var carrier = o.Get<CanvasGroup>() ?? (Component?)o.Get<Graphic>() ?? o.Get<Renderer>();
        return carrier is null ? null : new(carrier);
    }

    /// <summary>A canvas group has only an alpha: its colour is always white.</summary>
    public Color Color
    {
        get => carrier switch
        {
            CanvasGroup group => Color.White.WithAlpha(group.Alpha),
            Graphic graphic => graphic.Color,
            SpriteRenderer sprite => sprite.Color,
            TextMesh text => text.Color,
            Renderer renderer => renderer.Material?.Color ?? Color.White,
            _ => Color.White
        };
        set
        {
            if (carrier is CanvasGroup group) group.Alpha = value.A;
            else if (carrier is Graphic graphic) graphic.Color = value;
            else if (carrier is SpriteRenderer sprite) sprite.Color = value;
            else if (carrier is TextMesh text) text.Color = value;
            else if (carrier is Renderer renderer)
                foreach (var material in renderer.Materials) material.Color = value;
        }
    }

    public float Alpha
    {
        get => Color.A;
        set
        {
            if (carrier is Graphic graphic) graphic.Alpha = value;
            else Color = Color.WithAlpha(value);
        }
    }
}
