using Kestry.UI.Scrollers;

namespace Kestry.CrossPromo;

/// <summary>The toys of a tray in the world: those that its document has, in its order.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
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
