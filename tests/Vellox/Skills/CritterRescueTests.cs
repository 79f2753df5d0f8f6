using Kestry.Audio;
using Kestry.Characters;
using Kestry.Core;
using Kestry.UI;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Cameras;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Characters.UI;
using Kestry.Vellox.Markers;
using Kestry.Vellox.Skills;
using Kestry.Vellox.Telemetry;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Tests;

/// <summary>Tests critter rescues on the real beach.</summary>
/// <remarks>The character is moved directly to the gull, and then follows it as a player would.</remarks>
[Trait("Process", "2")]
public sealed class CritterRescueTests : IDisposable
{
    private readonly Play _play = new Play().ExpectErrors();

    public CritterRescueTests() => _play.StartIn("Beach");

    public void Dispose()
    {
        _play.Dispose();
        Assert.Empty(_play.LogErrors);
    }

    private static ICharacter? Character => CoreServices.Get<ICharactersService>()?.ActiveCharacter;
    private static IActivitiesService Activities => CoreServices.Get<IActivitiesService>()!;
    private static CritterRescueActivityManager Rescue => (CritterRescueActivityManager)Activities.GetActivity("CritterRescueActivityManager")!;
    private static FollowPath Trail => Rescue.FollowPath!;
    private static Vector3 GullPosition => Rescue.NPC!.Transform.Position;
    private static CameraService Cameras => (CameraService)CoreServices.Get<ICameraService>()!;
    private static bool IsZoneCameraActive => Cameras.CameraZones!.Any(static zone =>
        ReferenceEquals(zone.VirtualCamera, Cameras.GetActiveVirtualCamera()));
    private static ICharacterNavigator ActiveNavigator => Character!.GetCachedComponent<ICharacterNavigator>()!;
    private static float DistanceToGull => Vector3.Distance(GullPosition, Character!.SceneObject!.Transform.Position);
    private static int SkillShimmer =>
        CoreServices.Get<TelemetryService>()!.GetIntValue(TelemetryService.TOTAL_TOKENS_CHARACTER_SKILLS);
    private static bool IsGuideWaiting => Objects.Find("Exclamation") is not null;
    private static Vector3? HaystackPosition => Objects.FindFirst<HaystackCheckpoint>()?.Transform.Position;
    private static bool IsReturnMarkerVisible => Objects.FindActive<MarkerTarget>().Any(static marker =>
        marker.IsMarkersActive && Vector3.Distance(marker.Transform.Position, GullPosition) < 0.1f);

    private void Choose(string characterId)
    {
        _play.Tap(characterId);
        _play.StepUntil(() => Character?.ID == characterId);
    }

    private void AwaitGull() => _play.StepUntil(
        static () => Rescue is { CurrentStartPoint: not null, NPC.ActiveInHierarchy: true },
        seconds: 15);

    /// <summary>
    /// Returns the marker above the gull, which shows Garrow's face. The position of the gull changes with each visit,
    /// so the stage is entered again until the marker is visible from the beginning.
    /// </summary>
    private SceneObject FindGarrowsFace()
    {
        SceneObject face = null!;
        _play.StepUntil(() =>
        {
            AwaitGull();
            _play.StepFor(4);
            face = Rescue.CurrentStartPoint!.Spot!.Marker!.Transform.FindBelow("Icon")!.Object;
            if (face.ActiveInHierarchy) return true;
            _play.EnterDirectly("SaltmereBay");
            _play.EnterDirectly("Beach");
            return false;
        }, seconds: 300);
        return face;
    }

    private void GoToStart()
    {
        AwaitGull();
        ActiveNavigator.SetPosition(GullPosition + new Vector3(0, 0, -1.2f));
        _play.Step(6);
    }

    private void AwaitTrail()
    {
        Assert.True(Rescue.IsActive && CharacterUtilities.IsControlsLocked);
        _play.StepUntil(static () => Trail.IsActive, seconds: 4);
        Assert.False(CharacterUtilities.IsControlsLocked);
    }

