namespace Kestry.UI;

public interface IShowable
{
    event Action<IShowable>? Shown;
    void Show();
}

public interface IHideable
{
    event Action<IHideable>? Hidden;
    void Hide();
}

/// <summary>Something on the screen that game code shows and hides by its id.</summary>
public interface IUIElement : IHideable, IShowable
{
    string ID { get; }
}

/// <summary>A part of the screen that something takes up.</summary>
public interface IScreenSpaceReservation
{
    Rect Area { get; }
    string ID { get; }
}
