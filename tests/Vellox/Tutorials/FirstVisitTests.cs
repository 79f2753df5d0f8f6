using Kestry.Characters;
using Kestry.Core;
using Kestry.Flow;
using Kestry.Rewards;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Ftux;
using Kestry.Vellox.Markers;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Skills;
using Kestry.Vellox.WorldMap;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Tests;

/// <summary>The tutorial that runs when a player visits the town for the first time.</summary>
[Trait("Process", "4")]
public sealed class FirstVisitTests : IDisposable
{
    private readonly Play _play = new();

    public FirstVisitTests() => StartFirstVisit();

    public void Dispose() => _play.Dispose();

    private void StartFirstVisit()
    {
        Preferences.Set("Intro_WasShown", 1);
        _play.Begin();
        _play.AwaitView("LandingPage");
        _play.Tap("Play");
        _play.Arrive("SaltmereBay");
    }

    private static IFtuxService? Tutorial => CoreServices.Get<IFtuxService>();
    private static ICharacter Tansy => CoreServices.Get<ICharactersService>()!.ActiveCharacter!;
    private static Vector3 CharacterPosition => Tansy.SceneObject!.Transform.Position;
    private static IActivitiesService Activities => CoreServices.Get<IActivitiesService>()!;
    private static TansySkillActivityManager Skill =>
        (TansySkillActivityManager)Activities.GetActivity(TansySkillActivityManager.ActivityID)!;
    private static SceneObject[] Shimmers =>
        [.. Objects.Find("FirstShimmer")!.AllInChildren<Shimmer>().Select(static shimmer => shimmer.Object)];
    private static bool IsMapAvailable => Objects.FindFirst<WorldMapPanel>() is { IsHidden: false };

    /// <summary>Returns the name of the icon on the largest visible marker.</summary>
    private static string? FindLargestMarkerIcon()
    {
        var markers = Objects.FindActive<Props.ApproachOnTouch>()
            .Where(static marker => marker.Object.Get<CircleCollider2D>() is not null);
        var largest = markers.MaxBy(static marker => marker.Transform.WorldScale.X);
        return largest?.Transform.Parent!.FindBelow("Icon")?.Object.Get<SpriteRenderer>()?.Sprite?.Name;
    }

    private void MoveTo(Vector3 position)
    {
        Tansy.GetCachedComponent<ICharacterNavigator>()!.SetPosition(position);
        _play.Step(6);
    }

    private static bool IsInView(Vector3 position)
    {
        var point = Camera.Main!.WorldToScreen(position);
        var size = Display.Main.RenderingSize;
        return point.X > 0 && point.Y > 0 && point.X < size.X && point.Y < size.Y;
    }

    private void WatchIntroAndWalkToMat() => WalkTo(WatchIntro());

    private FtuxNavigatableProp WatchIntro()
    {
        _play.StepFor(3);
        Assert.True(CharacterUtilities.IsControlsLocked);
        Assert.False(IsMapAvailable);
        var mat = Objects.FindFirst<FtuxNavigatableProp>()!;
        _play.StepUntil(() => mat.Transform.FindBelow("Arrow")!.Object.Get<SpriteRenderer>()!.Color.A == 1, seconds: 18);
        _play.StepFor(1.5f);                                // the camera has moved down to Tansy
        Assert.Equal("Tansy", Tansy.ID);
        return mat;
    }

    private void WalkTo(FtuxNavigatableProp mat)
    {
        _play.Hand.Tap(Play.PointOf(mat.Transform.FindBelow("Star")!.Object));
        _play.StepUntil(() => !CharacterUtilities.IsControlsLocked, seconds: 12);
    }

    private void CollectShimmer()
    {
        _play.StepUntil(() => Shimmers.Length == 6, seconds: 2);
        _play.StepFor(1.2f);
        foreach (var shimmer in Shimmers.OrderByDescending(static shimmer => shimmer.Transform.Position.X))
        {
            MoveTo(shimmer.Transform.Position);
            _play.StepFor(0.3f);
        }
        _play.StepFor(2.5f);
    }

