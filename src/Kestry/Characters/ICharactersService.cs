namespace Kestry.Characters;

/// <summary>What is known of a character before it is loaded.</summary>
public interface ICharacterDescriptor
{
    string ID { get; }
    AssetReference? TemplateReference { get; }
}

/// <summary>All characters that can be played, and the one that the child plays now.</summary>
public interface ICharactersService
{
    event Action<ICharactersService, ICharacter>? CharacterActivated;
    event Action<ICharactersService, ICharacter>? CharacterDeactivated;
    event Action<ICharactersService, ICharacter>? CharacterLoaded;
    /// <summary>Nobody will come for this id: it is unknown, broken, or not wanted any more.</summary>
    event Action<ICharactersService, string>? CharacterLoadFailed;

    /// <summary>Setting it tells of the former one's deactivation and of the new one's activation, also for the same one.</summary>
    ICharacter? ActiveCharacter { get; set; }
    /// <summary>The loaded ones, now and later.</summary>
    IReadOnlyCollection<ICharacter> AllCharacters { get; }

    /// <summary>Once it is loaded.</summary>
    ICharacter? GetCharacter(string id);
    ICharacterDescriptor? GetDescriptor(string id);
    ICharacterDescriptor? GetDescriptor(string id, Dictionary<string, object?>? parameters);

    /// <summary>Those who ask while it is on its way get the same one.</summary>
    void Load(string id);
    void Load(string id, Dictionary<string, object?>? parameters);
    void Unload(ICharacter character);
    /// <summary>Also those that are still on their way.</summary>
    void UnloadAll();
}
