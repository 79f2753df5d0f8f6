using Kestry.Vellox.Characters;
using Kestry.Vellox.Cutscenes;
using Kestry.Vellox.Skills;

namespace Kestry.Vellox.TansySkill;

/// <summary>The missing half of a vase, at the end of a trail. The trail is over when it has shone and gone.</summary>
public sealed class VaseCheckpoint : PathCheckpoint
{
    [Authored] private SequenceHandler? _sequenceHandler = null;
    [Authored] private VaseAnimator _vaseAnimator = null!;

    /// <summary>From now on it is found, whatever comes.</summary>
    public event Action? Touched;

    protected override void OnDisabled() => CharacterUtilities.SetCharacterControlsLocked(false, this, stopCharacter: false);

    public override void OnCollided()
    {
        CharacterUtilities.StopActiveCharacterAndTouch();
        CharacterUtilities.SetCharacterControlsLocked(true, this, stopCharacter: true);         // a tap on the pieces would lead her away behind them
        Collider?.Enabled = false;
        Guard.Raise(Touched);
        _vaseAnimator.CollectAnimationCompleted += OnCollected;
        _vaseAnimator.PlayCollectedAnimation();
        _sequenceHandler?.StartSequence();
    }

    private void OnCollected(VaseAnimator animator)
    {
        animator.CollectAnimationCompleted -= OnCollected;
        Object.SetActive(false);
        base.OnCollided();
    }
}