    /// <summary>
    /// Townsfolk who start in this area would walk out of it, and some would stop in front of the first guide.
    /// </summary>
    [Fact]
    public void Townsfolk_do_not_start_in_an_area_that_the_tutorial_keeps_free()
    {
        var tutorial = Objects.FindFirst<FtuxNavigatableProp>()!.Transform.Parent!;
        Assert.NotEmpty(tutorial.Object.AllInChildren<Trotlings.NpcExclusionZone>());
        Assert.All(Objects.FindActive<Trotlings.Proxies.TrotlingProxy>(), proxy =>
        {
            var zone = Trotlings.NpcExclusionZone.At(proxy.Transform.Position);
            Assert.NotEqual(true, zone?.Transform.IsChildOf(tutorial));
        });
    }

    [Fact]
    public void Tutorial_leads_from_the_intro_to_the_first_gift_and_runs_only_once()
    {
        WatchIntroAndWalkToMat();
        CollectShimmer();
        Assert.Equal(6, CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!.Value);

        MoveTo(Skill.CurrentStartPoint!.Spot!.Transform.Position + new Vector3(0, 0, -1.2f));
        _play.StepUntil(() => Skill.FollowPath!.IsActive, seconds: 12);
        for (int i = 0; i <= Skill.FollowPath!.LastActiveCheckpointIndex; i++)
        {
            int next = i;
            _play.StepUntil(() => Skill.FollowPath.LastRevealedCheckpointIndex >= next, seconds: 3);
            if (i == Skill.FollowPath.LastActiveCheckpointIndex) _play.StepFor(1);
            if (i == 1)
            {
                RunIntoClosedGate();
                // While the player hesitates, the camera shows the trail far ahead.
                _play.StepFor(8);
                Assert.Equal("TrailView", CoreServices.Get<Cameras.ICameraService>()!.GetActiveVirtualCamera()!.Name);
            }
            if (i > 0)
            {
                var print = Skill.FollowPath.GetCheckpointPosition(i);
                var last = Skill.FollowPath.GetCheckpointPosition(Skill.FollowPath.LastActiveCheckpointIndex);
                Vector3[] positions = [CharacterPosition, print, last];
                Assert.All(positions, static position => Assert.True(IsInView(position)));
            }
            MoveTo(Skill.FollowPath.GetCheckpointPosition(i));
        }
        _play.StepUntil(() => Objects.FindFirst<GiftAnimationComponent>() is not null, seconds: 25);
        Assert.False(IsMapAvailable);
        _play.StepUntil(() => Tutorial!.IsAdventureFtuxCompleted, seconds: 30);
        _play.StepFor(2);
        Assert.True(IsMapAvailable);
        Assert.False(CharacterUtilities.IsControlsLocked);
        Assert.Null(Objects.Find("ShimmerView"));
        Assert.Equal("WayCrystalLumenhall", FindLargestMarkerIcon());             // "Tap the sign with the crystals!"
        var voiceovers = new List<string>();
        VoiceoverManager.VoiceoverStarted += voiceover => voiceovers.Add(voiceover.Resource.Name);
        _play.StepFor(15, 1 / 10f);
        // The narrator repeats this request, and suggests nothing else.
        Assert.Contains("VO_FTUX_RESTORE", voiceovers);
        Assert.DoesNotContain("HelpWanted", voiceovers);
        // No welcome, because the player has been in the town for minutes.
        Assert.DoesNotContain("VO_PLACE_SALTMEREBAY", voiceovers);
        var before = CharacterPosition;
        var navigator = Tansy.GetCachedComponent<ICharacterNavigator>()!;
        navigator.SetDestination(before + new Vector3(0, 0, -3), overrideControlLock: false);
        _play.StepFor(2);
        Assert.True(Vector3.Distance(before, CharacterPosition) > 1);
        MoveTo(new(0, 0, -12));                             // at the other end of the town
        _play.StepFor(1);
        Assert.Equal("WayCrystalLumenhall", FindLargestMarkerIcon());

        _play.Restart();
        Assert.True(new FtuxService().IsAdventureFtuxCompleted);
    }

