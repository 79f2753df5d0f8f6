using Kestry.Audio;
using Kestry.Characters;
using Kestry.Core;
using Kestry.Rewards;
using Kestry.TouchInput;
using Kestry.Vellox.Markers;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Props;

namespace Kestry.Vellox.Tests;

/// <summary>Tests what players do with the props of the town and of other stages.</summary>
[Trait("Process", "3")]
public sealed class StagePropTests : IDisposable
{
    private readonly Play _play = new();

    public StagePropTests() => StartInTown();

    private void StartInTown()
    {
        _play.StartIn("SaltmereBay", "Tansy");
        // Beside the gazebo, so that its bench is in view.
        Stages.Stage.SetCharacterPosition(Stages.Stage.GetActiveCharacter()!, new(-0.5f, 0, -1.9f));
        _play.StepFor(3);
    }

    public void Dispose() => _play.Dispose();

    private static ICharacter Character => CoreServices.Get<ICharactersService>()!.ActiveCharacter!;
    private static Transform Tansy => Character.SceneObject!.Transform;
    private static ICharacterNavigator PlayerNavigator => Character.GetCachedComponent<ICharacterNavigator>()!;
    private static Transform FindProp(string name) => Objects.Find(name)!.Transform.Child(0);
    private static Vector2 OnScreen(Vector3 point) => Camera.Main!.WorldToScreen(point).XY();
    private static Vector3 Up(float height) => new(0, height, 0);

    [Theory, InlineData("SquareBench", 1.2f, -2.2f), InlineData("GazeboBench", -1.8f, -1.2f)]
    public void Character_sits_down_on_a_bench_and_gets_up_for_a_new_destination(string bench, float x, float z)
    {
        FindProp("SquareBall").Object.SetActive(false);         // an NPC may have kicked the ball to the destination
        _play.Hand.Tap(OnScreen(FindProp(bench).Position + Up(0.5f)));
        _play.StepUntil(() => Tansy.Position.Y > 0.3f, seconds: 12);
        _play.StepFor(2);
        Assert.InRange((Tansy.Position - FindProp(bench).Position).WithY(0).Length(), 0, 0.6f);

        var destination = new Vector3(x, 0, z);
        _play.Hand.Tap(OnScreen(destination));
        _play.StepFor(6);
        Assert.InRange(Vector3.Distance(Tansy.Position, destination), 0, 0.4f);
    }

    [Fact]
    public void Ball_in_front_of_a_bench_can_be_picked_up()
    {
        var (ball, bench) = (FindProp("SquareBall"), FindProp("SquareBench"));
        ball.Position = bench.Position + new Vector3(-0.3f, 0.28f, -0.65f);
        _play.StepFor(1);
        _play.Hand.Drag(Play.PointOf(ball.Object), OnScreen(bench.Position + new Vector3(-2, 0, -2)), frames: 30);
        Assert.True(ball.Object.Get<DraggableProp>()!.IsHeld);
    }

    /// <summary>A prop that hides the character fades.</summary>
    /// <remarks>The music box used to vanish as soon as it played, and a crate while the player held it.</remarks>
    [Theory, InlineData("MusicBox1", 0, 1, false), InlineData("Crate6", 1.6f, 0.8f, true)]
    public void Prop_in_front_of_the_character_stays_visible_while_the_player_uses_it(
        string name, float x, float z, bool isDragged)
    {
        var prop = FindProp(name);
        var beside = prop.Position.WithY(0) + new Vector3(x, 0, z);
        Stages.Stage.SetCharacterPosition(Stages.Stage.GetActiveCharacter()!, beside);
        _play.StepFor(2.5f);
        var touch = Play.PointOf(prop.Object);
        if (isDragged) _play.Hand.Drag(touch, OnScreen(Tansy.Position), frames: 30);
        else _play.Hand.Tap(touch);
        for (int i = 0; i < 240; i++)
        {
            _play.Step();
            var keepInSight = Camera.Main!.Get<KeepInSight>()!;
            var parts = prop.Object.AllInChildren<MeshRenderer>();
            Assert.All(parts, part => Assert.Equal(1, keepInSight.VisibilityOf(part).Opacity));
        }
        Assert.Equal(isDragged, prop.Get<AdventureModeProp>()?.IsHeld == true);
    }

    /// <param name="distance">How far the player dances away from the music box, in metres.</param>
    [Theory, InlineData(7, true), InlineData(12, false)]
    public void Music_box_plays_until_the_player_has_walked_away(float distance, bool isHeard)
    {
        var box = FindProp("MusicBox1");
        var beside = box.Position.WithY(0) + new Vector3(0, 0, -1.5f);
        GoTo(beside);
        _play.Hand.Tap(Play.PointOf(box.Object));
        _play.StepFor(20);
        AssertHeard(true);
        foreach (bool isMuted in (bool[])[true, false])
        {
            AudioManager.Instance.MuteSFX(isMuted);
            _play.StepFor(0.5f);
            Assert.Equal(!isMuted, AudioPause.IsPaused(Sounds.Music));
        }

        GoTo(box.Position.WithY(0) + new Vector3(-distance, 0, 0));
        AssertHeard(isHeard);
        GoTo(beside);
        AssertHeard(isHeard);
        _play.Hand.Tap(Play.PointOf(box.Object));
        _play.StepFor(0.5f);
        AssertHeard(!isHeard);

        void GoTo(Vector3 position)
        {
            Stages.Stage.SetCharacterPosition(Stages.Stage.GetActiveCharacter()!, position);
            _play.StepFor(2.5f);
        }

        // Either the music box or the music of the town can be heard, and never both.
        void AssertHeard(bool isBoxHeard)
        {
            bool isBoxPlaying = box.Object.Need<TapPropAudio>().IsLooping;
            bool isMusicPaused = AudioPause.IsPaused(Sounds.Music);
            Assert.Equal((isBoxHeard, isBoxHeard), (isBoxPlaying, isMusicPaused));
        }
    }

