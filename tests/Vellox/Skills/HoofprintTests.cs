using Kestry.Audio;
using Kestry.Characters;
using Kestry.Core;
using Kestry.UI;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Markers;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Skills;
using Kestry.Vellox.Telemetry;
using Kestry.Vellox.WorldMap;

namespace Kestry.Vellox.Tests;

/// <summary>Trails of prints in the real town. The friend is put where the child would walk.</summary>
[Trait("Length", "Medium")]
public sealed class HoofprintTests : IDisposable
{
    private readonly Play play = new Play().ExpectErrors();
    private TansySkillActivityManager? first;               // of a new child

    public HoofprintTests() => play.StartIn("SaltmereBay");

    public void Dispose()
    {
        play.Dispose();
        Assert.DoesNotContain(play.LogErrors, static error => !error.Contains("prop reward mesh"));     // what a gift holds has no models yet
    }

    private static ICharacter? Friend => CoreServices.Get<ICharactersService>()?.ActiveCharacter;
    private static Vector3 Place => Friend!.SceneObject!.Transform.Position;
    private static IActivitiesService Activities => CoreServices.Get<IActivitiesService>()!;
    private TansySkillActivityManager Skill => first ?? (TansySkillActivityManager)Activities.GetActivity(TansySkillActivityManager.ActivityID)!;
    private FollowPath Trail => Skill.FollowPath!;
    private Vector3 Start => Skill.CurrentStartPoint!.Spot!.Transform.Position;
    private static int Paid => CoreServices.Get<TelemetryService>()!.GetIntValue(TelemetryService.TOTAL_TOKENS_CHARACTER_SKILLS);
    private static int Earned => CoreServices.Get<TelemetryService>()!.GetIntValue("TOTAL_TOKENS_EARNED");
    private static Vector3? WayBack => Objects.Find("WayBack(Clone)")?.Transform.Position;
    private static bool IsGiftShown => Objects.FindFirst<ShimmerPayoffController>() is not null;
    private static string Said => AudioManager.Instance.NarratorAudioSource is { IsPlaying: true, Clip.Name: var line } ? line : "";
    private static bool IsMending => Objects.FindFirst<TansySkillPayoffVisuals>() is not null;

    private void Choose(string friend)
    {
        play.Tap(friend);
        play.StepUntil(() => Friend?.ID == friend);
    }

    private void GoTo(Vector3 place)
    {
        Friend!.GetCachedComponent<ICharacterNavigator>()!.SetPosition(place);
        play.Step(6);
    }

    /// <summary>Where one can stand, too far from the trail, wherever it begins; and further into the picture, or it would still be seen.</summary>
    private static Vector3 FarFrom(Vector3 place) =>
        Objects.Find("Stroll")!.Transform.Children.Select(static spot => spot.Position).Where(spot => spot.Z > place.Z).MinBy(spot => Math.Abs(Vector3.Distance(spot, place) - 14));

    private void GoToStart()
    {
        play.StepUntil(() => Skill.CurrentStartPoint is not null, seconds: 15);
        GoTo(Start + new Vector3(0, 0, -1.2f));
    }

    /// <summary>From the first word to the moment when the child may walk.</summary>
    private void Begin()
    {
        GoToStart();
        Assert.True(Skill.IsActive && CharacterUtilities.IsControlsLocked);
        play.StepUntil(() => Trail.IsActive, seconds: 8);
        Assert.False(CharacterUtilities.IsControlsLocked);
    }

    private void FollowTrail()
    {
        FollowPrints();
        GoTo(Trail.GetCheckpointPosition(Trail.LastActiveCheckpointIndex));
        play.StepUntil(() => IsMending, seconds: 2);
    }

    private void FollowPrints()
    {
        for (int i = 0; i < Trail.LastActiveCheckpointIndex; i++)
        {
            int next = i;
            play.StepUntil(() => Trail.LastRevealedCheckpointIndex >= next, seconds: 3);
            GoTo(Trail.GetCheckpointPosition(i));
        }
        play.StepFor(1);                                    // the vase rises
        Assert.True(Trail.IsActive);
    }