    [Fact]
    public void Film_waits_behind_the_quit_prompt_and_then_the_player_is_asked_to_tap()
    {
        var requests = RecordTimes("VO_FTUX_LEARNTAP");
        _play.StepFor(10);
        FlowManager.Instance.TriggerAction("GO_TO_QUIT_PROMPT");
        _play.StepFor(20);                                  // longer than the rest of the film
        Assert.Empty(requests);
        FlowManager.Instance.TriggerAction("CLOSE");
        _play.AwaitView("SaltmereBay_Stage");
        WatchIntro();
        Assert.Single(requests);
    }

    /// <summary>The town is large, and the player can run anywhere after collecting the shimmers.</summary>
    [Fact]
    public void Marker_leads_back_to_the_first_quest_giver_and_lets_a_finger_lead_Tansy_elsewhere()
    {
        var square = new Vector3(-3.5f, 0, -2);
        WatchIntroAndWalkToMat();
        CollectShimmer();
        MoveTo(new(-14, 0, 0));
        _play.StepFor(2);
        Assert.Null(FindPointer());                         // the quest giver is in view
        MoveTo(square);
        _play.StepFor(2);

        // For a child that plays on, a finger that lands on the marker leads to the right.
        var edge = FindPointer()!.Value;
        Assert.InRange(edge.X, 0, Display.Main.RenderingSize.X * 0.1f);
        _play.Hand.Drag(edge, Display.Main.RenderingSize * new Vector2(0.9f, 0.4f), frames: 60);
        _play.StepFor(3);
        _play.Hand.Lift();
        Assert.True(CharacterPosition.X > square.X + 2, $"Tansy is at {CharacterPosition}");

        // For a child that searches, one tap is enough.
        _play.StepFor(1);
        _play.Hand.Tap(FindPointer()!.Value);
        _play.StepUntil(static () => Activities.IsMissionActive, seconds: 12);
        _play.StepUntil(() => Skill.FollowPath!.IsActive, seconds: 12);
        MoveTo(square);
        _play.StepFor(2);
        Assert.Null(FindPointer());                         // now she follows the hoofprints

        static Vector2? FindPointer()
        {
            var pointer = Array.Find(Objects.FindActive<OffScreenMarker>(), static marker => marker.MarkerActive);
            return pointer is null ? null : Play.PointOf(pointer.InstantiatedVisual!);
        }
    }

    [Fact]
    public void Reminder_to_walk_to_the_quest_giver_stops_on_arrival()
    {
        WatchIntroAndWalkToMat();
        CollectShimmer();
        var voiceovers = new List<string>();
        VoiceoverManager.VoiceoverStarted += voiceover => voiceovers.Add(voiceover.Resource.Name);
        _play.StepUntil(() => voiceovers.Contains("VO_FTUX_HOTSPOT_REMINDER"), seconds: 20);
        _play.StepFor(13);
        MoveTo(Skill.CurrentStartPoint!.Spot!.Transform.Position + new Vector3(0, 0, -1.2f));
        _play.StepUntil(static () => Activities.IsMissionActive, seconds: 2);
        voiceovers.Clear();
        _play.StepUntil(() => Skill.FollowPath!.IsActive, seconds: 12);
        Assert.DoesNotContain("VO_FTUX_HOTSPOT_REMINDER", voiceovers);
    }

