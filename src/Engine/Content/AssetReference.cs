using System.Diagnostics.CodeAnalysis;

namespace Engine;

/// <summary>
/// Names an asset by a GUID of 32 hexadecimal digits, which stays when the file moves, and loads it when somebody wants it. Content writes the
/// asset's path or its GUID. References to one kind of asset may derive from it, with a constructor that takes nothing.
/// </summary>
[Serializable]
public class AssetReference : ICopyable
{
    [NonSerialized] private Handle? asset;

    public AssetReference() { }
    public AssetReference(string? guid) => AssetGUID = guid;

    /// <summary>The reference to what a key or path leads to.</summary>
    public static AssetReference To(string key) => Of(typeof(AssetReference), GuidOf(key));

    public string? AssetGUID { get; private set; }

    public bool KeyIsValid => Guid.TryParseExact(AssetGUID, "N", out _);

    /// <summary>It has loaded its asset or scene, or is about to, and has not released it.</summary>
    [MemberNotNullWhen(true, nameof(asset))]
    public bool HasLiveHandle => asset is { IsValid: true };

    /// <summary>Loads the asset, or gives the loading that it holds already.</summary>
    public Handle<T> Load<T>() where T : class => HasLiveHandle && asset is Handle<T> held ? held : Hold(Content.Load<T>(this));

    public Handle<SceneInstance> LoadScene(LoadMode mode = LoadMode.Additive, bool activate = true, int priority = 0) =>
        HasLiveHandle && asset is Handle<SceneInstance> held ? held : Hold(Content.LoadScene(this, mode, activate, priority));

    /// <summary>Copies a template below a parent, where it stands as it does in the template or, in its parent's space, in the parent.</summary>
    public Handle<SceneObject> Instantiate(Transform? parent = null, bool inParentSpace = true) => Content.Instantiate(this, parent, inParentSpace);

    public Handle<SceneObject> Instantiate(Vector3 position, Quaternion rotation, Transform? parent = null) => Content.Instantiate(this, position, rotation, parent);

    public void ReleaseInstance(SceneObject? instance) => Content.ReleaseInstance(instance);

    public void ReleaseAsset()
    {
        asset?.Release();
        asset = null;
    }

    public override string ToString() => $"[{AssetGUID}]";

    internal static AssetReference Read(string text, Type type) => Of(type, GuidOf(text));

    private static string GuidOf(string key) => Catalogue.Find(key) switch
    {
        { Count: > 0 } when Guid.TryParseExact(key, "N", out _) => key,
        [{ Bundle: null } only] => Catalogue.GuidOf(only.InternalId),
        _ => throw new FormatException($"there is no asset \"{key}\"")
    };

    private static AssetReference Of(Type type, string guid)
    {
        var made = (AssetReference)KnownTypes.Create(type);
        made.AssetGUID = guid;
        return made;
    }

    /// <summary>What one holds, its copy has yet to load.</summary>
    object ICopyable.MakeCopy(Func<object?, object?> redirect) => Of(GetType(), AssetGUID!);

    private Handle<T> Hold<T>(Handle<T> handle) where T : class
    {
        ReleaseAsset();
        asset = handle;
        return handle;
    }
}
