using Kestry.Audio;
using Kestry.Characters;
using Kestry.Core;
using Kestry.Flow;
using Kestry.LoadingScreens;
using Kestry.Splines.Extensions;
using Kestry.UI;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Minigames;
using Kestry.Vellox.Minigames.FlightShow;
using Kestry.Vellox.Stages;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Tests;

[Trait("Process", "4")]
public sealed class FlightShowTests : IDisposable
{
    private readonly Play _play = new();

    public void Dispose() => _play.Dispose();

    [Fact]
    public void Show_is_played_from_the_choice_of_figures_to_the_return_to_the_town()
    {
        var voiceovers = new List<string>();
        VoiceoverManager.VoiceoverStarted += voiceover =>
        {
            // IsPlaying is false if the manager ignores a repeated voiceover.
            if (voiceover.IsPlaying) voiceovers.Add(voiceover.Resource.ResourceName);
        };
        StepOnTheStar();
        _play.StepUntil(static () => !VoiceoverManager.Instance.IsPlaying);
        _play.Tap("Upper5");                                 // the player does not own this figure yet
        _play.StepUntil(() => voiceovers.Contains("VO_IDEA_SHIMMERS"), seconds: 1);
        Choose("Upper1", "Upper3", "Upper4");

        Draw("Circle", part: 1);
        Assert.Equal("+10", AwaitScore());
        AwaitNextFigure();

        Draw("Heart", part: 0.5f);                           // lifting the finger counts as a mistake
        _play.Hand.Lift();
        Draw("Heart", part: 1);
        Assert.Equal("+8", AwaitScore());
        AwaitNextFigure();

        _play.StepUntil(() => voiceovers.Contains("DrawAgain"));  // the narrator reminds the player
        Draw("Loop", part: 0.5f);                            // the player stops here until the time is up
        _play.StepUntil(static () => Objects.FindActive<ScoreEffect>().Any(), seconds: 45);
        _play.Hand.Lift();
        Assert.Equal("+3", AwaitScore());
        voiceovers.RemoveAll(static name => name == "DrawAgain");

        _play.StepUntil(() => voiceovers.Contains("VO_WELL_DONE"), seconds: 20);
        Assert.DoesNotContain("DrawAgain", voiceovers);      // no reminder after the time is up
        var renderers = Objects.Find("FlightShow")!.AllInChildren<SkinnedRenderer>();
        // The character stands on the drum.
        Assert.InRange(renderers.Min(static part => part.WorldBounds.Min.Y), -2, -1.5f);
        _play.Arrive("SaltmereBay");
        Assert.Equal(["VO_SHOW_CHOOSE", "VO_SHOW_DRAW", "VO_WELL_DONE"], voiceovers.Where(static name => name.StartsWith("VO_SHOW", StringComparison.Ordinal) || name == "VO_WELL_DONE"));
        Assert.Empty(Objects.FindActive<MinigameView>());
        Assert.True(IsAtStar);
    }

    /// <summary>
    /// Children start to tap while the narrator is still explaining the show, and don't stop when she answers.
    /// </summary>
    [Fact]
    public void Repeated_taps_on_a_missing_figure_explain_once_how_to_earn_it()
    {
        StepOnTheStar();
        var voiceovers = new List<string>();
        // Also raised for ignored voiceovers.
        VoiceoverManager.VoiceoverStarted += voiceover =>
        {
            if (voiceover.IsPlaying) voiceovers.Add(voiceover.Resource.Name);
        };
        Assert.True(VoiceoverManager.Instance.IsPlaying);
        for (int tap = 0; tap < 12; tap++)
        {
            _play.Tap("Upper5");
            _play.StepFor(0.7f);
        }
        Assert.Equal(["VO_IDEA_SHIMMERS"], voiceovers);
    }

    [Fact]
    public void Chosen_figure_moves_and_sounds_when_it_is_tapped()
    {
        StepOnTheStar();
        _play.Tap("Upper1");
        _play.StepFor(1);
        var figure = Objects.Find("First")!.Transform.FindBelow("Icon")!;
        var position = figure.LocalPosition;
        Assert.False(AudioManager.Instance.IsUISFXPlaying());
        _play.Hand.Press(Play.PointOf(figure.Object));
        _play.Step();
        Assert.True(AudioManager.Instance.IsUISFXPlaying());
        Assert.NotEqual(position, figure.LocalPosition);
        _play.Hand.Lift();
        _play.StepFor(0.5f);
        Assert.Equal(position, figure.LocalPosition);
    }

