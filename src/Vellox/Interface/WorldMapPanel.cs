using Kestry.Core;
using Kestry.Flow;
using Kestry.UI;
using Kestry.UI.Components;
using Kestry.Vellox.Locations;
using Kestry.Vellox.UI;

namespace Kestry.Vellox.WorldMap;

/// <summary>The panel in a stage with the button that opens the map.</summary>
public sealed class WorldMapPanel : UIPanel, IUIElement
{
    public const string ElementID = "WorldMapPanel";
    private const string MapView = "WORLD_MAP";

    [Authored] private KUIButton? _button = null;
    [Authored] private WorldMapButtonBadge? _badge = null;
    [Authored] private UIOccupyArea? _occupyArea = null;

    private bool _isInService;

    // These events are never raised. Use PanelAnimationComplete to wait for the end of the animation.
    event Action<IHideable>? IHideable.Hidden { add { } remove { } }
    event Action<IShowable>? IShowable.Shown { add { } remove { } }

    public string ID => ElementID;

    /// <summary>True while the map covers the stage.</summary>
    /// <remarks>The map has hidden the stage's UI, and shows it again when it closes.</remarks>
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

    /// <summary>Adds the panel to the UI service of the stage.</summary>
    /// <remarks>Does nothing until the stage has created that service.</remarks>
    private void TryRegister()
    {
        if (CoreServices.Get<IUIService>() is not { } ui) return;
        ui.Add(this);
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

    /// <summary>Disables the button without hiding the panel.</summary>
    public void DisableButton() => SetInteractable(false);

    private void SetInteractable(bool isInteractable)
    {
        if (_button != null) _button.Interactable = isInteractable;
    }
}

/// <summary>
/// The badge of the map button. It is shown if there is something new at a location that is marked with
/// <see cref="LocationInfo.HasMapBadge"/>.
/// </summary>
public sealed class WorldMapButtonBadge : Badge
{
    public override bool ShouldShow() => LocationInfo.All.Any(HasNews);

    private static bool HasNews(LocationInfo location) =>
        location.HasMapBadge && LocationNotifications.HasNotifications(location.ID);
}
