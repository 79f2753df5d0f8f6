using Kestry.Characters;
using Kestry.Core;
using Kestry.Flow;
using Kestry.LoadingScreens;
using Kestry.Splines.Extensions;
using Kestry.UI;
using Kestry.Vellox.Minigames;
using Kestry.Vellox.Minigames.FlightShow;
using Kestry.Vellox.Stages;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Tests;

public sealed class FlightShowTests : IDisposable
{
    private readonly Play _play = new();

    public void Dispose() => _play.Dispose();

    [Fact]
    public void Three_figures_are_chosen_drawn_flown_and_lead_back_to_the_town()
    {
        var said = new List<string>();
        VoiceoverManager.VoiceoverStarted += line =>
        {
            if (line.IsPlaying) said.Add(line.Resource.ResourceName);       // who repeats herself is ignored
        };
        StepOnTheStar();
        Choose("Upper1", "Upper3", "Upper4");

        Draw("Circle", part: 1);
        Assert.Equal("+10", AwaitScore());
        AwaitNextFigure();

        Draw("Heart", part: 0.5f);                           // the finger slips
        _play.Hand.Lift();
        Draw("Heart", part: 1);
        Assert.Equal("+8", AwaitScore());
        AwaitNextFigure();

        _play.StepUntil(() => said.Contains("DrawAgain"));   // who has forgotten how
        Draw("Loop", part: 0.5f);                            // and stays there until the time is up
        _play.StepUntil(static () => Objects.FindActive<ScoreEffect>().Any(), seconds: 45);
        _play.Hand.Lift();
        Assert.Equal("+3", AwaitScore());
        said.RemoveAll(static line => line == "DrawAgain");

        _play.StepUntil(() => said.Contains("VO_WELL_DONE"), seconds: 20);
        Assert.DoesNotContain("DrawAgain", said);            // now that nobody can draw any more
        var friend = Objects.Find("FlightShow")!.AllInChildren<SkinnedRenderer>();
        Assert.InRange(friend.Min(static part => part.WorldBounds.Min.Y), -2, -1.5f);          // she stands on the drum
        _play.Arrive("SaltmereBay");
        Assert.Equal(["VO_SHOW_CHOOSE", "VO_SHOW_DRAW", "VO_WELL_DONE"], said.Where(static line => line.StartsWith("VO_SHOW", StringComparison.Ordinal) || line == "VO_WELL_DONE"));
        Assert.Empty(Objects.FindActive<MinigameView>());
        Assert.True(IsByTheStar);
    }

    [Fact]
    public void The_map_leads_to_the_star_from_near_and_far()
    {
        _play.StartIn("SaltmereBay");
        _play.Tap("Tansy");
        _play.StepUntil(static () => Stages.Stage.GetActiveCharacter()?.SceneObject != null);
        Choose();
        _play.AwaitScreen("SaltmereBay_Stage");
        _play.StepUntil(static () => !Game.IsCovered);
        Assert.True(IsByTheStar);
        _play.Travel("Beach");
        Choose();
        _play.Arrive("SaltmereBay");
        Assert.True(IsByTheStar);

        void Choose()
        {
            _play.OpenMap();
            _play.TapOnMap("FlightShow");
        }
    }

    [Fact]
    public void The_town_is_covered_before_it_goes()
    {
        _play.StartIn("SaltmereBay");
        _play.Tap("Tansy");
        _play.StepUntil(static () => Stages.Stage.GetActiveCharacter()?.SceneObject != null);
        Stages.Stage? covered = null;
        CoreServices.Get<ILoadingScreensService>()!.LoadingScreenShown += (_, _) => covered = Game.Place;
        Stages.Stage.SetCharacterPosition(Stages.Stage.GetActiveCharacter()!, Objects.FindActive<MinigameHotspot>().Single().Transform.Position);
        _play.AwaitScreen("FlightShow");
        Assert.NotNull(covered);
        _play.StepUntil(static () => !Game.IsCovered);
    }

