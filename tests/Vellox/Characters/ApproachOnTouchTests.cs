using Kestry.Cameras;
using Kestry.Characters;
using Kestry.Core;
using Kestry.TouchInput;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Characters.UI;
using Kestry.Vellox.Markers;
using Kestry.Vellox.Props;
using Kestry.Vellox.Trotlings;

namespace Kestry.Vellox.Tests;

/// <summary>Markers and quest givers that the player touches in the town.</summary>
[Trait("Process", "4")]
public sealed class ApproachOnTouchTests : IDisposable
{
    private readonly Play _play = new();

    public ApproachOnTouchTests()
    {
        _play.StartIn("SaltmereBay");
        _play.Tap("Tansy");
        _play.StepUntil(
            static () => CoreServices.Get<ICharactersService>()?.ActiveCharacter is not null && QuestGivers.Length > 1,
            seconds: 20);
        _play.StepFor(1.5f);
    }

    public void Dispose() => _play.Dispose();

    private static ICharacter Character => CoreServices.Get<ICharactersService>()!.ActiveCharacter!;
    private static Navigator Agent => Character.GetCachedComponent<ICharacterNavigator>()!.Agent!;
    private static Vector3 Position => Character.SceneObject!.Transform.Position;
    private static ActivityMissionNPCSpot[] QuestGivers => Objects.FindActive<ActivityMissionNPCSpot>();
    /// <summary>The other one stands at the edge of the jetty, with water in front of it.</summary>
    private static ActivityMissionNPCSpot QuestGiver =>
        QuestGivers.First(static spot => HasGroundAt(spot.NpcReference!.Position - new Vector3(0, 0, 4)));
    private static bool IsMissionActive => CoreServices.Get<IActivitiesService>()!.IsMissionActive;
    private static MarkerTarget TargetOutOfView =>
        Objects.FindActive<MarkerTarget>().First(static target => target.OffMarker is { MarkerActive: true });
    private static OffScreenMarker VisibleOffScreenMarker =>
        Objects.FindActive<OffScreenMarker>().First(static marker => marker.MarkerActive);

    private static bool HasGroundAt(Vector3 position) => Navigation.Nearest(position, 0.5f, Navigation.AllAreas, out _);

    private void MoveInFrontOf(Vector3 position, float distance)
    {
        Character.GetCachedComponent<ICharacterNavigator>()!.SetPosition(position - new Vector3(0, 0, distance));
        _play.StepFor(3);                                   // the camera follows
    }

    private static Vector2 ToScreen(Vector3 position) => Camera.Main!.WorldToScreen(position).XY();

    private static Vector2 PointOf(ApproachOnTouch marker) =>
        CameraManager.Instance.GUICamera!.WorldToScreen(marker.Transform.Position).XY();

