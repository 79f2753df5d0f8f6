using Kestry.Initialization;

namespace Kestry.WebViews;

/// <summary>
/// Does nothing, because <see cref="NativeWebViewManager"/> is created when the first page is opened.
/// </summary>
public sealed class WebViewsInitializer : ModuleInitializer
{
    public override bool IsModuleInitialized => true;
    protected override void InitializeModule() => OnSuccess();
}
