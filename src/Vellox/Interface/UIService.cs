using Kestry.Core;
using Kestry.UI;

namespace Kestry.Vellox.UI;

/// <summary>
/// What lies over a place: its elements by id, the parts of the screen that they take up, and what a finished quest hands to the scene that
/// pays for it. It lives as long as the place.
/// </summary>
public sealed class UIService : IUIService, IDisposable
{
    private sealed record GatherOutroValues(int GatheredAmount, Image? ItemIcon, Text? AmountText, AudioClip? GatherTallySFX);

    private readonly Kestry.UI.UIService _service = new();
    private readonly Dictionary<string, Rect> _occupiedSpaces = new(StringComparer.Ordinal);
    private GatherOutroValues? _gatherOutroValues;
    private bool _isAllHidden;

    /// <summary>As under the map: marks, which come and go by themselves, stay away, too.</summary>
    public static bool IsAllHidden => CoreServices.Get<IUIService>() is UIService { _isAllHidden: true };

    public void Dispose()
    {
        _occupiedSpaces.Clear();
        _service.Dispose();
    }

    // ---- Elements ----

    public void Add(IUIElement element) => _service.Add(element);
    public IUIElement? Get(string id) => _service.Get(id);
    public List<IUIElement> GetAllRegisteredElements() => _service.GetAllRegisteredElements();
    public void Hide(IUIElement element) => _service.Hide(element);
    public void Hide(IList<IUIElement> elements) => _service.Hide(elements);
    public void HideAllExcept(IList<IUIElement> exceptions) => _service.HideAllExcept(exceptions);
    public void Remove(IUIElement element) => _service.Remove(element);
    public void Show(IUIElement element) => _service.Show(element);
    public void Show(IList<IUIElement> elements) => _service.Show(elements);

    public void HideAll()
    {
        _isAllHidden = true;
        _service.HideAll();
    }

    public void ShowAll()
    {
        _isAllHidden = false;
        _service.ShowAll();
    }

    // ---- Room on the screen: the game keeps rectangles in the interface camera's world, not the framework's reservations ----

    public void Add(IScreenSpaceReservation reservation) { }
    public void Remove(IScreenSpaceReservation reservation) { }
    public IEnumerable<IScreenSpaceReservation> GetScreenSpaceReservations() => [];

    public void SetOccupiedSpace(string key, Rect area) => _occupiedSpaces[key] = area;
    public void RemoveOccupiedSpace(string key) => _occupiedSpaces.Remove(key);
    public List<Rect> GetOccupiedSpaces() => [.. _occupiedSpaces.Values];
    /// <summary>The same, for those who look each frame.</summary>
    internal Dictionary<string, Rect>.ValueCollection OccupiedSpaces => _occupiedSpaces.Values;

    // ---- From the end of a gathering to the scene after it ----

    public void SetGatherOutroValues(int gatheredAmount, Image? itemIcon, Text? amountText, AudioClip? gatherSFX) =>
        _gatherOutroValues = new(gatheredAmount, itemIcon, amountText, gatherSFX);

    public int GetGatherOutroGatheredAmount() => _gatherOutroValues?.GatheredAmount ?? 0;
    public Image? GetGatherOutroItemIcon() => _gatherOutroValues?.ItemIcon;
    public Text? GetGatherOutroAmountText() => _gatherOutroValues?.AmountText;
    public AudioClip? GetGatherOutroGatherTallySFX() => _gatherOutroValues?.GatherTallySFX;
}
