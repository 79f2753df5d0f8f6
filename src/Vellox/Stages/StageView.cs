using Kestry.Core;
using Kestry.LoadingScreens;

namespace Kestry.Vellox.Stages;

/// <summary>The screen of a place: once its things begin to load, the place itself begins.</summary>
public class StageView : Theatre.StageView
{
    public override void OnViewLoaded(Dictionary<string, object?>? parameters)
    {
        base.OnViewLoaded(parameters);
        if (Stage is not Stage stage) return;
        stage.Loaded += OnStageLoaded;
        // The screen before ends with this frame: what it leaves behind must not stand beside the new place.
        Resources.UnloadUnused().Completed += Memory.Tidy;
        stage.Initialize();
    }

    private static void OnStageLoaded()
    {
        Resources.UnloadUnused();
        // The loading screen hides the moment that this takes; afterwards nothing may halt, and little is left to collect.
        Memory.TidyAtOnce();
        CoreServices.Get<ILoadingScreensService>()?.HideScreen();
    }
}