    [Fact]
    public void Stacked_crates_knock_only_after_the_loading_screen_has_disappeared()
    {
        _play.EnterDirectly("Beach");
        bool hasKnocked = false;
        FrameLoop.Draw += Listen;
        _play.EnterDirectly("SaltmereBay");
        _play.StepFor(1);
        Assert.False(hasKnocked);

        var crate = FindProp("SquareCrate3");                // stands on another one
        crate.Position += new Vector3(0, 0.3f, 0);
        _play.StepFor(1);
        Assert.True(hasKnocked);
        FrameLoop.Draw -= Listen;

        void Listen()
        {
            var sources = AudioManager.Instance.SFXAudioSourceList;
            hasKnocked |= sources.Exists(static source => source is { IsPlaying: true, Clip.Name: "KnockWood" });
        }
    }

    /// <summary>The bird flies around after the first tap, the bell swings, and the ball hops.</summary>
    /// <remarks>While the bell swings, a crate behind it is visible under the finger, and receives some taps.</remarks>
    [Theory]
    [InlineData("SongbirdTeal2", 0.4f, 0, 30), InlineData("QuayBell1", 0.23f, 0, 22)]
    [InlineData("SquareBall", 0.2f, -1.5f, 30), InlineData("SquareBall", 0.6f, -1.5f, 30)]
    public void Prop_that_moves_aside_reacts_to_further_taps(string name, float interval, float x, int minReactions)
    {
        const int Taps = 30;
        var prop = FindProp(name);
        var beside = prop.Position.WithY(0) + new Vector3(x, 0, -1.85f);
        Stages.Stage.SetCharacterPosition(Stages.Stage.GetActiveCharacter()!, beside);
        _play.StepFor(3);
        var (touch, start, reactions) = (Play.PointOf(prop.Object), Tansy.Position, 0);
        prop.Get<Prop>()!.TouchBegan += _ => reactions++;
        for (int i = 0; i < Taps; i++)
        {
            _play.Hand.Tap(touch);
            _play.StepFor(interval);
        }
        Assert.InRange(reactions, minReactions, Taps);
        Assert.Equal(start, Tansy.Position);
    }

    /// <summary>The film shows the ball as a toy, so a tap must have a visible effect.</summary>
    [Fact]
    public void Ball_hops_on_the_spot_when_it_is_tapped()
    {
        var ball = FindProp("SquareBall");
        var (before, highest) = (ball.Position, 0f);
        _play.Hand.Tap(Play.PointOf(ball.Object));
        for (int i = 0; i < 60; i++)
        {
            _play.Step();
            highest = Math.Max(highest, ball.VisualPosition.Y - before.Y);
        }
        Assert.InRange(highest, 0.12f, 0.25f);
        Assert.InRange(Vector3.Distance(before, ball.VisualPosition), 0, 0.02f);
    }

    [Fact]
    public void Character_still_reaches_a_chair_that_was_tapped_twice()
    {
        _play.EnterDirectly("Beach");
        PlayerNavigator.SetPosition(new(2.8f, 0, -0.8f));
        _play.StepFor(3);
        var chair = FindProp("DeckChairTeal1");
        var screenPosition = OnScreen(chair.Position + Up(0.7f));
        _play.Hand.Tap(screenPosition);
        _play.StepFor(0.5f);
        _play.Hand.Tap(screenPosition);
        _play.StepFor(5);
        Assert.InRange(Vector3.Distance(Tansy.Position, chair.Position), 0, 0.6f);
    }

    [Fact]
    public void Character_stays_on_a_bench_until_another_one_is_tapped()
    {
        Vector3 first = FindProp("SquareBench").Position, second = FindProp("Bench2").Position;
        _play.Hand.Tap(OnScreen(first + Up(0.5f)));
        _play.StepUntil(() => Tansy.Position.Y > 0.3f, seconds: 12);
        _play.StepFor(2);
        _play.Hand.Tap(OnScreen(first + Up(0.4f) + new Vector3(0.4f, 0, 0)));
        _play.StepFor(2);
        Assert.InRange(Vector3.Distance(Tansy.Position, first), 0, 0.8f);
        Assert.True(Tansy.Position.Y > 0.3f);

        _play.Hand.Tap(OnScreen(second + Up(0.2f)));
        _play.StepUntil(IsOnSecondBench, seconds: 15);

        bool IsOnSecondBench() => Tansy.Position.Y > 0.3f && (Tansy.Position - second).WithY(0).Length() < 0.8f;
    }

    /// <summary>The character takes one more step before it turns, and so leaves the hotspot of the bench.</summary>
    [Fact]
    public void Walking_character_returns_to_a_tapped_bench_and_sits_down()
    {
        var bench = FindProp("SquareBench").Position;
        var navigator = PlayerNavigator;
        navigator.SetPosition(bench + new Vector3(0, 0, -1.5f));
        _play.Step(2);
        navigator.SetDestination(bench + new Vector3(0, 0, -6), overrideControlLock: false);
        _play.StepUntil(() => Vector3.Distance(Tansy.Position, bench) > 3.4f);
        _play.Hand.Tap(OnScreen(bench + Up(0.5f)));
        _play.StepUntil(() => Tansy.Position.Y > 0.3f, seconds: 12);
    }

