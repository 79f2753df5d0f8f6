namespace Engine;

/// <summary>
/// Centre and diagonal of a UI element or a rendered object on the screen, in pixels from the lower left corner. The
/// size of an object without a renderer is 0.
/// </summary>
public readonly record struct ScreenBounds(Vector2 Middle, float Size)
{
    /// <summary>Returns the bounds of an object.</summary>
    /// <remarks>Null if no camera shows the object, or if it is behind the camera.</remarks>
    public static ScreenBounds? Of(SceneObject o)
    {
        var canvas = o.InParents<Canvas>()?.Root;
        var (middle, corner) = MeasureInWorld(o);
        if (canvas is { Mode: RenderMode.ScreenOverlay })
            return new(middle.XY(), Vector2.Distance(middle.XY(), corner.XY()) * 2);
        var camera = canvas?.Camera;
        if (camera is null)
        {
            var renderer = canvas ?? o.InChildren<Renderer>();
            camera = FindCamera(renderer?.Object.Layer ?? o.Layer, middle) ?? Camera.Main;
        }
        if (camera is null || camera.WorldToScreen(middle) is not { Z: > 0 } screenPosition) return null;
        return new(screenPosition.XY(), Vector3.Distance(middle, corner) * 2 * camera.PixelsPerUnitAt(middle));
    }

    private static (Vector3 Middle, Vector3 Corner) MeasureInWorld(SceneObject o)
    {
        if (o.Transform is LayoutRect rect)
            return (rect.ToWorld(new(rect.Rect.Center, 0)), rect.ToWorld(new(rect.Rect.Max, 0)));
        if (o.InChildren<Renderer>()?.WorldBounds is { } bounds) return (bounds.Center, bounds.Max);
        return (o.Transform.Position, o.Transform.Position);
    }

    /// <summary>Returns the last camera that draws a layer and has this position in view.</summary>
    private static Camera? FindCamera(int layer, Vector3 position)
    {
        for (int i = Camera.All.Count - 1; i >= 0; i--)
        {
            var camera = Camera.All[i];
            if (!camera.CullingMask.Has(layer)) continue;
            var point = camera.WorldToViewport(position);
            if (point is { X: >= 0 and <= 1, Y: >= 0 and <= 1, Z: > 0 } && point.Z < camera.Far) return camera;
        }
        return null;
    }
}
