using Kestry.Characters;
using Kestry.Core;
using Kestry.Flow;
using Kestry.Rewards;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Ftux;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Skills;
using Kestry.Vellox.WorldMap;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Tests;

/// <summary>Somebody who has never played comes to the town.</summary>
public sealed class FirstVisitTests : IDisposable
{
    private readonly Play play = new();

    public FirstVisitTests() => Come();

    public void Dispose() => play.Dispose();

    private void Come()
    {
        Preferences.Set("Intro_WasShown", 1);
        play.Begin();
        play.AwaitScreen("LandingPage");
        play.Tap("Play");
        play.Arrive("SaltmereBay");
    }

    private static IFtuxService? Lesson => CoreServices.Get<IFtuxService>();
    private static ICharacter Tansy => CoreServices.Get<ICharactersService>()!.ActiveCharacter!;
    private static Vector3 Place => Tansy.SceneObject!.Transform.Position;
    private static TansySkillActivityManager Skill => (TansySkillActivityManager)CoreServices.Get<IActivitiesService>()!.GetActivity(TansySkillActivityManager.ActivityID)!;
    private static SceneObject[] Shimmers => [.. Objects.Find("FirstShimmer")!.AllInChildren<Shimmer>().Select(static shimmer => shimmer.Object)];
    private static bool IsMapOffered => Objects.FindFirst<WorldMapPanel>() is { IsHidden: false };

    /// <summary>What is on it, of all that show.</summary>
    private static string? FindLargestSign() => Objects.FindActive<Props.ApproachOnTouch>().Where(static sign => sign.Object.Get<CircleCollider2D>() is not null).MaxBy(static sign => sign.Transform.WorldScale.X)
        ?.Transform.Parent!.FindBelow("Icon")?.Object.Get<SpriteRenderer>()?.Sprite?.Name;

    private void GoTo(Vector3 place)
    {
        Tansy.GetCachedComponent<ICharacterNavigator>()!.SetPosition(place);
        play.Step(6);
    }

    private static bool IsInPicture(Vector3 place) => Camera.Main!.WorldToScreen(place) is var at && at.X > 0 && at.Y > 0 && at.X < Display.Main.RenderingSize.X && at.Y < Display.Main.RenderingSize.Y;

    private void WatchFilmAndWalkToMat() => WalkTo(WatchFilm());

    private FtuxNavigatableProp WatchFilm()
    {
        play.StepFor(3);
        Assert.True(CharacterUtilities.IsControlsLocked);
        Assert.False(IsMapOffered);
        var mat = Objects.FindFirst<FtuxNavigatableProp>()!;
        play.StepUntil(() => mat.Transform.FindBelow("Arrow")!.Object.Get<SpriteRenderer>()!.Color.A == 1, seconds: 18);
        play.StepFor(1.5f);                                 // the picture has come down to her
        Assert.Equal("Tansy", Tansy.ID);
        return mat;
    }

    private void WalkTo(FtuxNavigatableProp mat)
    {
        play.Hand.Tap(Play.PointOf(mat.Transform.FindBelow("Star")!.Object));
        play.StepUntil(() => !CharacterUtilities.IsControlsLocked, seconds: 12);
    }

    private void CollectShimmer()
    {
        play.StepUntil(() => Shimmers.Length == 6, seconds: 2);
        play.StepFor(1.2f);
        foreach (var shimmer in Shimmers.OrderByDescending(static shimmer => shimmer.Transform.Position.X))
        {
            GoTo(shimmer.Transform.Position);
            play.StepFor(0.3f);
        }
        play.StepFor(2.5f);
    }