    [Fact]
    public void Waits_for_the_next_reminder_double_up_to_a_minute_while_the_player_only_touches_Tansy()
    {
        var times = RecordTimes("VO_FTUX_LEARNTAP");
        WatchIntro();
        for (int i = 0; i < 36; i++)
        {
            _play.Hand.Tap(Play.PointOf(Tansy.SceneObject!));
            _play.StepFor(5);
        }
        var intervals = times.Zip(times.Skip(1), static (first, second) => Math.Round(second - first));
        Assert.Equal([15.0, 30, 60, 60], intervals);
    }

    [Fact]
    public void Narrator_says_keep_going_only_after_the_first_shimmer()
    {
        WatchIntroAndWalkToMat();
        var requests = RecordTimes("VO_FTUX_LEARNSHIMMER");
        var praises = RecordTimes("VO_FTUX_LEARNSHIMMER_REMINDER");
        _play.StepFor(17);
        Assert.NotEmpty(requests);
        Assert.Empty(praises);
        MoveTo(Shimmers.MaxBy(static shimmer => shimmer.Transform.Position.X)!.Transform.Position);
        _play.StepFor(17);
        Assert.Single(praises);
    }

    private static List<double> RecordTimes(string voiceover)
    {
        var times = new List<double>();
        VoiceoverManager.VoiceoverStarted += started =>
        {
            if (started.Resource.Name == voiceover) times.Add(Clock.Time);
        };
        return times;
    }

    [Fact]
    public void Hand_shows_where_to_tap_while_the_player_hesitates()
    {
        var mat = WatchIntro();
        var hand = mat.Transform.FindBelow("Hand")!.Object.Get<SpriteRenderer>()!;
        _play.StepFor(2.5f);                                // the arrow appeared 4 seconds ago
        Assert.Equal(0, hand.Color.A);
        _play.StepFor(1.5f);
        Assert.Equal(1, hand.Color.A);
        Assert.True(IsInView(hand.Transform.Position));
        _play.Hand.Tap(Play.PointOf(mat.Transform.FindBelow("Star")!.Object));
        _play.StepFor(1);
        Assert.Equal(0, hand.Color.A);
    }

    /// <summary>Taps the lower half of the shimmer. No lantern may hide it.</summary>
    [Fact]
    public void Tapping_the_first_shimmer_collects_it()
    {
        WatchIntroAndWalkToMat();
        _play.StepUntil(() => Shimmers.Length == 6, seconds: 2);
        _play.StepFor(1.2f);
        var rightmost = Shimmers.MaxBy(static shimmer => shimmer.Transform.Position.X)!;
        _play.Hand.Tap(Camera.Main!.WorldToScreen(rightmost.Transform.Position).XY());
        _play.StepUntil(
            static () => CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!.Value > 0,
            seconds: 5);
    }

    [Fact]
    public void Marker_hides_no_face_and_lantern_hides_no_shimmer()
    {
        WatchIntroAndWalkToMat();
        var marker = Objects.Find("Further")!.Transform.FindBelow("Button")!.Object.Get<SpriteRenderer>()!;
        _play.StepUntil(() => marker.Color.A == 1, seconds: 6);
        var lanterns = Objects.FindActive<Model>().Where(static model => model.Transform.Parent?.Name == "lantern(Clone)").ToArray();
        var npcs = Objects.FindActive<Trotlings.NonPlayableTrotling>();
        Assert.NotEmpty(lanterns);
        Assert.NotEmpty(npcs);
        foreach (var shimmer in Shimmers)
        {
            var shimmerArea = OnScreen(shimmer.Transform.Position, 0.3f);
            Assert.All(lanterns, lantern =>
            {
                var lanternArea = OnScreen(lantern.Transform.Position + new Vector3(0, 2.2f, 0), 0.3f);
                Assert.False(lanternArea.Overlaps(shimmerArea));
            });
        }
        for (int i = 0; i < 20; i++)                        // the quest giver looks around
        {
            var markerArea = OnScreen(marker.WorldBounds.Center, marker.WorldBounds.Extents.X);
            Assert.All(npcs, npc =>
                Assert.False(markerArea.Overlaps(OnScreen(npc.Transform.FindBelow("head")!.Position, 0.25f))));
            _play.StepFor(0.25f);
        }

        static Rect OnScreen(Vector3 center, float radius)
        {
            var size = new Vector2(radius * Camera.Main!.PixelsPerUnitAt(center));
            var middle = Camera.Main.WorldToScreen(center).XY();
            return Rect.Between(middle - size, middle + size);
        }
    }

