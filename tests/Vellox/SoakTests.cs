using System.Runtime.CompilerServices;
using Kestry.Characters;
using Kestry.Core;
using Kestry.Flow;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Tests;

/// <summary>
/// Plays like a small child with a mouse, many times faster than in real time: taps and holds anywhere, presses Escape,
/// closes the game and comes back.
/// </summary>
[Trait("Process", "2")]
public sealed class SoakTests : IDisposable
{
    private readonly Queue<string> _recentEvents = [];
    /// <summary>All stages that are still in memory, and when the player was first seen there.</summary>
    private readonly ConditionalWeakTable<Stages.Stage, string> _stagesInMemory = [];
    private Random _random = new(0);
    private double _playedSeconds;

    // As in the released game, since this test measures memory.
    public SoakTests() => DecodedCache.IsEnabled = false;
    public void Dispose() => DecodedCache.IsEnabled = true;

    [Theory, InlineData(1)]
    public void Ten_minutes_of_random_input_cause_no_errors_and_no_memory_leak(int seed)
    {
        _random = new(seed);
        using var play = new Play();
        play.Start();
        long memoryBefore = 0;
        for (int minute = 0; minute < 10; minute++)
        {
            for (double end = _playedSeconds + 60; _playedSeconds < end;) DoSomething(play);
            WalkSomewhere(play);
            TravelFromAnyView(play);
            // Most locations have been visited by now, and their caches are filled.
            if (minute == 4) memoryBefore = MeasureMemoryAtTheBeach(play);
        }
        long growth = MeasureMemoryAtTheBeach(play) - memoryBefore;
        // Also finds a single stage, which can take too little memory for the next check.
        Assert.Empty(GetStagesLeftInMemory());
        Assert.InRange(growth, long.MinValue, 15);           // in MB
    }

    /// <summary>
    /// Returns the used memory in megabytes, without cached resources. Always measures in the same location, since each
    /// location needs a different amount, and directly after a visit to the town. Takes the minimum of several
    /// measurements: something may still be loading, and a single measurement can be too high by five percent.
    /// </summary>
    /// <remarks>
    /// This method and its caller must not use <see cref="Game.ActiveStage"/>. Unoptimized code keeps temporary values
    /// until the method returns, so a stage that the player has left would stay in memory.
    /// </remarks>
    private long MeasureMemoryAtTheBeach(Play play)
    {
        TravelFromAnyView(play, "SaltmereBay");
        TravelFromAnyView(play, "Beach");
        long minimum = long.MaxValue;
        for (int i = 0; i < 6; i++, play.StepFor(1))
        {
            Resources.UnloadUnused();
            GC.Collect();
            GC.WaitForPendingFinalizers();
            GC.Collect();
            // GC.GetTotalMemory can return 20 MB too little after the runtime has compacted large objects.
            var heap = GC.GetGCMemoryInfo(GCKind.FullBlocking);
            minimum = Math.Min(minimum, heap.HeapSizeBytes - heap.FragmentedBytes);
        }
        return minimum >> 20;
    }

    /// <summary>Returns the stages that the player has left, but that cannot be garbage-collected.</summary>
    private string[] GetStagesLeftInMemory()
    {
        var stages = _stagesInMemory.Where(static entry => !ReferenceEquals(entry.Key, Game.ActiveStage));
        return [.. stages.Select(static entry => entry.Value)];
    }

    private Vector2 GetRandomPoint() =>
        Display.Main.RenderingSize * new Vector2(_random.NextSingle(), _random.NextSingle());

    private void DoSomething(Play play)
    {
        var point = GetRandomPoint();
        switch (_random.Next(20))
        {
            case 0:
                Record("Escape");
                play.Hand.PressKey(Key.Escape);
                break;
            case 1:
                Record("switches to another app");
                App.SetWindowState(isVisible: _random.Next(2) == 0, isFocused: false);
                Wait(play, 1);
                App.SetWindowState(isVisible: true, isFocused: true);
                break;
            case < 5:
                Record($"holds at {point:0}");
                play.Hand.Press(point);
                Wait(play, _random.NextSingle() * 3);
                play.Hand.Lift();
                break;
            default:
                Record($"taps at {point:0}");
                play.Hand.Tap(point);
                break;
        }
        Wait(play, MathF.Pow(_random.NextSingle(), 3) * 4);    // mostly short pauses
    }

    /// <summary>Taps the ground until the player character has walked somewhere.</summary>
    /// <remarks>This has to work whatever has happened before.</remarks>
    private void WalkSomewhere(Play play)
    {
        if (Character is not { SceneObject.Transform: { } transform } character) return;
        var startPosition = transform.Position;
        for (double end = _playedSeconds + 60; IsStandingStill(); Wait(play, 1))
        {
            if (_playedSeconds > end) Fail(play, DescribeSurroundings(character, transform));
            play.Hand.Tap(GetRandomPoint());
        }

        bool IsStandingStill() =>
            ReferenceEquals(Character, character) && Vector3.Distance(transform.Position, startPosition) < 0.5f;
    }