    [Fact]
    public void Tansy_follows_the_prints_to_the_other_half_and_after_a_rest_somebody_else_has_broken_a_vase()
    {
        Choose("Tansy");
        Begin();
        var start = Start;
        bool isStallion = Skill.CurrentStartPoint!.Object.InChildren<Trotlings.Proxies.TrotlingProxy>()!.IsStallion;
        FollowTrail();
        Assert.True(Skill.IsActive);
        play.StepUntil(() => Said.StartsWith(isStallion ? "VO_VASE_THANKS_STAL" : "VO_VASE_THANKS_MARE", StringComparison.Ordinal), seconds: 3);
        play.StepUntil(() => !IsMending, seconds: 6);
        Assert.False(Skill.IsActive);
        play.StepUntil(static () => Said == "VO_WELL_DONE");
        int earned = Earned;
        play.StepUntil(() => Earned >= earned + 20, seconds: 10);
        Assert.Equal(20, Paid);
        Assert.Null(Skill.CurrentStartPoint);
        GoTo(Vector3.Zero);
        play.StepFor(900, 0.25f);
        Assert.NotEqual(start, Start);
    }

    /// <summary>Each of these taps would have her stop and laugh once she has come before it.</summary>
    [Fact]
    public void Who_taps_and_taps_on_the_pieces_has_her_run_to_them_although_she_hides_them()
    {
        Choose("Tansy");
        Begin();
        FollowPrints();
        var pieces = Trail.GetCheckpointPosition(Trail.LastActiveCheckpointIndex);
        GoTo(pieces - new Vector3(0, 0, 4));
        play.StepFor(1);
        for (int i = 0; i < 20 && !IsMending; i++)
        {
            play.Hand.Tap(Camera.Main!.WorldToScreen(pieces + new Vector3(0, 0.3f, 0)).XY());
            play.StepFor(0.25f);
        }
        Assert.True(IsMending);
    }

    [Fact]
    public void A_finger_leads_Tansy_along_the_prints_and_back_to_them()
    {
        Choose("Brisa");
        LeadToStart(until: static () => Objects.Find("CloseArea") is not null);    // she cannot help, and the faces open
        play.StepFor(1);
        Choose("Tansy");
        Follow();
        play.StepUntil(static () => IsGiftShown, seconds: 20);                     // the ring of shimmer is worth a first one, which opens by itself
        play.StepUntil(static () => !IsGiftShown, seconds: 30);

        play.Travel("Beach");
        play.Travel("SaltmereBay");
        LeadToStart(until: () => Skill.IsActive);
        play.StepUntil(() => Trail.IsActive, seconds: 8);
        var prints = Enumerable.Range(0, Trail.LastActiveCheckpointIndex + 1).Select(Trail.GetCheckpointPosition).ToArray();
        var away = Objects.Find("Stroll")!.Transform.Children.Select(static spot => spot.Position).MaxBy(spot => prints.Min(print => Vector3.Distance(spot, print)));
        play.Lead(() => away, until: static () => WayBack is not null);
        play.Lead(static () => WayBack, until: static () => WayBack is null);
        Assert.True(Trail.IsActive);
        Follow();

        void LeadToStart(Func<bool> until) => play.Lead(() => Skill.CurrentStartPoint is null ? null : Start, until);

        void Follow()
        {
            play.Lead(() => Trail.FirstShowingCheckpoint is { Object.ActiveInHierarchy: true } next ? next.Transform.Position : null, until: static () => IsMending);
            play.StepUntil(() => !Skill.IsActive);
        }
    }

    [Fact]
    public void Somebody_else_hears_whose_work_it_is_and_Tansy_begins_where_she_is_called_in()
    {
        Choose("Brisa");
        GoToStart();
        Assert.False(Skill.IsActive || CharacterUtilities.IsControlsLocked);
        play.StepFor(1);                                    // the tray has opened
        Choose("Tansy");
        play.StepUntil(() => Skill.IsActive, seconds: 2);
    }

