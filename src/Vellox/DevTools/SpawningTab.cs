using System.Text.RegularExpressions;
using Kestry.Core;
using Kestry.Debugging.Dashboard;
using Kestry.Flow;
using Kestry.Tagging;
using Kestry.Theatre;
using Kestry.Vellox.Locations;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.DevTools;

/// <summary>Developer tab with a button for each spawn point of each location.</summary>
/// <remarks>The spawn points are read from the content files.</remarks>
public sealed partial class SpawningTab : ContentTab
{
    private const string CloseAction = "CLOSE", Suffix = "SpawnPoint";

    [GeneratedRegex($"\"_tags\": \\[\"(\\w+{Suffix})\"")]
    private static partial Regex SpawnPointPattern { get; }

    public override string ContentName => "Spawn Points";
    protected override string ContentTemplateUri => "com.kestry.vellox.debugging/Assets/Prefabs/SpawnTab.prefab";

    protected override void ContentInstantiated(SceneObject createdObject)
    {
        foreach (var location in LocationInfo.All)
        {
            if (!Resources.Exists(LocationInfo.ScenePathOf(location.ID))) continue;
            Add("Label", location.ID, createdObject).Name = "Title";
            var buttons = Objects.Copy(Resources.Load<SceneObject>("DevTools/SpawnEntries")!, createdObject.Transform);
            // A room has no spawn points, so it gets a single button.
            foreach (var spawnPoint in SpawnPointsOf(location.ID).DefaultIfEmpty(Tag.None))
            {
                string name = spawnPoint == Tag.None ? location.ID : spawnPoint.Value;
                var button = Add("Button", name, buttons).Need<Button>();
                button.Click.Add(() => OnSpawnButtonPressed(location.FlowAction, spawnPoint));
            }
        }
    }

    private static IEnumerable<Tag> SpawnPointsOf(string location)
    {
        var files = Files.At(LocationInfo.ScenePathOf(location))
            .Concat(Files.Below($"Scenery/{location}"))
            .Concat(Files.Below($"Roads/{location}"));
        return files
            .Where(static file => file.Kind.EndsWith(".json", StringComparison.Ordinal))
            .SelectMany(static file => SpawnPointPattern.Matches(file.ReadText()))
            .Select(static match => (Tag)match.Groups[1].Value);
    }

    private static SceneObject Add(string template, string name, SceneObject parent)
    {
        var instance = Objects.Copy(Resources.Load<SceneObject>($"DevTools/{template}")!, parent.Transform);
        instance.Name = name;
        instance.InChildren<Text>()!.Value = name.Replace(Suffix, "");
        return instance;
    }

    private static void OnSpawnButtonPressed(string actionName, Tag tag)
    {
        Objects.FindFirst<Dashboard>()?.Deactivate();
        var stage = CoreServices.Get<ITheatreService>()?.ActiveStage as Theatre.Stage;
        if (stage is null || !actionName.Contains(stage.Name, StringComparison.OrdinalIgnoreCase))
        {
            Journey.Begin(actionName, tag, isByExit: false);
            return;
        }
        // Close the view that covers the stage. If no view covers it, this action is refused, which does no harm.
        if (!FlowManager.IsInstanceNull) FlowManager.Instance.TriggerAction(CloseAction);
        try
        {
            stage.Transition(tag, null, isPositionOffset: false);
        }
        catch (InvalidOperationException e)
        {
            Log.Info($"Can't move to the spawn point {tag}: {e.Message}");
        }
    }
}
