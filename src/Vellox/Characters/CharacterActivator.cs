using Kestry.Characters;

namespace Kestry.Vellox.Characters;

public interface ICharacterActivator
{
    event Action<ICharacter>? ActivationCompleted;
    /// <summary>The character cannot come.</summary>
    event Action<string>? ActivationFailed;
    void ActivateCharacter(string id);
}

/// <summary>Has the child play another character, and tells once that is so.</summary>
public sealed class CharacterActivator : Kestry.Characters.CharacterActivator, ICharacterActivator
{
    public event Action<ICharacter>? ActivationCompleted;
    public event Action<string>? ActivationFailed;

    protected override void OnActivated(ICharacter character) => Guard.Raise(ActivationCompleted, character);
    protected override void OnFailed(string id) => Guard.Raise(ActivationFailed, id);
}
