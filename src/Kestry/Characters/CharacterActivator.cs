using Kestry.Core;

namespace Kestry.Characters;

public interface ICharacterActivator
{
    void ActivateCharacter(string id);
    void ActivateCharacter(string id, Dictionary<string, object?>? parameters);
}

/// <summary>Makes somebody the active character, loaded first if need be, for whoever does not ask how it went.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public sealed class CharacterActivator : ICharacterActivator
{
    private string? _wanted;                                 // who was asked for last

    public void ActivateCharacter(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        if (CoreServices.Get<ICharactersService>() is not { } characters) return;
        _wanted = id;
        if (characters.GetCharacter(id) is { } there)
        {
            characters.ActiveCharacter = there;
            return;
        }
        characters.CharacterLoaded += OnCharacterLoaded;
        characters.CharacterLoadFailed += OnCharacterLoadFailed;
        characters.Load(id);

        void OnCharacterLoaded(ICharactersService service, ICharacter character)
        {
            if (!string.Equals(character.ID, id, StringComparison.OrdinalIgnoreCase) && service.GetDescriptor(character.ID) is not null) return;
            StopWaiting();
            if (_wanted == id) service.ActiveCharacter = character;
        }

        void OnCharacterLoadFailed(ICharactersService service, string failed)
        {
            if (string.Equals(failed, id, StringComparison.OrdinalIgnoreCase)) StopWaiting();
        }

        void StopWaiting()
        {
            characters.CharacterLoaded -= OnCharacterLoaded;
            characters.CharacterLoadFailed -= OnCharacterLoadFailed;
        }
    }

    public void ActivateCharacter(string id, Dictionary<string, object?>? parameters) => ActivateCharacter(id);
}
