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

/// <summary>Rescues on the real Beach. The friend is put beside the gull, and runs after it then as the child would send it.</summary>
[Trait("Length", "Long")]
public sealed class CritterRescueTests : IDisposable
{
    private readonly Play play = new Play().ExpectErrors();

    public CritterRescueTests() => play.StartIn("Beach");

    public void Dispose()
    {
        play.Dispose();
        Assert.Empty(play.LogErrors);
    }

    private static ICharacter? Friend => CoreServices.Get<ICharactersService>()?.ActiveCharacter;
    private static IActivitiesService Activities => CoreServices.Get<IActivitiesService>()!;
    private static CritterRescueActivityManager Rescue => (CritterRescueActivityManager)Activities.GetActivity("CritterRescueActivityManager")!;
    private static FollowPath Trail => Rescue.FollowPath!;
    private static Vector3 Gull => Rescue.NPC!.Transform.Position;
    private static CameraService Cameras => (CameraService)CoreServices.Get<ICameraService>()!;
    private static bool IsSeenByZone => Cameras.CameraZones!.Any(static zone => ReferenceEquals(zone.VirtualCamera, Cameras.GetActiveVirtualCamera()));
    private static ICharacterNavigator Legs => Friend!.GetCachedComponent<ICharacterNavigator>()!;
    private static float Gap => Vector3.Distance(Gull, Friend!.SceneObject!.Transform.Position);
    private static int Paid => CoreServices.Get<TelemetryService>()!.GetIntValue(TelemetryService.TOTAL_TOKENS_CHARACTER_SKILLS);
    private static bool IsCalling => Objects.Find("Exclamation") is not null;
    private static Vector3? Hay => Objects.FindFirst<HaystackCheckpoint>()?.Transform.Position;
    private static bool IsLedBack => Objects.FindActive<MarkerTarget>().Any(static marker => marker.IsMarkersActive && Vector3.Distance(marker.Transform.Position, Gull) < 0.1f);

    private void Choose(string friend)
    {
        play.Tap(friend);
        play.StepUntil(() => Friend?.ID == friend);
    }

    private void AwaitGull() => play.StepUntil(static () => Rescue is { CurrentStartPoint: not null, NPC.ActiveInHierarchy: true }, seconds: 15);

    /// <summary>Garrow's, over the gull. On some visits that waits where nobody sees it who has only just come.</summary>
    private SceneObject FindFace()
    {
        SceneObject face = null!;
        play.StepUntil(() =>
        {
            AwaitGull();
            play.StepFor(4);
            face = Rescue.CurrentStartPoint!.Spot!.Marker!.Transform.FindBelow("Icon")!.Object;
            if (face.ActiveInHierarchy) return true;
            play.GoStraightTo("SaltmereBay");
            play.GoStraightTo("Beach");
            return false;
        }, seconds: 300);
        return face;
    }

    private void GoToStart()
    {
        AwaitGull();
        Legs.SetPosition(Gull + new Vector3(0, 0, -1.2f));
        play.Step(6);
    }

    private void AwaitTrail()
    {
        Assert.True(Rescue.IsActive && CharacterUtilities.IsControlsLocked);
        play.StepUntil(static () => Trail.IsActive, seconds: 4);
        Assert.False(CharacterUtilities.IsControlsLocked);
    }

    private void RunAfterGull(Func<bool> until) => play.StepUntil(() =>
    {
        Legs.SetDestination(Gull, overrideControlLock: false);
        return until();
    }, seconds: 30);

    /// <summary>Where one can stand, too far from the gull, whichever way it has taken.</summary>
    private static Vector3 FarFrom(Vector3 gull) =>
        Enumerable.Range(0, 16).Select(i => gull + Vector3.Transform(Vector3.UnitZ * 9, Maths.Rotation(i * 22.5f, Vector3.UnitY))).First(static place => Navigation.Nearest(place, 0.5f, Navigation.AllAreas, out _));

    /// <summary>Whichever way the gull has taken, the hay is well in the picture then.</summary>
    private void StopBesideTheHay()
    {
        Legs.Stop();
        Legs.SetPosition(Hay!.Value + new Vector3(2.2f, 0, 0.5f));
        play.StepFor(2);                                    // the camera comes
    }

    private void FreeWhoIsStuck()
    {
        RunAfterGull(static () => !Rescue.CanCritterMove);
        Assert.True(Rescue.StuckCritter!.ActiveInHierarchy);
        play.StepUntil(static () => !Rescue.IsActive, seconds: 8);
        Assert.False(CharacterUtilities.IsControlsLocked);
    }

