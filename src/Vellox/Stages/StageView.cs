using Kestry.Core;
using Kestry.LoadingScreens;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Characters;

namespace Kestry.Vellox.Stages;

/// <summary>The screen of a place: once its things begin to load, the place itself begins.</summary>
public class StageView : Theatre.StageView
{
    /// <summary>What she ran into just before something covered the place is told so late.</summary>
    private const int FramesToTell = 4;

    private int _framesCovered = FramesToTell;

    public override void OnViewLoaded(Dictionary<string, object?>? parameters)
    {
        base.OnViewLoaded(parameters);
        if (Stage is not Stage stage) return;
        stage.Loaded += OnStageLoaded;
        // The screen before ends with this frame: what it leaves behind must not stand beside the new place.
        Resources.UnloadUnused().Completed += Memory.Collect;
        stage.Initialize();
    }

    private static void OnStageLoaded()
    {
        Resources.UnloadUnused();
        // The loading screen hides the moment that this takes; afterwards nothing may halt, and little is left to collect.
        Memory.CollectNow();
        CoreServices.Get<ILoadingScreensService>()?.HideScreen();
    }

    // ---- While something covers it, the place holds its breath ----

    protected override void Update()
    {
        base.Update();
        if (StageVisibility.IsStageVisible)
        {
            if (_framesCovered > 0) CoreServices.Get<IActivitiesService>()?.ResumeActivities();
            _framesCovered = 0;
        }
        else if (_framesCovered < FramesToTell)
        {
            if (_framesCovered == 0 && !CharacterUtilities.IsControlsLocked) Halt();            // whom a scene leads goes where she belongs
            _framesCovered++;
            CoreServices.Get<IAudioService>()?.StopVoiceovers();
            CoreServices.Get<IActivitiesService>()?.PauseActivities();
        }
    }

    /// <summary>Within a step, or she would find things that nobody sees.</summary>
    private static void Halt()
    {
        CharacterUtilities.StopActiveCharacterAndTouch();
        CharacterUtilities.ActiveNavigator?.Agent?.Velocity = Vector3.Zero;
    }
}