    private void RunIntoClosedGate()
    {
        var before = CharacterPosition;
        var gate = Objects.Find("WaysOut")!.Transform.Find("Garden")!.Position;
        var voiceovers = new List<string>();
        void Record(ManagedVoiceover voiceover) => voiceovers.Add(voiceover.Resource.Name);
        VoiceoverManager.VoiceoverStarted += Record;
        MoveTo(gate - new Vector3(0, 0, 3));
        Tansy.GetCachedComponent<ICharacterNavigator>()!.SetDestination(gate, overrideControlLock: false);
        _play.StepUntil(() => Vector3.Distance(CharacterPosition, gate) < 1.3f, seconds: 4);
        _play.StepFor(2);
        Assert.True(Tansy.SceneObject!.Transform.Forward.Z < -0.7f);
        Assert.Contains(voiceovers, static voiceover => voiceover.Contains("HOOFSTEPS", StringComparison.OrdinalIgnoreCase));
        VoiceoverManager.VoiceoverStarted -= Record;
        MoveTo(before);
    }

    [Fact]
    public void Tutorial_continues_if_the_trail_cannot_be_loaded()
    {
        using var content = new TestContent().IncludeGameContent();
        content.Write("broken/Skills/Hoofprints/FirstVisit.asset.json", "{");
        _play.ExpectErrors().Crash();
        StartFirstVisit();
        WatchIntroAndWalkToMat();
        CollectShimmer();
        _play.StepUntil(() => Tutorial!.IsAdventureFtuxCompleted, seconds: 60);
        _play.StepFor(2);
        Assert.True(IsMapAvailable);
        Assert.False(CharacterUtilities.IsControlsLocked);
    }

    [Fact]
    public void Tutorial_continues_if_its_first_destination_cannot_be_loaded()
    {
        using var content = new TestContent().IncludeGameContent();
        foreach (var file in (string[])["Ftux/Container.template", "Skills/Hoofprints/FirstVisit.asset"]) content.Write($"broken/{file}.json", "{");
        _play.ExpectErrors().Crash();
        StartFirstVisit();
        _play.StepUntil(static () => !CharacterUtilities.IsControlsLocked, seconds: 30);
        Assert.Contains(_play.LogErrors, static error => error.Contains("no mat"));
        _play.StepFor(3);
        foreach (var shimmer in Objects.FindActive<Shimmer>())
        {
            MoveTo(shimmer.Transform.Position);
            _play.StepFor(0.3f);
        }
        _play.StepUntil(() => Tutorial!.IsAdventureFtuxCompleted, seconds: 60);
        _play.StepFor(2);
        Assert.True(IsMapAvailable);
        Assert.False(CharacterUtilities.IsControlsLocked);
    }

    [Fact]
    public void Objects_that_the_tutorial_asks_for_stay_in_view()
    {
        var mat = WatchIntro();
        _play.StepFor(20);                                  // the player hesitates
        foreach (int side in (int[])[-1, 1]) Assert.True(IsInView(mat.Transform.Position + new Vector3(side, 0, 0)));
        // The voiceover says "Tap on the path", which is wider than the mat.
        _play.Hand.Tap(Camera.Main!.WorldToScreen(mat.Transform.Position + new Vector3(3, 0, -1)).XY());
        _play.StepUntil(static () => !CharacterUtilities.IsControlsLocked, seconds: 12);
        _play.StepFor(2);
        MoveTo(new(-22, 0, 1));                             // past all shimmer
        _play.StepFor(3);
        Assert.All(Shimmers, static shimmer => Assert.True(IsInView(shimmer.Transform.Position)));
        // NPCs that walk around do not hide the shimmer.
        Assert.All(Shimmers, static shimmer =>
            Assert.NotNull(Trotlings.NpcExclusionZone.At(shimmer.Transform.Position)));
    }

