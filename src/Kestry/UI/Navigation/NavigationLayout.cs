namespace Kestry.UI;

/// <summary>Links the controls of a view, so that the arrow keys move from one to another.</summary>
/// <remarks>
/// Updates the links whenever the layout has changed. If no control is selected when the player presses a key, selects
/// the last one that was, or the first one of the view.
/// </remarks>
public abstract class NavigationLayout : Component
{
    private Selectable? _lastSelected;

    protected CanvasElementEvents? CanvasElementEvents { get; private set; }

    protected override void OnDestroyed() => ClearCanvasElementEvents();

    protected override void LateUpdate()
    {
        if (EventSystem.Current is not { } system) return;
        if (system.Selected is null && !InputModule.IsKeyboardUsed) return;
        if (Object.InParents<KUIView>() is not { } view) return;
        if (!system.Transform.IsChildOf(view.Transform)) return;                 // another view covers this one
        if (system.Selected is { } selected) _lastSelected = selected.Get<Selectable>();
        else system.Select(FindStart(view)?.Object);
    }

    private Selectable? FindStart(KUIView view)
    {
        if (_lastSelected != null && CanSelect(_lastSelected)) return _lastSelected;
        var controls = view.Object.AllInChildren<Selectable>();
        return Array.Find(controls, static control => control is ISubmitHandler && CanSelect(control));

        static bool CanSelect(Selectable control) =>
            control.IsActiveAndEnabled && control.IsInteractable() && control.Navigation.Mode != NavigationMode.None;
    }

    public abstract void UpdateNavigationLinks();

    public virtual void Initialize(CanvasElementEvents events)
    {
        ClearCanvasElementEvents();
        CanvasElementEvents = events;
        UpdateNavigationLinks();
        SetupCanvasElementEvents();
    }

    public void SetupCanvasElementEvents()
    {
        if (CanvasElementEvents == null) return;
        CanvasElementEvents.LayoutCompleted += UpdateNavigationLinks;
        CanvasElementEvents.Rebuilt += UpdateNavigationLinks;
    }

    public void ClearCanvasElementEvents()
    {
        if (CanvasElementEvents is null) return;
        CanvasElementEvents.LayoutCompleted -= UpdateNavigationLinks;
        CanvasElementEvents.Rebuilt -= UpdateNavigationLinks;
        CanvasElementEvents = null;
    }
}

/// <summary>Links the buttons of a dialog with each other, and all of them with the close button above.</summary>
public class DialogNavigationLayout : NavigationLayout
{
    [Authored] private NavigationGroup? _buttonNavigationGroup = null;
    [Authored] private Selectable? _closeButton = null;

    public override void UpdateNavigationLinks()
    {
        if (_buttonNavigationGroup == null) return;
        _buttonNavigationGroup.UpdateNavigationLinks();
        if (_closeButton == null) return;
        var links = _closeButton.Navigation.Clone();
        links.Mode = NavigationMode.Explicit;
        links.Down = _closeButton.FindNearestSelectable(_buttonNavigationGroup.Selectables);
        _closeButton.Navigation = links;
        foreach (var selectable in _buttonNavigationGroup.Selectables)
        {
            var own = selectable.Navigation.Clone();
            own.Up = _closeButton;
            selectable.Navigation = own;
        }
    }
}
