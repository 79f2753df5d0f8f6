using Kestry.Core;
using Kestry.Debugging.Dashboard;
using Kestry.UI;

namespace Kestry.Vellox.DevTools;

/// <summary>For pictures of the game: all that lies over a place can be hidden.</summary>
public sealed class MarketingTab : ContentTab
{
    public override string ContentName => "Marketing";
    protected override string ContentTemplateUri => "com.kestry.vellox.debugging/Assets/Prefabs/MarketingTab.prefab";
}

public sealed class MarketingTabLayout : Component
{
    public void OnHideUIPressed() => CoreServices.Get<IUIService>()?.HideAll();
    /// <summary>Also what was hidden before.</summary>
    public void OnShowUIPressed() => CoreServices.Get<IUIService>()?.ShowAll();
}