    /// <summary>Null in the room, where characters do not walk.</summary>
    private static ICharacterNavigator? Character
    {
        get
        {
            if (FlowManager.Instance is not { IsBusy: false, CurrentView: StageView }) return null;
            var character = CharacterUtilities.ActiveCharacter?.GetCachedComponent<ICharacterNavigator>();
            return character is { SceneObject: not null } ? character : null;
        }
    }

    private static string DescribeSurroundings(ICharacterNavigator character, Transform transform)
    {
        var walker = character.Agent!;
        var obstacles = Objects.FindActive<NavigationObstacle>().Where(obstacle =>
            Vector3.Distance(obstacle.Transform.Position, transform.Position) < 2);
        var nearby = Physics.OverlapSphere(transform.Position, 2, -1).Concat<Component>(obstacles);
        return $"""
            {transform.Name} has not walked for a minute in the {Game.ActiveStage?.Name}, at {transform.Position:0.00}
            controls: {(character.IsControllable ? "free" : "locked")}, locked by {Names(CharacterUtilities.LockHolders)}; seated: {character.IsOnAnchor}
            destination: {walker.Destination:0.00}, {walker.RemainingDistance:0.00} m away; enabled: {walker.IsActiveAndEnabled}, on the ground: {walker.IsOnMesh}, stopped: {walker.IsStopped}
            nearby: {Names(nearby.Select(static component => $"{component.Name} ({component.GetType().Name}) {component.Transform.Position:0.0}"))}
            """;

        static string Names(IEnumerable<object> objects) => string.Join(", ", objects) is { Length: > 0 } names ? names : "nothing";
    }

    /// <summary>Travels to a location, by default to another one.</summary>
    /// <remarks>Every view must have a button or a key that leads on.</remarks>
    private void TravelFromAnyView(Play play, string? to = null)
    {
        var from = Game.ActiveStage?.Name;
        to ??= from == "Beach" ? "SaltmereBay" : "Beach";
        Record($"travels to {to}");
        // Pauses longer than the taps of a series: a button that has appeared under the finger ignores all further taps
        // of the same series.
        for (double end = _playedSeconds + 60; !HasArrived(); Wait(play, 0.7f))
        {
            if (_playedSeconds > end)
                Fail(play, $"cannot travel from {from} to {to}, the view is {FlowManager.Instance.CurrentView?.Name}, busy: {FlowManager.Instance.IsBusy}");
            if (FlowManager.Instance.IsBusy) continue;
            switch (FlowManager.Instance.CurrentView?.Name)
            {
                case "LandingPage": play.Tap("Play"); break;
                case "WorldMap": play.TapOnMap(to); break;
                case "FlightShow":
                    if (Objects.Find("Leave") is not null)
                        play.Tap("Leave");
                    else if (Objects.Find("Quit(Clone)")?.Transform.FindBelow("Panel") is { } quit)
                        play.Hand.Tap(Play.PointOf(quit.Object));
                    break;
                case "AgeGate" or "Settings" or "DialogPrompt" or "VideoPlayer" or "QuitPrompt": play.Hand.PressKey(Key.Escape); break;
                default:
                    if (CoreServices.Get<ICharactersService>()?.ActiveCharacter is null && Objects.Find("Tansy") is not null)
                        play.Tap("Tansy");
                    else if (Objects.Find("MapButton") is not null)
                        play.Tap("MapButton");
                    break;
            }
        }

        bool HasArrived()
        {
            if (Game.ActiveStage is not { IsLoaded: true } stage || stage.Name != to) return false;
            return !FlowManager.Instance.IsBusy;
        }
    }

    private void Wait(Play play, float seconds)
    {
        _playedSeconds += seconds;
        play.StepFor(seconds, _random.Next(5) == 0 ? 0.1f : 1 / 30f);     // sometimes with a low frame rate
        if (play.LogErrors.Count > 0) Fail(play, play.LogErrors[0]);
        if (Game.ActiveStage is { } stage) _stagesInMemory.TryAdd(stage, $"{stage.Name} at {_playedSeconds:0.0} s");
        if (!App.HasQuit) return;
        Record("starts the game again");
        play.Restart();
        play.Start();
    }

    private void Record(string message)
    {
        _recentEvents.Enqueue($"{_playedSeconds:0.0} s: {message}");
        if (_recentEvents.Count > 30) _recentEvents.Dequeue();
    }

    private void Fail(Play play, string message)
    {
        // Otherwise the logged errors would be reported in addition to this message.
        play.ExpectErrors();
        Assert.Fail($"{message}\nEvents before that:\n{string.Join('\n', _recentEvents)}");
    }
}
