using Kestry.Core;
using Kestry.Flow;
using Kestry.UI;
using Kestry.UI.Components;
using Kestry.Vellox.Locations;
using Kestry.Vellox.UI;

namespace Kestry.Vellox.WorldMap;

/// <summary>Holds the button to the map, over a place.</summary>
public sealed class WorldMapPanel : UIPanel, IUIElement
{
    public const string ElementID = "WorldMapPanel";
    private const string MapView = "WORLD_MAP";

    [Authored] private KUIButton? _button = null;
    [Authored] private WorldMapButtonBadge? _badge = null;
    [Authored] private UIOccupyArea? _occupyArea = null;

    private bool _isInService;

    // Who waits for the panel listens to the end of its movement.
    event Action<IHideable>? IHideable.Hidden { add { } remove { } }
    event Action<IShowable>? IShowable.Shown { add { } remove { } }

    public string ID => ElementID;

    /// <summary>The map lies over the place. It has put all controls away, and brings them back itself.</summary>
    public static bool IsMapOpen => !FlowManager.IsInstanceNull && FlowManager.Instance.IsViewOnTheStack(MapView);

    protected override void OnWake()
    {
        base.OnWake();
        TryRegister();
        if (_badge != null) _badge.Refresh();
        if (_occupyArea != null) _occupyArea.OccupyAreaKey = ElementID;
    }

    protected override void Update()
    {
        base.Update();
        if (!_isInService) TryRegister();
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        CoreServices.Get<IUIService>()?.Remove(this);
    }

    /// <summary>There are elements only once the place has its services.</summary>
    private void TryRegister()
    {
        if (CoreServices.Get<IUIService>() is not { } elements) return;
        elements.Add(this);
        _isInService = true;
    }

    public void Show()
    {
        if (_badge != null) _badge.Refresh();
        SetInteractable(true);
        Show(playSFX: true);
    }

    public void Hide()
    {
        Hide(playSFX: true);
        SetInteractable(false);
    }

    /// <summary>It stays where it is.</summary>
    public void DisableButton() => SetInteractable(false);

    private void SetInteractable(bool isInteractable)
    {
        if (_button != null) _button.Interactable = isInteractable;
    }
}

/// <summary>Something new waits at a place that the child sees only on the map.</summary>
public sealed class WorldMapButtonBadge : Badge
{
    public override bool ShouldShow() => LocationInfo.All.Any(static place => place.HasMapBadge && LocationNotifications.HasNotifications(place.ID));
}
