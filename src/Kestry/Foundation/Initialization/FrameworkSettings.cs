using Kestry.Attributes;
using Kestry.Patterns.Singleton;

namespace Kestry.Initialization;

/// <summary>What a module can be tuned by.</summary>
public abstract class ModuleSettings : SettingsAsset
{
    [Authored] private bool _isEnabled = true;

    public bool IsEnabled
    {
        get => _isEnabled;
        set => _isEnabled = value;
    }
}

/// <summary>Settings with values that differ from store to store.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public abstract class PlatformSpecificModuleSettings : ModuleSettings;

/// <summary>Lists the settings of all modules.</summary>
[ResourcePath("Initialization/FrameworkSettings")]
public sealed class FrameworkSettings : ScriptableSingleton<FrameworkSettings>
{
    [Authored] private ModuleSettings?[]? _settings = null;

    public ModuleSettings?[]? Settings
    {
        get => _settings;
        set => _settings = value;
    }

    /// <summary>The first one of that type.</summary>
    public T? Get<T>() where T : ModuleSettings => _settings?.OfType<T>().FirstOrDefault(settings => settings != null);
}
