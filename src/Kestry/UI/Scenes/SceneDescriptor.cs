namespace Kestry.Scenes;

/// <summary>A scene with a permanent ID, and how it is loaded.</summary>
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

/// <summary>Marks a scene. Its methods do nothing.</summary>
public sealed class Scene : Component
{
    public void Load() { }
    public void Save() { }
}
