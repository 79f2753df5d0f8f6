using System.Runtime.CompilerServices;

namespace Engine;

/// <summary>
/// Where there is none of the wanted kind, another one does: the whole of a picture is a sprite, and a model a controller that plays its clips by
/// their names. Each makes one, which all share.
/// </summary>
internal sealed class DerivedAsset(Type source, Func<EngineObject, EngineObject> make)
{
    private static readonly Dictionary<Type, DerivedAsset> all = new()
    {
        [typeof(Sprite)] = new(typeof(Texture), static picture => Sprite.Of((Texture)picture)),
        [typeof(Controller)] = new(typeof(Model), static model => new Controller { Name = model.Name, Model = (Model)model, PlaysByName = true })
    };

    private readonly ConditionalWeakTable<EngineObject, EngineObject> made = [];

    /// <summary>What it is made of.</summary>
    public Type Source => source;

    public static DerivedAsset? For(Type wanted) => all.GetValueOrDefault(wanted);

    public EngineObject? Of(object? found)
    {
        if (found is not EngineObject there) return null;
        if (made.TryGetValue(there, out var known) && !known.IsGone) return known;
        var whole = make(there);
        made.AddOrUpdate(there, whole);
        return whole;
    }
}
