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

/// <summary>What looks like a button is one, and whoever asks for help hears the child.</summary>
public sealed class ApproachOnTouchTests : IDisposable
{
    private readonly Play play = new();

    public ApproachOnTouchTests()
    {
        play.StartIn("SaltmereBay");
        play.Tap("Tansy");
        play.StepUntil(static () => CoreServices.Get<ICharactersService>()?.ActiveCharacter is not null && Askers.Length > 1, seconds: 20);
        play.StepFor(1.5f);
    }

    public void Dispose() => play.Dispose();

    private static ICharacter Friend => CoreServices.Get<ICharactersService>()!.ActiveCharacter!;
    private static Navigator Agent => Friend.GetCachedComponent<ICharacterNavigator>()!.Agent!;
    private static Vector3 Place => Friend.SceneObject!.Transform.Position;
    private static ActivityMissionNPCSpot[] Askers => Objects.FindActive<ActivityMissionNPCSpot>();
    private static bool IsHeard => CoreServices.Get<IActivitiesService>()!.IsMissionActive;

    private void StandBefore(Vector3 place, float far)
    {
        Friend.GetCachedComponent<ICharacterNavigator>()!.SetPosition(place - new Vector3(0, 0, far));
        play.StepFor(3);                                    // the view follows
    }

    private static Vector2 OnScreen(Vector3 place) => Camera.Main!.WorldToScreen(place).XY();

    private void TapSign(SceneObject picture, bool pulls = false)
    {
        var sign = picture.InChildren<ApproachOnTouch>()!;
        var at = CameraManager.Instance.GUICamera!.WorldToScreen(sign.Transform.Position).XY();
        Assert.Same(sign.Object, TouchManager.Instance.FindFirst(at));
        play.Hand.Drag(at, pulls ? at + new Vector2(250, -200) : at);
        play.Hand.Lift();
    }

    [Theory, InlineData(false), InlineData(true)]
    public void A_tap_on_the_star_over_somebody_leads_to_them_and_so_does_a_pull(bool pulls)
    {
        var asker = Askers[0];
        StandBefore(asker.NpcReference!.Position, 4);
        TapSign(asker.Marker!, pulls);
        play.StepUntil(static () => IsHeard, seconds: 5);
    }

    [Fact]
    public void Who_is_sent_again_to_somebody_who_has_asked_does_not_run_into_them()
    {
        var asker = Askers[0].NpcReference!;
        StandBefore(asker.Position, 4);
        for (int times = 0; times < 3; times++)
        {
            play.Hand.Tap(OnScreen(asker.Position + new Vector3(0, 0.5f, 0)));
            play.StepUntil(static () => IsHeard, seconds: 5);
            play.StepFor(8);
            Assert.InRange(Vector3.Distance(Place, asker.Position), 1, 2);
        }
    }

    /// <summary>A finger that is lifted beside somebody leaves her there, and then she turns to the child. That alone may free her head.</summary>
    [Theory, InlineData(0.65f, 0.3f), InlineData(-0.6f, 0), InlineData(0.2f, -1.1f)]
    public void Who_was_stopped_beside_somebody_has_her_head_in_them_no_longer(float right, float ahead)
    {
        var other = Objects.FindActive<NonPlayableTrotling>().First(static one => one.Transform.Parent?.Name == "ByThePost").Transform;
        Friend.GetCachedComponent<ICharacterNavigator>()!.SetPosition(other.Position + other.Right * right + other.Forward * ahead);
        Friend.SceneObject!.Transform.Rotation = Maths.Look((other.Position - Place).WithY(0));
        play.Step();
        Assert.True(Agent.OverlapsCharacter);
        play.StepFor(6);
        Assert.False(Agent.OverlapsCharacter);
        Assert.InRange(Vector3.Distance(Place, other.Position), 0.6f, 2.2f);
    }

