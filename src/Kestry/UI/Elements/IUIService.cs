namespace Kestry.UI;

/// <summary>The elements that are on the screen, and the room that they take up.</summary>
public interface IUIService
{
    void Add(IUIElement element);
    void Add(IScreenSpaceReservation reservation);
    IUIElement? Get(string id);
    List<IUIElement> GetAllRegisteredElements();
    IEnumerable<IScreenSpaceReservation> GetScreenSpaceReservations();
    void Hide(IUIElement element);
    void Hide(IList<IUIElement> elements);
    void HideAll();
    void HideAllExcept(IList<IUIElement> exceptions);
    void Remove(IUIElement element);
    void Remove(IScreenSpaceReservation reservation);
    void Show(IUIElement element);
    void Show(IList<IUIElement> elements);
    void ShowAll();
}
