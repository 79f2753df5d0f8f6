namespace Kestry.LoadingScreens;

/// <summary>Maps the ID of a loading screen to the scene that contains it.</summary>
public interface ILoadingScreenDescriptor
{
    string ID { get; }
    AssetReference? SceneReference { get; }
}

[Known]
public sealed class LoadingScreenDescriptor : ILoadingScreenDescriptor
{
    [Authored] private string _id = "";
    [Authored] private AssetReference? _sceneReference = null;

    public string ID => _id;
    public AssetReference? SceneReference => _sceneReference;
}

public sealed class LoadingScreenDescriptorAsset : SettingsAsset, ILoadingScreenDescriptor
{
    [Authored] private LoadingScreenDescriptor _data = new();

    public string ID => _data.ID;
    public AssetReference? SceneReference => _data.SceneReference;
}
