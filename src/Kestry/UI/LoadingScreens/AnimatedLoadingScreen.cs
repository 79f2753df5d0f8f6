using Timer = Kestry.Utilities.Timer;

namespace Kestry.LoadingScreens;

/// <summary>
/// A loading screen with three clips: one for appearing, one that is repeated while the screen is shown, and one for
/// disappearing. Pauses with the game.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public class AnimatedLoadingScreen : LoadingScreen
{
    [Authored] protected string ShowAnimation = "Start";
    [Authored] protected string HideAnimation = "End";
    [Authored] protected string LoopingAnimation = "Cycle";
    /// <summary>
    /// Minimum number of times that <see cref="LoopingAnimation"/> is played before the screen is hidden, so that the
    /// screen doesn't flicker when loading is fast.
    /// </summary>
    [Authored] protected int MinimumLoops = 1;

    private TaskHandle? _delayedHide;

    protected ClipPlayer? Animation { get; private set; }
    protected Timer AnimationTimer { get; } = new() { IsHandlingPauseManager = true };
    protected string CurrentAnimation { get; private set; } = "";
    protected int NumberOfLoops { get; private set; }

    protected override void OnWake()
    {
        base.OnWake();
        Animation = Object.InChildren<ClipPlayer>(inactive: true);
        if (Animation == null)
            Log.Warning($"\"{Name}\" is not animated: add a ClipPlayer to this loading screen or to a child. An Animator with a controller is not used", this);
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
        // The screen may be shown again while HideAfterMinimumLoops is still waiting to hide it.
        StopTask(_delayedHide);
        NumberOfLoops = 0;
        OnShowSequenceStarted();
    }

    protected override void OnShowSequenceStarted() => PlayAnimation(ShowAnimation);

    protected override void StartHideSequence()
    {
        if (NumberOfLoops < MinimumLoops) _delayedHide = StartTask(HideAfterMinimumLoops());
        else OnHidingSequenceStarted();
    }

    private IEnumerator HideAfterMinimumLoops()
    {
        while (NumberOfLoops < MinimumLoops) yield return null;
        OnHidingSequenceStarted();
    }

    protected override void OnHidingSequenceStarted() => PlayAnimation(HideAnimation);

    /// <summary>Plays a clip.</summary>
    /// <remarks>If the clip is missing, it counts as finished immediately, so that nothing waits for its end.</remarks>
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

    /// <summary>Called each time <see cref="LoopingAnimation"/> has been played once.</summary>
    protected virtual void OnCycle()
    {
        NumberOfLoops++;
        AnimationTimer.Restart();                            // the clip itself is still playing
    }

    protected override void OnShown()
    {
        // Called before base.OnShown(), because that method calls handlers, which may hide the screen immediately.
        PlayAnimation(LoopingAnimation);
        base.OnShown();
    }
}