    [Fact]
    public void Character_gets_up_with_the_animation_that_belongs_to_its_way_of_sitting()
    {
        using var content = new TestContent().IncludeGameContent();
        content.Write("test/Sofa.template.json", """
            {"name": "Sofa", "children": [{"name": "Seat", "position": [0, 0.4, 0]}, {"name": "Beside", "position": [0.6, 0.4, 0]}], "components": [{"type": "BoxCollider"},
              {"type": "CharacterAnchorHotspotProp", "_characterAnchors": ["#Seat", "#Beside", "#Beside", "#Beside", "#Beside", "#Beside", "#Beside", "#Beside", "#Beside", "#Beside", "#Beside"],
               "_anchoringAnimationDatas": [{"_deanchoringAnimationClip": "Models/tansy:GetUp"}, {"_deanchoringAnimationClip": "Models/tansy:Sit"}]}]}
            """);
        var template = Resources.Load<SceneObject>("Sofa")!;
        var sofa = Objects.Copy(template, Tansy.Position, Quaternion.Identity).Need<CharacterAnchorHotspotProp>();
        var navigator = PlayerNavigator;
        Assert.True(sofa.TryAnchorPlayableCharacter(navigator));
        _play.StepFor(3);
        float seconds = sofa.GetDeanchorAnimationDuration();
        while (sofa.GetDeanchorAnimationDuration() == seconds)
            Assert.True(sofa.TryAnchorNpc(Objects.New("Guest").Transform, out _));
        navigator.SetDestination(Tansy.Position + new Vector3(2, 0, 0), overrideControlLock: true);
        double startTime = Clock.Time;
        _play.StepUntil(() => !sofa.IsCharacterOnHotspot(navigator), seconds: 5);
        Assert.Equal(seconds / 2, Clock.Time - startTime, 0.1f);
    }

    [Fact]
    public void Character_slows_down_before_it_sits_and_speeds_up_when_it_leaves_the_seat()
    {
        var bench = FindProp("SquareBench").Position;
        _play.Hand.Tap(OnScreen(bench + Up(0.5f)));
        _play.StepUntil(() => Tansy.Position.Y > 0.05f, seconds: 12);
        var speeds = MeasureSpeeds();
        Assert.InRange(speeds[^1], 0, speeds[0] / 3);

        _play.StepFor(1);
        PlayerNavigator.SetDestination(bench + new Vector3(0, 0, -3), overrideControlLock: true);
        speeds = MeasureSpeeds();
        Assert.InRange(speeds[0], 0, speeds.Max() / 3);

        // Returns the speed in each frame, until the character is on the seat or on the ground.
        List<float> MeasureSpeeds()
        {
            var speeds = new List<float>();
            for (var before = Tansy.Position; speeds.Count < 120; before = Tansy.Position)
            {
                _play.Step();
                float speed = Math.Abs(Tansy.Position.Y - before.Y) * 60;
                if (speed > 0.001f) speeds.Add(speed);
                else if (speeds.Count > 0) break;
            }
            return speeds;
        }
    }

    /// <summary>
    /// The bench of the gazebo stands up a step, on ground where characters can only walk to sit down.
    /// </summary>
    [Theory, InlineData("SquareBench", 0, 2.5f), InlineData("SquareBench", 2, 0.9f), InlineData("GazeboBench", 0, 3.5f)]
    public void Character_walks_up_to_a_seat_and_hops_onto_it(string bench, float x, float z)
    {
        const float FrameRate = 60;
        var seat = FindProp(bench);
        PlayerNavigator.SetPosition(seat.ToWorld(new(x, 0, z)));
        _play.StepFor(2);
        _play.Hand.Tap(OnScreen(seat.Position + Up(0.5f)));
        var body = Tansy.Object.InChildren<Animator>()!;
        _play.StepUntil(() =>
        {
            Assert.False(PlayerNavigator.IsOnAnchor && MovementChecks.IsInOrEntering(body, "HoofBrake"));       // on the step
            return MovementChecks.IsInOrEntering(body, "SitDown");
        }, seconds: 5);
        Assert.InRange((Tansy.Position - seat.Position).WithY(0).Length(), 0.8f, 1.4f);

        float ground = Tansy.Position.Y;
        Vector3 before = Tansy.Position, velocity = Vector3.Zero;
        for (int frame = 0; frame < FrameRate; frame++)
        {
            _play.Step();
            var change = (Tansy.Position - before) * FrameRate - velocity;
            (before, velocity) = (Tansy.Position, velocity + change);
            if (frame > 0) Assert.InRange(change.Length(), 0, 0.6f);        // no jerk
            bool isApproaching = frame > FrameRate / 4 && velocity.WithY(0).Length() > 0.5f;
            // The character is in the air, and does not slide.
            if (isApproaching) Assert.InRange(before.Y - ground, 0.1f, 1);
        }
        Assert.InRange((Tansy.Position - seat.Position).WithY(0).Length(), 0, 0.6f);
        Assert.False(seat.FindBelow("FreeSeat")!.Object.InChildren<MarkerTarget>()!.IsMarkersActive);
    }

    /// <summary>It used to fly onto the seat, and to dance there.</summary>
    [Fact]
    public void Character_that_is_tapped_on_its_way_to_a_seat_stops_and_stays_on_the_ground()
    {
        var seat = FindProp("SquareBench");
        PlayerNavigator.SetPosition(seat.ToWorld(new(0.6f, 0, 3)));
        _play.StepFor(2);
        _play.Hand.Tap(OnScreen(seat.Position + Up(0.5f)));
        _play.StepUntil(() => PlayerNavigator.Agent!.RemainingDistance < 1);
        _play.Hand.Tap(OnScreen(Tansy.Position + Up(0.55f)));
        _play.StepFor(3);
        Assert.False(PlayerNavigator.IsOnAnchor);
        Assert.InRange(Tansy.Position.Y, -0.1f, 0.1f);
    }

    /// <summary>On its last steps, the character hides the bench, so the second tap used to miss it.</summary>
    [Theory, InlineData(1.5f, 0.3f), InlineData(3, 0.7f)]
    public void Character_sits_down_if_its_seat_is_tapped_again_on_the_way(float distance, float pause)
    {
        var bench = FindProp("SquareBench");
        PlayerNavigator.SetPosition(bench.Position - new Vector3(0, 0, distance));
        _play.StepFor(2.5f);
        for (int taps = 0; taps < 2; taps++)
        {
            _play.Hand.Tap(Play.PointOf(bench.Object));
            _play.StepFor(pause);
        }
        _play.StepUntil(() => PlayerNavigator.IsOnAnchor, seconds: 3);
    }

