using Kestry.Audio;
using Kestry.Characters;
using Kestry.Core;
using Kestry.Flow;
using Kestry.UI;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Markers;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Skills;
using Kestry.Vellox.Telemetry;
using Kestry.Vellox.WorldMap;

namespace Kestry.Vellox.Tests;

/// <summary>Tests hoofprint trails in the real town.</summary>
/// <remarks>The character is moved directly to where a player would walk.</remarks>
[Trait("Process", "3")]
public sealed class HoofprintTests : IDisposable
{
    private readonly Play _play = new Play().ExpectErrors();
    // Replaces the mission of the stage in tests of the first visit.
    private TansySkillActivityManager? _firstVisitSkill;

    public HoofprintTests() => _play.StartIn("SaltmereBay");

    public void Dispose()
    {
        _play.Dispose();
        Assert.Empty(_play.LogErrors);
    }

    private static ICharacter? Character => CoreServices.Get<ICharactersService>()?.ActiveCharacter;
    private static Vector3 CharacterPosition => Character!.SceneObject!.Transform.Position;
    private static IActivitiesService Activities => CoreServices.Get<IActivitiesService>()!;
    private TansySkillActivityManager Skill => _firstVisitSkill
        ?? (TansySkillActivityManager)Activities.GetActivity(TansySkillActivityManager.ActivityID)!;
    private FollowPath Trail => Skill.FollowPath!;
    private Vector3 StartPosition => Skill.CurrentStartPoint!.Spot!.Transform.Position;
    private static int SkillShimmer =>
        CoreServices.Get<TelemetryService>()!.GetIntValue(TelemetryService.TOTAL_TOKENS_CHARACTER_SKILLS);
    private static int EarnedShimmer => CoreServices.Get<TelemetryService>()!.GetIntValue("TOTAL_TOKENS_EARNED");
    private static Vector3? ReturnMarkerPosition => Objects.Find("WayBack(Clone)")?.Transform.Position;
    private static bool IsGiftShown => Objects.FindFirst<ShimmerPayoffController>() is not null;
    private static string CurrentVoiceover =>
        AudioManager.Instance.NarratorAudioSource is { IsPlaying: true, Clip.Name: var voiceover } ? voiceover : "";
    private static bool IsRepairAnimationPlaying => Objects.FindFirst<TansySkillPayoffVisuals>() is not null;

    private void Choose(string characterId)
    {
        _play.Tap(characterId);
        _play.StepUntil(() => Character?.ID == characterId);
    }

    private void GoTo(Vector3 position)
    {
        Character!.GetCachedComponent<ICharacterNavigator>()!.SetPosition(position);
        _play.Step(6);
    }

    /// <summary>
    /// Returns a reachable position about 14 m from a hoofprint, which is so far away that the trail is aborted after
    /// some time. The position is behind the hoofprint as seen from the camera: otherwise, the trail would still be on
    /// the screen.
    /// </summary>
    private static Vector3 FarFrom(Vector3 position)
    {
        var spots = Objects.Find("Stroll")!.Transform.Children.Select(static spot => spot.Position);
        var spotsBehind = spots.Where(spot => spot.Z > position.Z);
        return spotsBehind.MinBy(spot => Math.Abs(Vector3.Distance(spot, position) - 14));
    }

    private void GoToStart()
    {
        _play.StepUntil(() => Skill.CurrentStartPoint is not null, seconds: 15);
        GoTo(StartPosition + new Vector3(0, 0, -1.2f));
    }

    /// <summary>Starts the mission, and waits until the introduction has ended.</summary>
    private void Begin()
    {
        GoToStart();
        Assert.True(Skill.IsActive && CharacterUtilities.IsControlsLocked);
        _play.StepUntil(() => Trail.IsActive, seconds: 8);
        Assert.False(CharacterUtilities.IsControlsLocked);
    }