    [Fact]
    public void Who_can_help_and_walks_by_at_the_border_is_not_stopped()
    {
        Choose("Tansy");
        play.StepUntil(() => Skill.CurrentStartPoint is not null, seconds: 15);
        var spot = Skill.CurrentStartPoint!.Spot!;
        spot.Hide();
        GoTo(Start + new Vector3(0, 0, -1.2f));
        var away = Enumerable.Range(0, 12).Select(static i => Vector3.Transform(Vector3.UnitZ, Maths.Rotation(i * 30, Vector3.UnitY)))
            .First(way => Navigation.Nearest(Start + way * 2.35f, 0.1f, Navigation.AllAreas, out _) && Navigation.Nearest(Start + way * 4, 0.1f, Navigation.AllAreas, out _));
        GoTo(Start + away * 2.35f);                          // too far to begin, too near to be gone
        var agent = Friend!.GetCachedComponent<ICharacterNavigator>()!.Agent!;
        agent.Destination = Start + away * 4;
        play.Step();
        spot.Show();
        play.Step();
        Assert.True(agent.HasPath);
    }

    [Fact]
    public void Who_walks_off_is_led_back_and_who_has_gone_finds_the_same_trail_again()
    {
        Choose("Tansy");
        Begin();
        var (start, first) = (Start, Trail.GetCheckpointPosition(0));
        GoTo(FarFrom(first));
        play.StepFor(3);
        Assert.Contains(Objects.FindActive<MarkerTarget>(), marker => marker.IsMarkersActive && Vector3.Distance(marker.Transform.Position, first) < 0.1f);
        GoTo(first);
        play.StepFor(12, 0.1f);
        Assert.True(Trail.IsActive);

        GoTo(FarFrom(first));
        play.StepFor(4.5f);
        Assert.Equal(0, CountBlinks(0.3f));
        Assert.InRange(CountBlinks(5), 15, 60);             // faster and faster
        play.StepFor(1);
        Assert.False(Trail.IsActive || Skill.IsActive);
        Assert.Equal(start, Start);
        Begin();
        Assert.Equal(first, Trail.GetCheckpointPosition(0));
    }

    /// <summary>Of the mark that leads back.</summary>
    private int CountBlinks(float seconds)
    {
        var face = Objects.FindActive<TansySkillOffScreenMarkerVisuals>().Single().Transform.Find("Button")!.Object.Need<Renderer>();
        int blinks = 0;
        for (bool was = face.Enabled; seconds > 0; seconds -= 1 / 60f)
        {
            play.Step();
            if (face.Enabled != was) blinks++;
            was = face.Enabled;
        }
        return blinks;
    }

    [Fact]
    public void Another_friend_ends_the_story_and_the_trail_and_Tansy_walks_as_before()
    {
        Choose("Tansy");
        GoToStart();
        play.StepFor(2);
        Change("Brisa");
        Assert.False(Skill.IsActive || CharacterUtilities.IsControlsLocked);
        play.StepFor(8);
        Assert.False(Trail.IsActive);                       // nobody tells the story to its end

        var tansy = CoreServices.Get<ICharactersService>()!.GetCharacter("Tansy")!;
        Change("Tansy");
        play.StepUntil(() => Trail.IsActive, seconds: 10);
        Assert.Contains(tansy.SceneObject!, PathTags.FollowPathActivator);
        Change("Brisa");
        Assert.False(Trail.IsActive);
        Assert.DoesNotContain(tansy.SceneObject!, PathTags.FollowPathActivator);

        void Change(string friend)
        {
            CoreServices.Get<ICharactersService>()!.ActiveCharacter = CoreServices.Get<ICharactersService>()!.GetCharacter(friend) ?? Call(friend);
            play.Step(6);
        }

        ICharacter Call(string friend)
        {
            CoreServices.Get<ICharactersService>()!.Load(friend);
            play.StepUntil(() => CoreServices.Get<ICharactersService>()!.GetCharacter(friend) is not null);
            return CoreServices.Get<ICharactersService>()!.GetCharacter(friend)!;
        }
    }

    [Fact]
    public void The_story_waits_under_the_map()
    {
        Choose("Tansy");
        GoToStart();
        play.StepFor(2);
        play.OpenMap();
        play.StepFor(20, 0.1f);
        Assert.False(Trail.IsActive);
        play.Tap("Back");
        play.AwaitScreen("SaltmereBay_Stage");
        play.StepFor(3);
        Assert.False(Trail.IsActive);
        play.StepUntil(() => Trail.IsActive, seconds: 4);
    }