    private void TapMarker(SceneObject visuals, bool isDragged = false)
    {
        var touchTarget = visuals.InChildren<ApproachOnTouch>()!;
        var point = PointOf(touchTarget);
        Assert.Same(touchTarget.Object, TouchManager.Instance.FindFirst(point));
        _play.Hand.Drag(point, isDragged ? point + new Vector2(250, -200) : point);
        _play.Hand.Lift();
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Touching_a_quest_givers_star_starts_the_mission(bool isDragged)
    {
        var questGiver = QuestGiver;
        MoveInFrontOf(questGiver.NpcReference!.Position, 4);
        TapMarker(questGiver.Marker!, isDragged);
        _play.StepUntil(static () => IsMissionActive, seconds: 5);
    }

    [Fact]
    public void Character_stops_in_front_of_a_quest_giver_after_each_tap_on_it()
    {
        var questGiver = QuestGiver.NpcReference!;
        MoveInFrontOf(questGiver.Position, 4);
        for (int times = 0; times < 3; times++)
        {
            _play.Hand.Tap(ToScreen(questGiver.Position + new Vector3(0, 0.5f, 0)));
            _play.StepUntil(static () => IsMissionActive, seconds: 5);
            _play.StepFor(8);
            Assert.InRange(Vector3.Distance(Position, questGiver.Position), 1, 2);
        }
    }

    /// <summary>
    /// When a character stops beside an NPC, its head may overlap the NPC. The character turns to the camera after a
    /// moment, which may already separate them.
    /// </summary>
    [Theory, InlineData(0.65f, 0.3f), InlineData(-0.6f, 0), InlineData(0.2f, -1.1f)]
    public void Character_that_overlaps_an_NPC_steps_aside(float right, float forwards)
    {
        var npcs = Objects.FindActive<NonPlayableTrotling>();
        var npc = npcs.First(static candidate => candidate.Transform.Parent?.Name == "ByThePost").Transform;
        var overlappingPosition = npc.Position + npc.Right * right + npc.Forward * forwards;
        Character.GetCachedComponent<ICharacterNavigator>()!.SetPosition(overlappingPosition);
        Character.SceneObject!.Transform.Rotation = Maths.Look((npc.Position - Position).WithY(0));
        _play.Step();
        Assert.True(Agent.OverlapsCharacter);
        _play.StepFor(6);
        Assert.False(Agent.OverlapsCharacter);
        Assert.InRange(Vector3.Distance(Position, npc.Position), 0.6f, 2.2f);
    }

    [Theory, InlineData(1), InlineData(2)]
    public void Character_sits_down_after_one_or_two_taps_on_a_seat_marker(int taps)
    {
        OnScreenMarker? marker = null;
        foreach (var seat in Objects.FindActive<CharacterAnchorHotspotProp>())
        {
            if (seat.Object.InChildren<MarkerTarget>() is not { } target) continue;
            MoveInFrontOf(seat.Transform.Position, 1);
            if (target.OnMarker is { MarkerActive: true } visibleMarker) marker = visibleMarker;
            if (marker is not null) break;
        }
        var point = Play.PointOf(marker!.InstantiatedVisual!);
        TapMarker(marker.InstantiatedVisual!);
        if (taps > 1)
        {
            _play.StepFor(0.45f);
            _play.Hand.Tap(point);
        }
        _play.StepFor(4);
        Assert.True(Character.GetCachedComponent<ICharacterNavigator>()!.IsOnAnchor);
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Touching_an_OffScreenMarker_sends_the_character_to_its_target(bool isDragged)
    {
        var target = TargetOutOfView;
        var start = Position;
        TapMarker(target.OffMarker!.InstantiatedVisual!, isDragged);
        _play.StepFor(2);
        Assert.InRange(Vector3.Distance(Position, start), 2, 20);
        Assert.InRange(Vector3.Distance(Agent.Destination.WithY(0), target.Transform.Position.WithY(0)), 0, 2);
    }

    /// <summary>
    /// The first child drums on a toy, and one of the taps hits the marker of an exit beside it. The others want to go
    /// to this exit.
    /// </summary>
    /// <param name="pause">Seconds between the tap on the toy and the first one on the marker.</param>
    [Theory, InlineData(0.3f, 1, false), InlineData(0.3f, 2, true), InlineData(0.8f, 1, true)]
    public void Marker_ignores_a_tap_that_was_meant_for_the_toy_beside_it(float pause, int taps, bool isGoing)
    {
        var marker = VisibleOffScreenMarker.InstantiatedVisual!.InChildren<ApproachOnTouch>()!;
        var point = PointOf(marker);
        var towardsMiddle = (Display.Main.RenderingSize / 2 - point).Normalized();
        var besideMarker = point + towardsMiddle * 0.075f * Display.Main.RenderingSize.Y;
        var toy = Objects.Find("Bollard(Clone)")!;
        toy.Transform.Position = Camera.Main!.ScreenRay(besideMarker).At(8) - new Vector3(0, 0.1f, 0);
        _play.Step(2);
        Assert.Same(toy, TouchManager.Instance.FindFirst(besideMarker));
        _play.Hand.Tap(besideMarker);
        _play.StepFor(pause);
        for (int i = 0; i < taps; i++)
        {
            _play.Hand.Tap(point);
            _play.StepFor(0.3f);
        }
        Assert.Equal(isGoing, Agent.HasPath);
    }

    [Fact]
    public void Second_tap_on_a_marker_counts_even_beside_two_toys()
    {
        var marker = VisibleOffScreenMarker.InstantiatedVisual!.InChildren<ApproachOnTouch>()!;
        var point = PointOf(marker);
        float height = Display.Main.RenderingSize.Y;
        var towardsMiddle = (Display.Main.RenderingSize / 2 - point).Normalized() * 0.06f * height;
        var sideways = new Vector2(-towardsMiddle.Y, towardsMiddle.X) * 0.75f;
        var toy = Objects.Find("Bollard(Clone)")!;
        foreach (var at in (Vector2[])[point + towardsMiddle + sideways, point + towardsMiddle - sideways])
        {
            var shown = Objects.Copy(toy);
            shown.Transform.LocalScale = new(0.5f);
            shown.Transform.Position = Camera.Main!.ScreenRay(at).At(8) - new Vector3(0, 0.1f, 0);
            _play.Step(2);
            _play.Hand.Tap(at);
            _play.StepFor(0.3f);
        }
        for (int i = 0; i < 2; i++)
        {
            _play.Hand.Tap(point);
            _play.StepFor(0.3f);
        }
        Assert.True(Agent.HasPath);
    }

    [Fact]
    public void Marker_reacts_while_another_child_drums_on_a_distant_toy()
    {
        var marker = VisibleOffScreenMarker.InstantiatedVisual!.InChildren<ApproachOnTouch>()!;
        var screen = Display.Main.RenderingSize;
        var distant = new Vector2(PointOf(marker).X < screen.X / 2 ? 0.7f : 0.3f, 0.5f) * screen;
        Objects.Find("Bollard(Clone)")!.Transform.Position = Camera.Main!.ScreenRay(distant).At(8);
        _play.Step(2);
        for (int times = 0; times < 2; times++)
        {
            Tap(0, distant);
            Character.GetCachedComponent<ICharacterNavigator>()!.Stop();
            Tap(1, PointOf(marker));
            Assert.True(Agent.HasPath);
        }

        void Tap(int finger, Vector2 at)
        {
            Input.Devices.Touches[finger] = at;
            _play.Step(4);
            Input.Devices.EndTouch(finger);
            _play.Step(6);
        }
    }

    /// <summary>
    /// The first two positions are beside the button for the map and beside the counter for shimmers.
    /// </summary>
    [Theory, InlineData(1.3f, 0.9f), InlineData(0.5f, 1.2f), InlineData(-0.2f, 0.5f), InlineData(0.97f, -0.2f)]
    public void OffScreenMarkers_of_neighbouring_targets_overlap_neither_each_other_nor_the_controls(float x, float y)
    {
        var existing = TargetOutOfView;
        var targets = Enumerable.Range(0, 3).Select(_ => Objects.Copy(existing)).ToArray();
        for (int i = 0; i < 3; i++)
        {
            targets[i].Transform.Position = Camera.Main!.ViewportToWorld(new(x, y, 13)) + new Vector3(0.1f * i, 0, 0);
            (targets[i].IsMarkersActive, targets[i].IsMarkedOffScreen) = (true, true);
        }
        _play.StepFor(0.5f);
        var controls = ((UI.UIService)CoreServices.Get<Kestry.UI.IUIService>()!).GetOccupiedSpaces();
        var visibleMarkers = Objects.FindActive<OffScreenMarker>().Where(static marker => marker.MarkerActive);
        var positions = visibleMarkers.Select(static marker => marker.Transform.Position);
        var markers = positions.Select(static position => new Rect(position.X - 47, position.Y - 47, 94, 94)).ToArray();
        Assert.True(markers.Length >= 3);
        for (int i = 0; i < markers.Length; i++)
            Assert.DoesNotContain(markers.Take(i).Concat(controls), markers[i].Overlaps);
    }

    [Theory, InlineData(0.99f, true), InlineData(1.01f, false)]
    public void FloatingMarker_stays_completely_visible_at_the_screen_edge_and_hides_beyond_it(float x, bool isSeen)
    {
        var (icon, target, uiCamera) = (Objects.New("Icon"), Objects.New("Target").Transform, CameraManager.Instance.GUICamera!);
        target.Position = Camera.Main!.ViewportToWorld(new(x, 0.5f, 13));
        new FloatingMarker(icon, Vector3.Zero, unitsOfWholeSize: 120) { CanShow = true }.Follow(target);
        Assert.Equal(isSeen, icon.ActiveSelf);
        var rightEdge = icon.Transform.Position + new Vector3(50 * icon.Transform.LocalScale.X, 0, 0);
        Assert.Equal(1, uiCamera.WorldToViewport(rightEdge).X, 0.001f);
    }

    [Theory, InlineData(0.5f, 0.5f, 0), InlineData(0.5f, 0.97f, 1), InlineData(0.99f, 0.97f, -1)]
    public void FloatingMarker_moves_beside_the_face_of_its_NPC_at_the_upper_screen_edge(
        float x, float y, float expectedWidths)
    {
        var (icon, target, uiCamera) = (Objects.New("Icon"), Objects.New("Target").Transform, CameraManager.Instance.GUICamera!);
        target.Position = Camera.Main!.ViewportToWorld(new(x, y, 13));
        new FloatingMarker(icon, Vector3.Zero, unitsOfWholeSize: 120) { CanShow = true }.Follow(target);
        float offset = icon.Transform.Position.X - uiCamera.ViewportToWorld(new(x, y, 0)).X;
        Assert.Equal(expectedWidths, Math.Clamp(offset / (100 * icon.Transform.LocalScale.X), -1, 1), 0.1f);
    }

    [Theory, InlineData(0.005f), InlineData(0.995f)]
    public void FloatingMarker_does_not_jump_back_and_forth_in_an_upper_screen_corner(float x)
    {
        var (icon, target) = (Objects.New("Icon").Transform, Objects.New("Target").Transform);
        var marker = new FloatingMarker(icon.Object, Vector3.Zero, unitsOfWholeSize: 120) { CanShow = true };
        var positions = new List<Vector3>();
        for (int i = 0; i < 40; i++)
        {
            target.Position = Camera.Main!.ViewportToWorld(new(x, 0.995f, 13 + i * 0.01f));
            marker.Follow(target);
            positions.Add(icon.Position);
        }
        Assert.All(positions, position => Assert.InRange(Vector3.Distance(positions[0], position), 0, 5));
    }

    [Fact]
    public void FloatingMarker_does_not_overlap_an_OffScreenMarker()
    {
        var markerPosition = VisibleOffScreenMarker.Transform.Position;
        var (icon, target) = (Objects.New("Icon").Transform, Objects.New("Target").Transform);
        var viewportPosition = CameraManager.Instance.GUICamera!.WorldToViewport(markerPosition);
        target.Position = Camera.Main!.ViewportToWorld(viewportPosition with { Z = 13 });
        new FloatingMarker(icon.Object, Vector3.Zero, unitsOfWholeSize: 120) { CanShow = true }.Follow(target);
        var offset = Vector3.Abs(icon.Position - markerPosition);
        Assert.InRange(Math.Max(offset.X, offset.Y), 48 + 50 * icon.LocalScale.X - 0.1f, 300);
    }

    /// <summary>The off-screen marker is next to the shimmer counter, or below the expanded tray.</summary>
    [Theory, InlineData(228, 304), InlineData(-597, -304)]
    public void FloatingMarker_avoids_the_controls_and_an_OffScreenMarker_beside_them(float x, float y)
    {
        CharacterSelector.Current!.Expand();
        _play.StepFor(1);
        var offScreenMarker = VisibleOffScreenMarker;
        offScreenMarker.Transform.Position = new(x, y, offScreenMarker.ZOffset);
        var controls = ((UI.UIService)CoreServices.Get<Kestry.UI.IUIService>()!).GetOccupiedSpaces();
        Rect[] occupied = [new(x - 48, y - 48, 96, 96), .. controls];
        var (icon, target) = (Objects.New("Icon").Transform, Objects.New("Target").Transform);
        var marker = new FloatingMarker(icon.Object, Vector3.Zero, unitsOfWholeSize: 120) { CanShow = true };
        for (int i = 0; i < 600; i++)
        {
            target.Position = Camera.Main!.ViewportToWorld(new(i % 30 / 29f, i / 30 / 19f, 20));
            marker.Follow(target);
            var halfSize = new Vector2(50 * icon.LocalScale.X - 0.1f);
            var iconArea = Rect.Between(icon.Position.XY() - halfSize, icon.Position.XY() + halfSize);
            Assert.DoesNotContain(occupied, area => area.Overlaps(iconArea));
        }
    }

    [Fact]
    public void Tapping_the_marker_above_the_player_character_makes_it_hop()
    {
        var marker = Objects.Copy(Resources.Load<SceneObject>("Quests/Searching")!).Get<MarkerTarget>()!;
        marker.Transform.SetParent(Character.SceneObject!.Transform);
        marker.Transform.LocalPosition = new(0, 1.2f, 0);
        marker.IsMarkersActive = true;
        _play.StepFor(1);
        var start = Position;
        _play.Hand.Tap(ScreenBounds.Of(marker.OnMarker!.InstantiatedVisual!)!.Value.Middle);
        _play.StepFor(0.6f);
        Assert.True(Character.GetCachedComponent<ICharacterAnimator>()!.MainAnimator!.Current(0).Is("HappyDance"));
        Assert.Equal(start, Position);
    }

    [Fact]
    public void Quest_giver_behind_a_lamp_still_receives_touches()
    {
        var questGiver = QuestGiver.NpcReference!;
        MoveInFrontOf(questGiver.Position, 4);
        var lamp = Objects.New("Lamp");
        lamp.Add<BoxCollider>().Size = new(0.5f, 2, 0.1f);
        lamp.Add<TouchableProp>();
        lamp.Transform.Position = questGiver.Position + new Vector3(0, 0.6f, -0.7f);
        _play.Hand.Tap(ToScreen(questGiver.Position + new Vector3(0, 0.9f, 0)));
        _play.StepUntil(static () => IsMissionActive, seconds: 5);
    }

    [Fact]
    public void Tapping_a_quest_giver_starts_the_mission_if_the_character_is_already_there()
    {
        var questGiver = QuestGiver;
        questGiver.Object.SetActive(false);                 // during other missions, quest givers are inactive, too
        MoveInFrontOf(questGiver.NpcReference!.Position, 0.9f);
        questGiver.Object.SetActive(true);
        _play.StepFor(1);
        Assert.False(IsMissionActive);
        // The player character hides the rest of the quest giver.
        _play.Hand.Tap(ToScreen(questGiver.NpcReference.Position + new Vector3(0, 1.2f, 0)));
        _play.StepUntil(static () => IsMissionActive, seconds: 1);
    }
}
