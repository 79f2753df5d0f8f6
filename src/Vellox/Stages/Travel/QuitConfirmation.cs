using Kestry.Audio;
using Kestry.Core;
using Kestry.Flow;
using Kestry.LoadingScreens;
using Kestry.UI;
using Kestry.Vellox.Audio;
using Kestry.Vellox.LoadingScreens;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Stages;

/// <summary>Opens the quit dialog of the game. A voiceover and images ask the player whether to quit.</summary>
public sealed class QuitConfirmation : IConfirmationDialog
{
    private const string Action = "GO_TO_QUIT_PROMPT", QuitPrompt = "QUIT_PROMPT";
    /// <summary>
    /// Parameter of the dialog: true if the door in it quits the game, and doesn't lead to the landing page.
    /// </summary>
    internal const string QuitsGame = "QUITS_GAME";

    // Seconds
    /// <summary>A click on the close button that follows the last one sooner is ignored.</summary>
    /// <remarks>Small children often click twice.</remarks>
    private const double SeriesTime = 1;
    /// <summary>If the question takes longer to open, the game quits, because something may hang.</summary>
    private const float MaxDelay = 2;

    private static double s_lastClick = double.NegativeInfinity;

    static QuitConfirmation() => Statics.Resetting += static () => s_lastClick = double.NegativeInfinity;

    /// <summary>True from the moment the question is requested until it closes.</summary>
    internal static bool IsAsking => !FlowManager.IsInstanceNull && FlowManager.Instance.LastUsedActionKey == Action;

    public void Show() => FlowManager.Instance.TriggerAction(Action);

    /// <summary>
    /// Asks the same question when the close button of the window is clicked. Returns false if the game should quit
    /// instead, because the question is already open, or would be hidden by a loading screen.
    /// </summary>
    public static bool AskToCloseWindow()
    {
        bool isRepeated = Clock.UnscaledTime < s_lastClick + SeriesTime;
        s_lastClick = Clock.UnscaledTime;
        if (isRepeated) return true;
        if (FlowManager.IsInstanceNull || FlowManager.Instance.IsViewOnTheStack(QuitPrompt)) return false;
        if (CoreServices.Get<ILoadingScreensService>() is { IsScreenUp: true }) return false;
        if (LandingNarration.IsResting) return false;       // the player has already answered the question
        FlowManager.Instance.StartTask(AskOrQuit());
        return true;
    }

    private static IEnumerator AskOrQuit()
    {
        bool isOpen = false;
        FlowManager.Instance.TriggerAction(Action, new() { [QuitsGame] = true }, () => isOpen = true);
        yield return Wait.Seconds(MaxDelay);
        if (!isOpen) App.Quit();
    }
}

/// <summary>The quit dialog. While it is open, everything behind it is paused, and the back button closes it.</summary>
/// <remarks>
/// It can cover any view, because the close button of the window also opens it during a film, a minigame or a timed
/// quest.
/// </remarks>
public sealed class QuitPromptView : View
{
    private Scene[] _pausedScenes = [];

    /// <summary>Pauses the game here, because the view below has just lost focus: until then, it has to run.</summary>
    public override void OnViewLoading(Dictionary<string, object?>? parameters)
    {
        base.OnViewLoading(parameters);
        PauseGame();
    }

    public override void GainFocus(Dictionary<string, object?>? parameters)
    {
        PauseGame();
        base.GainFocus(parameters);
    }

    /// <summary>Called if a minigame that has already been loading opens above the question.</summary>
    public override void LoseFocus(Dictionary<string, object?>? parameters)
    {
        ResumeGame();
        base.LoseFocus(parameters);
    }

    public override void CloseView(Dictionary<string, object?>? parameters)
    {
        ResumeGame(hasStayed: true);
        base.CloseView(parameters);
    }

    protected override void OnRemoved() => ResumeGame();

    protected override void OnDestroyed()
    {
        ResumeGame();
        base.OnDestroyed();
    }

    private void PauseGame()
    {
        // The player is already leaving for another view, which replaces this one.
        if (CoreServices.Get<ILoadingScreensService>() is { IsScreenUp: true }) return;
        Clock.TimeScale = 0;
        _pausedScenes = [.. Scene.Loaded.Where(scene => scene != Object.Scene)];
        foreach (var scene in _pausedScenes) scene.PausesUI = true;
        AudioPause.Request(this, Sounds.Loops | Sounds.Voices | Sounds.Others);
        VoiceoverManager.Instance.Suspend();
        FlowManager.Instance.CaptureBackButton(this);
    }

    /// <summary>
    /// Has to be called before the player leaves, too, because the loading screen needs a running clock.
    /// </summary>
    /// <param name="hasStayed">If true, interrupted voiceovers continue.</param>
    internal void ResumeGame(bool hasStayed = false)
    {
        if (_pausedScenes.Length == 0) return;
        if (hasStayed) VoiceoverManager.Instance.Continue();
        else CoreServices.Get<IAudioService>()?.StopVoiceovers();
        foreach (var scene in _pausedScenes) scene.PausesUI = false;
        _pausedScenes = [];
        Clock.TimeScale = 1;
        AudioPause.Release(this);
        if (!FlowManager.IsInstanceNull) FlowManager.Instance.ReleaseBackButton(this);
    }
}

/// <summary>
/// Leaves a stage for the landing page. Quits the game if the landing page is already open, or if the close button of
/// the window has opened the dialog.
/// </summary>
public sealed class LeaveButtonEffect : KUIButtonEffect
{
    private const string LandingPage = "LANDING_PAGE", LandingPageAction = "GO_TO_LANDING_PAGE";

    protected override void OnButtonReleased(IKUIButton button)
    {
        base.OnButtonReleased(button);
        CoreServices.Get<IAudioService>()?.StopVoiceovers();            // also those that would continue after a "no"
        var flow = FlowManager.Instance;
        if (flow.IsViewOnTheStack(LandingPage) || flow.CurrentView?.GetParameter(QuitConfirmation.QuitsGame) is true)
        {
            new AppQuitConfirmationDialog().SuspendProcessAfterDelay();
            return;
        }
        (flow.CurrentView as QuitPromptView)?.ResumeGame();
        var parameters = new Dictionary<string, object?> { [LandingNarration.HasStopped] = true };
        Journey.Begin(
            LandingPageAction,
            () => LoadingScreenAction.Trigger(LandingPageAction, parameters),
            isByExit: false);
    }
}