    private void FollowGull(Func<bool> until)
    {
        // Degrees in one frame; the gull must not turn around from one frame to the next.
        const float MaxTurn = 30;
        var forward = Rescue.NPC!.Transform.Forward;
        _play.StepUntil(() =>
        {
            Assert.InRange(Maths.Angle(forward, Rescue.NPC.Transform.Forward), 0, MaxTurn);
            forward = Rescue.NPC.Transform.Forward;
            ActiveNavigator.SetDestination(GullPosition, overrideControlLock: false);
            return until();
        }, seconds: 30);
    }

    /// <summary>
    /// Returns a reachable position 9 m from the target, which is the gull or the haystack. At this distance, a marker
    /// shows the way to the target. Several directions are tried, because the target's surroundings depend on the path
    /// that the gull has taken.
    /// </summary>
    private static Vector3 FarFrom(Vector3 target)
    {
        var rotations = Enumerable.Range(0, 16).Select(static i => Maths.Rotation(i * 22.5f, Vector3.UnitY));
        var positions = rotations.Select(rotation => target + Vector3.Transform(Vector3.UnitZ * 9, rotation));
        return positions.First(static position => Navigation.Nearest(position, 0.5f, Navigation.AllAreas, out _));
    }

    /// <summary>Moves the character beside the haystack, which is in full view from there.</summary>
    /// <remarks>This works for each path that the gull can take.</remarks>
    private void StopBesideHaystack()
    {
        ActiveNavigator.Stop();
        ActiveNavigator.SetPosition(HaystackPosition!.Value + new Vector3(2.2f, 0, 0.5f));
        _play.StepFor(2);                                   // until the camera has followed
    }

    private void RescueCritter()
    {
        FollowGull(static () => !Rescue.CanCritterMove);
        Assert.True(Rescue.StuckCritter!.ActiveInHierarchy);
        _play.StepFor(HaystackAnimator.SecondsToBurst + 0.5f);
        var besideGull = Rescue.StuckCritter.Transform.Position - GullPosition;
        Assert.True(Math.Abs(besideGull.X) > 0.6f && besideGull.Z < 0, $"The gull hides the critter, which stands at {besideGull} from it.");
        _play.StepUntil(static () => !Rescue.IsActive, seconds: 8);
        Assert.False(CharacterUtilities.IsControlsLocked);
    }

    [Fact]
    public void Garrow_follows_the_gull_and_frees_the_critter_in_the_haystack()
    {
        Choose("Garrow");
        GoToStart();
        AwaitTrail();
        FollowGull(static () => Cameras.GetActiveVirtualCamera()?.Name == "Closer");
        Assert.True(Rescue.CanCritterMove);                 // the character has not reached the haystack yet
        RescueCritter();
        _play.StepUntil(() => SkillShimmer == 20, seconds: 1);
        _play.StepUntil(
            static () => IsZoneCameraActive && Cameras.CameraZones!.All(static zone => zone.CanGrabCamera),
            seconds: 1);
        Assert.False(Rescue.NPC!.ActiveInHierarchy);        // the mission is on cooldown
        _play.StepUntil(static () => AudioManager.Instance.NarratorAudioSource is { IsPlaying: true, Clip.Name: "VO_TROTLINGSKILL_GARROW_RESCUED" });
    }

