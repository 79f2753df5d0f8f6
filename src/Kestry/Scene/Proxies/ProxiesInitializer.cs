using Kestry.Configurations;
using Kestry.Initialization;
using Kestry.Proxies.Configurations;

namespace Kestry.Proxies;

/// <summary>Loads the remote configuration that can reset objects to their authored state, and applies it each time that it is updated.</summary>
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
