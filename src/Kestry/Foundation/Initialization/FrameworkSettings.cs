using Kestry.Attributes;
using Kestry.Patterns.Singleton;

namespace Kestry.Initialization;

/// <summary>Base class for the settings of a framework module. A disabled module is not initialized.</summary>
public abstract class ModuleSettings : SettingsAsset
{
    [Authored] private bool _isEnabled = true;

    public bool IsEnabled
    {
        get => _isEnabled;
        set => _isEnabled = value;
    }
}

/// <summary>Base class for module settings that have different values for each app store.</summary>
/// <remarks>Not used by this app.</remarks>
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

    /// <summary>Returns the first settings of this type, or null if none are listed.</summary>
    public T? Get<T>() where T : ModuleSettings => _settings?.OfType<T>().FirstOrDefault(settings => settings != null);
}
