using Kestry.Attributes;
using Kestry.Patterns.Singleton;

namespace Kestry.Metadata;

/// <summary>Lists the modules in this build, and their versions.</summary>
[ResourcePath("Metadata/ProjectMetadata")]
public sealed class ProjectMetadata : ScriptableSingleton<ProjectMetadata>
{
    [Authored] private ModuleMetadata?[] _modulesMetadata = [];

    public ModuleMetadata?[] ModulesMetadata { get => _modulesMetadata; set => _modulesMetadata = value; }

    public ModuleMetadata? GetModuleMetadata(string? name)
    {
        if (string.IsNullOrEmpty(name)) throw new ArgumentException("Parameter \"name\" is null or empty.");
        return Array.Find(_modulesMetadata, IsRequested);

        bool IsRequested(ModuleMetadata? module) =>
            string.Equals(module?.Name, name, StringComparison.OrdinalIgnoreCase);
    }
}

public sealed class ModuleMetadata
{
    [Authored] private string? _name;
    [Authored] private SerializableVersion? _version;
    [Authored] private SerializableVersion? _sdkVersion;

    public ModuleMetadata() { }
    public ModuleMetadata(string name, SerializableVersion version, SerializableVersion? sdkVersion) =>
        (_name, _version, _sdkVersion) = (name, version, sdkVersion);

    public string? Name => _name;
    public SerializableVersion? Version => _version;
    /// <summary>The version of the SDK on which the module is based. Null if there is none.</summary>
    public SerializableVersion? SdkVersion => _sdkVersion;
}

/// <summary>Identifies the project.</summary>
/// <remarks>Configurations that are made for only one project have its identifier in their file names.</remarks>
public sealed class UniqueProjectIdentifier : SettingsAsset
{
    [Authored] private string? _uniqueIdentifier = null;

    /// <summary>Read from the asset.</summary>
    /// <remarks>Setting it has no effect, because the project cannot change while the app is running.</remarks>
    public string Identifier { get => _uniqueIdentifier ?? ""; set { } }
    public static string GlobalIdentifier =>
        Resources.Load<UniqueProjectIdentifier>("ProjectNaming/UniqueProjectIdentifier")?.Identifier ?? "";
}
