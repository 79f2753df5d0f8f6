using Kestry.Core;
using Kestry.Debugging.Dashboard;
using Kestry.Flow;
using Kestry.Tagging;
using Kestry.Theatre;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.DevTools;

/// <summary>Leads to any entry of any place.</summary>
public sealed class SpawningTab : ContentTab
{
    private const string CloseAction = "CLOSE";

    public override string ContentName => "Spawn Points";
    protected override string ContentTemplateUri => "com.kestry.vellox.debugging/Assets/Prefabs/SpawnTab.prefab";

    protected override void ContentInstantiated(SceneObject createdObject)
    {
        foreach (var button in createdObject.AllInChildren<SpawningTabButton>()) button.Pressed += OnSpawnButtonPressed;
    }

    private static void OnSpawnButtonPressed(string actionName, Tag tag)
    {
        Objects.FindFirst<Dashboard>()?.Deactivate();
        if (CoreServices.Get<ITheatreService>()?.ActiveStage is not Theatre.Stage stage || !actionName.Contains(stage.Name, StringComparison.OrdinalIgnoreCase))
        {
            Journey.Begin(actionName, tag, isByExit: false);
            return;
        }
        // Refused when nothing lies over the place, and then there is nothing to close.
        if (!FlowManager.IsInstanceNull) FlowManager.Instance.TriggerAction(CloseAction);
        try
        {
            stage.Transition(tag, null, isPositionOffset: false);
        }
        catch (InvalidOperationException e)
        {
            Log.Info($"Nobody jumps to {tag}: {e.Message}");
        }
    }
}

/// <summary>Stands for an entry of a place.</summary>
public sealed class SpawningTabButton : Component
{
    [Authored] private string _actionName = "";
    [Authored] private Tag _stageEntryTag = Tag.None;

    public event Action<string, Tag>? Pressed;

    /// <summary>Leads to the place.</summary>
    public string ActionName => _actionName;
    /// <summary>None where one simply arrives.</summary>
    public Tag StageEntryTag => _stageEntryTag;

    protected override void OnWake() => Object.Need<Button>().Click.Add(() => Guard.Tell(Pressed, _actionName, _stageEntryTag));
}
