using Kestry.Core;
using Kestry.UI;

namespace Kestry.Vellox.UI;

/// <summary>The UI of a stage: its elements by ID, and the areas of the screen that they cover.</summary>
/// <remarks>The service is disposed with the stage.</remarks>
public sealed class UIService : IUIService, IDisposable
{
    private sealed record GatherOutroValues(
        int GatheredAmount, Image? ItemIcon, Text? AmountText, AudioClip? GatherTallySFX);

    private readonly Kestry.UI.UIService _service = new();
    private readonly Dictionary<string, Rect> _occupiedSpaces = new(StringComparer.Ordinal);
    /// <summary>Set by a gather mission for its final cutscene.</summary>
    private GatherOutroValues? _gatherOutroValues;
    private bool _isAllHidden;

    /// <summary>True while the whole UI is hidden, for example by the map.</summary>
    /// <remarks>Markers are hidden during this time, too.</remarks>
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

    // ---- Occupied areas ----
    // The game uses rectangles in the world space of the UI camera, not the reservations of the framework.

    public void Add(IScreenSpaceReservation reservation) { }
    public void Remove(IScreenSpaceReservation reservation) { }
    public IEnumerable<IScreenSpaceReservation> GetScreenSpaceReservations() => [];

    public void SetOccupiedSpace(string key, Rect area) => _occupiedSpaces[key] = area;
    public void RemoveOccupiedSpace(string key) => _occupiedSpaces.Remove(key);
    public List<Rect> GetOccupiedSpaces() => [.. _occupiedSpaces.Values];
    /// <summary>The same areas as <see cref="GetOccupiedSpaces"/>, but not copied.</summary>
    /// <remarks>For code that runs in each frame.</remarks>
    internal Dictionary<string, Rect>.ValueCollection OccupiedSpaces => _occupiedSpaces.Values;

    // ---- Values for the cutscene after a gather mission ----

    public void SetGatherOutroValues(int gatheredAmount, Image? itemIcon, Text? amountText, AudioClip? gatherSFX) =>
        _gatherOutroValues = new(gatheredAmount, itemIcon, amountText, gatherSFX);

    public int GetGatherOutroGatheredAmount() => _gatherOutroValues?.GatheredAmount ?? 0;
    public Image? GetGatherOutroItemIcon() => _gatherOutroValues?.ItemIcon;
    public Text? GetGatherOutroAmountText() => _gatherOutroValues?.AmountText;
    public AudioClip? GetGatherOutroGatherTallySFX() => _gatherOutroValues?.GatherTallySFX;
}