    /// <summary>In these locations, the gull also runs towards the camera.</summary>
    [Theory, InlineData("Garden"), InlineData("NimbrelHeights")]
    public void Gull_stays_in_view_and_clear_of_the_controls_while_Garrow_follows_it(string location)
    {
        _play.EnterDirectly(location);
        Choose("Garrow");
        GoToStart();
        AwaitTrail();
        FollowGull(() =>
        {
            var camera = Camera.Main!;
            var gull = camera.WorldToViewport(GullPosition + new Vector3(0, 0.4f, 0));
            // The controls begin at 0.85.
            Assert.True(gull is { X: > 0.1f and < 0.9f, Y: > 0.05f and < 0.8f }, $"gull at {gull:0.00}");
            var garrow = camera.WorldToViewport(Character!.SceneObject!.Transform.Position + new Vector3(0, 0.7f, 0));
            Assert.True(garrow is { X: > 0.3f and < 0.7f, Y: > 0.3f and < 0.7f }, $"Garrow at {garrow:0.00}");
            return !Rescue.CanCritterMove;
        });
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Haystack_voiceover_plays_when_the_haystack_or_its_marker_is_visible(bool keepsFollowing)
    {
        Choose("Garrow");
        GoToStart();
        AwaitTrail();
        var visibleObjects = new List<string>();
        VoiceoverManager.VoiceoverStarted += voiceover =>
        {
            if (!voiceover.IsPlaying || voiceover.Resource.ResourceName != "VO_TROTLINGSKILL_GARROW_HAYFIND") return;
            var marker = Objects.FindFirst<HaystackCheckpoint>()!.Object.InChildren<MarkerTarget>()!.OffMarker!;
            var hay = Camera.Main!.WorldToViewport(HaystackPosition!.Value);
            bool isHayVisible = hay is { X: > 0.05f and < 0.95f, Y: > 0.05f and < 0.95f };
            visibleObjects.Add(isHayVisible ? "hay" : marker.MarkerActive ? GetIconName(marker) : "nothing");
        };
        FollowGull(() => keepsFollowing ? !Rescue.CanCritterMove : HaystackPosition is not null);
        if (!keepsFollowing)
        {
            ActiveNavigator.Stop();
            ActiveNavigator.SetPosition(FarFrom(HaystackPosition!.Value));
            _play.StepUntil(() => visibleObjects.Count > 0, seconds: 6);
        }
        // A character that does not follow the gull was moved away, so usually only the marker of the haystack is
        // visible. On some paths, the voiceover plays before that, while the haystack itself is in view.
        Assert.Contains(Assert.Single(visibleObjects), keepsFollowing ? (string[])["hay"] : ["hay", "Haystack"]);
    }

    [Theory, InlineData(0.05f), InlineData(0.1f), InlineData(0.15f)]
    public void Following_the_gull_triggers_no_reminder_at_a_low_frame_rate(float frame)
    {
        _play.EnterDirectly("SaltmereBay");
        Choose("Garrow");
        GoToStart();
        AwaitTrail();
        var voiceovers = new List<string>();
        VoiceoverManager.VoiceoverStarted += voiceover => voiceovers.Add(voiceover.Resource.ResourceName);
        for (double end = Clock.Time + 30; Rescue.CanCritterMove && Clock.Time < end;)
        {
            ActiveNavigator.SetDestination(GullPosition, overrideControlLock: false);
            _play.Step(delta: frame);
        }
        Assert.Contains("VO_TROTLINGSKILL_GARROW_HAYFIND", voiceovers);
        Assert.DoesNotContain("VO_TROTLINGSKILL_GARROW_FOLLOW_REMINDER", voiceovers);
    }

    private static string GetIconName(Marker marker)
    {
        var icon = marker.InstantiatedVisual!.Transform.FindBelow("Icon")!.Object.Need<Renderer>();
        return icon.Material!.Get<Texture>(Material.PropertyId("_MainTex"))!.Name;
    }

    [Fact]
    public void Idle_character_triggers_three_reminders_at_increasing_intervals()
    {
        Choose("Garrow");
        GoToStart();
        AwaitTrail();
        // The gull waits for the character, on some paths earlier than on others.
        _play.StepUntil(static () => IsGuideWaiting, seconds: 5);
        double startTime = Clock.Time;
        var reminderTimes = new List<double>();
        VoiceoverManager.VoiceoverStarted += voiceover =>
        {
            if (voiceover.Resource.Name == "VO_TROTLINGSKILL_GARROW_FOLLOW_REMINDER") reminderTimes.Add(Clock.Time - startTime);
        };
        _play.StepFor(100);
        Assert.Equal([5.0, 15, 35], reminderTimes, static (expected, actual) => actual - expected is > -0.1 and < 1.5);
        _play.Hand.PressKey(Key.Space);                      // somebody is there again, and is reminded soon
        _play.StepFor(6);
        FollowGull(static () => !Rescue.CanCritterMove);
        Assert.Equal(4, reminderTimes.Count);
    }

    /// <param name="stepLength">
    /// How far the character walks towards the gull, in metres. If 0, it only walks to and fro.
    /// </param>
    [Theory, InlineData(0), InlineData(1)]
    public void Player_who_often_stops_hears_few_reminders(float stepLength)
    {
        Choose("Garrow");
        GoToStart();
        AwaitTrail();
        int reminderCount = 0;
        VoiceoverManager.VoiceoverStarted += voiceover =>
        {
            if (voiceover is { IsPlaying: true, Resource.Name: "VO_TROTLINGSKILL_GARROW_FOLLOW_REMINDER" }) reminderCount++;
        };
        for (int step = 0; step < 6; step++)
        {
            _play.StepFor(6);
            var position = Character!.SceneObject!.Transform.Position;
            var toGull = (GullPosition - position).WithY(0);
            var path = stepLength > 0
                ? toGull.Normalized() * Math.Min(stepLength, toGull.Length())
                : new Vector3(step % 2 == 0 ? 1 : -1, 0, 0);
            _play.Hand.PressKey(Key.Space);                  // a sign that somebody is still playing
            ActiveNavigator.SetDestination(position + path, overrideControlLock: false);
            _play.StepFor(0.5f);
        }
        Assert.InRange(reminderCount, 2, 3);                 // in 39 seconds
    }

    [Fact]
    public void Rescue_can_be_restarted_after_a_character_change_and_completed_by_touch()
    {
        Choose("Garrow");
        FollowTouch(until: static () => IsGuideWaiting);
        _play.ChangeCharacter("Brisa");
        Assert.False(Rescue.IsActive);
        _play.ChangeCharacter("Garrow");
        FollowTouch(until: static () => HaystackPosition is not null);
        _play.LeadCharacter(static () => HaystackPosition, until: static () => !Rescue.IsActive);

        void FollowTouch(Func<bool> until)
        {
            _play.LeadCharacter(
                static () => Rescue is { CurrentStartPoint: not null, NPC.ActiveInHierarchy: true }
                    ? GullPosition
                    : null,
                until: static () => Rescue.IsActive);
            AwaitTrail();
            _play.LeadCharacter(static () => GullPosition, until);
        }
    }

    [Fact]
    public void Tap_on_the_stuck_critter_works_through_a_prop_in_front_of_it()
    {
        Choose("Garrow");
        GoToStart();
        AwaitTrail();
        FollowGull(static () => Cameras.GetActiveVirtualCamera()?.Name == "Closer");
        StopBesideHaystack();
        var face = Rescue.StuckCritter!.Transform.Position + new Vector3(0, 0.4f, 0);
        var flower = Objects.Copy(Resources.Load<SceneObject>("Props/Answer")!);
        var toCamera = (Camera.Main!.Transform.Position - face).Normalized();
        flower.Transform.Position = face + toCamera * 1.5f - new Vector3(0, 0.4f, 0);
        flower.SetActive(true);
        _play.Step(2);
        _play.Hand.Tap(Camera.Main.WorldToScreen(face).XY());
        _play.StepUntil(static () => !Rescue.CanCritterMove, seconds: 5);
    }

    [Fact]
    public void Haystack_has_a_marker_only_while_another_object_hides_it()
    {
        int playCount = 0;
        VoiceoverManager.VoiceoverStarted += voiceover =>
        {
            if (voiceover is { IsPlaying: true, Resource.ResourceName: "VO_TROTLINGSKILL_GARROW_HAYFIND" }) playCount++;
        };
        Choose("Garrow");
        GoToStart();
        AwaitTrail();
        FollowGull(static () => HaystackPosition is not null);
        StopBesideHaystack();
        var marker = Objects.FindFirst<HaystackCheckpoint>()!.Object.InChildren<MarkerTarget>()!.OnMarker!;
        Assert.False(marker.MarkerActive);
        var house = Objects.New("House");
        house.Transform.Position = Vector3.Lerp(HaystackPosition!.Value, Camera.Main!.Transform.Position, 0.3f);
        house.Add<BoxCollider>().Size = new(2, 2, 2);
        _play.StepFor(1);
        Assert.True(marker.MarkerActive);
        Objects.Destroy(house);
        _play.StepFor(1);
        Assert.False(marker.MarkerActive);
        int before = playCount;
        _play.StepUntil(() => playCount > before, seconds: 11);
    }

    [Fact]
    public void After_the_rescue_the_character_steps_aside_to_a_reachable_position()
    {
        Choose("Garrow");
        GoToStart();
        AwaitTrail();
        FollowGull(static () => HaystackPosition is not null);
        ActiveNavigator.Stop();
        var (hay, right) = (HaystackPosition!.Value, Vector3.UnitX);
        foreach (var side in (Vector3[])[new(0.9f, 0, 0), new(-0.9f, 0, 0), new(0, 0, 0.9f), new(0, 0, -0.9f)])
        {
            // The fences surround the position where Garrow would normally stand after the rescue.
            var fence = Objects.New("Fence");
            fence.Transform.Position = hay + new Vector3(1.7f, 0, -0.55f) + side;
            fence.Add<NavigationObstacle>().Size = side.X != 0 ? new(0.2f, 1, 2) : new(2, 1, 0.2f);
        }
        Rescue.NPC!.Transform.Position = hay - right * 2;
        ActiveNavigator.SetPosition(hay + new Vector3(0.2f, 0, -1.2f));
        _play.StepUntil(static () => !Rescue.CanCritterMove, seconds: 2);
        _play.StepFor(3);
        Assert.InRange(Vector3.Dot(Character!.SceneObject!.Transform.Position - hay, right), -2, -1.4f);
    }

    [Fact]
    public void Leaving_during_the_final_cutscene_still_grants_the_reward()
    {
        Choose("Garrow");
        GoToStart();
        AwaitTrail();
        FollowGull(static () => !Rescue.CanCritterMove);
        _play.StepFor(1);
        Kestry.Flow.FlowManager.Instance.TriggerAction("GO_TO_WORLD_MAP");
        _play.AwaitView("WorldMap");
        _play.TapOnMap("SaltmereBay");
        _play.Arrive("SaltmereBay");
        Assert.Equal(20, SkillShimmer);
        Assert.False(Activities.IsMissionActive || CharacterUtilities.IsControlsLocked);
    }

    [Fact]
    public void Gull_waits_for_a_distant_character_and_a_marker_shows_the_way_back()
    {
        Choose("Garrow");
        GoToStart();
        AwaitTrail();
        _play.StepUntil(static () => IsGuideWaiting, seconds: 5);
        Assert.InRange(DistanceToGull, 4, 5);
        var waitingPosition = GullPosition;
        _play.StepFor(4);
        Assert.Equal(waitingPosition, GullPosition);
        ActiveNavigator.SetPosition(FarFrom(waitingPosition));
        _play.StepUntil(static () => IsReturnMarkerVisible, seconds: 1);
        FollowGull(() => !IsGuideWaiting && GullPosition != waitingPosition);
        Assert.False(IsReturnMarkerVisible);
        RescueCritter();
    }

    [Fact]
    public void Character_without_the_rescue_skill_does_not_overlap_the_gull()
    {
        Choose("Tansy");
        GoToStart();
        double end = Clock.Time + 2;
        FollowGull(() => Clock.Time > end);
        Assert.InRange(DistanceToGull, 0.65f, 0.8f);
    }

    [Theory, InlineData(1), InlineData(-1)]
    public void Garrow_does_not_overlap_the_previous_character_when_the_rescue_starts(float side)
    {
        Choose("Brisa");
        var before = Character!.GetCachedComponent<CharacterNavigator>()!;
        _play.ChangeCharacter("Garrow");
        AwaitGull();
        before.SetPosition(GullPosition + new Vector3(1.4f * side, 0, -0.55f));
        ActiveNavigator.SetPosition(GullPosition + new Vector3(0.2f * side, 0, -1.2f));
        _play.StepFor(3);
        Assert.True(Rescue.IsActive);
        Assert.InRange(Vector3.Distance(before.Transform.Position, Character!.SceneObject!.Transform.Position), 1, 5);
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Choosing_Garrow_near_the_gull_starts_the_rescue(bool isChosenInTray)
    {
        Choose("Brisa");
        GoToStart();
        Assert.False(Rescue.IsActive);
        var start = GullPosition;
        var tray = (CharacterSelector)CoreServices.Get<IUIService>()!.Get(CharacterSelector.ElementID)!;
        _play.StepFor(10);                                  // the player doesn't want to choose a character
        _play.Hand.Tap(new(900, 200));
        Assert.False(tray.IsExpanded);
        ActiveNavigator.SetPosition(GullPosition + new Vector3(-1.2f, 0, 0));   // Brisa must not hide the gull
        _play.StepFor(1);
        _play.Hand.Tap(Camera.Main!.WorldToScreen(GullPosition + new Vector3(0, 0.4f, 0)).XY());
        _play.StepFor(1);
        Assert.True(tray.IsExpanded);                       // the tap that opened the tray does not close it
        // Garrow does not introduce himself.
        VoiceoverManager.VoiceoverStarted += static voiceover =>
            Assert.NotEqual("VO_FRIEND_GARROW", voiceover.Resource.ResourceName);
        // As in the voiceover "Tap his face!"
        var face = isChosenInTray
            ? Objects.Find("Garrow")!
            : Rescue.CurrentStartPoint!.Spot!.Marker!.Transform.FindBelow("Icon")!.Object;
        _play.Hand.Tap(Play.PointOf(face));
        _play.StepUntil(static () => Rescue.IsActive, seconds: 2);
        AwaitTrail();
        FollowGull(() => Vector3.Distance(start, GullPosition) > 6);

        tray.Expand();
        _play.StepFor(1);
        Choose("Brisa");
        _play.StepUntil(() => !Rescue.IsActive && Vector3.Distance(start, GullPosition) < 0.1f, seconds: 2);
        Assert.False(CharacterUtilities.IsControlsLocked || Trail.IsActive);
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Choosing_Garrow_by_the_icon_above_the_gull_skips_his_introduction(bool hasActiveCharacter)
    {
        if (hasActiveCharacter)
        {
            Choose("Brisa");
            AwaitGull();
            ActiveNavigator.SetPosition(GullPosition + new Vector3(0, 0, -4));
        }
        var garrowsFace = FindGarrowsFace();
        var voiceovers = new List<string>();
        VoiceoverManager.VoiceoverStarted += voiceover => voiceovers.Add(voiceover.Resource.ResourceName);
        _play.Tap(garrowsFace);
        _play.StepFor(0.1f);
        Assert.Equal("Garrow", Character!.ID);
        _play.StepUntil(static () => Rescue.IsActive, seconds: 5);
        Assert.Empty(voiceovers);
    }

    [Fact]
    public void Touching_two_character_buttons_at_once_loads_only_one_character()
    {
        Vector2 marker = Play.PointOf(FindGarrowsFace()), face = Play.PointOf(Objects.Find("Tansy")!);
        _play.Hand.Press(face);
        Input.Devices.Touches.Remove(0);
        Input.Devices.Touches[1] = marker;
        _play.Step();
        _play.Hand.Lift();
        _play.StepFor(1);
        Assert.Same(Character, CoreServices.Get<ICharactersService>()!.AllCharacters.Single());
    }

    [Fact]
    public void Rescue_is_paused_while_the_map_is_open()
    {
        Choose("Garrow");
        GoToStart();
        _play.OpenMap();
        _play.StepFor(6, 0.1f);
        Assert.False(Trail.IsActive);
        _play.Tap("Back");
        _play.AwaitView("Beach_Stage");
        AwaitTrail();
        var start = GullPosition;
        _play.StepUntil(() => GullPosition != start);
        _play.OpenMap();
        var pausedPosition = GullPosition;
        _play.StepFor(20, 0.1f);
        Assert.Equal(pausedPosition, GullPosition);
        _play.Tap("Back");
        _play.AwaitView("Beach_Stage");
        RescueCritter();
    }

    [Fact]
    public void Disabling_the_mission_in_its_start_event_unlocks_the_controls()
    {
        Choose("Garrow");
        Activities.MissionStarted += Rescue.DisableActivity;
        GoToStart();
        Assert.False(Rescue.IsActive || CharacterUtilities.IsControlsLocked);
    }
}
