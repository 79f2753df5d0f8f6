using Kestry.Characters;
using Kestry.Core;

namespace Kestry.Vellox.Characters;

public interface ICharacterActivator
{
    event Action<ICharacter>? ActivationCompleted;
    void ActivateCharacter(string id);
}

/// <summary>Has the child play another character, which is loaded first if need be.</summary>
public sealed class CharacterActivator : ICharacterActivator
{
    public event Action<ICharacter>? ActivationCompleted;

    public void ActivateCharacter(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        if (CoreServices.Get<ICharactersService>() is not { } characters) return;
        if (characters.GetCharacter(id) is { } there)
        {
            Activate(characters, there);
            return;
        }
        characters.CharacterLoaded += OnCharacterLoaded;
        characters.Load(id);
    }

    private void OnCharacterLoaded(ICharactersService characters, ICharacter character)
    {
        characters.CharacterLoaded -= OnCharacterLoaded;
        Activate(characters, character);
    }

    private void Activate(ICharactersService characters, ICharacter character)
    {
        characters.ActiveCharacter = character;
        ActivationCompleted?.Invoke(character);
    }
}
