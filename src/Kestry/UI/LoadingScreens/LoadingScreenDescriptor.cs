namespace Kestry.LoadingScreens;

/// <summary>Which scene holds the loading screen of that id.</summary>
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
