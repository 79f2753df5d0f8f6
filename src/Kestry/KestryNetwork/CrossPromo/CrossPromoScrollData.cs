using Kestry.UI.Scrollers;

namespace Kestry.CrossPromo;

/// <summary>The icons of a tray in world space: only those of apps that remote configuration lists, in its order.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class CrossPromoScrollData : ScrollData
{
    public override void FeedComponentList() => RefreshComponentList();

    public override void RefreshComponentList()
    {
        base.RefreshComponentList();
        ComponentList.RemoveAll(static item => !item.IsActiveAndEnabled || CrossPromoDrawer.Instance.Configuration?[item.ItemID] is null);
    }

    protected override void UnhighlightData(ScrollDataItem item) { }
}