    [Fact]
    public void Garrow_runs_after_the_gull_and_frees_who_is_stuck_in_the_hay()
    {
        Choose("Garrow");
        GoToStart();
        AwaitTrail();
        RunAfterGull(static () => Cameras.GetActiveVirtualCamera()?.Name == "Closer");
        Assert.True(Rescue.CanCritterMove);                 // the hay is still to be reached
        FreeWhoIsStuck();
        play.StepUntil(() => Paid == 20, seconds: 1);
        play.StepUntil(static () => IsSeenByZone && Cameras.CameraZones!.All(static zone => zone.CanGrabCamera), seconds: 1);
        Assert.False(Rescue.NPC!.ActiveInHierarchy);        // there is a rest now
        play.StepUntil(static () => AudioManager.Instance.NarratorAudioSource is { IsPlaying: true, Clip.Name: "VO_WELL_DONE" });
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Somebody_in_the_hay_is_spoken_of_when_the_hay_or_its_sign_is_in_the_picture(bool runsOn)
    {
        Choose("Garrow");
        GoToStart();
        AwaitTrail();
        var seen = new List<string>();
        VoiceoverManager.VoiceoverStarted += line =>
        {
            if (!line.IsPlaying || line.Resource.ResourceName != "VO_TROTLINGSKILL_GARROW_HAYFIND") return;
            var sign = Objects.FindFirst<HaystackCheckpoint>()!.Object.InChildren<MarkerTarget>()!.OffMarker!;
            seen.Add(Camera.Main!.WorldToViewport(Hay!.Value) is { X: > 0.05f and < 0.95f, Y: > 0.05f and < 0.95f } ? "hay" : sign.MarkerActive ? PictureOn(sign) : "nothing");
        };
        RunAfterGull(() => runsOn ? !Rescue.CanCritterMove : Hay is not null);
        if (!runsOn)
        {
            Legs.Stop();
            Legs.SetPosition(FarFrom(Hay!.Value));
            play.StepUntil(() => seen.Count > 0, seconds: 6);
        }
        // On some ways it comes into the picture before she is gone.
        Assert.Contains(Assert.Single(seen), runsOn ? (string[])["hay"] : ["hay", "Haystack"]);
    }

    [Theory, InlineData(0.05f), InlineData(0.1f), InlineData(0.15f)]
    public void Who_runs_on_a_slow_machine_hears_of_the_hay_and_not_that_the_gull_waits(float frame)
    {
        play.GoStraightTo("SaltmereBay");
        Choose("Garrow");
        GoToStart();
        AwaitTrail();
        var said = new List<string>();
        VoiceoverManager.VoiceoverStarted += line => said.Add(line.Resource.ResourceName);
        for (double end = Clock.Time + 30; Rescue.CanCritterMove && Clock.Time < end;)
        {
            Legs.SetDestination(Gull, overrideControlLock: false);
            play.Step(delta: frame);
        }
        Assert.Contains("VO_TROTLINGSKILL_GARROW_HAYFIND", said);
        Assert.DoesNotContain("VO_TROTLINGSKILL_GARROW_FOLLOW_REMINDER", said);
    }

    private static string PictureOn(Marker sign) => sign.InstantiatedVisual!.Transform.FindBelow("Icon")!.Object.Need<Renderer>().Material!.Get<Texture>(Material.PropertyId("_MainTex"))!.Name;

    [Fact]
    public void Who_stands_is_told_to_run_less_and_less_often_and_who_runs_never()
    {
        Choose("Garrow");
        GoToStart();
        AwaitTrail();
        play.StepUntil(static () => IsCalling, seconds: 5);                 // the gull is ahead and waits, on some ways sooner than on others
        double begun = Clock.Time;
        var told = new List<double>();
        VoiceoverManager.VoiceoverStarted += line =>
        {
            if (line.Resource.Name == "VO_TROTLINGSKILL_GARROW_FOLLOW_REMINDER") told.Add(Clock.Time - begun);
        };
        play.StepFor(60);
        Assert.Equal([5.0, 15, 35, 55], told, static (due, said) => said - due is > -0.1 and < 1.5);
        RunAfterGull(static () => !Rescue.CanCritterMove);
        Assert.Equal(4, told.Count);
    }

    [Fact]
    public void A_finger_leads_Garrow_after_the_gull_again_when_he_is_called_back()
    {
        Choose("Garrow");
        Follow(until: static () => IsCalling);
        play.Change("Brisa");
        Assert.False(Rescue.IsActive);
        play.Change("Garrow");
        Follow(until: static () => Hay is not null);
        play.Lead(static () => Hay, until: static () => !Rescue.IsActive);

        void Follow(Func<bool> until)
        {
            play.Lead(static () => Rescue is { CurrentStartPoint: not null, NPC.ActiveInHierarchy: true } ? Gull : null, until: static () => Rescue.IsActive);
            AwaitTrail();
            play.Lead(static () => Gull, until);
        }
    }

    [Fact]
    public void A_tap_on_who_is_stuck_means_them_whatever_blooms_before_the_hay()
    {
        Choose("Garrow");
        GoToStart();
        AwaitTrail();
        RunAfterGull(static () => Cameras.GetActiveVirtualCamera()?.Name == "Closer");
        StopBesideTheHay();
        var face = Rescue.StuckCritter!.Transform.Position + new Vector3(0, 0.4f, 0);
        var flower = Objects.Copy(Resources.Load<SceneObject>("Props/Answer")!);
        flower.Transform.Position = face + (Camera.Main!.Transform.Position - face).Normalized() * 1.5f - new Vector3(0, 0.4f, 0);
        flower.SetActive(true);
        play.Step(2);
        play.Hand.Tap(Camera.Main.WorldToScreen(face).XY());
        play.StepUntil(static () => !Rescue.CanCritterMove, seconds: 5);
    }

    [Fact]
    public void The_hay_is_spoken_of_again_and_marked_while_something_stands_before_it()
    {
        int said = 0;
        VoiceoverManager.VoiceoverStarted += line => said += line is { IsPlaying: true, Resource.ResourceName: "VO_TROTLINGSKILL_GARROW_HAYFIND" } ? 1 : 0;
        Choose("Garrow");
        GoToStart();
        AwaitTrail();
        RunAfterGull(static () => Hay is not null);
        StopBesideTheHay();
        var mark = Objects.FindFirst<HaystackCheckpoint>()!.Object.InChildren<MarkerTarget>()!.OnMarker!;
        Assert.False(mark.MarkerActive);
        var house = Objects.New("House");
        house.Transform.Position = Vector3.Lerp(Hay!.Value, Camera.Main!.Transform.Position, 0.3f);
        house.Add<BoxCollider>().Size = new(2, 2, 2);
        play.StepFor(1);
        Assert.True(mark.MarkerActive);
        Objects.Destroy(house);
        play.StepFor(1);
        Assert.False(mark.MarkerActive);
        int before = said;
        play.StepUntil(() => said > before, seconds: 11);
    }

    [Fact]
    public void Whoever_has_freed_somebody_steps_aside_to_where_a_way_leads()
    {
        Choose("Garrow");
        GoToStart();
        AwaitTrail();
        RunAfterGull(static () => Hay is not null);
        Legs.Stop();
        var (hay, right) = (Hay!.Value, Vector3.UnitX);
        foreach (var side in (Vector3[])[new(0.9f, 0, 0), new(-0.9f, 0, 0), new(0, 0, 0.9f), new(0, 0, -0.9f)])
        {
            var fence = Objects.New("Fence");               // around the place where he would stand
            fence.Transform.Position = hay + new Vector3(1.7f, 0, -0.55f) + side;
            fence.Add<NavigationObstacle>().Size = side.X != 0 ? new(0.2f, 1, 2) : new(2, 1, 0.2f);
        }
        Rescue.NPC!.Transform.Position = hay - right * 2;
        Legs.SetPosition(hay + new Vector3(0.2f, 0, -1.2f));
        play.StepUntil(static () => !Rescue.CanCritterMove, seconds: 2);
        play.StepFor(3);
        Assert.InRange(Vector3.Dot(Friend!.SceneObject!.Transform.Position - hay, right), -2, -1.4f);
    }

    [Fact]
    public void Who_leaves_before_the_last_scene_is_over_is_paid_all_the_same()
    {
        Choose("Garrow");
        GoToStart();
        AwaitTrail();
        RunAfterGull(static () => !Rescue.CanCritterMove);
        play.StepFor(1);
        Kestry.Flow.FlowManager.Instance.TriggerAction("GO_TO_WORLD_MAP");
        play.AwaitScreen("WorldMap");
        play.TapOnMap("SaltmereBay");
        play.Arrive("SaltmereBay");
        Assert.Equal(20, Paid);
        Assert.False(Activities.IsMissionActive || CharacterUtilities.IsControlsLocked);
    }

    [Fact]
    public void The_gull_waits_for_who_falls_behind_and_the_child_is_led_back_to_it()
    {
        Choose("Garrow");
        GoToStart();
        AwaitTrail();
        play.StepUntil(static () => IsCalling, seconds: 5);
        Assert.InRange(Gap, 4, 5);
        var waited = Gull;
        play.StepFor(4);
        Assert.Equal(waited, Gull);
        Legs.SetPosition(FarFrom(waited));
        play.StepUntil(static () => IsLedBack, seconds: 1);
        RunAfterGull(() => !IsCalling && Gull != waited);
        Assert.False(IsLedBack);
        FreeWhoIsStuck();
    }

    [Fact]
    public void Whoever_cannot_help_comes_close_to_the_gull_but_not_into_it()
    {
        Choose("Tansy");
        GoToStart();
        double end = Clock.Time + 2;
        RunAfterGull(() => Clock.Time > end);
        Assert.InRange(Gap, 0.65f, 0.8f);
    }

    [Theory, InlineData(1), InlineData(-1)]
    public void Who_listens_to_the_gull_does_not_stand_in_the_friend_who_came_before(float side)
    {
        Choose("Brisa");
        var before = Friend!.GetCachedComponent<CharacterNavigator>()!;
        play.Change("Garrow");
        AwaitGull();
        before.SetPosition(Gull + new Vector3(1.4f * side, 0, -0.55f));
        Legs.SetPosition(Gull + new Vector3(0.2f * side, 0, -1.2f));
        play.StepFor(3);
        Assert.True(Rescue.IsActive);
        Assert.InRange(Vector3.Distance(before.Transform.Position, Friend!.SceneObject!.Transform.Position), 1, 5);
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Others_hear_whose_work_it_is_and_Garrow_begins_as_soon_as_he_is_called_in(bool isTakenFromTray)
    {
        Choose("Brisa");
        GoToStart();
        Assert.False(Rescue.IsActive);
        var start = Gull;
        var tray = (CharacterSelector)CoreServices.Get<IUIService>()!.Get(CharacterSelector.ElementID)!;
        play.StepFor(1);
        play.Hand.Tap(new(900, 200));
        Assert.False(tray.IsExpanded);
        Legs.SetPosition(Gull + new Vector3(-1.2f, 0, 0));   // no longer before it
        play.StepFor(1);
        play.Hand.Tap(Camera.Main!.WorldToScreen(Gull + new Vector3(0, 0.4f, 0)).XY());
        play.StepFor(1);
        Assert.True(tray.IsExpanded);                       // the finger that has opened it does not close it
        VoiceoverManager.VoiceoverStarted += static line => Assert.NotEqual("VO_FRIEND_GARROW", line.Resource.ResourceName);        // there is no time for an introduction
        play.Hand.Tap(Play.PointOf(isTakenFromTray ? Objects.Find("Garrow")! : Rescue.CurrentStartPoint!.Spot!.Marker!.Transform.FindBelow("Icon")!.Object));       // "Tap his face!"
        play.StepUntil(static () => Rescue.IsActive, seconds: 2);
        AwaitTrail();
        RunAfterGull(() => Vector3.Distance(start, Gull) > 6);

        tray.Expand();
        play.StepFor(1);
        Choose("Brisa");
        play.StepUntil(() => !Rescue.IsActive && Vector3.Distance(start, Gull) < 0.1f, seconds: 2);
        Assert.False(CharacterUtilities.IsControlsLocked || Trail.IsActive);
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Whose_face_is_tapped_from_afar_comes_at_once_and_begins_without_a_word(bool isSomebodyPlayed)
    {
        if (isSomebodyPlayed)
        {
            Choose("Brisa");
            AwaitGull();
            Legs.SetPosition(Gull + new Vector3(0, 0, -4));
        }
        var face = FindFace();
        var said = new List<string>();
        VoiceoverManager.VoiceoverStarted += line => said.Add(line.Resource.ResourceName);
        play.Tap(face);
        play.StepFor(0.1f);
        Assert.Equal("Garrow", Friend!.ID);
        play.StepUntil(static () => Rescue.IsActive, seconds: 5);
        Assert.Empty(said);
    }

    [Fact]
    public void Who_touches_two_faces_at_once_gets_one_friend_and_the_other_stands_nowhere()
    {
        Vector2 sign = Play.PointOf(FindFace()), face = Play.PointOf(Objects.Find("Tansy")!);
        play.Hand.Press(face);
        Input.Devices.Touches.Remove(0);
        Input.Devices.Touches[1] = sign;
        play.Step();
        play.Hand.Lift();
        play.StepFor(1);
        Assert.Same(Friend, CoreServices.Get<ICharactersService>()!.AllCharacters.Single());
    }

    [Fact]
    public void While_the_map_is_open_nothing_begins_and_nothing_ends()
    {
        Choose("Garrow");
        GoToStart();
        play.OpenMap();
        play.StepFor(6, 0.1f);
        Assert.False(Trail.IsActive);
        play.Tap("Back");
        play.AwaitScreen("Beach_Stage");
        AwaitTrail();
        var start = Gull;
        play.StepUntil(() => Gull != start);
        play.OpenMap();
        var stopped = Gull;
        play.StepFor(20, 0.1f);
        Assert.Equal(stopped, Gull);
        play.Tap("Back");
        play.AwaitScreen("Beach_Stage");
        FreeWhoIsStuck();
    }

    [Fact]
    public void Who_calls_it_off_as_it_begins_leaves_the_friend_to_the_child()
    {
        Choose("Garrow");
        Activities.MissionStarted += Rescue.DisableActivity;
        GoToStart();
        Assert.False(Rescue.IsActive || CharacterUtilities.IsControlsLocked);
    }
}