    /// <summary>The character is walking up the step, hopping, or sitting.</summary>
    [Theory, InlineData(0), InlineData(0.4f), InlineData(0.9f), InlineData(1.8f)]
    public void Character_leaves_a_seat_at_any_time_and_returns_if_it_is_tapped_again(float seconds)
    {
        var bench = FindProp("GazeboBench");
        PlayerNavigator.SetPosition(bench.ToWorld(new(0, 0, 3.5f)));
        _play.StepFor(2);
        _play.Hand.Tap(OnScreen(bench.Position + Up(0.5f)));
        _play.StepUntil(() => PlayerNavigator.IsOnAnchor);
        _play.StepFor(seconds);
        var destination = bench.ToWorld(new(0, 0, 4));
        PlayerNavigator.SetDestination(destination, overrideControlLock: false);
        var before = Tansy.Position;
        _play.Step();
        // The character does not run on the spot.
        float speed = Vector3.Distance(Tansy.Position, before) / Clock.Delta;
        Assert.InRange(PlayerNavigator.Agent!.Velocity.Length(), 0, speed + 0.1f);
        _play.StepFor(0.1f);
        // The character covers a part of the bench.
        var points = new[] { -0.6f, 0, 0.6f }.Select(right => OnScreen(bench.ToWorld(new(right, 0.5f, 0))));
        _play.Hand.Tap(points.First(point => TouchManager.Instance.FindFirst(point)?.Transform == bench));
        _play.StepFor(5);
        Assert.True(PlayerNavigator.IsOnAnchor);
        Assert.True(Tansy.Object.InChildren<Animator>()!.Current(0).Is("Sit"));

        PlayerNavigator.SetDestination(destination, overrideControlLock: false);
        _play.StepFor(3);
        Assert.InRange((Tansy.Position - destination).WithY(0).Length(), 0, 0.4f);
    }

    [Fact]
    public void Standing_character_starts_softly_when_it_sits_down()
    {
        var bench = FindProp("SquareBench");
        var navigator = PlayerNavigator;
        navigator.SetPosition(bench.Position + new Vector3(0, 0, -1.5f));
        _play.Step(2);
        var start = Tansy.Position;
        Assert.True(bench.Object.InChildren<CharacterAnchorHotspotProp>()!.TryAnchorPlayableCharacter(navigator));
        _play.Step(3);
        Assert.InRange(Vector3.Distance(Tansy.Position, start), 0, 0.04f);
    }

    /// <summary>Seats are unloaded when the player is far away.</summary>
    /// <remarks>This can happen to a sitting character while the player is playing another one.</remarks>
    [Fact]
    public void Character_is_put_on_the_ground_when_its_seat_is_unloaded()
    {
        var bench = FindProp("SquareBench");
        _play.Hand.Tap(OnScreen(bench.Position + Up(0.5f)));
        _play.StepUntil(() => Tansy.Position.Y > 0.3f, seconds: 12);
        _play.StepFor(2);
        Objects.Destroy(bench.Object);
        _play.Step(2);
        Assert.InRange(Tansy.Position.Y, -0.05f, 0.1f);
    }

    [Fact]
    public void Character_can_sit_down_beside_an_NPC()
    {
        var bench = FindProp("Bench2").Position;
        var neighbour = FindProp("OnTheBench");
        _play.StepUntil(() => neighbour.Position.Y > 0.3f);
        _play.Hand.Tap(OnScreen(bench + Up(0.2f)));
        _play.StepUntil(() => Tansy.Position.Y > 0.3f, seconds: 12);
        _play.StepFor(2);
        Assert.InRange(Vector3.Distance(Tansy.Position, bench), 0, 0.8f);
        Assert.InRange(Vector3.Distance(Tansy.Position, neighbour.Position), 0.6f, 1);
    }

    /// <remarks>From the last row, getting up takes longer than the touch that leads to the destination.</remarks>
    [Theory, InlineData(1, 0.5f, -17.5f, -12, 0), InlineData(3, 1.34f, -19, -7, 1)]
    public void Character_sits_in_the_row_of_the_grandstand_that_was_tapped(
        int row, float height, float x, float z, float touchSeconds)
    {
        PlayerNavigator.SetPosition(new(-17.5f, 0, -12));
        _play.StepFor(2);
        _play.Hand.Tap(OnScreen(FindProp($"GrandstandRow{row}1").FindBelow("Seat3")!.Position));
        _play.StepUntil(() => PlayerNavigator.IsOnAnchor);
        _play.StepFor(4);
        Assert.Equal(height, Tansy.Position.Y, 0.05f);

        var destination = new Vector3(x, 0, z);
        _play.Hand.Press(OnScreen(destination));
        _play.StepFor(touchSeconds);
        _play.Hand.Lift();
        _play.StepFor(6);
        Assert.InRange(Vector3.Distance(Tansy.Position, destination), 0, 0.4f);
    }

    /// <summary>The capsule around a character is higher than its head.</summary>
    [Theory, InlineData("Tansy"), InlineData("Brisa")]
    public void Seat_that_is_visible_above_the_head_of_a_character_can_be_tapped(string playerCharacter)
    {
        var bench = FindProp("SquareBench");
        PlayerNavigator.SetPosition(bench.ToWorld(new(0, 0, 0.9f)));
        _play.StepFor(2);
        if (playerCharacter != "Tansy") _play.ChangeCharacter(playerCharacter);         // Tansy stays where she is
        _play.Hand.Tap(OnScreen(bench.ToWorld(new(0, 0.66f, -0.29f))));
        _play.StepUntil(() => PlayerNavigator.IsOnAnchor, seconds: 5);
        Assert.Equal(playerCharacter, Character.ID);
    }

    [Theory, InlineData("ToyShop", 1, 1, "")]                // the wall of the shop hides a bush, which must not be touched
    [InlineData("LetterBox1", 0, 0.5f, "LetterBox(Clone)")]
    [InlineData("GazeboBench", 0, 0.4f, "GazeboBench(Clone)")]                             // the bench is visible through the railing
    [InlineData("CrateApricot1", 0.03f, 0.17f, "CrateApricot(Clone)")]                     // the crate is visible beside the post of the bell
    public void Touch_reaches_only_the_prop_that_is_visible_at_its_position(
        string target, float right, float up, string expected)
    {
        var touched = "";
        foreach (var prop in Objects.FindActive<Kestry.Vellox.Props.Prop>())
            prop.TouchBegan += touchedProp => touched += touchedProp.Name;
        _play.Hand.Tap(OnScreen(Objects.Find(target)!.Transform.Position + new Vector3(right, up, 0)));
        Assert.Equal(expected, touched);
    }