    [Fact]
    public void The_lesson_leads_from_the_film_to_the_first_gift_and_never_comes_again()
    {
        WatchFilmAndWalkToMat();
        CollectShimmer();
        Assert.Equal(6, CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!.Value);

        GoTo(Skill.CurrentStartPoint!.Spot!.Transform.Position + new Vector3(0, 0, -1.2f));
        play.StepUntil(() => Skill.FollowPath!.IsActive, seconds: 12);
        for (int i = 0; i <= Skill.FollowPath!.LastActiveCheckpointIndex; i++)
        {
            int next = i;
            play.StepUntil(() => Skill.FollowPath.LastRevealedCheckpointIndex >= next, seconds: 3);
            if (i == Skill.FollowPath.LastActiveCheckpointIndex) play.StepFor(1);
            if (i == 1)
            {
                RunIntoClosedGate();
                play.StepFor(8);                            // she thinks it over, and the camera looks far ahead
                Assert.Equal("TrailView", CoreServices.Get<Cameras.ICameraService>()!.GetActiveVirtualCamera()!.Name);
            }
            if (i > 0) Assert.All((Vector3[])[Place, Skill.FollowPath.GetCheckpointPosition(i), Skill.FollowPath.GetCheckpointPosition(Skill.FollowPath.LastActiveCheckpointIndex)], static seen => Assert.True(IsInPicture(seen)));
            GoTo(Skill.FollowPath.GetCheckpointPosition(i));
        }
        play.StepUntil(() => Objects.FindFirst<GiftAnimationComponent>() is not null, seconds: 25);
        Assert.False(IsMapOffered);
        play.StepUntil(() => Lesson!.IsAdventureFtuxCompleted, seconds: 30);
        play.StepFor(2);
        Assert.True(IsMapOffered);
        Assert.False(CharacterUtilities.IsControlsLocked);
        Assert.Null(Objects.Find("ShimmerView"));
        Assert.Equal("WayCrystalLumenhall", FindLargestSign());             // "Follow the crystals!"
        var said = new List<string>();
        VoiceoverManager.VoiceoverStarted += line => said.Add(line.Resource.Name);
        play.StepFor(15, 1 / 10f);
        Assert.Contains("VO_FTUX_RESTORE", said);                           // again, and nothing that leads elsewhere
        Assert.DoesNotContain("HelpWanted", said);
        Assert.DoesNotContain("VO_PLACE_SALTMEREBAY", said);                // nobody is welcomed who has been there for minutes
        var before = Place;
        Tansy.GetCachedComponent<ICharacterNavigator>()!.SetDestination(before + new Vector3(0, 0, -3), overrideControlLock: false);
        play.StepFor(2);
        Assert.True(Vector3.Distance(before, Place) > 1);
        GoTo(new(0, 0, -12));                               // the other end of the town
        play.StepFor(1);
        Assert.Equal("WayCrystalLumenhall", FindLargestSign());

        play.Restart();
        Assert.True(new FtuxService().IsAdventureFtuxCompleted);
    }

    [Fact]
    public void Whoever_has_found_who_waits_is_not_sent_there_once_more()
    {
        WatchFilmAndWalkToMat();
        CollectShimmer();
        var said = new List<string>();
        VoiceoverManager.VoiceoverStarted += line => said.Add(line.Resource.Name);
        play.StepUntil(() => said.Contains("VO_FTUX_HOTSPOT_REMINDER"), seconds: 20);
        play.StepFor(13);
        GoTo(Skill.CurrentStartPoint!.Spot!.Transform.Position + new Vector3(0, 0, -1.2f));
        play.StepUntil(static () => CoreServices.Get<IActivitiesService>()!.IsMissionActive, seconds: 2);
        said.Clear();
        play.StepUntil(() => Skill.FollowPath!.IsActive, seconds: 12);
        Assert.DoesNotContain("VO_FTUX_HOTSPOT_REMINDER", said);
    }

    /// <summary>Also one on its lower half: no lantern stands before it.</summary>
    [Fact]
    public void A_tap_on_the_first_shimmer_fetches_it()
    {
        WatchFilmAndWalkToMat();
        play.StepUntil(() => Shimmers.Length == 6, seconds: 2);
        play.StepFor(1.2f);
        play.Hand.Tap(Camera.Main!.WorldToScreen(Shimmers.MaxBy(static shimmer => shimmer.Transform.Position.X)!.Transform.Position).XY());
        play.StepUntil(static () => CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!.Value > 0, seconds: 5);
    }

    private void RunIntoClosedGate()
    {
        var (before, gate, said) = (Place, Objects.Find("WaysOut")!.Transform.Find("Garden")!.Position, new List<string>());
        void Hear(ManagedVoiceover line) => said.Add(line.Resource.Name);
        VoiceoverManager.VoiceoverStarted += Hear;
        GoTo(gate - new Vector3(0, 0, 3));
        Tansy.GetCachedComponent<ICharacterNavigator>()!.SetDestination(gate, overrideControlLock: false);
        play.StepUntil(() => Vector3.Distance(Place, gate) < 1.3f, seconds: 4);
        play.StepFor(2);
        Assert.True(Tansy.SceneObject!.Transform.Forward.Z < -0.7f);
        Assert.Contains(said, static line => line.Contains("HOOFSTEPS", StringComparison.OrdinalIgnoreCase));
        VoiceoverManager.VoiceoverStarted -= Hear;
        GoTo(before);
    }

