using Kestry.Vellox.Activities;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Cutscenes;
using Kestry.Vellox.Skills;

namespace Kestry.Vellox.TansySkill;

/// <summary>The missing half of a vase, at the end of a trail.</summary>
/// <remarks>The trail is complete when the animation of the collected vase has ended.</remarks>
public sealed class VaseCheckpoint : PathCheckpoint
{
    [Authored] private SequenceHandler? _sequenceHandler = null;
    [Authored] private VaseAnimator _vaseAnimator = null!;
    /// <summary>
    /// Seconds in which the character steps aside and looks at the vase, before the vase is collected.
    /// </summary>
    [Authored] private float _secondsToCollect = 0;

    private StageTimer? _collectTimer;

    /// <summary>Raised when the character touches the vase, before the vase is animated.</summary>
    /// <remarks>From then on, the player can no longer lose the reward.</remarks>
    public event Action? Touched;

    public override Renderer? Body => _vaseAnimator.Body;

    protected override void OnDisabled()
    {
        _collectTimer?.Dispose();
        CharacterUtilities.SetCharacterControlsLocked(false, this, stopCharacter: false);
    }

    public override void OnCollided()
    {
        CharacterUtilities.StopActiveCharacterAndTouch();
        // Otherwise, another tap on the vase would send the character on while the animation plays.
        CharacterUtilities.SetCharacterControlsLocked(true, this, stopCharacter: true);
        Collider?.Enabled = false;
        Guard.Raise(Touched);
        if (_secondsToCollect > 0)
        {
            _collectTimer = new(this, _secondsToCollect);
            _collectTimer.Completed += _ => Collect();
            _collectTimer.Start();
        }
        else Collect();
        _sequenceHandler?.StartSequence();
    }

    private void Collect()
    {
        _vaseAnimator.CollectAnimationCompleted += OnCollected;
        _vaseAnimator.PlayCollectedAnimation();
    }

    private void OnCollected(VaseAnimator animator)
    {
        animator.CollectAnimationCompleted -= OnCollected;
        Object.SetActive(false);
        base.OnCollided();
    }
}
