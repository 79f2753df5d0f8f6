namespace Kestry.UI;

/// <summary>
/// The registry of UI elements, which can show or hide all of them at once. The owner of an element has to add and
/// remove it.
/// </summary>
/// <remarks>
/// If an element throws an exception, or was destroyed without being removed, all other elements are still shown or
/// hidden.
/// </remarks>
public sealed class UIService : IUIService, IDisposable
{
    private readonly List<IUIElement?> _elements = [];
    private readonly Dictionary<string, IScreenSpaceReservation> _screenSpaceReservations =
        new(StringComparer.OrdinalIgnoreCase);

    public void Dispose()
    {
        _elements.Clear();
        _screenSpaceReservations.Clear();
    }

    // ---- Elements ----

    public void Add(IUIElement element)
    {
        ArgumentNullException.ThrowIfNull(element);
        _elements.Add(element);
    }

    public void Remove(IUIElement element)
    {
        ArgumentNullException.ThrowIfNull(element);
        _elements.Remove(element);
    }

    /// <summary>Ignores case. Returns the first match, or null if there is none.</summary>
    public IUIElement? Get(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        return _elements.Find(element =>
            !EngineObject.IsMissing(element) && string.Equals(element.ID, id, StringComparison.OrdinalIgnoreCase));
    }

    public List<IUIElement> GetAllRegisteredElements() => [.. _elements.OfType<IUIElement>()];

    // ---- Show and hide: event handlers may add and remove elements meanwhile ----

    public void Show(IUIElement element)
    {
        ArgumentNullException.ThrowIfNull(element);
        element.Show();
    }

    public void Show(IList<IUIElement> elements)
    {
        ArgumentNullException.ThrowIfNull(elements);
        Guard.CallEach(elements, static element => element.Show());
    }

    public void ShowAll() => Guard.CallEach(_elements, static element => element.Show());

    public void Hide(IUIElement element)
    {
        ArgumentNullException.ThrowIfNull(element);
        element.Hide();
    }

    public void Hide(IList<IUIElement> elements)
    {
        ArgumentNullException.ThrowIfNull(elements);
        Guard.CallEach(elements, static element => element.Hide());
    }

    public void HideAll() => Guard.CallEach(_elements, static element => element.Hide());

    public void HideAllExcept(IList<IUIElement> exceptions)
    {
        ArgumentNullException.ThrowIfNull(exceptions);
        Guard.CallEach(_elements.Except(exceptions), static element => element.Hide());
    }

    // ---- Occupied screen areas ----

    public void Add(IScreenSpaceReservation reservation)
    {
        ArgumentNullException.ThrowIfNull(reservation);
        _screenSpaceReservations.Add(reservation.ID, reservation);
    }

    /// <summary>Replaces the reservation with the same ID. If there is none, returns false and adds nothing.</summary>
    public bool RefreshOccupiedSpace(IScreenSpaceReservation reservation)
    {
        ArgumentNullException.ThrowIfNull(reservation);
        if (!_screenSpaceReservations.ContainsKey(reservation.ID)) return false;
        _screenSpaceReservations[reservation.ID] = reservation;
        return true;
    }

    public IEnumerable<IScreenSpaceReservation> GetScreenSpaceReservations() => _screenSpaceReservations.Values;

    public void Remove(IScreenSpaceReservation reservation)
    {
        ArgumentNullException.ThrowIfNull(reservation);
        _screenSpaceReservations.Remove(reservation.ID);
    }
}