    [Fact]
    public void Chosen_character_watches_the_show_and_hops_when_a_figure_succeeds()
    {
        StepOnTheStar("Garrow");
        var watching = Objects.FindActive<Onlooker>().Single().Object.InChildren<Animator>()!;
        Assert.Equal("garrow", watching.Object.InChildren<SkinnedRenderer>()!.Mesh!.Name);
        var audience = Objects.Find("Audience")!.Transform;
        Assert.False(audience.FindBelow("Garrow")!.Object.ActiveInHierarchy);           // its seat in the audience is empty
        Assert.True(audience.FindBelow("Tansy")!.Object.ActiveInHierarchy);
        Choose("Upper1", "Upper3", "Upper4");
        Draw("Circle", part: 1);
        _play.StepUntil(() => watching.Current(0).Is("HappyDance"), seconds: 1);
        AwaitScore();
        _play.StepUntil(static () => Objects.FindActive<MoveEffect>().Any());
        _play.StepFor(2);
        var (head, flying) = (watching.Transform.FindBelow("head")!, Objects.Find("Wrenna(Clone)")!.Transform);
        var toWrenna = Vector3.Normalize(flying.Position - head.Position);
        Assert.InRange(Vector3.Dot(head.Forward, toWrenna), 0.9f, 1.01f);
    }

    [Fact]
    public void Wrenna_does_not_watch_her_own_show()
    {
        StepOnTheStar("Wrenna");
        Assert.Empty(Objects.FindActive<Onlooker>());
    }

    [Fact]
    public void Map_sends_the_player_to_the_flight_show_from_any_location()
    {
        _play.StartIn("SaltmereBay", "Tansy");
        Choose();
        _play.AwaitView("SaltmereBay_Stage");
        _play.StepUntil(static () => !Game.IsCovered);
        Assert.True(IsAtStar);
        _play.Travel("Beach");
        Choose();
        _play.Arrive("SaltmereBay");
        Assert.True(IsAtStar);

        void Choose()
        {
            _play.OpenMap();
            _play.TapOnMap("FlightShow");
        }
    }

    [Fact]
    public void Loading_screen_covers_the_town_before_the_town_is_unloaded()
    {
        _play.StartIn("SaltmereBay", "Tansy");
        Stages.Stage? covered = null;
        CoreServices.Get<ILoadingScreensService>()!.LoadingScreenShown += (_, _) => covered = Game.ActiveStage;
        TakeLastStepsToTheStar();
        _play.AwaitView("FlightShow");
        Assert.NotNull(covered);
        _play.StepUntil(static () => !Game.IsCovered);
    }

    /// <summary>
    /// The player opens the map or the quit dialog at the moment when the character steps on the star.
    /// </summary>
    [Theory, InlineData("WorldMap"), InlineData("QuitPrompt")]
    public void Opening_another_view_while_the_show_starts_keeps_the_stage_and_characters(string view)
    {
        _play.StartIn("SaltmereBay", "Tansy");
        var spot = new Vector3(1.5f, 0.02f, -3);
        Ball().Position = spot;
        _play.StepFor(1);
        TakeLastStepsToTheStar();
        if (view == "WorldMap") _play.Tap("MapButton");
        else _play.Hand.PressKey(Key.Escape);
        _play.StepUntil(() => FlowManager.Instance.CurrentView!.Name == view);
        _play.AwaitView("FlightShow");
        _play.StepUntil(static () => Objects.FindActive<MoveSelectionHandler>().Any());
        _play.StepFor(1);

        _play.PressQuit();
        _play.Tap("Leave");
        _play.Arrive("SaltmereBay");
        Assert.True(IsAtStar);
        Assert.InRange(Vector3.Distance(Ball().Position, spot), 0, 0.1f);
        _play.Travel("Beach");
        Assert.NotNull(Stages.Stage.GetActiveCharacter()?.SceneObject);

        static Transform Ball() => Objects.Find("SquareBall")!.Transform.Child(0);
    }

