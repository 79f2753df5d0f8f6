using Kestry.Attributes;
using Kestry.Patterns.Singleton;

namespace Kestry.Metadata;

/// <summary>Which modules the program was built with, and in which versions.</summary>
[ResourcePath("Metadata/ProjectMetadata")]
public sealed class ProjectMetadata : ScriptableSingleton<ProjectMetadata>
{
    [Authored] private ModuleMetadata?[] _modulesMetadata = [];

    public ModuleMetadata?[] ModulesMetadata { get => _modulesMetadata; set => _modulesMetadata = value; }

    public ModuleMetadata? GetModuleMetadata(string? name)
    {
        if (string.IsNullOrEmpty(name)) throw new ArgumentException("Parameter \"name\" is null or empty.");
        return Array.Find(_modulesMetadata, module => string.Equals(module?.Name, name, StringComparison.OrdinalIgnoreCase));
    }
}

public sealed class ModuleMetadata
{
    [Authored] private string? _name;
    [Authored] private SerializableVersion? _version;
    [Authored] private SerializableVersion? _sdkVersion;

    public ModuleMetadata() { }
    public ModuleMetadata(string name, SerializableVersion version, SerializableVersion? sdkVersion) => (_name, _version, _sdkVersion) = (name, version, sdkVersion);

    public string? Name => _name;
    public SerializableVersion? Version => _version;
    /// <summary>Of what the module stands on, if that has one.</summary>
    public SerializableVersion? SdkVersion => _sdkVersion;
}

/// <summary>Settings that tell which project this is. Documents made for one project carry its identifier in their names.</summary>
public sealed class UniqueProjectIdentifier : SettingsAsset
{
    [Authored] private string? _uniqueIdentifier = null;

    /// <summary>Comes from the file alone: a running program stays the project that it is, whatever is set.</summary>
    public string Identifier { get => _uniqueIdentifier ?? ""; set { } }
    public static string GlobalIdentifier => Resources.Load<UniqueProjectIdentifier>("ProjectNaming/UniqueProjectIdentifier")?.Identifier ?? "";
}