    /// <summary>On each visit, one of the two balls contains three shimmers.</summary>
    [Theory, InlineData("SaltmereBay", "SquareBall", "MarketBall"), InlineData("Beach", "SandBall", "CampBall")]
    public void Ball_releases_shimmers_only_when_the_player_character_first_touches_it(
        string location, string first, string second)
    {
        if (location != "SaltmereBay") _play.Travel(location);
        _play.RemoveStrollers();                            // they would kick the balls to the character
        _play.StepFor(3);                                   // the character may have arrived on a shimmer
        var counter = CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!;
        int before = counter.Value;
        Transform[] balls = [FindProp(first), FindProp(second)];
        foreach (var ball in balls) ball.Position += Up(1);
        _play.StepFor(8);                                   // shimmers would have flown into the bar
        Assert.Equal(before, counter.Value);                // the balls have only touched the ground

        for (int i = 0; i < 4; i++)
        {
            var ball = balls[i % 2];
            ball.Position = Tansy.Position + new Vector3(0.9f, 0.28f, 0);
            _play.Step();
            ball.Object.Get<Rigidbody>()!.Velocity = new(-3, 0, 0);
            _play.StepFor(0.5f);
        }
        _play.StepFor(8);
        Assert.Equal(before + 3, counter.Value);
    }

    [Fact]
    public void NPC_kicks_a_ball_back()
    {
        var ball = FindProp("SquareBall");
        var npcs = Objects.FindActive<Trotlings.WanderingNpc>();
        var npc = npcs.MinBy(candidate => Vector3.Distance(candidate.Transform.Position, Tansy.Position))!;
        npc.Get<Navigator>()!.Warp(new(1.6f, 0, -3.6f));
        npc.Enabled = false;                                // otherwise, it could walk on, and the ball would miss it
        ball.Position = new(0.7f, 0, -2.8f);
        _play.Step();
        ball.Object.Get<Rigidbody>()!.Velocity = new(3, 0, -2.6f);
        _play.StepFor(0.3f);
        Assert.InRange(Vector3.Distance(ball.Position, Tansy.Position), 1.5f, 4);
        _play.StepUntil(() => Vector3.Distance(ball.Position, Tansy.Position) < 1, seconds: 5);
    }

    [Fact]
    public void Props_of_all_stages_rest_at_their_initial_positions()
    {
        foreach (var location in (ReadOnlySpan<string>)["Beach", "Garden", "NimbrelHeights", "SaltmereBay"])
        {
            _play.Travel(location);
            _play.StepFor(1);
            var props = Objects.FindActive<AdventureModeProp>();
            Assert.NotEmpty(props);
            // Balls are not checked, because an NPC may have kicked them.
            Assert.All(props.OfType<StackableNavMeshProp>(), prop =>
            {
                var position = prop.Transform.Position;
                var proxy = prop.Proxy!;
                bool isInPlace = Vector3.Distance(position, proxy.Transform.Position) < 0.2f;
                Assert.True(isInPlace, $"{location}: {proxy.Name} has left its initial position and is at {position}");
            });
            Assert.All(props, prop =>
            {
                bool isFrozen = prop.Object.Get<Rigidbody>()?.Kinematic == true;
                Assert.False(isFrozen, $"{location}: {prop.Name} is frozen at {prop.Transform.Position}");
            });
        }
    }

    [Fact]
    public void Ball_rolls_when_a_character_runs_into_it()
    {
        var ball = FindProp("SquareBall");
        var before = ball.Position;
        _play.Hand.Tap(OnScreen(before + Vector3.Normalize((before - Tansy.Position).WithY(0)) * 0.8f));
        _play.StepFor(4);
        Assert.InRange((FindProp("SquareBall").Position - before).WithY(0).Length(), 0.3f, 10);
    }

    [Fact]
    public void Ball_in_the_goal_triggers_a_particle_effect()
    {
        _play.Travel("Beach");
        Transform goal = FindProp("Goal1"), ball = FindProp("SandBall");
        var wool = goal.Find("Burst")!.Object.Get<ParticleSystem>()!;
        Assert.Equal(0, wool.Count);
        ball.Position = goal.Position + new Vector3(0, 0.3f, 2);
        ball.Object.Get<Rigidbody>()!.Velocity = new(0, 0, -4);
        _play.StepUntil(() => wool.Count > 5, seconds: 2);
    }

    /// <summary>The ball rolls into the pins, or is dragged into them and released while it is moving.</summary>
    [Theory, InlineData(false), InlineData(true)]
    public void Ball_knocks_over_bowling_pins_which_then_reset_themselves(bool isCarried)
    {
        _play.Travel("Beach");
        _play.StepFor(2);
        _play.RemoveStrollers();                            // they would play with the ball, too
        Transform[] pins = [.. Enumerable.Range(1, 3).SelectMany(i => new[] { FindProp("Skittle" + i), FindProp("SkittleTeal" + i) })];
        Assert.All(pins, pin => Assert.InRange(Maths.Angle(pin.Up, Vector3.UnitY), 0, 5));
        var before = pins.Select(static pin => pin.Position).ToArray();
        var ball = FindProp("SandBall");
        var first = pins.MinBy(pin => pin.Position.Z)!.Position;
        ball.Position = first + new Vector3(0, 0, isCarried ? -2.5f : -0.8f);
        _play.Step(2);
        if (isCarried)
        {
            Tansy.Object.Get<Navigator>()!.Warp(first + new Vector3(3, 0, -2));
            _play.StepFor(2);
            _play.Hand.Drag(OnScreen(ball.Position + Up(0.28f)), OnScreen(first + Up(0.4f)), frames: 25);
            _play.Hand.Lift();
        }
        else ball.Object.Get<Rigidbody>()!.AddImpulse(new(0, 0, 2.6f), ball.Position + Up(0.28f));
        _play.StepUntil(() => pins.Count(static pin => Maths.Angle(pin.Up, Vector3.UnitY) > 50) >= 2, seconds: 4);
        ball.Position = first + new Vector3(0, 0, -3);
        Tansy.Object.Get<Navigator>()!.Warp(first + new Vector3(2.5f, 0, -2));
        _play.StepUntil(() => pins.All(pin => Maths.Angle(pin.Up, Vector3.UnitY) < 5), seconds: 20);
        _play.StepFor(1);
        Assert.Equal(before, pins.Select(static pin => pin.Position), static (a, b) => Vector3.Distance(a, b) < 0.05f);
    }

