using Kestry.Characters;
using Kestry.Core;
using Kestry.Flow;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Tests;

/// <summary>A small child at the mouse, many times faster than real: taps anywhere, holds, presses Escape, closes the game and comes back.</summary>
[Trait("Length", "Long")]
public sealed class SoakTests : IDisposable
{
    private readonly Queue<string> lately = [];
    private Random whim = new(0);
    private double played;

    public SoakTests() => DecodedCache.IsEnabled = false;            // memory is as in the program
    public void Dispose() => DecodedCache.IsEnabled = true;

    [Theory, InlineData(1)]
    public void Ten_minutes_of_play_break_nothing_and_leave_nothing_behind(int seed)
    {
        whim = new(seed);
        using var play = new Play();
        play.Start();
        long early = 0;
        for (int minute = 0; minute < 10; minute++)
        {
            for (double end = played + 60; played < end;) DoSomething(play);
            WalkAbout(play);
            TravelFromWhereverWeAre(play);
            if (minute == 4) early = MemoryAtTheBeach(play); // most places have been seen, and keep what they need at each visit
        }
        Assert.InRange(MemoryAtTheBeach(play) - early, long.MinValue, 15);         // a single place that stays behind takes four times as much
    }

    /// <summary>
    /// In megabytes, without what only waits to be used again. Each place needs its own, so it is always taken at the same one. The least of some looks
    /// counts: something may just be on its way, and one look is content with five percent of all there is.
    /// </summary>
    private long MemoryAtTheBeach(Play play)
    {
        while (Game.Place?.Name != "Beach") TravelFromWhereverWeAre(play);
        long least = long.MaxValue;
        for (int look = 0; look < 6; look++, play.StepFor(1))
        {
            Resources.UnloadUnused();
            GC.Collect();
            GC.WaitForPendingFinalizers();
            least = Math.Min(least, GC.GetTotalMemory(forceFullCollection: true));
        }
        return least >> 20;
    }

    private Vector2 SomewhereOnScreen() => Display.Main.RenderingSize * new Vector2(whim.NextSingle(), whim.NextSingle());

    private void DoSomething(Play play)
    {
        var at = SomewhereOnScreen();
        switch (whim.Next(20))
        {
            case 0:
                Note("Escape");
                play.Hand.PressKey(Key.Escape);
                break;
            case 1:
                Note("looks away");
                App.SetWindowState(isVisible: whim.Next(2) == 0, isFocused: false);
                Pass(play, 1);
                App.SetWindowState(isVisible: true, isFocused: true);
                break;
            case < 5:
                Note($"holds at {at:0}");
                play.Hand.Press(at);
                Pass(play, whim.NextSingle() * 3);
                play.Hand.Lift();
                break;
            default:
                Note($"taps at {at:0}");
                play.Hand.Tap(at);
                break;
        }
        Pass(play, MathF.Pow(whim.NextSingle(), 3) * 4);     // now and then in great haste
    }

    /// <summary>Whatever has happened to her, a friend goes somewhere when the ground is touched again and again.</summary>
    private void WalkAbout(Play play)
    {
        if (Friend is not { SceneObject.Transform: { } place } friend) return;
        var stood = place.Position;
        for (double end = played + 60; ReferenceEquals(Friend, friend) && Vector3.Distance(place.Position, stood) < 0.5f; Pass(play, 1))
        {
            if (played > end) Fail(play, WhyNobodyWalks(friend, place));
            play.Hand.Tap(SomewhereOnScreen());
        }
    }

    /// <summary>Nobody in the room: there they do not walk.</summary>
    private static ICharacterNavigator? Friend =>
        FlowManager.Instance is { IsBusy: false, CurrentView: StageView } && CharacterUtilities.ActiveCharacter?.GetCachedComponent<ICharacterNavigator>() is { SceneObject: not null } friend ? friend : null;

    private static string WhyNobodyWalks(ICharacterNavigator friend, Transform place)
    {
        var walker = friend.Agent!;
        var around = Physics.OverlapSphere(place.Position, 2, -1).Concat<Component>(Objects.FindActive<NavigationObstacle>().Where(obstacle => Vector3.Distance(obstacle.Transform.Position, place.Position) < 2));
        return $"""
            {place.Name} has not walked for a minute in the {Game.Place?.Name}, at {place.Position:0.00}
            controls: {(friend.IsControllable ? "free" : "locked")}, held by {Names(CharacterUtilities.LockHolders)}; she sits: {friend.IsOnAnchor}
            goal: {walker.Destination:0.00}, {walker.RemainingDistance:0.00} m away; enabled: {walker.IsActiveAndEnabled}, on the ground: {walker.IsOnMesh}, stopped: {walker.IsStopped}
            around her: {Names(around.Select(static thing => $"{thing.Name} ({thing.GetType().Name}) {thing.Transform.Position:0.0}"))}
            """;

        static string Names(IEnumerable<object> things) => string.Join(", ", things) is { Length: > 0 } names ? names : "nobody";
    }

    /// <summary>Whatever is open, there must be a way on.</summary>
    private void TravelFromWhereverWeAre(Play play)
    {
        var from = Game.Place?.Name;
        var to = from == "Beach" ? "SaltmereBay" : "Beach";
        Note($"wants to the {to}");
        for (double end = played + 60; Game.Place is not { IsLoaded: true } place || place.Name != to || FlowManager.Instance.IsBusy; Pass(play, 0.5f))
        {
            if (played > end) Fail(play, $"there is no way from {from} to {to}, the screen is {FlowManager.Instance.CurrentView?.Name}, busy: {FlowManager.Instance.IsBusy}");
            if (FlowManager.Instance.IsBusy) continue;
            switch (FlowManager.Instance.CurrentView?.Name)
            {
                case "LandingPage": play.Tap("Play"); break;
                case "WorldMap": play.TapOnMap(to); break;
                case "FlightShow":
                    if (Objects.Find("Leave") is not null) play.Tap("Leave");
                    else if (Objects.Find("Quit(Clone)")?.Transform.FindBelow("Panel") is { } quit) play.Hand.Tap(Play.PointOf(quit.Object));
                    break;
                case "AgeGate" or "Settings" or "DialogPrompt" or "VideoPlayer" or "QuitPrompt": play.Hand.PressKey(Key.Escape); break;
                default:
                    if (CoreServices.Get<ICharactersService>()?.ActiveCharacter is null && Objects.Find("Tansy") is not null) play.Tap("Tansy");
                    else if (Objects.Find("MapButton") is not null) play.Tap("MapButton");
                    break;
            }
        }
    }

    private void Pass(Play play, float seconds)
    {
        played += seconds;
        play.StepFor(seconds, whim.Next(5) == 0 ? 0.1f : 1 / 30f);      // the machine stumbles, too
        if (play.LogErrors.Count > 0) Fail(play, play.LogErrors[0]);
        if (!App.HasQuit) return;
        Note("comes back");
        play.Restart();
        play.Start();
    }

    private void Note(string what)
    {
        lately.Enqueue($"{played:0.0} s: {what}");
        if (lately.Count > 30) lately.Dequeue();
    }

    private void Fail(Play play, string what)
    {
        play.ExpectErrors();                                 // or it would tell of them in place of this
        Assert.Fail($"{what}\nWhat happened before:\n{string.Join('\n', lately)}");
    }
}
