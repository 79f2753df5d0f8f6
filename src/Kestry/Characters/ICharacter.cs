namespace Kestry.Characters;

/// <summary>A character that can be controlled by the player.</summary>
public interface ICharacter
{
    /// <summary>Null if the character has been destroyed.</summary>
    SceneObject? SceneObject { get; }
    string ID { get; }
    /// <summary>Returns the first component of the given type that is listed in the character's template.</summary>
    T? GetCachedComponent<T>() where T : class;
}
