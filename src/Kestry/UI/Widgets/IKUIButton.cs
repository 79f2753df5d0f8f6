namespace Kestry.UI;

/// <summary>Marks the widgets of the framework.</summary>
public interface IKUIElement;

/// <summary>Something that can be pressed. Each event tells who raised it.</summary>
public interface IKUIButton
{
    event Action<IKUIButton>? Deselected;
    event Action<IKUIButton>? Pressed;
    /// <summary>A completed tap.</summary>
    event Action<IKUIButton>? Released;
    event Action<IKUIButton>? Selected;
}
