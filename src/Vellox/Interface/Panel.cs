using Kestry.UI;

namespace Kestry.Vellox.UI;

/// <summary>A part of the UI that is shown and hidden as a whole.</summary>
public sealed class Panel : UIElementBehaviour;

/// <summary>A small marker for something new. It is only visible while there is something new.</summary>
public abstract class Badge : ConditionalElementBehaviour;

/// <summary>A UI element without graphics of its own. Raises events when it is clicked, shown or hidden.</summary>
public sealed class Button : Component, IUIElement
{
    [Authored] public string ID { get; set; } = "";

    public event Action<IHideable>? Hidden;
    public event Action<IShowable>? Shown;
    public event Action<Button>? Clicked;

    public void Show() => Guard.Raise(Shown, this);
    public void Hide() => Guard.Raise(Hidden, this);
    public void OnClicked() => Guard.Raise(Clicked, this);
}
