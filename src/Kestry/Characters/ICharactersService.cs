namespace Kestry.Characters;

/// <summary>An available character, which may not have been loaded yet.</summary>
public interface ICharacterDescriptor
{
    string ID { get; }
    AssetReference? TemplateReference { get; }
}

/// <summary>Loads and unloads the playable characters. The player controls one of them, the active character.</summary>
public interface ICharactersService
{
    event Action<ICharactersService, ICharacter>? CharacterActivated;
    event Action<ICharactersService, ICharacter>? CharacterDeactivated;
    event Action<ICharactersService, ICharacter>? CharacterLoaded;
    /// <summary>
    /// Raised if a requested character will not be loaded: its ID is unknown, its template is broken, or all characters
    /// have been unloaded.
    /// </summary>
    event Action<ICharactersService, string>? CharacterLoadFailed;

    /// <summary>
    /// Setting this raises <see cref="CharacterDeactivated"/> for the previous character and
    /// <see cref="CharacterActivated"/> for the new one, even if both are the same.
    /// </summary>
    ICharacter? ActiveCharacter { get; set; }
    /// <summary>All loaded characters. The collection changes when characters are loaded or unloaded later.</summary>
    IReadOnlyCollection<ICharacter> AllCharacters { get; }

    /// <summary>Returns null if the character has not been loaded.</summary>
    ICharacter? GetCharacter(string id);
    ICharacterDescriptor? GetDescriptor(string id);
    ICharacterDescriptor? GetDescriptor(string id, Dictionary<string, object?>? parameters);

    /// <summary>Starts loading a character, unless it is already being loaded.</summary>
    void Load(string id);
    void Load(string id, Dictionary<string, object?>? parameters);
    void Unload(ICharacter character);
    /// <summary>Also cancels all loads that have not finished yet.</summary>
    void UnloadAll();
}