    [Theory, InlineData(0, 1.2f, 6), InlineData(0.5f, 0, 0.1f)]
    public void Ball_released_in_motion_keeps_rolling(float holdSeconds, float slowest, float fastest)
    {
        var ball = FindProp("SquareBall");
        var start = OnScreen(ball.Position + Up(0.28f));
        _play.Hand.Drag(start, start + new Vector2(-150, -40), frames: 15);
        _play.StepFor(holdSeconds);
        _play.Hand.Lift();
        _play.StepFor(0.1f);
        Assert.InRange(ball.Object.Get<Rigidbody>()!.Velocity.WithY(0).Length(), slowest, fastest);
    }

    [Fact]
    public void Props_that_fall_off_a_stage_return_soon_or_after_a_restart()
    {
        foreach (var (location, name, edge) in (ReadOnlySpan<(string, string, Vector3)>)
            [("SaltmereBay", "SquareBall", new(9, 1, 4)), ("Beach", "SandBall", new(2, 1, 18)), ("Garden", "Carrot3", new(0, 1, -27)), ("NimbrelHeights", "ToyBall1", new(-30, 1, -2))])
        {
            if (Game.ActiveStage!.Name != location) _play.Travel(location);
            _play.StepFor(1);
            var initialPosition = FindProp(name).Position;
            FindProp(name).Position = edge;
            _play.StepUntil(() => FindProp(name).Position.Y < -0.4f);
            _play.StepFor(4);
            AssertAt(initialPosition, name);
        }
        _play.Travel("SaltmereBay");
        var ballPosition = FindProp("SquareBall").Position;
        FindProp("SquareBall").Position = new(9, -4000, 4);
        App.SaveNow();
        _play.Crash();
        StartInTown();
        AssertAt(ballPosition, "SquareBall");
    }

    [Fact]
    public void Prop_that_has_fallen_over_stands_up_when_it_is_picked_up_after_a_restart()
    {
        FindProp("SquareCrate2").Place(FindProp("SquareCrate2").Position + Up(0.8f), Maths.FromEuler(180, 30, 0));
        _play.StepFor(2);
        _play.Restart();
        StartInTown();
        var crate = FindProp("SquareCrate2");
        Assert.InRange(Maths.Angle(crate.Up, Vector3.UnitY), 170, 180);
        var start = Play.PointOf(crate.Object);
        _play.Hand.Drag(start, start + new Vector2(60, -60), frames: 20);
        _play.Hand.Lift();
        _play.StepFor(1);
        Assert.InRange(Maths.Angle(crate.Up, Vector3.UnitY), 0, 5);
    }

    [Fact]
    public void Ball_that_rolls_out_of_reach_returns()
    {
        var initialPosition = FindProp("SquareBall").Position;
        FindProp("SquareBall").Position = new(6, 0.6f, -22.6f);
        _play.StepFor(3);
        // There is ground at this position, so the ball may keep rolling for a while.
        Assert.InRange(FindProp("SquareBall").Position.Y, -0.1f, 0.7f);
        _play.StepUntil(() => Vector3.Distance(FindProp("SquareBall").Position, initialPosition) < 0.1f, seconds: 10);
    }

    /// <summary>Terrain is loaded and unloaded in parts, and may be unloaded before the props on it.</summary>
    [Fact]
    public void Props_keep_their_positions_while_the_player_is_far_away()
    {
        var initialPositions = GetPositions();
        Vector3[] destinations = [new(-17, 0, -11), new(17, 0, 17), new(17, 0, -15), new(-17, 0, 15), Tansy.Position];
        foreach (var corner in destinations)
        {
            Tansy.Object.Need<Navigator>().Warp(corner);
            for (int frame = 0; frame < 120; frame++)
            {
                _play.Step(delta: 1 / 30f);
                foreach (var prop in Objects.FindActive<AdventureModeProp>())
                {
                    var position = prop.Transform.Position;
                    Assert.True(position.Y > -0.1f, $"{prop.Proxy!.Name} is falling at {position} while Tansy is at {corner}");
                }
            }
        }
        foreach (var (name, position) in GetPositions())
        {
            if (!initialPositions.TryGetValue(name, out var before)) continue;
            Assert.True(Vector3.Distance(before, position) < 0.1f, $"{name} has moved from {before} to {position}");
        }

        // Balls are not included, because an NPC may have kicked them.
        static Dictionary<string, Vector3> GetPositions()
        {
            var props = Objects.FindActive<StackableNavMeshProp>();
            return props.ToDictionary(static prop => prop.Proxy!.Name, static prop => prop.Transform.Position);
        }
    }

    [Fact]
    public void Moved_and_stacked_crates_keep_their_positions_after_a_restart()
    {
        var top = FindProp("SquareCrate3").Position;
        Assert.InRange(top.Y, 0.65f, 0.8f);
        var start = OnScreen(FindProp("SquareCrate2").Position + Up(0.4f));
        var offset = OnScreen(new(0.6f, 0, -4.2f)) - OnScreen(FindProp("SquareCrate2").Position);
        _play.Hand.Drag(start, start + offset, frames: 20);
        _play.Hand.Lift();
        _play.StepFor(1);
        var newPosition = FindProp("SquareCrate2").Position;
        Assert.InRange(Vector3.Distance(newPosition, new(0.6f, 0, -4.2f)), 0, 0.5f);

        _play.OpenMap();
        _play.Restart();
        StartInTown();
        AssertAt(newPosition, "SquareCrate2");
        AssertAt(top, "SquareCrate3");
    }

