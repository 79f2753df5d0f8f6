using System.Text.RegularExpressions;
using Kestry.Core;
using Kestry.Debugging.Dashboard;
using Kestry.Flow;
using Kestry.Tagging;
using Kestry.Theatre;
using Kestry.Vellox.Locations;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.DevTools;

/// <summary>Leads to any entry of any place, as their files name them.</summary>
public sealed partial class SpawningTab : ContentTab
{
    private const string CloseAction = "CLOSE", Ending = "SpawnPoint";

    [GeneratedRegex($"\"_tags\": \\[\"(\\w+{Ending})\"")]
    private static partial Regex Entry { get; }

    public override string ContentName => "Spawn Points";
    protected override string ContentTemplateUri => "com.kestry.vellox.debugging/Assets/Prefabs/SpawnTab.prefab";

    protected override void ContentInstantiated(SceneObject createdObject)
    {
        foreach (var place in LocationInfo.All.Where(static place => Resources.Exists(LocationInfo.ScenePathOf(place.ID))))
        {
            Add("Label", place.ID, createdObject).Name = "Title";
            var buttons = Objects.Copy(Resources.Load<SceneObject>("DevTools/SpawnEntries")!, createdObject.Transform);
            foreach (var entry in EntriesOf(place.ID).DefaultIfEmpty(Tag.None))       // into a room one simply comes
                Add("Button", entry == Tag.None ? place.ID : entry.Value, buttons).Need<Button>().Click.Add(() => OnSpawnButtonPressed(place.FlowAction, entry));
        }
    }

    private static IEnumerable<Tag> EntriesOf(string place) =>
        Files.At(LocationInfo.ScenePathOf(place)).Concat(Files.Below($"Scenery/{place}")).Concat(Files.Below($"Roads/{place}")).Where(static file => file.Kind.EndsWith(".json", StringComparison.Ordinal))
            .SelectMany(static file => Entry.Matches(file.ReadText())).Select(static match => (Tag)match.Groups[1].Value);

    private static SceneObject Add(string template, string name, SceneObject to)
    {
        var made = Objects.Copy(Resources.Load<SceneObject>($"DevTools/{template}")!, to.Transform);
        made.Name = name;
        made.InChildren<Text>()!.Value = name.Replace(Ending, "");
        return made;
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
