using Kestry.Audio;
using Kestry.Core;
using Kestry.LoadingScreens;
using Kestry.TouchInput;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Characters;

namespace Kestry.Vellox.Stages;

/// <summary>The view of a stage. Initializes the stage when the view has been loaded.</summary>
public class StageView : Theatre.StageView
{
    /// <summary>
    /// When another view covers the stage, <c>PauseActivities</c> is called in each of this many frames.
    /// </summary>
    /// <remarks>
    /// Pausing the activities only once is not enough: one that the character has just triggered may start a few frames
    /// later.
    /// </remarks>
    private const int FramesToPause = 4;

    /// <summary>
    /// In metres. A character that is closer to its destination continues to walk when the stage is visible again.
    /// </summary>
    /// <remarks>
    /// Otherwise, it would keep standing right in front of a seat, for example. Taps on the seat would then hit the
    /// character.
    /// </remarks>
    private const float MaxRemainingDistance = 1;

    private int _framesCovered = FramesToPause;

    public override void OnViewLoaded(Dictionary<string, object?>? parameters)
    {
        base.OnViewLoaded(parameters);
        if (Stage is not Stage stage) return;
        stage.Loaded += OnStageLoaded;
        // The previous view is destroyed at the end of this frame. Free its memory, so that it is not in use at the
        // same time as the memory of the new stage.
        Resources.UnloadUnused().Completed += Memory.Collect;
        stage.Initialize();
    }

    private static void OnStageLoaded()
    {
        Resources.UnloadUnused();
        // Collect garbage while the loading screen hides the interruption. There is little left to collect afterwards,
        // so the game is not interrupted later.
        Memory.CollectNow();
        CoreServices.Get<ILoadingScreensService>()?.HideScreen();
    }

    // ---- Pausing while another view covers the stage ----

    /// <summary>
    /// Pauses the looping sounds of the stage, such as the clock of a timed quest, because the quest is paused, too.
    /// </summary>
    public override void LoseFocus(Dictionary<string, object?>? parameters)
    {
        AudioPause.Request(this, Sounds.Loops);
        base.LoseFocus(parameters);
    }

    public override void GainFocus(Dictionary<string, object?>? parameters)
    {
        AudioPause.Release(this);
        base.GainFocus(parameters);
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        AudioPause.Release(this);                            // the player may have travelled on from the map
    }

    protected override void Update()
    {
        base.Update();
        if (StageVisibility.IsStageVisible)
        {
            if (_framesCovered > 0)
            {
                CharacterUtilities.ActiveNavigator?.Agent?.IsStopped = false;
                CoreServices.Get<IActivitiesService>()?.ResumeActivities();
            }
            _framesCovered = 0;
        }
        else if (_framesCovered < FramesToPause)
        {
            // The question whether to quit only pauses the character and the voiceovers.
            if (!QuitConfirmation.IsAsking)
            {
                // During a cutscene, the character may still have to move.
                if (_framesCovered == 0 && !CharacterUtilities.IsControlsLocked) StopCharacter();
                CoreServices.Get<IAudioService>()?.StopVoiceovers();
            }
            _framesCovered++;
            CoreServices.Get<IActivitiesService>()?.PauseActivities();
        }
    }

    /// <summary>
    /// Stops the character abruptly when another view covers the stage. If the character slowed down first, it could
    /// still collect items that the player does not see.
    /// </summary>
    private static void StopCharacter()
    {
        if (!TouchManager.IsInstanceNull) TouchManager.Instance.CancelAllTouches();
        if (CharacterUtilities.ActiveNavigator is not { } navigator) return;
        if (navigator.Agent is { HasPath: true, RemainingDistance: < MaxRemainingDistance } agent)
            agent.IsStopped = true;
        else
            navigator.Stop();
        navigator.Agent?.Velocity = Vector3.Zero;
    }
}