    private int GetNearestPrint(Vector3 position) => Enumerable.Range(0, Trail.LastActiveCheckpointIndex + 1)
        .MinBy(i => Vector3.Distance(Trail.GetCheckpointPosition(i), position));

    private void FollowTrail()
    {
        FollowPrints();
        GoTo(Trail.GetCheckpointPosition(Trail.LastActiveCheckpointIndex));
        _play.StepUntil(() => IsRepairAnimationPlaying, seconds: 2);
    }

    /// <summary>Stops before the last hoofprint, because Tansy reaches the vase from there.</summary>
    private void FollowPrints()
    {
        for (int i = 0; i < Trail.LastActiveCheckpointIndex - 1; i++)
        {
            int next = i;
            _play.StepUntil(() => Trail.LastRevealedCheckpointIndex >= next, seconds: 3);
            GoTo(Trail.GetCheckpointPosition(i));
            Assert.True(GetNearestPrint(Skill.Goal!.Position) > i, $"The camera looks back from print {i}.");
        }
        _play.StepFor(1);                                   // the vase rises
        Assert.True(Trail.IsActive);
    }

    [Fact]
    public void Completed_hoofprint_trail_grants_shimmer_and_is_followed_by_another()
    {
        Choose("Tansy");
        Begin();
        var start = StartPosition;
        bool isStallion = Skill.CurrentStartPoint!.Object.InChildren<Trotlings.Proxies.TrotlingProxy>()!.IsStallion;
        FollowTrail();
        Assert.True(Skill.IsActive);
        _play.StepUntil(() => CurrentVoiceover.StartsWith(isStallion ? "VO_VASE_THANKS_STAL" : "VO_VASE_THANKS_MARE", StringComparison.Ordinal), seconds: 3);
        _play.StepUntil(() => !IsRepairAnimationPlaying, seconds: 6);
        Assert.False(Skill.IsActive);
        _play.StepUntil(static () => CurrentVoiceover == "VO_WELL_DONE");
        int earned = EarnedShimmer;
        _play.StepUntil(() => EarnedShimmer >= earned + 20, seconds: 10);
        Assert.Equal(20, SkillShimmer);
        Assert.Null(Skill.CurrentStartPoint);
        GoTo(Vector3.Zero);
        _play.StepFor(900, 0.25f);
        Assert.NotEqual(start, StartPosition);
    }

    [Fact]
    public void Owner_of_a_broken_vase_is_sad_and_looks_at_it_and_at_the_player_until_it_is_found()
    {
        Choose("Tansy");
        Begin();
        var proxy = Skill.CurrentStartPoint!.Object.InChildren<Trotlings.Proxies.TrotlingProxy>()!;
        var npc = ((SceneObject)proxy.AssetInstance!).Transform;
        float smile = Resources.Load<SceneObject>(proxy.IsStallion ? "Models/Crowd/stallion" : "Models/Crowd/mare")!.Transform.FindBelow("mouth")!.LocalPosition.Y;
        Assert.True(npc.FindBelow("mouth")!.LocalPosition.Y < smile - 0.1f);
        var vase = ((TansySkillStartPoint)Skill.CurrentStartPoint).VaseContainer!.Transform;
        // The owner looks at something else every 2.2 seconds. An idle animation may turn its head away in the
        // meantime.
        foreach (var target in (Transform[])[vase, Camera.Main!.Transform, vase])
            _play.StepUntil(() => IsLookingAt(target), seconds: 12);

        FollowTrail();
        _play.StepUntil(
            static () => Objects.Find("Owner")!.Transform.Children.Any(static owner => owner.Object.ActiveInHierarchy),
            seconds: 3);
        _play.Step(2);
        Assert.Equal(smile, Objects.Find("Owner")!.Transform.FindBelow("mouth")!.LocalPosition.Y, 0.01f);

        bool IsLookingAt(Transform target)
        {
            var toTarget = (target.Position - npc.Position).WithY(0);
            return Maths.Angle(npc.FindBelow("head")!.Forward.WithY(0), toTarget) < 20;
        }
    }

