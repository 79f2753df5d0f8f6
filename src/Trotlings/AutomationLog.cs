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
/// Prints a line for each change on the screen, so that tests can play the program from outside. Enabled by the option
/// "--diary".
/// Also answers questions from the standard input, one per line:
/// <c>where Tray/Tansy</c> asks for the position and size on the screen of the object with this name, or with this path
/// of names. The answer is "nowhere" as long as the object ignores touches because it has only just appeared.
/// <c>way Bench</c> asks for the position on the screen that has to be touched to walk to an object, and for the
/// remaining metres.
/// <c>read Title</c> asks for the text or the image that an object shows.
/// <c>things all</c> asks for the props in the player's room, with their world positions.
/// <c>lies Crate1</c> asks for the world position of the prop that the proxy with this name has loaded, in metres to
/// the right, up and away.
/// Screen positions and sizes are fractions of the size of the screen. Positions are measured from its upper left
/// corner.
/// </summary>
internal sealed class AutomationLog
{
    private readonly Dictionary<string, string> _states = [];
    private readonly AutoplayPointer _pointer = new();
    private Vector3 _lastPosition;
    private int _framesAtRest;

    public AutomationLog()
    {
        VoiceoverManager.VoiceoverStarted += static voiceover => Console.Out.WriteLine($"voice: {voiceover.Resource.Name}");
        Task.Run(AnswerQuestions);
    }

    private static SceneObject? PlayerCharacter =>
        CoreServices.Get<ICharactersService>()?.ActiveCharacter?.SceneObject.OrNull();

    public void Write()
    {
        if (!FlowManager.IsInstanceNull)
        {
            var flow = FlowManager.Instance;
            WriteIfChanged("screen", flow.IsBusy ? null : flow.CurrentView.OrNull() is { } view ? view.Key : "");
        }
        var stage = CoreServices.Get<ITheatreService>()?.ActiveStage as Stage;
        WriteIfChanged("stage", stage is { IsLoaded: true } ? stage.Name : null);
        WriteIfChanged("language", CoreServices.Get<ILocalizationService>()?.Locale?.ID);
        if (!AudioManager.IsInstanceNull && AudioManager.Instance is { } audio)
        {
            var music = audio.IsMusicMuted ? "music " : "";
            var sounds = audio.IsSFXMuted ? "sounds " : "";
            var voices = audio.IsVOEnabled ? "" : "voices ";
            WriteIfChanged("silent", (music + sounds + voices).TrimEnd());
        }
        WriteIfChanged("loading screen", Objects.FindFirst<Kestry.LoadingScreens.FlowLoadingScreenBehaviour>() is null ? "hidden" : "shown");
        WriteIfChanged("gift", Objects.FindFirst<Kestry.Vellox.Progression.ShimmerPayoffController>() is null ? "none" : "shown");
        WriteIfChanged("shimmers", CoreServices.Get<IRewardsService>()?.GetCounter("Shimmer")?.Value.ToString());
        if (CoreServices.Get<Kestry.Vellox.Activities.IActivitiesService>() is { } activities)
            WriteIfChanged("mission", activities.ActiveMission?.GetType().Name ?? "none");
        if (PlayerCharacter is not { } character) return;
        var friend = CoreServices.Get<ICharactersService>()?.ActiveCharacter;
        WriteIfChanged("friend", friend?.ID);
        bool isMoving = Vector3.Distance(character.Transform.Position, _lastPosition) > 0.002f;
        _lastPosition = character.Transform.Position;
        _framesAtRest = isMoving ? 0 : _framesAtRest + 1;
        var navigator = friend?.GetCachedComponent<ICharacterNavigator>();
        WriteIfChanged("seat", navigator is { IsOnAnchor: true } ? "taken" : "left");
        WriteIfChanged("holds", Kestry.Vellox.Props.DraggableProp.LastHeld?.Transform.Parent?.Name ?? "nothing");
        if (isMoving) WriteIfChanged("step", "walks");
        else if (_framesAtRest == 10) WriteIfChanged("step", "stands");
    }

    // Null means that the state cannot be told, for example because the screen or the stage is still changing. In that
    // case, nothing is printed.
    private void WriteIfChanged(string name, string? state)
    {
        if (state is null || _states.GetValueOrDefault(name) == state) return;
        _states[name] = state;
        Console.Out.WriteLine($"{name}: {state}");
    }

    // ---- Questions ----

    private void AnswerQuestions()
    {
        while (Console.In.ReadLine() is { } question)
            FrameLoop.Post(() => Console.Out.WriteLine($"{question}: {Answer(question) ?? "nowhere"}"));
    }

    private string? Answer(string question) => question.Split(' ', 2) switch
    {
        ["where", var name] when Find(name) is { } found && !TapSeries.HasJustAppeared(found) => DescribeBounds(found),
        ["way", var name] when Find(name) is { } found => DescribePath(found),
        ["read", var name] when Find(name) is { } found => Read(found),
        ["things", _] => string.Join(", ", Objects.FindActive<EditModeProp>().Select(Describe).Order()),
        ["lies", var name] when Find(name)?.Transform is { ChildCount: > 0 } proxy => Format(proxy.Child(0).Position),
        _ => null
    };

    private static SceneObject? Find(string path)
    {
        var names = path.Split('/');
        var found = Objects.Find(names[0])?.Transform;
        foreach (var name in names[1..]) found = found is null ? null : FindBelow(found, name);
        return found?.Object;
    }

    /// <summary>
    /// Returns the first active object with this name. Several objects can have the same name. Those that the player
    /// has already taken are inactive.
    /// </summary>
    private static Transform? FindBelow(Transform parent, string name)
    {
        for (int i = 0; i < parent.ChildCount; i++)
        {
            if (parent.Child(i) is not { Object.ActiveSelf: true } child) continue;
            var found = child.Object.Name == name ? child : FindBelow(child, name);
            if (found is not null) return found;
        }
        return null;
    }

    private static string? DescribeBounds(SceneObject target) =>
        ScreenBounds.Of(target) is var (center, size) ? Format(center, size / Display.Main.RenderingSize.Y) : null;

    private string DescribePath(SceneObject target) =>
        _pointer.Find(target.Transform.Position) ? Format(_pointer.ScreenPoint, _pointer.RemainingDistance) : "none";

    private static string? Read(SceneObject target) =>
        target.Get<Text>()?.Value ?? target.Get<Image>()?.Sprite?.Texture?.Name;

    private static string Describe(EditModeProp prop)
    {
        var position = prop.Transform.Position;
        return $"{prop.Id} {position.X:0.0} {position.Y:0.0} {position.Z:0.0} {prop.OrientationIndex}";
    }

    private static string Format(Vector3 position) => $"{position.X:0.00} {position.Y:0.00} {position.Z:0.00}";

    private static string Format(Vector2 screenPosition, float value)
    {
        var position = screenPosition / Display.Main.RenderingSize;
        return $"{position.X:0.0000} {1 - position.Y:0.0000} {value:0.00}";
    }
}