    /// <summary>The child opens the map, or asks to leave, in the moment in which her friend steps on the star.</summary>
    [Theory, InlineData("WorldMap"), InlineData("QuitPrompt")]
    public void What_opens_on_the_way_to_the_star_neither_loses_the_town_nor_the_friends(string screen)
    {
        _play.StartIn("SaltmereBay");
        _play.Tap("Tansy");
        _play.StepUntil(static () => Stages.Stage.GetActiveCharacter()?.SceneObject != null);
        var spot = new Vector3(1.5f, 0.02f, -3);
        Ball().Position = spot;
        _play.StepFor(1);
        Stages.Stage.SetCharacterPosition(Stages.Stage.GetActiveCharacter()!, Objects.FindActive<MinigameHotspot>().Single().Transform.Position);
        if (screen == "WorldMap") _play.Tap("MapButton");
        else _play.Hand.PressKey(Key.Escape);
        _play.StepUntil(() => FlowManager.Instance.CurrentView!.Name == screen);
        _play.AwaitScreen("FlightShow");
        _play.StepUntil(static () => Objects.FindActive<MoveSelectionHandler>().Any());
        _play.StepFor(1);

        PressQuit();
        _play.Tap("Leave");
        _play.Arrive("SaltmereBay");
        Assert.True(IsByTheStar);
        Assert.InRange(Vector3.Distance(Ball().Position, spot), 0, 0.1f);
        _play.Travel("Beach");
        Assert.NotNull(Stages.Stage.GetActiveCharacter()?.SceneObject);

        static Transform Ball() => Objects.Find("SquareBall")!.Transform.Child(0);
    }

    [Fact]
    public void Wrenna_is_seen_whole_on_a_narrow_screen()
    {
        Display.Main.RenderingSize = new(960, 720);
        StepOnTheStar();
        var show = Objects.Find("FlightShow")!;
        float left = show.AllInChildren<SkinnedRenderer>().Min(static part => part.WorldBounds.Min.X);
        Assert.InRange(show.InChildren<Camera>()!.WorldToScreen(new(left, 0, 0)).X, 0, 100);
    }

    [Fact]
    public void A_show_can_be_left_by_its_button()
    {
        StepOnTheStar();
        Choose("Upper2", "Upper2", "Upper2");
        Draw("Waves", part: 0.4f);
        _play.Hand.Lift();
        PressQuit();
        float left = TimeLeft();
        _play.Tap("Stay");
        _play.StepUntil(static () => Objects.Find("Leave") is null);
        _play.Hand.PressKey(Key.Escape);                       // asks the same
        _play.StepUntil(static () => Objects.Find("Leave") is not null);
        _play.StepFor(1);
        _play.Hand.PressKey(Key.Escape);                       // and stays
        _play.StepUntil(static () => Objects.Find("Leave") is null);
        Assert.Equal(left, TimeLeft(), 0.02f);               // nobody loses time over the question
        PressQuit();
        _play.Tap("Leave");
        _play.Arrive("SaltmereBay");

        GoOntoTheStar();                                     // a hand that went on tapping
        _play.StepFor(5);
        Assert.Equal("SaltmereBay_Stage", FlowManager.Instance.CurrentView!.Name);
        GoOntoTheStar();
        _play.AwaitScreen("FlightShow");

        void GoOntoTheStar()
        {
            var star = Objects.FindActive<MinigameHotspot>().Single().Transform.Position;
            var friend = Stages.Stage.GetActiveCharacter()!;
            friend.GetCachedComponent<ICharacterNavigator>()!.SetDestination(star + (friend.SceneObject!.Transform.Position - star) * 0.1f, overrideControlLock: false);
        }

        static float TimeLeft() => Objects.FindActive<TimerMeter>().Single().FillRatio;
    }

    [Fact]
    public void Who_is_led_elsewhere_in_the_middle_of_a_flight_is_not_fetched_back()
    {
        StepOnTheStar();
        Choose("Upper1", "Upper3", "Upper4");
        Draw("Circle", part: 1);
        AwaitScore();
        _play.StepUntil(static () => Objects.FindActive<MoveEffect>().Any());
        _play.GoStraightTo("Beach");
        _play.StepFor(3);
        Assert.Equal("Beach", Game.Place!.Name);
    }

    [Fact]
    public void A_show_that_lacks_something_ends_and_tells_so_once()
    {
        _play.ExpectErrors();
        _play.StartIn("SaltmereBay");
        var show = (FlightShowMinigame)Resources.Load<FlightShowMinigameAsset>("FlightShow/Show")!.Instantiate()!;
        ((MoveSelectionStep)show.Steps[0]).ThreeMovesPrefabReference = null;
        int returned = 0;
        show.MinigameReturn += () => returned++;
        show.Load();
        _play.StepUntil(() => returned > 0);
        _play.StepFor(1);
        Assert.Equal(1, returned);
        Assert.Contains("the show ends", Assert.Single(_play.LogErrors));
        Assert.Empty(Objects.FindActive<MovesTray>());       // what still was on its way was sent back
    }

