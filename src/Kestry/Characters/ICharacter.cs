namespace Kestry.Characters;

/// <summary>One that the child can play.</summary>
public interface ICharacter
{
    /// <summary>None once it has been destroyed.</summary>
    SceneObject? SceneObject { get; }
    string ID { get; }
    /// <summary>Of the components that its template lists, the first of that type.</summary>
    T? GetCachedComponent<T>() where T : class;
}
