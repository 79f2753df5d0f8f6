using Kestry.Core;

namespace Kestry.Characters;

public interface ICharacterActivator
{
    void ActivateCharacter(string id);
    void ActivateCharacter(string id, Dictionary<string, object?>? parameters);
}

/// <summary>Makes somebody the active character, loaded first if need be. Who was asked for last counts, whoever comes first.</summary>
public class CharacterActivator : ICharacterActivator
{
    private string? _awaited;

    public void ActivateCharacter(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        if (CoreServices.Get<ICharactersService>() is not { } characters)
        {
            OnFailed(id);
            return;
        }
        StopWaiting(characters);
        if (characters.GetCharacter(id) is { } there)
        {
            Activate(characters, there);
            return;
        }
        _awaited = id;
        characters.CharacterLoaded += OnCharacterLoaded;
        characters.CharacterLoadFailed += OnCharacterLoadFailed;
        characters.Load(id);
    }

    public void ActivateCharacter(string id, Dictionary<string, object?>? parameters) => ActivateCharacter(id);

    protected virtual void OnActivated(ICharacter character) { }
    /// <summary>The character cannot come.</summary>
    protected virtual void OnFailed(string id) { }

    private void OnCharacterLoaded(ICharactersService characters, ICharacter character)
    {
        ArgumentNullException.ThrowIfNull(characters);
        ArgumentNullException.ThrowIfNull(character);
        // Another one may have been on the way, too. An unknown name is that of the awaited one, whose template writes it differently.
        if (!string.Equals(character.ID, _awaited, StringComparison.OrdinalIgnoreCase) && characters.GetDescriptor(character.ID) is not null) return;
        StopWaiting(characters);
        Activate(characters, character);
    }

    private void OnCharacterLoadFailed(ICharactersService characters, string id)
    {
        if (!string.Equals(id, _awaited, StringComparison.OrdinalIgnoreCase)) return;
        StopWaiting(characters);
        OnFailed(id);
    }

    private void StopWaiting(ICharactersService characters)
    {
        _awaited = null;
        characters.CharacterLoaded -= OnCharacterLoaded;
        characters.CharacterLoadFailed -= OnCharacterLoadFailed;
    }

    private void Activate(ICharactersService characters, ICharacter character)
    {
        characters.ActiveCharacter = character;
        OnActivated(character);
    }
}
