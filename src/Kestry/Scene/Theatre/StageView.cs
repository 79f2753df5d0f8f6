using Kestry.Core;
using Kestry.Flow;
using Kestry.LoadingScreens;
using Kestry.Tagging;

namespace Kestry.Theatre;

/// <summary>A view that shows a stage. When the view is removed, the stage is saved and unloaded.</summary>
public class StageView : View
{
    /// <summary>View parameter with the start position: a <see cref="Tag"/> of an object in the stage.</summary>
    public const string StartPositionTagKey = "Stage.StartPositionTag";

    [Authored] private Stage? _stage = null;

    public Stage? Stage => _stage.OrNull();

    protected override void OnWake()
    {
        base.OnWake();
        TheatreService.GetOrCreate().ActiveStage = Stage;
        if (Stage is null) Log.Warning($"{Name}: {GetType().Name} without \"_stage\" loads no objects");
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
        Guard.Run(stage.Save, stage);                        // the stage has to be unloaded even if saving fails
        stage.Unload();
    }

    private Vector3? FindStart(Dictionary<string, object?>? parameters)
    {
        if ((Tag?)parameters?.GetValueOrDefault(StartPositionTagKey) is not { } tag) return null;
        var start = new TaggedGameObjectLocator().GetNearest(tag, Transform.Position, Object.Scene);
        return start?.Transform.Position;
    }
}
