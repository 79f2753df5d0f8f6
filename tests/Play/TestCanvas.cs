namespace Engine;

/// <summary>A canvas that covers the screen, with an event system and simulated input.</summary>
public sealed class TestCanvas : IDisposable
{
    public TestCanvas()
    {
        Canvas = Objects.New("Screen", layoutRectangle: true).Add<Canvas>();
        Canvas.Mode = RenderMode.ScreenOverlay;
        Canvas.Object.Add<CanvasRaycaster>();
        System = Objects.New("Events").Add<EventSystem>();
    }

    public Play Play { get; } = new();
    public Hand Hand => Play.Hand;
    public Canvas Canvas { get; }
    public EventSystem System { get; }

    /// <summary>
    /// Creates a UI element. Its position is relative to the lower left corner of the parent or, without a parent, of
    /// the screen.
    /// </summary>
    public T New<T>(string name, float x, float y, float width, float height, Transform? parent = null)
        where T : Component, new()
    {
        var rect = (LayoutRect)Objects.New(name, parent ?? Canvas.Transform, layoutRectangle: true).Transform;
        rect.Pivot = Vector2.Zero;
        rect.Set(Vector2.Zero, Vector2.Zero, new(x, y), new(width, height));
        if (!typeof(T).IsSubclassOf(typeof(Graphic))) rect.Object.Add<Image>();
        var component = rect.Object.Add<T>();
        rect.Object.Get<Image>()?.Color = Color.White;      // white, to be visible without a texture
        return component;
    }

    public void Tap(Component widget) => Hand.Tap(Play.PointOf(widget.Object));

    public void Dispose() => Play.Dispose();
}
