using Kestry.Characters;
using Kestry.TouchInput;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Cutscenes;
using Kestry.Vellox.Skills;

namespace Kestry.Vellox.TansySkill;

/// <summary>The missing half of a vase, at the end of a trail. The trail is over when it has shone and gone.</summary>
/// <remarks>It hovers: through it a finger would meet the ground behind, and who stands there would never come to it.</remarks>
public sealed class VaseCheckpoint : PathCheckpoint, ITappable
{
    [Authored] private SequenceHandler? _sequenceHandler = null;
    [Authored] private VaseAnimator _vaseAnimator = null!;

    private TappableComponent? _tappable;

    /// <summary>From now on it is found, whatever comes.</summary>
    public event Action? Touched;

    protected override void OnEnabled()
    {
        base.OnEnabled();
        (_tappable ??= new(this) { TouchHandler = { Patience = float.PositiveInfinity } }).RegisterTouchComponent(TouchPriority.High);
    }

    protected override void OnDisabled()
    {
        _tappable?.UnregisterTouchComponent();
        CharacterUtilities.SetCharacterControlsLocked(false, this, stopCharacter: false);
    }

    public bool OnTapped(TouchEvent touch) =>
        CharacterUtilities.ActiveCharacter?.GetCachedComponent<ICharacterNavigator>()?.SetDestination(Transform.Position, overrideControlLock: false) == true;

    public override void OnCollided()
    {
        CharacterUtilities.StopActiveCharacterAndTouch();
        CharacterUtilities.SetCharacterControlsLocked(true, this, stopCharacter: true);         // a tap on the pieces would lead her away behind them
        Collider?.Enabled = false;
        Touched?.Invoke();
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
