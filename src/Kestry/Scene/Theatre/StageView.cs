using Kestry.Core;
using Kestry.Flow;
using Kestry.LoadingScreens;
using Kestry.Tagging;

namespace Kestry.Theatre;

/// <summary>The screen of the flow that shows a stage.</summary>
public class StageView : View
{
    /// <summary>The parameter that says where to begin: a <see cref="Tag"/>, which an object of the stage carries.</summary>
    public const string StartPositionTagKey = "Stage.StartPositionTag";

    [Authored] private Stage? _stage = null;

    public Stage? Stage => _stage != null ? _stage : null;

    protected override void OnWake()
    {
        base.OnWake();
        TheatreService.GetOrCreate().ActiveStage = Stage;
        if (Stage is null) Log.Warning($"{Name}: a {GetType().Name} without a \"_stage\" brings none of its things");
    }

    public override void OnViewLoaded(Dictionary<string, object?>? parameters)
    {
        base.OnViewLoaded(parameters);
        if (Stage is not { } stage) return;
        if (FindStart(parameters) is { } start) stage.Load(start);
        else stage.Load();
        stage.Loaded += static () => CoreServices.Get<ILoadingScreensService>()?.HideScreen();
    }

    public override void OpenView(Dictionary<string, object?>? parameters)
    {
        base.OpenView(parameters);
        if (Object.Scene is { IsLoaded: true } scene) Scene.Active = scene;
    }

    protected override void OnRemoved()
    {
        if (Stage is not { } stage) return;
        Guard.Run(stage.Save, stage);                        // whatever comes of it, it has to go
        stage.Unload();
    }

    private Vector3? FindStart(Dictionary<string, object?>? parameters) =>
        (Tag?)parameters?.GetValueOrDefault(StartPositionTagKey) is { } tag ? new TaggedGameObjectLocator().GetNearest(tag, Transform.Position, Object.Scene)?.Transform.Position : null;
}
