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
        stage.Initialize();
    }

    private static void OnStageLoaded()
    {
        Resources.UnloadUnused();
        CoreServices.Get<ILoadingScreensService>()?.HideScreen();
    }
}