    /// <summary>The map extends across the town, in the same world space.</summary>
    /// <remarks>So it could push objects in the town.</remarks>
    [Fact]
    public void Opening_the_map_does_not_move_a_ball()
    {
        var ball = FindProp("SquareBall");
        ball.Position = new(3, ball.Position.Y, -3.95f);
        _play.StepFor(2);
        var before = ball.Position;
        _play.Tap("MapButton");
        _play.StepFor(1);
        Assert.InRange(Vector3.Distance(ball.Position, before), 0, 0.01f);
    }

    [Fact]
    public void Pushed_props_are_saved_but_props_that_only_settle_are_not()
    {
        var proxies = Objects.FindActive<StackableNavMeshProp>().Select(static prop => prop.Proxy!);
        var untouched = proxies.Where(static proxy => proxy.Name != "BarrelCoral1").ToArray();
        var barrel = FindProp("BarrelCoral1");
        var before = barrel.Position;
        var body = barrel.Object.Need<Rigidbody>();
        // In this direction, the barrel rolls past the lantern.
        body.AddImpulse(new Vector3(-2.2f, 0, -2.2f) * body.Mass, before + Up(0.3f));
        _play.Step(2);
        _play.StepUntil(() => body.IsAtRest);
        _play.Step(2);
        var pushed = barrel.Position;
        Assert.InRange(Vector3.Distance(pushed, before), 0.3f, 5);
        Assert.DoesNotContain(
            untouched,
            static proxy => File.Exists(Kestry.Proxies.ObjectProxyData.GetFilePath(proxy.ID)));

        _play.Crash();
        StartInTown();
        AssertAt(pushed, "BarrelCoral1");
    }

    [Fact]
    public void Rolling_prop_is_saved_when_it_is_unloaded()
    {
        var barrel = Objects.FindActive<AdventureModePropProxy>().Single(static proxy => proxy.Name == "BarrelCoral4");
        var before = barrel.Transform.Position;
        var body = FindProp("BarrelCoral4").Object.Need<Rigidbody>();
        body.AddImpulse(new Vector3(-3, 0, -1) * body.Mass, before + Up(0.3f));
        _play.StepFor(0.3f);
        Tansy.Object.Need<Navigator>().Warp(new(-17, 0, -19));
        _play.StepUntil(() => !barrel.IsLoaded);
        var lastPosition = barrel.Transform.Position;
        Assert.InRange(Vector3.Distance(lastPosition, before), 0.3f, 5);

        _play.Crash();
        StartInTown();
        // The barrel may have settled a little more, or fallen because the ground was unloaded first.
        Assert.InRange((FindProp("BarrelCoral4").Position - lastPosition).WithY(0).Length(), 0, 0.3f);
    }

    /// <summary>After a push, a ball rolls slowly for a long time.</summary>
    [Fact]
    public void Rolling_ball_keeps_its_approximate_position_after_a_crash()
    {
        var before = FindProp("SquareBall").Position;
        FindProp("SquareBall").Object.Need<Rigidbody>().AddImpulse(new(-1.2f, 0, -0.6f), before + Up(0.28f));
        _play.StepFor(1);
        var last = FindProp("SquareBall").Position;
        Assert.False(FindProp("SquareBall").Object.Need<Rigidbody>().IsAtRest);
        Assert.InRange(Vector3.Distance(before, last), 0.5f, 5);

        _play.Crash();
        StartInTown();
        Assert.InRange(Vector3.Distance(last, FindProp("SquareBall").Position), 0, 0.5f);
    }

    [Fact]
    public void Stacked_and_held_props_keep_their_positions_after_a_restart()
    {
        DragOnto("SquareCrate3", onto: "SquareBench", height: 0.7f);          // there is no space on the bench, so the crate lands beside it
        Assert.InRange((FindProp("SquareCrate3").Position - FindProp("SquareBench").Position).WithY(0).Length(), 0.45f, 2);
        DragOnto("SquareCrate1", onto: "SquareCrate2");
        Vector3 below = FindProp("SquareCrate2").Position, above = FindProp("SquareCrate1").Position;
        Assert.InRange(above.Y - below.Y, 0.65f, 0.8f);
        var barrel = FindProp("BarrelCoral1").Position;
        _play.Hand.Drag(Play.PointOf(FindProp("BarrelCoral1").Object), OnScreen(barrel + new Vector3(-1.5f, 0.5f, 0)), frames: 20);

        _play.Restart();
        _play.Hand.Lift();
        StartInTown();
        AssertAt(below, "SquareCrate2");
        AssertAt(above, "SquareCrate1");
        Assert.InRange((FindProp("BarrelCoral1").Position - barrel).WithY(0).Length(), 0.7f, 3);
        Assert.InRange(FindProp("BarrelCoral1").Position.Y, -0.1f, 0.15f);

        void DragOnto(string name, string onto, float height = 1.05f)
        {
            _play.Hand.Press(Play.PointOf(FindProp(name).Object));
            // The position on the screen changes if the camera moves during the drag.
            for (int i = 0; i < 60; i++) _play.Hand.Move(OnScreen(FindProp(onto).Position + Up(height)));
            _play.Hand.Lift();
            _play.StepFor(2);
        }
    }

    [Fact]
    public void Character_led_by_touch_runs_into_the_bowling_pins()
    {
        _play.Travel("Beach");
        var skittles = Array.ConvertAll((string[])["Skittle1", "Skittle2", "Skittle3", "SkittleTeal1", "SkittleTeal2", "SkittleTeal3"], FindProp);
        var before = Array.ConvertAll(skittles, static skittle => skittle.Position);
        _play.LeadCharacter(() => before[0], until: HasAnyMoved);

        bool HasAnyMoved() =>
            skittles.Zip(before).Any(static pair => Vector3.Distance(pair.First.Position, pair.Second) > 0.1f);
    }