    [Fact]
    public void Tansy_steps_beside_the_vase_that_she_has_found_and_then_looks_at_the_player()
    {
        Choose("Tansy");
        Begin();
        FollowPrints();
        var vase = Trail.GetCheckpointPosition(Trail.LastActiveCheckpointIndex);
        GoTo(vase - new Vector3(0, 0, 0.5f));                // where she would hide it
        _play.StepFor(1);
        var offset = CharacterPosition - vase;
        Assert.True(Math.Abs(offset.X) is > 0.6f and < 1.4f && Math.Abs(offset.Z) < 0.6f, $"Tansy is at {offset:0.0} from the vase");
        _play.StepUntil(() => IsRepairAnimationPlaying, seconds: 1);
        var toCamera = (Camera.Main!.Transform.Position - CharacterPosition).WithY(0);
        Assert.InRange(Maths.Angle(Character!.SceneObject!.Transform.Forward, toCamera), 0, 30);
    }

    /// <summary>If she had to come closer, she would hide the vase from there.</summary>
    [Fact]
    public void Tansy_finds_the_vase_when_she_walks_to_the_last_hoofprint()
    {
        Choose("Tansy");
        Begin();
        FollowPrints();
        var lastPrint = Trail.GetCheckpointPosition(Trail.LastActiveCheckpointIndex - 1);
        _play.Hand.Tap(Camera.Main!.WorldToScreen(lastPrint).XY());
        _play.StepUntil(() => IsRepairAnimationPlaying, seconds: 5);
    }

    /// <summary>If a tap hit Tansy while she is in front of the vase, she would stop and laugh.</summary>
    [Theory, InlineData(4), InlineData(1.15f)]
    public void Repeated_taps_on_the_vase_move_Tansy_to_it_even_when_she_hides_it(float distance)
    {
        Choose("Tansy");
        Begin();
        FollowPrints();
        var vasePosition = Trail.GetCheckpointPosition(Trail.LastActiveCheckpointIndex);
        GoTo(vasePosition - new Vector3(0, 0, distance));
        _play.StepFor(1);
        for (int i = 0; i < 20 && !IsRepairAnimationPlaying; i++)
        {
            _play.Hand.Tap(Camera.Main!.WorldToScreen(vasePosition + new Vector3(0, 0.3f, 0)).XY());
            _play.StepFor(0.25f);
        }
        Assert.True(IsRepairAnimationPlaying);
    }

    [Fact]
    public void Trail_can_be_completed_by_touch_even_after_walking_away()
    {
        Choose("Brisa");
        FollowTouchToStart(until: static () => Objects.Find("CloseArea") is not null);    // Brisa cannot help, so the tray opens
        _play.StepFor(1);
        Choose("Tansy");
        FollowTouchAlongTrail();
        // One trail earns enough shimmer for the first gift, which opens by itself.
        _play.StepUntil(static () => IsGiftShown, seconds: 20);
        _play.StepUntil(static () => !IsGiftShown, seconds: 30);

        _play.Travel("Beach");
        _play.Travel("SaltmereBay");
        FollowTouchToStart(until: () => Skill.IsActive);
        _play.StepUntil(() => Trail.IsActive, seconds: 8);
        var indices = Enumerable.Range(0, Trail.LastActiveCheckpointIndex + 1);
        var prints = indices.Select(Trail.GetCheckpointPosition).ToArray();
        // The path to a spot on the other side of the town could follow the trail.
        var spots = Objects.Find("Stroll")!.Transform.Children.Select(static spot => spot.Position);
        var away = spots.Where(spot => Vector3.Distance(spot, StartPosition) < 16)
            .MaxBy(spot => prints.Min(print => Vector3.Distance(spot, print)));
        _play.LeadCharacter(() => away, until: static () => ReturnMarkerPosition is not null);
        _play.LeadCharacter(static () => ReturnMarkerPosition, until: static () => ReturnMarkerPosition is null);
        Assert.True(Trail.IsActive);
        FollowTouchAlongTrail();

        void FollowTouchToStart(Func<bool> until) =>
            _play.LeadCharacter(() => Skill.CurrentStartPoint is null ? null : StartPosition, until);

        void FollowTouchAlongTrail()
        {
            _play.LeadCharacter(
                () => Trail.FirstShowingCheckpoint is { Object.ActiveInHierarchy: true } next
                    ? next.Transform.Position
                    : null,
                until: static () => IsRepairAnimationPlaying);
            _play.StepUntil(() => !Skill.IsActive);
        }
    }

