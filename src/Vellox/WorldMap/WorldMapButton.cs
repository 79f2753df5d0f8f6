using Kestry.Tagging;
using Kestry.UI;
using Kestry.Vellox.Locations;

namespace Kestry.Vellox.WorldMap;

public sealed class WorldMapTags(string value) : Tag(value)
{
    public static readonly WorldMapTags WorldMapButton = new("WorldMapButton");
}

/// <summary>
/// The button of a location on the map. After a press it is locked until <see cref="Unlock"/> is called. A closed
/// location can't be pressed.
/// </summary>
public sealed class WorldMapButton : Component
{
    [Authored] private string _locationID = "";
    /// <summary>The spawn point where the player arrives.</summary>
    [Authored] private Tag? _stageEntryTag = null;
    [Authored] private WorldMapBadge? _badge = null;
    [Authored] private SceneObject? _openPicture = null, _closedPicture = null;

    private IKUIButton? _button;
    private bool _isInputLocked;

    public event Action<ELocationID, Tag?>? Pressed;

    public string LocationID => _locationID;

    protected override void OnWake()
    {
        _button = Get<IKUIButton>();
        bool isOpen = LocationFlowActions.IsOpen(_locationID);
        if (_openPicture != null) _openPicture.SetActive(isOpen);
        if (_closedPicture != null) _closedPicture.SetActive(!isOpen);
        if (_badge != null) _badge.LocationID = _locationID;
        if (isOpen) return;
        if (_badge != null) _badge.Object.SetActive(false);
        if (Get<Selectable>() is { } control) control.Interactable = false;
        Enabled = false;
    }

    protected override void OnEnabled()
    {
        if (_button is not null) _button.Released += OnButtonPressed;
        if (_badge != null) _badge.Refresh();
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

    /// <summary>Allows another press. Call this if the player could not travel to the location.</summary>
    public void Unlock() => _isInputLocked = false;

    public void OnButtonPressed()
    {
        if (_isInputLocked || Pressed is null) return;
        _isInputLocked = true;
        Guard.Raise<ELocationID, Tag?>(Pressed, _locationID, _stageEntryTag);
    }
}

/// <summary>The badge of a location with something new.</summary>
public sealed class WorldMapBadge : UI.Badge
{
    /// <summary>If true, the badge marks the locations that the player has visited. Not used by this app.</summary>
    [Authored] private bool _checkFirstVisitedOnly = false;

    public ELocationID LocationID { get; set; } = ELocationID.None;

    public override bool ShouldShow() => _checkFirstVisitedOnly
        ? LocationNotifications.IsVisited(LocationID)
        : LocationNotifications.HasNotifications(LocationID);
}