    // ---- Props stay where the player has put them ----

    /// <summary>The character always arrives at the same position, and used to push the crates away.</summary>
    [Fact]
    public void Crates_stay_where_the_character_arrives()
    {
        ThereAndBack();
        var arrival = Tansy.Position;
        Tansy.Object.Get<Navigator>()!.Warp(arrival + new Vector3(0, 0, -3));
        _play.StepFor(0.5f);
        FindProp("SquareCrate2").Position = arrival;
        FindProp("SquareCrate1").Position = arrival + new Vector3(0.75f, 0, 0.3f);
        _play.StepFor(1);
        var (first, second) = (FindProp("SquareCrate2").Position, FindProp("SquareCrate1").Position);
        ThereAndBack();
        AssertCratesAreInPlace();

        _play.Restart();
        _play.StartIn("SaltmereBay", "Tansy");
        _play.StepFor(2);
        AssertCratesAreInPlace();

        void ThereAndBack()
        {
            _play.Travel("Beach");
            _play.Travel("SaltmereBay");
            _play.StepFor(2);
        }

        void AssertCratesAreInPlace()
        {
            AssertAt(first, "SquareCrate2");
            AssertAt(second, "SquareCrate1");
            Assert.True(Vector3.Distance(first, Tansy.Position) > 0.5f, "the character stands in the crate");
        }
    }

    /// <summary>The ball used to be stuck until the character walked away.</summary>
    [Fact]
    public void Ball_that_is_loaded_in_front_of_a_character_can_be_pushed()
    {
        var ball = FindProp("SquareBall");
        ball.Position = Tansy.Position + Tansy.Forward * 0.75f;
        ball.Object.SetActive(false);
        ball.Object.SetActive(true);
        _play.StepFor(1);
        var before = ball.Position;
        ball.Object.Need<Rigidbody>().AddImpulse(Tansy.Forward * 0.6f, before + Up(0.28f));
        _play.StepFor(1);
        Assert.InRange(Vector3.Distance(before, ball.Position), 0.3f, 3);
    }

    /// <summary>Characters used to walk into the corners of barrels.</summary>
    [Fact]
    public void Barrel_stays_in_place_when_a_character_walks_around_it()
    {
        _play.RemoveStrollers();
        var barrel = FindProp("StreetBarrel");
        var middle = new Vector3(-0.5f, 0, -4);
        for (int i = 0; i < 8; i++)
        {
            var direction = Vector3.Transform(new(2, 0, 0), Maths.Rotation(i * 70, Vector3.UnitY));
            PlayerNavigator.SetPosition(middle - direction);
            barrel.Place(middle, Maths.Rotation(i * 25, Vector3.UnitY));
            _play.StepFor(0.6f);
            PlayerNavigator.SetDestination(middle + direction, overrideControlLock: false);
            _play.StepFor(3);
            AssertAt(middle, "StreetBarrel");
        }
    }

    /// <summary>Bowling pins used to return to their first positions.</summary>
    [Theory, InlineData(0.45f, -0.3f), InlineData(-2, -1.2f)]
    public void Bowling_pin_stands_up_where_the_player_has_put_it(float x, float z)
    {
        _play.Travel("Beach");
        _play.RemoveStrollers();
        var pin = FindProp("SkittleTeal1");
        Tansy.Object.Get<Navigator>()!.Warp(pin.Position + new Vector3(1.5f, 0, -2));
        _play.StepFor(2);
        var grip = OnScreen(pin.Position + Up(0.31f));
        var end = grip + OnScreen(pin.Position + new Vector3(x, 0, z)) - OnScreen(pin.Position);
        _play.Hand.Drag(grip, end, frames: 20);
        _play.Hand.Lift();
        _play.StepFor(1);
        var position = pin.Position;
        KnockOver();
        Tansy.Object.Get<Navigator>()!.Warp(position + new Vector3(4, 0, -2));
        _play.StepUntil(() => Maths.Angle(pin.Up, Vector3.UnitY) < 5, seconds: 20);
        _play.StepFor(1);
        AssertAt(position, "SkittleTeal1");

        KnockOver();
        _play.Travel("SaltmereBay");
        _play.Travel("Beach");
        _play.StepFor(1);
        AssertAt(position, "SkittleTeal1");
        Assert.InRange(Maths.Angle(FindProp("SkittleTeal1").Up, Vector3.UnitY), 0, 5);

        void KnockOver()
        {
            pin.Object.Get<Rigidbody>()!.AddImpulse(new(-0.3f, 0, 0), pin.Position + Up(0.6f));
            _play.StepUntil(() => Maths.Angle(pin.Up, Vector3.UnitY) > 50, seconds: 4);
        }
    }

    [Fact]
    public void Bucket_released_over_the_rowing_boat_stays_in_it()
    {
        _play.Travel("Beach");
        var (bucket, boat) = (FindProp("BucketTeal2"), FindProp("RowingBoat1"));
        Tansy.Object.Get<Navigator>()!.Warp(new(2.2f, 0, 4.2f));
        _play.StepFor(2);
        var grip = OnScreen(bucket.Position + Up(0.2f));
        _play.Hand.Drag(grip, grip + OnScreen(boat.Position + Up(0.5f)) - OnScreen(bucket.Position), frames: 20);
        _play.Hand.Lift();
        _play.StepFor(1);
        AssertIsInBoat();
        _play.Restart();
        StartInTown();
        _play.Travel("Beach");
        _play.StepFor(1);
        AssertIsInBoat();

        void AssertIsInBoat()
        {
            var offset = FindProp("BucketTeal2").Position - FindProp("RowingBoat1").Position;
            Assert.InRange(offset.Y, 0.4f, 0.7f);
            Assert.InRange(offset.WithY(0).Length(), 0, 0.6f);
        }
    }

    private static void AssertAt(Vector3 expected, string name)
    {
        var actual = FindProp(name).Position;
        Assert.True(Vector3.Distance(expected, actual) < 0.1f, $"{name} is at {actual} instead of {expected}");
    }
}
