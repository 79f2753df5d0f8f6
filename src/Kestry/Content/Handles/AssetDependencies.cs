namespace Kestry.Assets;

/// <summary>An asset that a template needs, identified by its path and type.</summary>
public sealed class AssetDependency
{
    /// <summary>Whether this dependency is loaded together with the asset that needs it.</summary>
    /// <remarks>If false, the dependency is ignored.</remarks>
    [Authored] public bool IsHandled { get; private set; }
    [Authored] public string Path { get; private set; } = "";
    [Authored] public string TypeName { get; private set; } = "";
}

/// <summary>Lists the assets that a template needs.</summary>
public sealed class AssetDependencies : Component
{
    [Authored] private AssetDependency[] _dependencies = [];

    public AssetHandleCollection GetAssetHandles(IAssetResources resources, Func<string, string> getAssetKey)
    {
        var handles = new AssetHandleCollection();
        foreach (var dependency in _dependencies)
        {
            if (!dependency.IsHandled || getAssetKey(dependency.Path) is not { Length: > 0 } key) continue;
            if (dependency.TypeName.Length == 0) continue;
            if (GetAssetHandle(resources, key, dependency.TypeName) is { } handle) handles.Add(handle);
        }
        return handles;
    }

    public static IAssetHandle? GetAssetHandle(IAssetResources? resources, string? key, string typeName)
    {
        if (resources is not null && key is not null)
            return resources.GetHandle(key, KnownTypes.Find(typeName, typeof(EngineObject)));
        AssetExceptions.Handle(new ArgumentNullException(null, resources is null ? "resources is null." : "key is null."));
        return null;
    }
}