    [Fact]
    public void Choosing_Tansy_near_the_quest_giver_starts_the_mission()
    {
        Choose("Brisa");
        GoToStart();
        Assert.False(Skill.IsActive || CharacterUtilities.IsControlsLocked);
        _play.StepFor(1);                                   // until the tray has opened
        Choose("Tansy");
        _play.StepUntil(() => Skill.IsActive, seconds: 2);
    }

    [Fact]
    public void Quest_giver_that_appears_beside_Tansy_does_not_stop_her()
    {
        Choose("Tansy");
        _play.StepUntil(() => Skill.CurrentStartPoint is not null, seconds: 15);
        var spot = Skill.CurrentStartPoint!.Spot!;
        spot.Hide();
        GoTo(StartPosition + new Vector3(0, 0, -1.2f));
        var directions = Enumerable.Range(0, 12)
            .Select(static i => Vector3.Transform(Vector3.UnitZ, Maths.Rotation(i * 30, Vector3.UnitY)));
        var direction = directions.First(candidate => IsGround(candidate * 2.35f) && IsGround(candidate * 4));
        // Too far away to start the mission, but still inside the hotspot.
        GoTo(StartPosition + direction * 2.35f);
        var agent = Character!.GetCachedComponent<ICharacterNavigator>()!.Agent!;
        agent.Destination = StartPosition + direction * 4;
        _play.Step();
        spot.Show();
        _play.Step();
        Assert.True(agent.HasPath);

        bool IsGround(Vector3 offset) =>
            Navigation.Nearest(StartPosition + offset, 0.1f, Navigation.AllAreas, out _);
    }

    [Fact]
    public void Leaving_the_trail_shows_a_marker_and_finally_aborts_the_mission()
    {
        Choose("Tansy");
        Begin();
        var (start, first) = (StartPosition, Trail.GetCheckpointPosition(0));
        GoTo(FarFrom(first));
        _play.StepFor(3);
        Assert.Contains(Objects.FindActive<MarkerTarget>(), marker =>
            marker.IsMarkersActive && Vector3.Distance(marker.Transform.Position, first) < 0.1f);
        GoTo(first);
        _play.StepFor(12, 0.1f);
        Assert.True(Trail.IsActive);

        GoTo(FarFrom(first));
        _play.StepFor(4.5f);
        Assert.Equal(0, CountBlinks(0.3f));
        Assert.InRange(CountBlinks(5), 15, 60);             // the marker blinks faster and faster
        _play.StepFor(1);
        Assert.False(Trail.IsActive || Skill.IsActive);
        Assert.Equal(start, StartPosition);
        Begin();
        Assert.Equal(first, Trail.GetCheckpointPosition(0));
    }

    /// <summary>The prompt also pauses the mission.</summary>
    [Fact]
    public void Return_marker_is_still_visible_after_the_quit_prompt()
    {
        Choose("Tansy");
        Begin();
        GoTo(FarFrom(Trail.GetCheckpointPosition(0)));
        _play.StepFor(3);
        FlowManager.Instance.TriggerAction("GO_TO_QUIT_PROMPT");
        _play.StepFor(12, 0.1f);
        FlowManager.Instance.TriggerAction("CLOSE");
        _play.AwaitView("SaltmereBay_Stage");
        Assert.True(FindReturnMarkerFace().Enabled);
        Assert.InRange(CountBlinks(6), 15, 60);
    }

