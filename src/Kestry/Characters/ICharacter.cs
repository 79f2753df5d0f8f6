namespace Kestry.Characters;

/// <summary>A loaded character that the player can control.</summary>
public interface ICharacter
{
    /// <summary>Null if the character has been destroyed.</summary>
    SceneObject? SceneObject { get; }
    string ID { get; }
    /// <summary>Returns the first component of the given type that is listed in the character's template.</summary>
    T? GetCachedComponent<T>() where T : class;
}