    [Fact]
    public void Tansy_and_the_shimmers_stay_in_view_when_she_runs_back_to_her_bench()
    {
        WatchIntroAndWalkToMat();
        _play.StepFor(2);
        MoveTo(new(-8.2f, 0, 1.7f));
        _play.StepFor(5);
        Assert.True(IsInView(CharacterPosition), $"Tansy is at {Camera.Main!.WorldToScreen(CharacterPosition)}");
        Assert.True(IsInView(Objects.Find("Further")!.Transform.Position));
        Assert.True(Shimmers.Count(static shimmer => IsInView(shimmer.Transform.Position)) >= 4);
    }

    /// <summary>The camera looks ahead along the hoofprints, and Tansy can stay behind or leave them.</summary>
    [Fact]
    public void Tansy_stays_in_view_when_she_does_not_follow_the_hoofprints()
    {
        WatchIntroAndWalkToMat();
        CollectShimmer();
        MoveTo(Skill.CurrentStartPoint!.Spot!.Transform.Position + new Vector3(0, 0, -1.2f));
        _play.StepUntil(() => Skill.FollowPath!.IsActive, seconds: 12);
        for (int i = 0; i < 3; i++)
        {
            MoveTo(Skill.FollowPath!.GetCheckpointPosition(i));
            _play.StepFor(1);
        }
        var (well, bench) = (new Vector3(-20.9f, 0, 2.6f), new Vector3(-8.6f, 0, 0.7f));
        foreach (var position in (Vector3[])[CharacterPosition, well, bench])
        {
            MoveTo(position);
            _play.StepFor(8);
            var point = Camera.Main!.WorldToScreen(CharacterPosition);
            Assert.True(IsInView(CharacterPosition), $"Tansy at {CharacterPosition} is at {point}");
        }
    }

    [Fact]
    public void Unfinished_tutorial_restores_the_back_button()
    {
        var view = FlowManager.Instance.CurrentViewNode!;
        view.ExitsOnBack = false;
        using (var tutorial = new FtuxService())
        {
            tutorial.SetBackButtonExitEnabled(true);
            Assert.True(view.ExitsOnBack);
        }
        Assert.False(view.ExitsOnBack);
    }

    [Fact]
    public void Failed_tutorial_step_is_skipped()
    {
        _play.ExpectErrors();
        var step = new FtuxState("Cutscene", "FirstStep", static () => throw new InvalidOperationException("there is no cutscene"), new());
        step.Enter();
        Assert.Equal("FirstStep", step.Update());
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Unfinished_tutorial_starts_again_on_the_next_visit(bool closesGame)
    {
        WatchIntroAndWalkToMat();
        _play.StepFor(2);
        MoveTo(Shimmers[0].Transform.Position);
        _play.StepFor(2);
        if (closesGame)
        {
            _play.Crash();
            StartFirstVisit();
        }
        else
        {
            _play.Hand.PressKey(Key.Escape);
            _play.AwaitView("QuitPrompt");
            _play.StepFor(1);
            _play.Tap("Leave");
            _play.AwaitView("LandingPage");
            _play.StepFor(2);
            _play.Tap("Play");
            _play.Arrive("SaltmereBay");
        }
        Assert.False(Tutorial!.IsAdventureFtuxCompleted);
        WatchIntroAndWalkToMat();
        Assert.Equal(0, CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!.Value);
    }
}
