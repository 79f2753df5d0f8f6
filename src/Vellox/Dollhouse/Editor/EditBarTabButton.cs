using Kestry.Core;
using Kestry.Inventory;
using Kestry.UI;
using Kestry.Vellox.Locations;
using Kestry.Vellox.UI;
using Kestry.Vellox.UI.Carousel;

namespace Kestry.Vellox.Dollhouse.UI;

/// <summary>Brings its tray to the front. It stands higher while that is open.</summary>
public sealed class EditBarTabButton : Component
{
    [Authored] private KUICarousel? _carousel = null;
    [Authored] private EditBarTabBadge? _badge = null;
    [Authored] private float _activeYPosition = 0, _inactiveYPosition = 0;

    public event Action<EditBarTabButton>? ButtonPressed;

    public KUICarousel Carousel => _carousel!;
    public string TabInventoryId => _carousel!.CollectionId;

    protected override void OnEnabled()
    {
        Get<IKUIButton>()!.Released += OnReleased;
        _badge!.Refresh();
    }

    protected override void OnDisabled() => Get<IKUIButton>()!.Released -= OnReleased;

    private void OnReleased(IKUIButton button) => ButtonPressed?.Invoke(this);

    public void SetTabActive(bool active)
    {
        var rect = (LayoutRect)Transform;
        rect.AnchoredPosition = rect.AnchoredPosition with { Y = active ? _activeYPosition : _inactiveYPosition };
        if (active) _carousel!.Show(snap: true);
        else _carousel!.Hide(snap: true);
        _badge!.Refresh();
    }
}

/// <summary>Something new lies in a tray.</summary>
public sealed class EditBarTabBadge : Badge
{
    [Authored] private KUICarousel? _carousel = null;

    public override bool ShouldShow() => CoreServices.Get<IInventoryService>()?.GetCollection(_carousel!.CollectionId).GetNewItems().Count > 0;
}

/// <summary>Something new lies in one of the room's trays.</summary>
public sealed class EditButtonBadge : Badge
{
    public override bool ShouldShow() => LocationNotifications.HasNewItems(ELocationID.CrystalLumenhall);
}
