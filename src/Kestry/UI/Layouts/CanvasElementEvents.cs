namespace Kestry.UI;

/// <summary>Tells when the layout of the canvas has passed, for whoever depends on sizes.</summary>
public class CanvasElementEvents : Component, ICanvasElement
{
    public event Action? GraphicUpdateCompleted;
    public event Action? LayoutCompleted;
    public event Action? Rebuilt;

    /// <summary>Lays out its own rectangle at once, and asks for another pass.</summary>
    public void ForceRebuild()
    {
        if (Transform is LayoutRect rect) Layout.RebuildNow(rect);
        CanvasElements.RegisterForLayout(this);
    }

    protected override void OnEnabled() => CanvasElements.RegisterForLayout(this);
    protected override void OnDisabled() => CanvasElements.Unregister(this);

    void ICanvasElement.Rebuild(CanvasPass pass) => Guard.Raise(Rebuilt);
    void ICanvasElement.LayoutComplete() => Guard.Raise(LayoutCompleted);
    void ICanvasElement.GraphicUpdateComplete() => Guard.Raise(GraphicUpdateCompleted);
}
