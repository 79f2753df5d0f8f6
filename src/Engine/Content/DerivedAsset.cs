using System.Runtime.CompilerServices;

namespace Engine;

/// <summary>
/// Creates assets of one type from those of another, for example a sprite from a whole texture. Used if there is no
/// file of the requested type.
/// </summary>
internal sealed class DerivedAsset(Type source, Func<EngineObject, EngineObject> make)
{
    private static readonly Dictionary<Type, DerivedAsset> s_all = new()
    {
        [typeof(Sprite)] = new(typeof(Texture), static texture => Sprite.Of((Texture)texture)),
        [typeof(Controller)] = new(typeof(Model), static model => new Controller { Name = model.Name, Model = (Model)model, PlaysByName = true })
    };

    // Maps each original asset to the one asset that was derived from it.
    private readonly ConditionalWeakTable<EngineObject, EngineObject> _derivedAssets = [];

    /// <summary>
    /// The type of the original assets: <see cref="Texture"/>, for example, if sprites are created from textures.
    /// </summary>
    public Type Source => source;

    public static DerivedAsset? For(Type wanted) => s_all.GetValueOrDefault(wanted);

    public EngineObject? Of(object? found)
    {
        if (found is not EngineObject original) return null;
        if (_derivedAssets.TryGetValue(original, out var existing) && !existing.IsGone) return existing;
        var derived = make(original);
        _derivedAssets.AddOrUpdate(original, derived);
        return derived;
    }
}