    [Fact]
    public void Who_opens_the_map_over_the_mended_vase_and_leaves_is_paid_all_the_same()
    {
        Choose("Tansy");
        Begin();
        FollowTrail();
        play.StepFor(1);
        Assert.True(((WorldMapPanel)CoreServices.Get<IUIService>()!.Get(WorldMapPanel.ElementID)!).IsHidden);
        Kestry.Flow.FlowManager.Instance.TriggerAction("GO_TO_WORLD_MAP");
        play.AwaitScreen("WorldMap");
        int earned = Earned;
        play.TapOnMap("Beach");
        play.Arrive("Beach");
        Assert.Equal(20, Paid);
        Assert.InRange(Earned, earned + 19, earned + 20);   // one that would bring a gift over the map waits
        Assert.False(((WorldMapPanel)CoreServices.Get<IUIService>()!.Get(WorldMapPanel.ElementID)!).IsHidden);
    }

    [Fact]
    public void Who_stands_behind_the_vase_comes_to_it_when_it_is_touched()
    {
        Choose("Tansy");
        Skill.CleanupActivity();
        first = new("SaltmereBay", initializeFtux: true);
        Begin();
        FollowPrints();
        GoTo(Trail.GetCheckpointPosition(Trail.LastActiveCheckpointIndex) + new Vector3(0, 0, 1.4f));
        play.StepFor(2);                                    // the camera has come
        Assert.False(IsMending);
        play.Hand.Tap(Play.PointOf(Objects.FindActive<TansySkill.VaseCheckpoint>().Single().Transform.Find("Piece")!.Object));
        play.StepUntil(() => IsMending, seconds: 4);
    }

    [Fact]
    public void A_finger_on_a_print_means_the_print_whatever_stands_beside_it_and_leads_on_when_it_stays()
    {
        Choose("Tansy");
        Begin();
        play.StepFor(3);                                    // the prints show, and the camera comes
        var print = Trail.GetCheckpointPosition(2);
        var shell = Objects.Copy(Resources.Load<SceneObject>("Props/Answer")!);
        shell.Transform.Position = print - new Vector3(0, 0, 0.3f);
        shell.SetActive(true);
        play.Step(2);
        var finger = Camera.Main!.WorldToScreen(print).XY();
        play.Hand.Tap(finger);
        play.StepUntil(() => Vector3.Distance(Place, print) < 0.3f, seconds: 5);

        play.StepFor(1);
        play.Hand.Press(Camera.Main.WorldToScreen(Trail.GetCheckpointPosition(4)).XY());
        play.StepUntil(() => Vector3.Distance(Place, Trail.GetCheckpointPosition(4)) > 1.5f && Vector3.Distance(Place, print) > 3, seconds: 5);
        play.Hand.Lift();
    }

    [Fact]
    public void Nobody_stands_in_the_other_half()
    {
        Choose("Tansy");
        Begin();
        FollowPrints();
        var half = Trail.GetCheckpointPosition(Trail.LastActiveCheckpointIndex);
        GoTo(half + new Vector3(-3, 0, 0));
        var passer = Objects.FindActive<Trotlings.WanderingNpc>()[0];
        passer.Get<Navigator>()!.Warp(half + new Vector3(0.3f, 0, -0.3f));
        play.StepUntil(() => Vector3.Distance(passer.Transform.Position, half) > 1.5f, seconds: 10);
    }

    [Fact]
    public void A_new_child_cannot_lose_the_first_trail_and_the_towns_own_follows_at_once()
    {
        Choose("Tansy");
        Skill.CleanupActivity();
        first = new("SaltmereBay", initializeFtux: true);
        Begin();
        int marks = Trail.LastActiveCheckpointIndex;
        GoTo(Start + new Vector3(12, 0, 0));
        play.StepFor(15, 0.1f);
        Assert.True(Trail.IsActive);
        FollowTrail();
        play.StepUntil(() => !IsMending, seconds: 6);
        play.StepUntil(() => Skill.CurrentStartPoint is not null, seconds: 5);
        Begin();
        Assert.True(Trail.LastActiveCheckpointIndex > marks + 5);
    }
}
