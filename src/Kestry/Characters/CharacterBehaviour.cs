namespace Kestry.Characters;

/// <summary>Makes an object a character, and lists the components that other code can access.</summary>
public sealed class CharacterBehaviour : Component, ICharacter
{
    /// <summary>The components that <see cref="GetCachedComponent{T}"/> can find.</summary>
    [Authored] private List<Component> _components = [];
    [Authored] private string _id = "";

    public SceneObject? SceneObject => IsMissing(this) ? null : Object;
    public string ID => _id;

    public T? GetCachedComponent<T>() where T : class
    {
        foreach (var component in _components)
            if (component is T found && !IsMissing(component)) return found;
        return null;
    }
}
