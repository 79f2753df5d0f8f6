namespace Kestry.UI;

/// <summary>Raises events when the canvas has completed its layout, for code that needs the resulting sizes.</summary>
public class CanvasElementEvents : Component, ICanvasElement
{
    public event Action? GraphicUpdateCompleted;
    public event Action? LayoutCompleted;
    public event Action? Rebuilt;

    /// <summary>Updates the layout of this object immediately.</summary>
    /// <remarks><see cref="LayoutCompleted"/> and the other events follow in the next layout pass.</remarks>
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
