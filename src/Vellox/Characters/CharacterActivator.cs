using Kestry.Characters;
using Kestry.Core;

namespace Kestry.Vellox.Characters;

public interface ICharacterActivator
{
    event Action<ICharacter>? ActivationCompleted;
    /// <summary>The character cannot come.</summary>
    event Action<string>? ActivationFailed;
    void ActivateCharacter(string id);
}

/// <summary>Has the child play another character, which is loaded first if need be. Who was asked for last counts, whoever comes first.</summary>
public sealed class CharacterActivator : ICharacterActivator
{
    private string? _awaited;

    public event Action<ICharacter>? ActivationCompleted;
    public event Action<string>? ActivationFailed;

    public void ActivateCharacter(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        if (CoreServices.Get<ICharactersService>() is not { } characters)
        {
            Guard.Tell(ActivationFailed, id);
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
        Guard.Tell(ActivationFailed, id);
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
        Guard.Tell(ActivationCompleted, character);
    }
}
