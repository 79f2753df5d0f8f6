using Kestry.Characters;

namespace Kestry.Vellox.Characters;

public interface ICharacterActivator
{
    event Action<ICharacter>? ActivationCompleted;
    /// <summary>Raised with the character's ID if the character cannot be loaded.</summary>
    event Action<string>? ActivationFailed;
    void ActivateCharacter(string id);
}

/// <summary>Activates a character, and loads it first if necessary.</summary>
/// <remarks>Raises an event when that is done or has failed.</remarks>
public sealed class CharacterActivator : Kestry.Characters.CharacterActivator, ICharacterActivator
{
    public event Action<ICharacter>? ActivationCompleted;
    public event Action<string>? ActivationFailed;

    protected override void OnActivated(ICharacter character) => Guard.Raise(ActivationCompleted, character);
    protected override void OnFailed(string id) => Guard.Raise(ActivationFailed, id);
}
