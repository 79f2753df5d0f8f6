using System.Diagnostics.CodeAnalysis;

namespace Engine;

/// <summary>Refers to an asset by its GUID, and loads the asset when it is needed.</summary>
/// <remarks>
/// Content files contain the path or the GUID of the asset. To accept only one type of asset, derive a class from this
/// one. It needs a constructor without parameters.
/// </remarks>
[Serializable]
public class AssetReference : ICopyable
{
    [NonSerialized] private Handle? _asset;

    public AssetReference() { }
    public AssetReference(string? guid) => AssetGUID = guid;

    /// <summary>Creates a reference to the asset with a key or path.</summary>
    /// <remarks>Throws a <see cref="FormatException"/> if there is no such asset.</remarks>
    public static AssetReference To(string key) => Of(typeof(AssetReference), GuidOf(key));

    /// <summary>
    /// 32 hexadecimal digits, made from the path of the asset. If the file is moved, an entry in the catalogue can map
    /// the old GUID to the new path.
    /// </summary>
    public string? AssetGUID { get; private set; }

    public bool KeyIsValid => Guid.TryParseExact(AssetGUID, "N", out _);

    /// <summary>True from the beginning of a load until the asset or scene is released.</summary>
    [MemberNotNullWhen(true, nameof(_asset))]
    public bool HasLiveHandle => _asset is { IsValid: true };

    /// <summary>Loads the asset, or returns the existing handle.</summary>
    public Handle<T> Load<T>() where T : class =>
        HasLiveHandle && _asset is Handle<T> held ? held : Hold(Content.Load<T>(this));

    public Handle<SceneInstance> LoadScene(LoadMode mode = LoadMode.Additive, bool activate = true, int priority = 0)
    {
        if (HasLiveHandle && _asset is Handle<SceneInstance> held) return held;
        return Hold(Content.LoadScene(this, mode, activate, priority));
    }

    /// <summary>
    /// Copies a template. The template's position is relative to the parent, or a world position if
    /// <paramref name="inParentSpace"/> is false.
    /// </summary>
    public Handle<SceneObject> Instantiate(Transform? parent = null, bool inParentSpace = true) =>
        Content.Instantiate(this, parent, inParentSpace);

    public Handle<SceneObject> Instantiate(Vector3 position, Quaternion rotation, Transform? parent = null) =>
        Content.Instantiate(this, position, rotation, parent);

    public void ReleaseInstance(SceneObject? instance) => Content.ReleaseInstance(instance);

    public void ReleaseAsset()
    {
        _asset?.Release();
        _asset = null;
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

    /// <summary>
    /// Returns a reference to the same asset, but without the handle of the original: the copy loads the asset
    /// separately.
    /// </summary>
    object ICopyable.MakeCopy(Func<object?, object?> redirect) => Of(GetType(), AssetGUID!);

    private Handle<T> Hold<T>(Handle<T> handle) where T : class
    {
        ReleaseAsset();
        _asset = handle;
        return handle;
    }
}
