namespace Kestry.Scenes;

/// <summary>Describes a scene by a permanent ID and the settings for loading it.</summary>
[Known]
public sealed class SceneDescriptor
{
    [Authored] public string ID { get; private set; } = "";
    [Authored] public SceneLoadSettings SceneLoadSettings { get; private set; } = new();
}

public sealed class SceneDescriptorAsset : SettingsAsset
{
    [Authored] private SceneDescriptor _value = new();

    public string ID => _value.ID;
    public SceneLoadSettings SceneLoadSettings => _value.SceneLoadSettings;
}

/// <remarks>Not used by this app.</remarks>
public sealed class ScenesSettings : SettingsAsset
{
    [Authored] private SceneDescriptorAsset[] _sceneDescriptors = [];

    public IReadOnlyList<SceneDescriptorAsset> SceneDescriptors => _sceneDescriptors;
}

/// <summary>Some objects in the content have this component, to identify them as scenes.</summary>
/// <remarks>It has no function, so its methods do nothing.</remarks>
public sealed class Scene : Component
{
    public void Load() { }
    public void Save() { }
}
