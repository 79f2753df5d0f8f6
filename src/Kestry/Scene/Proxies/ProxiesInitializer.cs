using Kestry.Configurations;
using Kestry.Initialization;
using Kestry.Proxies.Configurations;

namespace Kestry.Proxies;

/// <summary>Asks which stored objects shall begin anew. The answer may come, and come again, while the game runs.</summary>
public sealed class ProxiesInitializer : ModuleInitializer
{
    private ProxyResetConfiguration? _resets;

    public override bool IsModuleInitialized => true;

    protected override void InitializeModule()
    {
        _resets = DynamicConfiguration.Create<ProxyResetConfiguration>();
        _resets.Updated += static resets => ((ProxyResetConfiguration)resets).Apply();
        _resets.Load();
        OnSuccess();
    }
}
