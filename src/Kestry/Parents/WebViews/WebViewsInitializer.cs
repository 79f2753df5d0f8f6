using Kestry.Initialization;

namespace Kestry.WebViews;

/// <summary>The manager makes itself when the first page is opened.</summary>
public sealed class WebViewsInitializer : ModuleInitializer
{
    public override bool IsModuleInitialized => true;
    protected override void InitializeModule() => OnSuccess();
}
