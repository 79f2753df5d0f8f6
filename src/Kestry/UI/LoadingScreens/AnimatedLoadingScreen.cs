using Timer = Kestry.Utilities.Timer;

namespace Kestry.LoadingScreens;

/// <summary>Comes with one clip, moves with another one for as long as it is needed, and leaves with a third. It stands still while the game is paused.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public class AnimatedLoadingScreen : LoadingScreen
{
    [Authored] protected string ShowAnimation = "Start";
    [Authored] protected string HideAnimation = "End";
    [Authored] protected string LoopingAnimation = "Cycle";
    /// <summary>So often at least it moves before it leaves, so that a short loading is no flicker.</summary>
    [Authored] protected int MinimumLoops = 1;

    private TaskHandle? _hideLater;

    protected ClipPlayer? Animation { get; private set; }
    protected Timer AnimationTimer { get; } = new() { IsHandlingPauseManager = true };
    protected string CurrentAnimation { get; private set; } = "";
    protected int NumberOfLoops { get; private set; }

    protected override void OnWake()
    {
        base.OnWake();
        Animation = Object.InChildren<ClipPlayer>(inactive: true);
        if (Animation == null) Log.Warning($"\"{Name}\" needs a clip player on itself or below. An animator with a controller does not move this loading screen.", this);
        AnimationTimer.OnDone = OnAnimationTimerDone;
    }

    protected override void Update() => AnimationTimer.Update();

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        AnimationTimer.OnDone = null;
        AnimationTimer.Stop();
    }

    protected override void StartShowSequence()
    {
        StopTask(_hideLater);                                // it is wanted again
        NumberOfLoops = 0;
        OnShowSequenceStarted();
    }

    protected override void OnShowSequenceStarted() => PlayAnimation(ShowAnimation);

    protected override void StartHideSequence()
    {
        if (NumberOfLoops < MinimumLoops) _hideLater = StartTask(HideLater());
        else OnHidingSequenceStarted();
    }

    private IEnumerator HideLater()
    {
        while (NumberOfLoops < MinimumLoops) yield return null;
        OnHidingSequenceStarted();
    }

    protected override void OnHidingSequenceStarted() => PlayAnimation(HideAnimation);

    /// <summary>A clip that is missing has ended at once: nobody should wait for it.</summary>
    protected virtual void PlayAnimation(string animationName)
    {
        CurrentAnimation = animationName;
        if (Animation != null && Animation.State(animationName) is { Length: > 0 } state)
        {
            Animation.Play(animationName);
            AnimationTimer.Start(state.Length / Math.Max(1e-3f, Math.Abs(state.Speed)));
            return;
        }
        AnimationTimer.Stop();
        if (animationName == LoopingAnimation) NumberOfLoops = MinimumLoops;
        else OnAnimationTimerDone();
    }

    protected virtual void OnAnimationTimerDone()
    {
        if (CurrentAnimation == ShowAnimation) OnShown();
        else if (CurrentAnimation == HideAnimation) OnHidden();
        else if (CurrentAnimation == LoopingAnimation) OnCycle();
    }

    /// <summary>The clip itself goes on.</summary>
    protected virtual void OnCycle()
    {
        NumberOfLoops++;
        AnimationTimer.Restart();
    }

    protected override void OnShown()
    {
        PlayAnimation(LoopingAnimation);                     // before anybody hears of it, who may want it hidden at once
        base.OnShown();
    }
}
