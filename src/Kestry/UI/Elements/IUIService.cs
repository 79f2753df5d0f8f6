namespace Kestry.UI;

/// <summary>Registry of UI elements and of reserved areas of the screen.</summary>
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
