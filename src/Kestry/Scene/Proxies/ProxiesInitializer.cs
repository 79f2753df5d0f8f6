using Kestry.Configurations;
using Kestry.Initialization;
using Kestry.Proxies.Configurations;

namespace Kestry.Proxies;

/// <summary>Loads the remote configuration that can reset objects to their authored state, and applies it.</summary>
/// <remarks>If an update arrives while a stage is loaded, it is only applied at the next launch.</remarks>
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
