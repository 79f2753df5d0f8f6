using Kestry.UI;

namespace Kestry.Vellox.Characters.UI;

/// <summary>A UI transition that moves an object by a fixed distance, relative to its parent.</summary>
/// <remarks>
/// If the transition is stopped early, the object jumps to the end of the movement. The opposite transition then leads
/// back to the initial position. Not used by this app.
/// </remarks>
public class MoveByTransitionAsset : TransitionAsset
{
    [Authored] private Ease _easeType = Ease.OutQuad;
    [Authored] private Vector3 _moveAmount = default;
    private Tween? _tweener;

    public override void StartTransition()
    {
        _tweener?.Kill(complete: true);
        if (Subject is Transform subject && subject != null)
        {
            var move = subject.MoveLocalTo(subject.LocalPosition + _moveAmount, Duration);
            _tweener = move.Delay(Delay).Ease(_easeType).OnComplete(OnStopped);
        }
        OnStarted();
    }

    public override void StopTransition()
    {
        if (_tweener is { IsAlive: true } running) running.Kill(complete: true);
        else OnStopped();
        _tweener = null;
    }
}
