using Kestry.UI;

namespace Kestry.Vellox.Characters.UI;

/// <summary>Moves its subject by a way. One that is stopped is at its end at once, so that the way back leads to where it began.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public class MoveByTransitionAsset : TransitionAsset
{
    [Authored] private Ease _easeType = Ease.OutQuad;
    [Authored] private Vector3 _moveAmount = default;
    private Tween? _tweener;

    public override void StartTransition()
    {
        _tweener?.Kill(complete: true);
        if (Subject is Transform subject && subject != null) _tweener = subject.MoveLocalTo(subject.LocalPosition + _moveAmount, Duration).Delay(Delay).Ease(_easeType).OnComplete(OnStopped);
        OnStarted();
    }

    public override void StopTransition()
    {
        if (_tweener is { IsAlive: true } running) running.Kill(complete: true);
        else OnStopped();
        _tweener = null;
    }
}
