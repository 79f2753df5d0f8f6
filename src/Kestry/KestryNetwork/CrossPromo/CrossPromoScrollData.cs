using Kestry.UI.Scrollers;

namespace Kestry.CrossPromo;

/// <summary>
/// The list of app icons in a tray that is in world space. The list only contains apps from the remote configuration,
/// in the same order.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed class CrossPromoScrollData : ScrollData
{
    public override void FeedComponentList() => RefreshComponentList();

    public override void RefreshComponentList()
    {
        base.RefreshComponentList();
        ComponentList.RemoveAll(static item =>
            !item.IsActiveAndEnabled || CrossPromoDrawer.Instance.Configuration?[item.ItemID] is null);
    }

    protected override void UnhighlightData(ScrollDataItem item) { }
}
