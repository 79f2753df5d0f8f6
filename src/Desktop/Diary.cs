using Kestry.Characters;
using Kestry.Core;
using Kestry.Flow;
using Kestry.Localization;
using Kestry.Theatre;

namespace Desktop;

/// <summary>
/// Writes down what happens on the screen, a line for each change: for those who play the program from outside. Started with "diary=yes".
/// </summary>
internal sealed class Diary
{
    private readonly Dictionary<string, string> last = [];
    private Vector3 place;
    private int still;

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
        Note("loading screen", Objects.FindFirst<Kestry.LoadingScreens.FlowLoadingScreenBehaviour>() is null ? "hidden" : "shown");
        var friend = CoreServices.Get<ICharactersService>()?.ActiveCharacter;
        Note("friend", friend?.SceneObject is { } shown && shown != null ? friend.ID : null);
        if (friend?.SceneObject is not { } walker || walker == null) return;
        bool moves = Vector3.Distance(walker.Transform.Position, place) > 0.002f;
        place = walker.Transform.Position;
        still = moves ? 0 : still + 1;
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
}
