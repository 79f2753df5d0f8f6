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

/// <summary>A part of the UI that game code shows and hides by its ID.</summary>
public interface IUIElement : IHideable, IShowable
{
    string ID { get; }
}

/// <summary>Reports that an area of the screen is occupied, so that other UI can avoid it.</summary>
public interface IScreenSpaceReservation
{
    Rect Area { get; }
    string ID { get; }
}
