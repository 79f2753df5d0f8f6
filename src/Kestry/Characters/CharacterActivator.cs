using Kestry.Core;

namespace Kestry.Characters;

public interface ICharacterActivator
{
    void ActivateCharacter(string id);
    void ActivateCharacter(string id, Dictionary<string, object?>? parameters);
}

/// <summary>Activates a character, and loads it first if necessary.</summary>
/// <remarks>
/// If several characters are requested, only the last one is activated, even if the others take longer to load.
/// </remarks>
public class CharacterActivator : ICharacterActivator
{
    private string? _pendingID;

    public void ActivateCharacter(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        if (CoreServices.Get<ICharactersService>() is not { } characters)
        {
            OnFailed(id);
            return;
        }
        StopWaiting(characters);
        if (characters.GetCharacter(id) is { } character)
        {
            Activate(characters, character);
            return;
        }
        _pendingID = id;
        characters.CharacterLoaded += OnCharacterLoaded;
        characters.CharacterLoadFailed += OnCharacterLoadFailed;
        characters.Load(id);
    }

    public void ActivateCharacter(string id, Dictionary<string, object?>? parameters) => ActivateCharacter(id);

    protected virtual void OnActivated(ICharacter character) { }
    /// <summary>Called if the character cannot be loaded.</summary>
    protected virtual void OnFailed(string id) { }

    private void OnCharacterLoaded(ICharactersService characters, ICharacter character)
    {
        ArgumentNullException.ThrowIfNull(characters);
        ArgumentNullException.ThrowIfNull(character);
        bool isRequested = string.Equals(character.ID, _pendingID, StringComparison.OrdinalIgnoreCase);
        // Ignore characters that were not requested. But a character with an unknown ID is the requested one: its
        // template contains a wrong ID.
        if (!isRequested && characters.GetDescriptor(character.ID) is not null) return;
        StopWaiting(characters);
        Activate(characters, character);
    }

    private void OnCharacterLoadFailed(ICharactersService characters, string id)
    {
        if (!string.Equals(id, _pendingID, StringComparison.OrdinalIgnoreCase)) return;
        StopWaiting(characters);
        OnFailed(id);
    }

    private void StopWaiting(ICharactersService characters)
    {
        _pendingID = null;
        characters.CharacterLoaded -= OnCharacterLoaded;
        characters.CharacterLoadFailed -= OnCharacterLoadFailed;
    }

    private void Activate(ICharactersService characters, ICharacter character)
    {
        characters.ActiveCharacter = character;
        OnActivated(character);
    }
}