    [Fact]
    public void Character_of_the_flight_show_is_fully_visible_on_a_narrow_screen()
    {
        Display.Main.RenderingSize = new(960, 720);
        StepOnTheStar();
        var show = Objects.Find("FlightShow")!;
        float left = show.AllInChildren<SkinnedRenderer>().Min(static part => part.WorldBounds.Min.X);
        Assert.InRange(show.InChildren<Camera>()!.WorldToScreen(new(left, 0, 0)).X, 0, 100);
    }

    [Fact]
    public void Quit_button_pauses_the_show_and_returns_to_the_town()
    {
        StepOnTheStar();
        Choose("Upper2", "Upper2", "Upper2");
        Draw("Waves", part: 0.4f);
        _play.Hand.Lift();
        _play.StepFor(0.15f);                                // a finger that landed sooner would continue the drawing
        _play.PressQuit();
        float left = TimeLeft();
        _play.Tap("Stay");
        _play.StepUntil(static () => Objects.Find("Leave") is null);
        _play.Hand.PressKey(Key.Escape);                     // the back button opens the menu, too
        _play.StepUntil(static () => Objects.Find("Leave") is not null);
        _play.StepFor(1);
        _play.Hand.PressKey(Key.Escape);                     // the back button also closes the menu
        _play.StepUntil(static () => Objects.Find("Leave") is null);
        Assert.Equal(left, TimeLeft(), 0.02f);               // the timer was paused
        _play.PressQuit();
        _play.Tap("Leave");
        _play.Arrive("SaltmereBay");

        static float TimeLeft() => Objects.FindActive<TimerMeter>().Single().FillRatio;
    }

    [Fact]
    public void Buttons_react_at_their_edge()
    {
        StepOnTheStar();
        TapEdge("Quit(Clone)", "Panel");
        _play.StepUntil(static () => Objects.Find("Stay") is not null);
        _play.StepFor(1);
        TapEdge("Answers", "Stay");
        _play.StepUntil(static () => Objects.Find("Stay") is null, seconds: 1);
        Choose("Upper1", "Upper3", "Upper4");

        void TapEdge(string parent, string name)
        {
            var button = Objects.Find(parent)!.Transform.FindBelow(name)!.Object;
            float radius = ((LayoutRect)button.Transform).Size.X / 2;
            _play.Hand.Tap(Play.PointOf(button) + new Vector2(radius + 5, 0));
        }
    }

    [Fact]
    public void Drawing_time_limit_is_paused_while_the_player_draws()
    {
        StepOnTheStar();
        Choose("Upper1", "Upper3", "Upper4");
        _play.StepFor(Resources.Load<FlightShowConfig>("FlightShow/Config")!.TraceDuration - 5);
        Draw("Circle", part: 1, secondsPerPoint: 0.3f);      // takes 15 seconds, although only 5 are left
        Assert.Equal("+10", AwaitScore());
    }

    [Fact]
    public void Figure_can_be_drawn_in_any_direction()
    {
        StepOnTheStar();
        Choose("Upper1", "Upper3", "Upper4");
        Draw("Circle", part: 0.95f, isReversed: true);
        var sources = AudioManager.Instance.SFXAudioSourceList;
        Assert.DoesNotContain(sources, static source => source is { IsPlaying: true, Clip.Name: "NotYet" });
        _play.Hand.Lift();
        Assert.Equal("+10", AwaitScore());
    }

    /// <summary>Some children don't understand the narrator.</summary>
    [Fact]
    public void Pointer_shows_how_to_draw_at_the_beginning_and_after_a_tap()
    {
        StepOnTheStar();
        Choose("Upper1", "Upper3", "Upper4");
        AwaitPointer();
        _play.Hand.Tap(Play.PointOf(Objects.Find("Bead")!));
        AwaitPointer();

        void AwaitPointer()
        {
            _play.StepUntil(static () => Objects.Find("Pointer") is not null, seconds: 1);
            var start = Objects.Find("Pointer")!.Transform.Position;
            _play.StepFor(0.8f);
            Assert.InRange(Vector3.Distance(start, Objects.Find("Pointer")!.Transform.Position), 1, 10);
            _play.StepUntil(static () => Objects.Find("Pointer") is null, seconds: 3);
        }
    }

