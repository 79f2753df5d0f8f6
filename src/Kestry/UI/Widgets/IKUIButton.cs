namespace Kestry.UI;

/// <summary>Marks the widgets of the framework.</summary>
public interface IKUIElement;

/// <summary>A widget that can be pressed. Each event passes the button that raised it.</summary>
public interface IKUIButton
{
    event Action<IKUIButton>? Deselected;
    event Action<IKUIButton>? Pressed;
    /// <summary>Raised after a completed tap.</summary>
    event Action<IKUIButton>? Released;
    event Action<IKUIButton>? Selected;
}
