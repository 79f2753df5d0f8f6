namespace Engine;

/// <summary>Where on the screen the player sees a widget or the picture of a thing; a mere mark has no size. In pixels from the lower left corner.</summary>
public readonly record struct ScreenBounds(Vector2 Middle, float Size)
{
    /// <summary>Null when no camera looks its way.</summary>
    public static ScreenBounds? Of(SceneObject o)
    {
        var canvas = o.InParents<Canvas>()?.Root;
        var (middle, corner) = o.Transform is LayoutRect rect ? (rect.ToWorld(new(rect.Rect.Center, 0)), rect.ToWorld(new(rect.Rect.Max, 0)))
            : o.InChildren<Renderer>()?.WorldBounds is { } bounds ? (bounds.Center, bounds.Max)
            : (o.Transform.Position, o.Transform.Position);
        if (canvas is { Mode: RenderMode.ScreenOverlay }) return new(middle.XY(), Vector2.Distance(middle.XY(), corner.XY()) * 2);
        if ((canvas?.Camera ?? CameraOf((canvas ?? o.InChildren<Renderer>())?.Object.Layer ?? o.Layer, middle) ?? Camera.Main) is not { } camera || camera.WorldToScreen(middle) is not { Z: > 0 } seen) return null;
        return new(seen.XY(), Vector3.Distance(middle, corner) * 2 * camera.PixelsPerUnitAt(middle));
    }

    /// <summary>The last one that draws it.</summary>
    private static Camera? CameraOf(int layer, Vector3 place)
    {
        for (int i = Camera.All.Count - 1; i >= 0; i--)
            if (Camera.All[i] is var camera && camera.CullingMask.Has(layer) && camera.WorldToViewport(place) is { X: >= 0 and <= 1, Y: >= 0 and <= 1, Z: > 0 } seen && seen.Z < camera.Far) return camera;
        return null;
    }
}