    [Fact]
    public void A_figure_leaves_stars_also_when_no_way_leads_to_it()
    {
        var figure = Resources.Load<MoveDefinition>("FlightShow/Moves/Circle")!;
        figure.StartSplineDefinition.Spline!.SetControlPoints([]);
        using var data = new FlightShowData();
        data.Set([figure]);
        data.AddTraceScore(10);
        using var step = (WatchMoveStep)Resources.Load<WatchMoveStepAsset>("FlightShow/WatchMove")!.Instantiate();
        (step.RootTransform, step.Data, step.Config) = (Objects.New("Show").Transform, data, Resources.Load<FlightShowConfig>("FlightShow/Config")!);
        step.Load();
        _play.StepUntil(() => step.IsLoaded);
        step.StartStep();
        _play.StepFor(0.5f);
        Assert.True(Objects.Find("Air")!.Need<ParticleSystem>().IsPlaying);
    }

    [Fact]
    public void Whoever_only_crosses_the_target_sees_no_show()
    {
        _play.StartIn("SaltmereBay");
        _play.Tap("Tansy");
        _play.StepUntil(static () => Stages.Stage.GetActiveCharacter()?.SceneObject != null);
        var target = Objects.FindActive<MinigameHotspot>().Single().Transform.Position;
        var friend = Stages.Stage.GetActiveCharacter()!;
        Stages.Stage.SetCharacterPosition(friend, target + new Vector3(-3.4f, 0, 0));
        _play.StepFor(0.5f);
        Go(target + new Vector3(3.4f, 0, 0));
        _play.StepFor(5);
        Assert.InRange(friend.SceneObject!.Transform.Position.X - target.X, 2.5f, 4);
        Assert.Equal("SaltmereBay_Stage", FlowManager.Instance.CurrentView!.Name);
        Go(target);
        _play.AwaitScreen("FlightShow");

        void Go(Vector3 there) => friend.GetCachedComponent<ICharacterNavigator>()!.SetDestination(there, overrideControlLock: false);
    }

    // ---- The child ----

    private static bool IsByTheStar => Vector3.Distance(Stages.Stage.GetActiveCharacter()!.SceneObject!.Transform.Position, Objects.Find("FlightShowSpawnPoint")!.Transform.Position) < 1;

    private void StepOnTheStar()
    {
        _play.StartIn("SaltmereBay");
        _play.Tap("Tansy");
        _play.StepUntil(static () => Stages.Stage.GetActiveCharacter()?.SceneObject != null);
        var town = (AdventureStage)Game.Place!;
        town.HideStageHotspots();                            // a mission runs
        var edge = Objects.FindActive<MinigameHotspot>().Single().Transform.Position + new Vector3(-2.1f, 0, 0);
        Stages.Stage.SetCharacterPosition(Stages.Stage.GetActiveCharacter()!, edge);             // whoever is on the felt has come
        _play.StepFor(0.5f);
        Assert.Equal("SaltmereBay_Stage", FlowManager.Instance.CurrentView!.Name);
        town.ShowStageHotspots();
        _play.AwaitScreen("FlightShow");
        _play.StepUntil(static () => Objects.FindActive<MoveSelectionHandler>().Any());
        _play.StepFor(1);                                    // the tray comes
    }

    private void Choose(params string[] tokens)
    {
        foreach (var token in tokens)
        {
            _play.Tap(token);
            _play.StepFor(0.6f);                             // sooner it would be a second tap on the same one
        }
        _play.Tap("Button");
        AwaitNextFigure();
    }

    private void AwaitNextFigure()
    {
        _play.StepUntil(static () => Objects.FindActive<TimerMeter>().Any() && !Objects.FindActive<ScoreEffect>().Any(), seconds: 20);
        _play.StepFor(0.5f);
    }

    private void Draw(string figure, float part)
    {
        var camera = Objects.Find("FlightShow")!.InChildren<Camera>()!;
        var points = Resources.Load<MoveDefinition>("FlightShow/Moves/" + figure)!.MoveSplineDefinition.Spline!.Rasterize(50)!;
        foreach (var point in points[..(int)(points.Length * part)]) _play.Hand.Move(camera.WorldToScreen(point.Position).XY());
        if (part == 1) _play.Hand.Move(camera.WorldToScreen(points[^1].Position * 2 - points[^4].Position).XY());          // nobody stops at the very end
    }

    private string AwaitScore()
    {
        _play.StepUntil(static () => Objects.FindActive<ScoreEffect>().Any());
        _play.Hand.Lift();
        return Objects.FindActive<ScoreEffect>().Single().Object.InChildren<KUIText>()!.Value;
    }

    private void PressQuit()
    {
        _play.Hand.Tap(Play.PointOf(Objects.Find("Quit(Clone)")!.Transform.FindBelow("Panel")!.Object));
        _play.StepUntil(static () => Objects.Find("Leave") is not null);
    }
}