    [Fact]
    public void A_trail_that_cannot_be_had_holds_up_nobody()
    {
        using var content = new TestContent().IncludeGameContent();
        content.Write("broken/Skills/Hoofprints/FirstVisit.asset.json", "{");
        play.ExpectErrors().Crash();
        Come();
        WatchFilmAndWalkToMat();
        CollectShimmer();
        play.StepUntil(() => Lesson!.IsAdventureFtuxCompleted, seconds: 60);
        play.StepFor(2);
        Assert.True(IsMapOffered);
        Assert.False(CharacterUtilities.IsControlsLocked);
    }

    [Fact]
    public void Without_a_mat_to_walk_to_the_lesson_goes_on()
    {
        using var content = new TestContent().IncludeGameContent();
        foreach (var file in (string[])["Ftux/Container.template", "Skills/Hoofprints/FirstVisit.asset"]) content.Write($"broken/{file}.json", "{");
        play.ExpectErrors().Crash();
        Come();
        play.StepUntil(static () => !CharacterUtilities.IsControlsLocked, seconds: 30);
        Assert.Contains(play.LogErrors, static error => error.Contains("no mat"));
        play.StepFor(3);
        foreach (var shimmer in Objects.FindActive<Shimmer>())
        {
            GoTo(shimmer.Transform.Position);
            play.StepFor(0.3f);
        }
        play.StepUntil(() => Lesson!.IsAdventureFtuxCompleted, seconds: 60);
        play.StepFor(2);
        Assert.True(IsMapOffered);
        Assert.False(CharacterUtilities.IsControlsLocked);
    }

    [Fact]
    public void What_a_child_has_to_find_stays_in_the_picture()
    {
        var mat = WatchFilm();
        play.StepFor(20);                                   // she thinks it over
        foreach (int side in (int[])[-1, 1]) Assert.True(IsInPicture(mat.Transform.Position + new Vector3(side, 0, 0)));
        play.Hand.Tap(Camera.Main!.WorldToScreen(mat.Transform.Position + new Vector3(-3.5f, 0, -1)).XY());     // "Tap on the path": it is wider than the mat
        play.StepUntil(static () => !CharacterUtilities.IsControlsLocked, seconds: 12);
        play.StepFor(2);
        GoTo(new(-22, 0, 1));                               // past all of it
        play.StepFor(3);
        Assert.All(Shimmers, static shimmer => Assert.True(IsInPicture(shimmer.Transform.Position)));
        Assert.All(Shimmers, static shimmer => Assert.NotNull(Trotlings.NpcExclusionZone.At(shimmer.Transform.Position)));          // nobody strolls before it
    }

    [Fact]
    public void A_visit_that_is_broken_off_gives_the_back_button_back()
    {
        var screen = FlowManager.Instance.CurrentViewNode!;
        screen.ExitsOnBack = false;
        using (var visit = new FtuxService())
        {
            visit.SetBackButtonExitEnabled(true);
            Assert.True(screen.ExitsOnBack);
        }
        Assert.False(screen.ExitsOnBack);
    }

    [Fact]
    public void A_step_that_fails_is_left_out()
    {
        play.ExpectErrors();
        var step = new FtuxState("Film", "FirstStep", static () => throw new InvalidOperationException("there is no film"), new());
        step.Enter();
        Assert.Equal("FirstStep", step.Update());
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Who_breaks_off_begins_anew(bool closesProgram)
    {
        WatchFilmAndWalkToMat();
        play.StepFor(2);
        GoTo(Shimmers[0].Transform.Position);
        play.StepFor(2);
        if (closesProgram)
        {
            play.Crash();
            Come();
        }
        else
        {
            play.Hand.PressKey(Key.Escape);
            play.AwaitScreen("QuitPrompt");
            play.StepFor(1);
            play.Tap("Leave");
            play.AwaitScreen("LandingPage");
            play.StepFor(2);
            play.Tap("Play");
            play.Arrive("SaltmereBay");
        }
        Assert.False(Lesson!.IsAdventureFtuxCompleted);
        WatchFilmAndWalkToMat();
        Assert.Equal(0, CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!.Value);
    }
}
