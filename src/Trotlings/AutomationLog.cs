using System.Threading.Tasks;
using Kestry.Audio;
using Kestry.Characters;
using Kestry.Core;
using Kestry.Flow;
using Kestry.Localization;
using Kestry.Rewards;
using Kestry.Theatre;
using Kestry.Vellox.Props;
using Kestry.Voiceovers;

namespace Trotlings;

/// <summary>
/// Writes down what happens on the screen, a line for each change: for those who play the program from outside. Started with "diary=yes".
/// It also answers questions, each a line on the standard input. "where Tray/Tansy" asks where somebody sees the thing of that name, which may stand
/// below another one, and how large; "way Bench" asks where the ground lies that leads there, and how many metres are left; "read Title" asks what is
/// written there, or which picture is there; "things all" what stands in the child's room, and where. Places and sizes are parts of the picture, from its
/// upper left corner. "lies Crate1" asks for a place of the world: metres to the right, up and away.
/// </summary>
internal sealed class AutomationLog
{
    private readonly Dictionary<string, string> last = [];
    private readonly AutoplayPointer way = new();
    private Vector3 place;
    private int still;

    private static SceneObject? Friend => CoreServices.Get<ICharactersService>()?.ActiveCharacter?.SceneObject is { } friend && friend != null ? friend : null;

    public AutomationLog()
    {
        VoiceoverManager.VoiceoverStarted += static said => Console.Out.WriteLine($"voice: {said.Resource.Name}");
        Task.Run(Listen);
    }

    public void Write()
    {
        if (!FlowManager.IsInstanceNull)
        {
            var flow = FlowManager.Instance;
            Note("screen", flow.IsBusy ? null : flow.CurrentView is { } view && view != null ? view.Key : "");
        }
        var stage = CoreServices.Get<ITheatreService>()?.ActiveStage as Stage;
        Note("stage", stage is { IsLoaded: true } ? stage.Name : null);
        Note("language", CoreServices.Get<ILocalizationService>()?.Locale?.ID);
        if (!AudioManager.IsInstanceNull && AudioManager.Instance is { } audio)
            Note("silent", $"{(audio.IsMusicMuted ? "music " : "")}{(audio.IsSFXMuted ? "sounds " : "")}{(audio.IsVOEnabled ? "" : "voices ")}".TrimEnd());
        Note("loading screen", Objects.FindFirst<Kestry.LoadingScreens.FlowLoadingScreenBehaviour>() is null ? "hidden" : "shown");
        Note("gift", Objects.FindFirst<Kestry.Vellox.Progression.ShimmerPayoffController>() is null ? "none" : "shown");
        Note("shimmers", CoreServices.Get<IRewardsService>()?.GetCounter("Shimmer")?.Value.ToString());
        if (CoreServices.Get<Kestry.Vellox.Activities.IActivitiesService>() is { } activities) Note("mission", activities.ActiveMission?.GetType().Name ?? "none");
        if (Friend is not { } friend) return;
        Note("friend", CoreServices.Get<ICharactersService>()?.ActiveCharacter?.ID);
        bool moves = Vector3.Distance(friend.Transform.Position, place) > 0.002f;
        place = friend.Transform.Position;
        still = moves ? 0 : still + 1;
        Note("seat", CoreServices.Get<ICharactersService>()?.ActiveCharacter?.GetCachedComponent<ICharacterNavigator>() is { IsOnAnchor: true } ? "taken" : "left");
        Note("holds", Kestry.Vellox.Props.DraggableProp.LastHeld?.Transform.Parent?.Name ?? "nothing");
        if (moves) Note("step", "walks");
        else if (still == 10) Note("step", "stands");
    }

    // Nothing is said of a moment in between.
    private void Note(string what, string? state)
    {
        if (state is null || last.GetValueOrDefault(what) == state) return;
        last[what] = state;
        Console.Out.WriteLine($"{what}: {state}");
    }

    // ---- Questions ----

    private void Listen()
    {
        while (Console.In.ReadLine() is { } question) FrameLoop.Post(() => Console.Out.WriteLine($"{question}: {Answer(question) ?? "nowhere"}"));
    }

    private string? Answer(string question) => question.Split(' ', 2) switch
    {
        ["where", var name] when Find(name) is { } thing => TellPlace(thing),
        ["way", var name] when Find(name) is { } thing => TellWay(thing),
        ["read", var name] => Find(name) is { } thing ? thing.Get<Text>()?.Value ?? thing.Get<Image>()?.Sprite?.Texture?.Name : null,
        ["things", _] => string.Join(", ", Objects.FindActive<EditModeProp>().Select(static thing => $"{thing.Id} {thing.Transform.Position.X:0.0} {thing.Transform.Position.Y:0.0} {thing.Transform.Position.Z:0.0}").Order()),
        ["lies", var name] when Find(name)?.Transform is { ChildCount: > 0 } proxy => proxy.Child(0).Position is var at ? $"{at.X:0.00} {at.Y:0.00} {at.Z:0.00}" : null,
        _ => null
    };

    private static SceneObject? Find(string path)
    {
        var names = path.Split('/');
        var found = Objects.Find(names[0])?.Transform;
        foreach (var name in names[1..]) found = found is null ? null : FindBelow(found, name);
        return found?.Object;
    }

    /// <summary>Of several the first that is there: others may have been taken already.</summary>
    private static Transform? FindBelow(Transform above, string name)
    {
        for (int i = 0; i < above.ChildCount; i++)
            if (above.Child(i) is { Object.ActiveSelf: true } child && (child.Object.Name == name ? child : FindBelow(child, name)) is { } found) return found;
        return null;
    }

    private static string? TellPlace(SceneObject thing) => ScreenBounds.Of(thing) is var (at, size) ? Tell(at, size / Display.Main.RenderingSize.Y) : null;

    private string TellWay(SceneObject thing) => way.Find(thing.Transform.Position) ? Tell(way.ScreenPoint, way.RemainingDistance) : "none";
    private static string Tell(Vector2 at, float more) => $"{at.X / Display.Main.RenderingSize.X:0.0000} {1 - at.Y / Display.Main.RenderingSize.Y:0.0000} {more:0.00}";
}