    private static Renderer FindReturnMarkerFace()
    {
        var marker = Objects.FindActive<TansySkillOffScreenMarkerVisuals>().Single();
        return marker.Transform.Find("Button")!.Object.Need<Renderer>();
    }

    /// <summary>Counts how often the return marker appears or disappears.</summary>
    private int CountBlinks(float seconds)
    {
        var face = FindReturnMarkerFace();
        int blinks = 0;
        for (bool was = face.Enabled; seconds > 0; seconds -= 1 / 60f)
        {
            _play.Step();
            if (face.Enabled != was) blinks++;
            was = face.Enabled;
        }
        return blinks;
    }

    [Fact]
    public void Changing_the_character_aborts_the_introduction_and_the_trail()
    {
        Choose("Tansy");
        GoToStart();
        _play.StepFor(2);
        Change("Brisa");
        Assert.False(Skill.IsActive || CharacterUtilities.IsControlsLocked);
        _play.StepFor(8);
        Assert.False(Trail.IsActive);                       // the introduction was aborted

        var tansy = CoreServices.Get<ICharactersService>()!.GetCharacter("Tansy")!;
        Change("Tansy");
        _play.StepUntil(() => Trail.IsActive, seconds: 10);
        Assert.Contains(tansy.SceneObject!, PathTags.FollowPathActivator);
        Change("Brisa");
        Assert.False(Trail.IsActive);
        Assert.DoesNotContain(tansy.SceneObject!, PathTags.FollowPathActivator);

        void Change(string characterId)
        {
            var characters = CoreServices.Get<ICharactersService>()!;
            characters.ActiveCharacter = characters.GetCharacter(characterId) ?? Load(characterId);
            _play.Step(6);
        }

        ICharacter Load(string characterId)
        {
            CoreServices.Get<ICharactersService>()!.Load(characterId);
            _play.StepUntil(() => CoreServices.Get<ICharactersService>()!.GetCharacter(characterId) is not null);
            return CoreServices.Get<ICharactersService>()!.GetCharacter(characterId)!;
        }
    }

    [Fact]
    public void Introduction_is_paused_while_the_map_is_open()
    {
        Choose("Tansy");
        GoToStart();
        _play.StepFor(2);
        _play.OpenMap();
        _play.StepFor(20, 0.1f);
        Assert.False(Trail.IsActive);
        _play.Tap("Back");
        _play.AwaitView("SaltmereBay_Stage");
        _play.StepFor(3);
        Assert.False(Trail.IsActive);
        _play.StepUntil(() => Trail.IsActive, seconds: 4);
    }

    [Fact]
    public void Close_up_of_the_introduction_ends_when_the_trail_appears_even_if_the_map_was_open()
    {
        Choose("Tansy");
        GoToStart();
        _play.StepFor(3.5f);
        Assert.Equal("Near", GetCameraName());               // the quest giver is still speaking
        _play.OpenMap();
        _play.Tap("Back");
        _play.AwaitView("SaltmereBay_Stage");
        _play.StepUntil(() => Trail.IsActive, seconds: 10);
        _play.Step(2);
        Assert.NotEqual("Near", GetCameraName());

        static string GetCameraName() => CoreServices.Get<Cameras.ICameraService>()!.GetActiveVirtualCamera()!.Name;
    }

    [Fact]
    public void Leaving_during_the_repair_animation_still_grants_the_reward()
    {
        Choose("Tansy");
        Begin();
        FollowTrail();
        _play.StepFor(1);
        Assert.True(((WorldMapPanel)CoreServices.Get<IUIService>()!.Get(WorldMapPanel.ElementID)!).IsHidden);
        FlowManager.Instance.TriggerAction("GO_TO_WORLD_MAP");
        _play.AwaitView("WorldMap");
        int earned = EarnedShimmer;
        _play.TapOnMap("Beach");
        _play.Arrive("Beach");
        Assert.Equal(20, SkillShimmer);
        // The last point is saved for later if it would earn a gift, because a gift must not cover the map.
        Assert.InRange(EarnedShimmer, earned + 19, earned + 20);
        Assert.False(((WorldMapPanel)CoreServices.Get<IUIService>()!.Get(WorldMapPanel.ElementID)!).IsHidden);
    }

