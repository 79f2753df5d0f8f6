namespace Kestry.Characters;

/// <summary>Makes an object a character, and knows the parts of it that others ask for.</summary>
public sealed class CharacterBehaviour : Component, ICharacter
{
    /// <summary>Only what is listed here is found.</summary>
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
