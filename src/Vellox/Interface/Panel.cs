using Kestry.UI;

namespace Kestry.Vellox.UI;

/// <summary>A part of the screen that comes and goes as a whole.</summary>
public sealed class Panel : UIElementBehaviour;

/// <summary>A small mark that says that something is new. It shows itself when there is.</summary>
public abstract class Badge : ConditionalElementBehaviour;

/// <summary>Hands a control's click and its showing to whoever listens. It has no looks of its own.</summary>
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