    [Fact]
    public void Tapping_the_vase_moves_Tansy_to_it_from_behind()
    {
        Choose("Tansy");
        Skill.CleanupActivity();
        _firstVisitSkill = new("SaltmereBay", initializeFtux: true);
        Begin();
        FollowPrints();
        GoTo(Trail.GetCheckpointPosition(Trail.LastActiveCheckpointIndex) + new Vector3(0, 0, 1.4f));
        _play.StepFor(2);                                   // until the camera has followed
        Assert.False(IsRepairAnimationPlaying);
        _play.Hand.Tap(Play.PointOf(Objects.FindActive<TansySkill.VaseCheckpoint>().Single().Transform.Find("Piece")!.Object));
        _play.StepUntil(() => IsRepairAnimationPlaying, seconds: 4);
    }

    [Fact]
    public void Touching_a_hoofprint_leads_Tansy_there_despite_a_nearby_prop()
    {
        Choose("Tansy");
        Begin();
        _play.StepFor(3);                                   // until the prints are visible and the camera has followed
        var print = Trail.GetCheckpointPosition(2);
        var shell = Objects.Copy(Resources.Load<SceneObject>("Props/Answer")!);
        shell.Transform.Position = print - new Vector3(0, 0, 0.3f);
        shell.SetActive(true);
        _play.Step(2);
        var finger = Camera.Main!.WorldToScreen(print).XY();
        _play.Hand.Tap(finger);
        _play.StepUntil(() => Vector3.Distance(CharacterPosition, print) < 0.3f, seconds: 5);

        _play.StepFor(1);
        _play.Hand.Press(Camera.Main.WorldToScreen(Trail.GetCheckpointPosition(4)).XY());
        _play.StepUntil(
            () => Vector3.Distance(CharacterPosition, Trail.GetCheckpointPosition(4)) > 1.5f
                && Vector3.Distance(CharacterPosition, print) > 3,
            seconds: 5);
        _play.Hand.Lift();
    }

    [Fact]
    public void Wandering_NPC_moves_out_of_the_vase()
    {
        Choose("Tansy");
        Begin();
        FollowPrints();
        var vasePosition = Trail.GetCheckpointPosition(Trail.LastActiveCheckpointIndex);
        GoTo(vasePosition + new Vector3(-3, 0, 0));
        var npc = Objects.FindActive<Trotlings.WanderingNpc>()[0];
        npc.Get<Navigator>()!.Warp(vasePosition + new Vector3(0.3f, 0, -0.3f));
        _play.StepUntil(() => Vector3.Distance(npc.Transform.Position, vasePosition) > 1.5f, seconds: 10);
    }

    [Fact]
    public void Tutorial_trail_cannot_be_abandoned_and_is_followed_by_a_regular_one()
    {
        Choose("Tansy");
        Skill.CleanupActivity();
        _firstVisitSkill = new("SaltmereBay", initializeFtux: true);
        Begin();
        int oldCheckpointCount = Trail.LastActiveCheckpointIndex;
        GoTo(StartPosition + new Vector3(12, 0, 0));
        _play.StepFor(15, 0.1f);
        Assert.True(Trail.IsActive);
        FollowTrail();
        _play.StepUntil(() => !IsRepairAnimationPlaying, seconds: 6);
        _play.StepUntil(() => Skill.CurrentStartPoint is not null, seconds: 5);
        Begin();
        Assert.True(Trail.LastActiveCheckpointIndex > oldCheckpointCount + 5);
    }
}