    [Theory, InlineData(1), InlineData(2)]
    public void A_tap_on_the_sign_over_a_seat_has_her_sit_down_and_a_second_one_has_her_stay(int taps)
    {
        OnScreenMarker? mark = null;
        foreach (var seat in Objects.FindActive<CharacterAnchorHotspotProp>())
        {
            if (seat.Object.InChildren<MarkerTarget>() is not { } sign) continue;
            StandBefore(seat.Transform.Position, 1);
            if (sign.OnMarker is { MarkerActive: true } seen) mark = seen;
            if (mark is not null) break;
        }
        var at = Play.PointOf(mark!.InstantiatedVisual!);
        TapSign(mark.InstantiatedVisual!);
        if (taps > 1)
        {
            play.StepFor(0.45f);
            play.Hand.Tap(at);
        }
        play.StepFor(4);
        Assert.True(Friend.GetCachedComponent<ICharacterNavigator>()!.IsOnAnchor);
    }

    [Theory, InlineData(false), InlineData(true)]
    public void A_tap_on_a_sign_at_the_edge_has_her_set_off_for_what_is_out_of_view_and_so_does_a_finger_that_slips(bool slips)
    {
        var far = Objects.FindActive<MarkerTarget>().First(static target => target.OffMarker is { MarkerActive: true });
        var from = Place;
        TapSign(far.OffMarker!.InstantiatedVisual!, slips);
        play.StepFor(2);
        Assert.InRange(Vector3.Distance(Place, from), 2, 20);
        Assert.InRange(Vector3.Distance(Agent.Destination.WithY(0), far.Transform.Position.WithY(0)), 0, 2);
    }

    [Theory, InlineData(0.99f, true), InlineData(1.01f, false)]
    public void Whoever_stands_at_the_edge_has_a_whole_sign_and_takes_it_along(float place, bool isSeen)
    {
        var (sign, somebody, screen) = (Objects.New("Sign"), Objects.New("Somebody").Transform, CameraManager.Instance.GUICamera!);
        somebody.Position = Camera.Main!.ViewportToWorld(new(place, 0.5f, 13));
        new FloatingMarker(sign, Vector3.Zero, unitsOfWholeSize: 120) { CanShow = true }.Follow(somebody);
        Assert.Equal(isSeen, sign.ActiveSelf);
        Assert.Equal(1, screen.WorldToViewport(sign.Transform.Position + new Vector3(50 * sign.Transform.LocalScale.X, 0, 0)).X, 0.001f);
    }

    [Theory, InlineData(0.5f, 0.5f, 0), InlineData(0.5f, 0.97f, 1), InlineData(0.99f, 0.97f, -1)]
    public void Lowered_at_the_upper_edge_a_sign_hangs_beside_the_face(float place, float height, float widthsBeside)
    {
        var (sign, somebody, screen) = (Objects.New("Sign"), Objects.New("Somebody").Transform, CameraManager.Instance.GUICamera!);
        somebody.Position = Camera.Main!.ViewportToWorld(new(place, height, 13));
        new FloatingMarker(sign, Vector3.Zero, unitsOfWholeSize: 120) { CanShow = true }.Follow(somebody);
        float beside = sign.Transform.Position.X - screen.ViewportToWorld(new(place, height, 0)).X;
        Assert.Equal(widthsBeside, Math.Clamp(beside / (100 * sign.Transform.LocalScale.X), -1, 1), 0.1f);
    }

    [Theory, InlineData(0.005f), InlineData(0.995f)]
    public void In_a_corner_below_the_controls_a_sign_keeps_still(float place)
    {
        var (sign, somebody) = (Objects.New("Sign").Transform, Objects.New("Somebody").Transform);
        var mark = new FloatingMarker(sign.Object, Vector3.Zero, unitsOfWholeSize: 120) { CanShow = true };
        var before = new List<Vector3>();
        for (int i = 0; i < 40; i++)
        {
            somebody.Position = Camera.Main!.ViewportToWorld(new(place, 0.995f, 13 + i * 0.01f));
            mark.Follow(somebody);
            before.Add(sign.Position);
        }
        Assert.All(before, at => Assert.InRange(Vector3.Distance(before[0], at), 0, 5));
    }