    [Fact]
    public void Travelling_during_a_flight_does_not_return_to_the_town()
    {
        StepOnTheStar();
        Choose("Upper1", "Upper3", "Upper4");
        Draw("Circle", part: 1);
        AwaitScore();
        _play.StepUntil(static () => Objects.FindActive<MoveEffect>().Any());
        _play.EnterDirectly("Beach");
        _play.StepFor(3);
        Assert.Equal("Beach", Game.ActiveStage!.Name);
    }

    [Fact]
    public void Show_with_a_missing_asset_ends_with_a_single_error()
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
        // The tray was still loading when the show ended, so its loading was cancelled.
        Assert.Empty(Objects.FindActive<MovesTray>());
    }

    [Fact]
    public void Flight_figure_without_an_approach_spline_still_shows_its_particles()
    {
        var figure = Resources.Load<MoveDefinition>("FlightShow/Moves/Circle")!;
        figure.StartSplineDefinition.Spline!.SetControlPoints([]);
        using var data = new FlightShowData();
        data.Set([figure]);
        data.AddTraceScore(10);
        using var step = (WatchMoveStep)Resources.Load<WatchMoveStepAsset>("FlightShow/WatchMove")!.Instantiate();
        step.RootTransform = Objects.New("Show").Transform;
        step.Data = data;
        step.Config = Resources.Load<FlightShowConfig>("FlightShow/Config")!;
        step.Load();
        _play.StepUntil(() => step.IsLoaded);
        step.StartStep();
        _play.StepFor(0.5f);
        Assert.True(Objects.Find("Air")!.Need<ParticleSystem>().IsPlaying);
    }

    [Fact]
    public void Flight_show_starts_neither_when_the_character_crosses_the_star_nor_during_a_mission()
    {
        _play.StartIn("SaltmereBay", "Tansy");
        var star = Objects.FindActive<MinigameHotspot>().Single().Transform.Position;
        var character = Stages.Stage.GetActiveCharacter()!;
        Stages.Stage.SetCharacterPosition(character, star + new Vector3(-3.4f, 0, 0));
        _play.StepFor(0.5f);
        Go(star + new Vector3(3.4f, 0, 0));
        _play.StepFor(5);
        Assert.InRange(character.SceneObject!.Transform.Position.X - star.X, 2.5f, 4);
        Assert.Equal("SaltmereBay_Stage", FlowManager.Instance.CurrentView!.Name);
        var stage = (AdventureStage)Game.ActiveStage!;
        stage.HideStageHotspots();                           // as at the start of a mission
        Go(star);
        _play.StepFor(5);
        Assert.Equal("SaltmereBay_Stage", FlowManager.Instance.CurrentView!.Name);
        stage.ShowStageHotspots();
        Go(star);
        _play.AwaitView("FlightShow");

        void Go(Vector3 destination)
        {
            var navigator = character.GetCachedComponent<ICharacterNavigator>()!;
            navigator.SetDestination(destination, overrideControlLock: false);
        }
    }

    /// <summary>Children hold a finger in the direction in which they want to go.</summary>
    /// <remarks>The star used to lie on the way from the show to the town.</remarks>
    [Theory, InlineData(0, 0), InlineData(-11, -6)]
    public void Way_from_the_show_to_the_town_does_not_lead_back_into_the_show(float x, float z)
    {
        _play.StartIn("SaltmereBay", "Tansy");
        var character = Stages.Stage.GetActiveCharacter()!;
        Stages.Stage.SetCharacterPosition(character, Objects.Find("FlightShowSpawnPoint")!.Transform.Position);
        _play.StepFor(1);
        var goal = new Vector3(x, 0, z);
        _play.LeadCharacter(() => goal, until: () => FlowManager.Instance.IsBusy || HasArrived());
        Assert.False(FlowManager.Instance.IsBusy);

        bool HasArrived() => Vector3.Distance(character.SceneObject!.Transform.Position, goal) < 1.5f;
    }

    /// <summary>Children tap while they wait for the town, and go on when it appears.</summary>
    [Fact]
    public void Tap_on_the_star_starts_the_show_again_unless_it_goes_on_from_the_loading_screen()
    {
        StepOnTheStar();
        _play.PressQuit();
        _play.Tap("Leave");
        var star = new Vector2(72, 108);                     // where it appears
        for (int i = 0; i < 20; i++)
        {
            _play.Hand.Tap(star + new Vector2(i % 3 * 10, 0));
            _play.StepFor(0.5f);
        }
        Assert.Equal("SaltmereBay_Stage", FlowManager.Instance.CurrentView!.Name);
        Assert.False(FlowManager.Instance.IsBusy);
        _play.StepFor(2);
        _play.Hand.Tap(star);
        _play.AwaitView("FlightShow");

        _play.StepFor(1);
        _play.PressQuit();
        _play.Tap("Leave");
        _play.Arrive("SaltmereBay");
        _play.StepFor(0.3f);                                 // the child has just seen the star
        _play.Hand.Tap(star);
        _play.AwaitView("FlightShow");
    }

    // ---- Helpers ----

    private static bool IsAtStar
    {
        get
        {
            var character = Stages.Stage.GetActiveCharacter()!.SceneObject!.Transform;
            var star = Objects.Find("FlightShowSpawnPoint")!.Transform;
            return Vector3.Distance(character.Position, star.Position) < 1;
        }
    }

    private static void TakeLastStepsToTheStar()
    {
        var star = Objects.FindActive<MinigameHotspot>().Single().Transform.Position;
        var character = Stages.Stage.GetActiveCharacter()!;
        Stages.Stage.SetCharacterPosition(character, star + new Vector3(1, 0, 0));
        character.GetCachedComponent<ICharacterNavigator>()!.SetDestination(star, overrideControlLock: false);
    }

    private void StepOnTheStar(string character = "Tansy")
    {
        _play.StartIn("SaltmereBay", character);
        var stage = (AdventureStage)Game.ActiveStage!;
        stage.HideStageHotspots();                           // as during a mission
        var edge = Objects.FindActive<MinigameHotspot>().Single().Transform.Position + new Vector3(-2.1f, 0, 0);
        Stages.Stage.SetCharacterPosition(Stages.Stage.GetActiveCharacter()!, edge);  // inside the hotspot
        _play.StepFor(0.5f);
        Assert.Equal("SaltmereBay_Stage", FlowManager.Instance.CurrentView!.Name);
        stage.ShowStageHotspots();
        _play.StepFor(0.5f);
        Assert.Equal("SaltmereBay_Stage", FlowManager.Instance.CurrentView!.Name);
        CharacterUtilities.ActiveNavigator!.SetDestination(edge, overrideControlLock: false);
        _play.AwaitView("FlightShow");
        _play.StepUntil(static () => Objects.FindActive<MoveSelectionHandler>().Any());
        _play.StepFor(1);                                    // until the tray is open
    }

    private void Choose(params string[] items)
    {
        foreach (var item in items)
        {
            _play.Tap(item);
            // If the next tap came sooner, it would count as a repeated tap on the same item.
            _play.StepFor(0.6f);
        }
        _play.Tap("Button");
        AwaitNextFigure();
    }

    private void AwaitNextFigure()
    {
        _play.StepUntil(
            static () => Objects.FindActive<TimerMeter>().Any() && !Objects.FindActive<ScoreEffect>().Any(),
            seconds: 20);
        _play.StepFor(0.5f);
    }

    private void Draw(string figure, float part, float secondsPerPoint = 0, bool isReversed = false)
    {
        var camera = Objects.Find("FlightShow")!.InChildren<Camera>()!;
        var points = Resources.Load<MoveDefinition>("FlightShow/Moves/" + figure)!.MoveSplineDefinition.Spline!.Rasterize(50)!;
        if (isReversed) points = [.. points.Reverse()];
        foreach (var point in points[..(int)(points.Length * part)])
        {
            _play.Hand.Move(camera.WorldToScreen(point.Position).XY());
            if (secondsPerPoint > 0) _play.StepFor(secondsPerPoint);
        }
        if (part != 1) return;
        // Players draw beyond the end.
        var beyondEnd = points[^1].Position * 2 - points[^4].Position;
        _play.Hand.Move(camera.WorldToScreen(beyondEnd).XY());
    }

    private string AwaitScore()
    {
        _play.StepUntil(static () => Objects.FindActive<ScoreEffect>().Any());
        _play.Hand.Lift();
        return Objects.FindActive<ScoreEffect>().Single().Object.InChildren<KUIText>()!.Value;
    }
}
