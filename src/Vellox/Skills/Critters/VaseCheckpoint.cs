using Kestry.Vellox.Characters;
using Kestry.Vellox.Cutscenes;
using Kestry.Vellox.Skills;

namespace Kestry.Vellox.CritterRescue;

/// <summary>A goal that starts a cutscene and disappears when the player character touches it.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class VaseCheckpoint : PathCheckpoint
{
    [Authored] private SequenceHandler? _sequenceHandler = null;

    public override void OnCollided()
    {
        CharacterUtilities.StopActiveCharacterAndTouch();
        if (Collider is { } collider) collider.Enabled = false;
        _sequenceHandler?.StartSequence();
        Object.SetActive(false);
        base.OnCollided();
    }
}
