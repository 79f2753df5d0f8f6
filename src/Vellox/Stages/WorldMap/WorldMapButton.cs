using Kestry.Tagging;
using Kestry.UI;
using Kestry.Vellox.Locations;

namespace Kestry.Vellox.WorldMap;

public sealed class WorldMapTags(string value) : Tag(value)
{
    public static readonly WorldMapTags WorldMapButton = new("WorldMapButton");
}

/// <summary>A place on the map. It is pressed once.</summary>
public sealed class WorldMapButton : Component
{
    [Authored] private string _locationID = "";
    /// <summary>What the child arrives at.</summary>
    [Authored] private Tag? _stageEntryTag = null;
    [Authored] private WorldMapBadge? _badge = null;

    private IKUIButton? _button;
    private bool _isInputLocked;

    public event Action<ELocationID, Tag?>? Pressed;

    protected override void OnWake()
    {
        _button = Get<IKUIButton>();
        if (_badge == null) return;
        _badge!.LocationID = _locationID;
        _badge.Refresh();
    }

    protected override void OnEnabled()
    {
        if (_button is not null) _button.Released += OnButtonPressed;
        if (_badge == null) return;
        _badge!.Object.SetActive(true);
        _badge.Refresh();
    }

    protected override void OnDisabled()
    {
        if (_button is not null) _button.Released -= OnButtonPressed;
    }

    protected override void OnDestroyed() => _button = null;

    private void OnButtonPressed(IKUIButton button)
    {
        ArgumentNullException.ThrowIfNull(button);
        OnButtonPressed();
    }

    public void OnButtonPressed()
    {
        if (_isInputLocked || Pressed is null) return;
        _isInputLocked = true;
        Pressed(_locationID, _stageEntryTag);
    }
}

/// <summary>Says that a place has something new.</summary>
public sealed class WorldMapBadge : UI.Badge
{
    [Authored] private bool _checkFirstVisitedOnly = false;

    public ELocationID LocationID { get; set; } = ELocationID.None;

    public override bool ShouldShow() => _checkFirstVisitedOnly ? LocationNotifications.IsVisited(LocationID) : LocationNotifications.HasNotifications(LocationID);
}
