using Kestry.Core;
using Kestry.Debugging.Dashboard;
using Kestry.UI;

namespace Kestry.Vellox.DevTools;

/// <summary>Developer tab for screenshots of the game. It can hide the UI of a stage.</summary>
public sealed class MarketingTab : ContentTab
{
    public override string ContentName => "Marketing";
    protected override string ContentTemplateUri => "com.kestry.vellox.debugging/Assets/Prefabs/MarketingTab.prefab";
}

public sealed class MarketingTabLayout : Component
{
    public void OnHideUIPressed() => CoreServices.Get<IUIService>()?.HideAll();
    /// <summary>Shows all UI elements, even those that were hidden before <see cref="OnHideUIPressed"/>.</summary>
    public void OnShowUIPressed() => CoreServices.Get<IUIService>()?.ShowAll();
}
