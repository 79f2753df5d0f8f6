using Kestry.UI.Scrollers;

namespace Kestry.CrossPromo;

/// <summary>Lists the icons of a tray in world space, in the order of the remote configuration. Leaves out apps that are not in the configuration.</summary>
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
