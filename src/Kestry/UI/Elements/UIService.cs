namespace Kestry.UI;

/// <summary>Elements are registered by whoever owns them, who also takes them off. One that has gone without that, or fails, keeps no other from its step.</summary>
public sealed class UIService : IUIService, IDisposable
{
    private readonly List<IUIElement?> _elements = [];
    private readonly Dictionary<string, IScreenSpaceReservation> _screenSpaceReservations = new(StringComparer.OrdinalIgnoreCase);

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

    /// <summary>The first one of that id, in large or small letters.</summary>
    public IUIElement? Get(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        return _elements.Find(element => !EngineObject.IsMissing(element) && string.Equals(element.ID, id, StringComparison.OrdinalIgnoreCase));
    }

    public List<IUIElement> GetAllRegisteredElements() => [.. _elements.OfType<IUIElement>()];

    // ---- Show and hide: who is told may add and remove others ----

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

    // ---- Room on the screen ----

    public void Add(IScreenSpaceReservation reservation)
    {
        ArgumentNullException.ThrowIfNull(reservation);
        _screenSpaceReservations.Add(reservation.ID, reservation);
    }

    /// <summary>False when nothing is known of it; then it is not added.</summary>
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