    [Fact]
    public void A_sign_at_the_edge_covers_none_over_somebody()
    {
        var edge = Objects.FindActive<OffScreenMarker>().First(static marker => marker.MarkerActive).Transform.Position;
        var (sign, somebody) = (Objects.New("Sign").Transform, Objects.New("Somebody").Transform);
        somebody.Position = Camera.Main!.ViewportToWorld(CameraManager.Instance.GUICamera!.WorldToViewport(edge) with { Z = 13 });
        new FloatingMarker(sign.Object, Vector3.Zero, unitsOfWholeSize: 120) { CanShow = true }.Follow(somebody);
        var apart = Vector3.Abs(sign.Position - edge);
        Assert.InRange(Math.Max(apart.X, apart.Y), 48 + 50 * sign.LocalScale.X - 0.1f, 300);
    }

    /// <summary>Beside the shimmer, and below the open tray.</summary>
    [Theory, InlineData(228, 304), InlineData(-597, -304)]
    public void Between_the_controls_and_a_sign_beside_them_no_sign_over_somebody_is_caught(float x, float y)
    {
        CharacterSelector.Current!.Expand();
        play.StepFor(1);
        var edge = Objects.FindActive<OffScreenMarker>().First(static marker => marker.MarkerActive);
        edge.Transform.Position = new(x, y, edge.ZOffset);
        Rect[] taken = [new(x - 48, y - 48, 96, 96), .. ((UI.UIService)CoreServices.Get<Kestry.UI.IUIService>()!).GetOccupiedSpaces()];
        var (sign, somebody) = (Objects.New("Sign").Transform, Objects.New("Somebody").Transform);
        var mark = new FloatingMarker(sign.Object, Vector3.Zero, unitsOfWholeSize: 120) { CanShow = true };
        for (int spot = 0; spot < 600; spot++)
        {
            somebody.Position = Camera.Main!.ViewportToWorld(new(spot % 30 / 29f, spot / 30 / 19f, 20));
            mark.Follow(somebody);
            var half = new Vector2(50 * sign.LocalScale.X - 0.1f);
            Assert.DoesNotContain(taken, space => space.Overlaps(Rect.Between(sign.Position.XY() - half, sign.Position.XY() + half)));
        }
    }

    [Fact]
    public void A_tap_on_the_glass_over_a_friend_who_searches_is_one_on_her()
    {
        var glass = Objects.Copy(Resources.Load<SceneObject>("Quests/Searching")!).Get<MarkerTarget>()!;
        glass.Transform.SetParent(Friend.SceneObject!.Transform);
        glass.Transform.LocalPosition = new(0, 1.2f, 0);
        glass.IsMarkersActive = true;
        play.StepFor(1);
        var before = Place;
        play.Hand.Tap(ScreenBounds.Of(glass.OnMarker!.InstantiatedVisual!)!.Value.Middle);
        play.StepFor(0.6f);
        Assert.True(Friend.GetCachedComponent<ICharacterAnimator>()!.MainAnimator!.Current(0).Is("HappyDance"));
        Assert.Equal(before, Place);
    }

    [Fact]
    public void Whoever_asks_for_something_is_touched_before_a_lamp()
    {
        var asker = Askers[0].NpcReference!;
        StandBefore(asker.Position, 4);
        var lamp = Objects.New("Lamp");
        lamp.Add<BoxCollider>().Size = new(0.5f, 2, 0.1f);
        lamp.Add<TouchableProp>();
        lamp.Transform.Position = asker.Position + new Vector3(0, 0.6f, -0.7f);
        play.Hand.Tap(OnScreen(asker.Position + new Vector3(0, 0.9f, 0)));
        play.StepUntil(static () => IsHeard, seconds: 5);
    }

    [Fact]
    public void Who_stands_there_already_is_heard_at_the_next_touch()
    {
        var asker = Askers[0];
        asker.Object.SetActive(false);                      // as while another mission runs
        StandBefore(asker.NpcReference!.Position, 0.9f);
        asker.Object.SetActive(true);
        play.StepFor(1);
        Assert.False(IsHeard);
        play.Hand.Tap(OnScreen(asker.NpcReference.Position + new Vector3(0, 1.2f, 0)));         // the friend stands before the rest of them
        play.StepUntil(static () => IsHeard, seconds: 1);
    }
}
