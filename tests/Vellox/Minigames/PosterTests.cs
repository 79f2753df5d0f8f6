using Kestry.Characters;
using Kestry.Core;
using Kestry.Proxies;
using Kestry.Rewards;
using Kestry.Saving;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Minigames.Posters;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Props;

namespace Kestry.Vellox.Tests;

/// <summary>Tests the posters in the town. A tap on a poster colours it for 12 hours, and earns shimmer.</summary>
[Trait("Process", "4")]
public sealed class PosterTests : IDisposable
{
    private const int ShimmerPerPoster = 5;

    private readonly Play _play = new();
    private DateTime _now = new(2026, 5, 1, 8, 0, 0, DateTimeKind.Utc);

    public PosterTests() => Visit();

    public void Dispose() => _play.Dispose();

    private void Visit()
    {
        Clock.CalendarSource = () => _now;
        _play.StartIn("SaltmereBay");
        if (Character is null) _play.Tap("Tansy");
        _play.StepUntil(() => Character is not null && Posters.Length == 4);
        // Otherwise shimmer on the ground would be counted, too.
        CoreServices.Get<IShimmerService>()!.RevealGroundShimmer(false);
        _play.StepFor(1.2f);
    }

    private static ICharacter? Character => CoreServices.Get<ICharactersService>()?.ActiveCharacter;
    private static PosterInteractable[] Posters => Objects.FindActive<PosterInteractable>();
    private static int ColouredCount => Posters.Count(static poster => poster.IsGraffitied);
    private static IEnumerable<string> ColouredTextures =>
        Posters.Where(static poster => poster.IsGraffitied).Select(TextureOf).Order();
    private static string TextureOf(PosterInteractable poster) =>
        poster.Transform.FindBelow("Sheet")!.Object.Get<Renderer>()!.Material!.MainTexture!.Name;
    private static int Shimmers => CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!.Value;

    /// <summary>Moves the character to the poster, and waits until it has collected any shimmer there.</summary>
    private void GoTo(PosterInteractable poster)
    {
        var position = poster.Transform.Position.WithY(0) + new Vector3(-1.2f, 0, -1);
        Character!.GetCachedComponent<ICharacterNavigator>()!.SetPosition(position);
        _play.StepFor(2);
    }

    private void Tap(PosterInteractable poster)
    {
        GoTo(poster);
        TapSheet(poster);
    }

    private void TapSheet(PosterInteractable poster) =>
        _play.Hand.Tap(Play.PointOf(poster.Transform.FindBelow("Sheet")!.Object));

    /// <summary>Returns how much shimmer the player gets for a tap on the poster.</summary>
    private int TapAndCountShimmer(PosterInteractable poster)
    {
        GoTo(poster);
        int before = Shimmers;
        TapSheet(poster);
        _play.StepFor(2.5f);
        return Shimmers - before;
    }

    [Fact]
    public void Poster_grants_shimmer_once_and_stays_coloured_for_12_hours()
    {
        var poster = Posters[2];
        Assert.Equal((ShimmerPerPoster, true), (TapAndCountShimmer(poster), poster.IsGraffitied));
        Assert.Equal(0, TapAndCountShimmer(poster));
        Assert.Equal(ShimmerPerPoster, TapAndCountShimmer(Posters[3]));

        var textures = ColouredTextures.ToList();
        _now = _now.AddHours(11.9);
        _play.Restart();
        Visit();
        Assert.Equal(textures, ColouredTextures);
        Assert.Equal(2, ColouredCount);
        Assert.Equal(ShimmerPerPoster, TapAndCountShimmer(Posters.First(static poster => !poster.IsGraffitied)));

        _now = _now.AddHours(0.2);
        _play.Restart();
        Visit();
        Assert.Equal(0, ColouredCount);
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Long_touch_colours_a_poster_but_not_a_cancelled_one(bool isCancelled)
    {
        var poster = Posters[2];
        GoTo(poster);
        _play.Hand.Press(Play.PointOf(poster.Transform.FindBelow("Sheet")!.Object));
        if (isCancelled) _play.Hand.CancelTouch();
        else _play.StepFor(1);
        Assert.Equal(!isCancelled, poster.IsGraffitied);
    }

    [Theory, InlineData(0.2f), InlineData(3)]
    public void Second_tap_on_a_poster_does_not_move_the_character(float pause)
    {
        var distances = Posters.Select(poster =>
        {
            GoTo(poster);
            var start = Character!.SceneObject!.Transform.Position;
            TapSheet(poster);
            _play.StepFor(pause);
            TapSheet(poster);
            _play.StepFor(1.5f);
            return Vector3.Distance(start, Character.SceneObject.Transform.Position);
        });
        Assert.All(distances, static distance => Assert.InRange(distance, 0, 0.1f));
    }

    /// <summary>The ground behind the board used to receive each touch that was too long for a tap.</summary>
    [Fact]
    public void Slow_taps_on_a_poster_do_not_move_the_character()
    {
        var poster = Posters[0];
        GoTo(poster);
        var start = Character!.SceneObject!.Transform.Position;
        for (int i = 0; i < 2; i++)                          // the first tap colours the poster
        {
            _play.Hand.Press(Play.PointOf(poster.Transform.FindBelow("Sheet")!.Object));
            _play.StepFor(0.5f);
            Assert.True(poster.IsGraffitied);
            _play.Hand.Lift();
            _play.StepFor(1.5f);
            Assert.InRange(Vector3.Distance(start, Character.SceneObject.Transform.Position), 0, 0.1f);
        }
    }

    /// <summary>
    /// If the character followed the finger, the view would follow the character, and the picture would slide away from
    /// under the finger.
    /// </summary>
    /// <param name="strokeLength">
    /// As a fraction of the board's diagonal. Small children don't stop at the edges of the board.
    /// </param>
    [Theory, InlineData(0.1f), InlineData(0.4f), InlineData(1)]
    public void Rubbing_a_poster_colours_it_without_moving_the_character(float strokeLength)
    {
        var poster = Posters[2];
        GoTo(poster);
        var start = Character!.SceneObject!.Transform.Position;
        var board = ScreenBounds.Of(poster.Transform.FindBelow("Sheet")!.Object)!.Value;
        for (int i = 0; i < 4; i++)
        {
            for (int frame = 0; frame < 90; frame++)
            {
                var offset = new Vector2(strokeLength * board.Size / 2 * MathF.Sin(frame / 5f), 0);
                _play.Hand.Move(board.Middle + offset);
            }
            _play.Hand.Move(board.Middle);
            if (i % 2 == 0) _play.Hand.Lift();
            // The child looks at the picture, sometimes without lifting the finger.
            _play.StepFor(1.5f);
        }
        Assert.True(poster.IsGraffitied);
        Assert.InRange(Vector3.Distance(start, Character.SceneObject.Transform.Position), 0, 0.1f);
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Finger_that_leaves_a_poster_or_rests_on_it_leads_the_character(bool isLeaving)
    {
        var poster = Posters[2];
        GoTo(poster);
        var start = Character!.SceneObject!.Transform.Position;
        var middle = Play.PointOf(poster.Transform.FindBelow("Sheet")!.Object);
        var size = Display.Main.RenderingSize;
        var otherSide = new Vector2(middle.X > size.X / 2 ? 0.25f : 0.75f, 0.4f) * size;
        _play.Hand.Drag(middle, isLeaving ? otherSide : middle, frames: 30);
        _play.StepFor(2);
        Assert.True(poster.IsGraffitied);
        Assert.True(Vector3.Distance(start, Character.SceneObject.Transform.Position) > 0.5f);
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Tap_that_cannot_colour_a_poster_makes_it_wobble(bool isColoured)
    {
        var activities = CoreServices.Get<IActivitiesService>()!;
        var poster = Posters[0];
        if (isColoured) Tap(poster);
        else activities.StartMission(activities.GetActivity("PosterActivity")!);  // any activity will do
        GoTo(poster);
        var board = poster.Transform.Find("Root")!;
        var upright = board.LocalRotation;
        _play.StepFor(1);
        Assert.Equal(upright, board.LocalRotation);
        TapSheet(poster);
        _play.StepFor(0.2f);
        Assert.NotEqual(upright, board.LocalRotation);
        Assert.Equal(isColoured, poster.IsGraffitied);
    }

    /// <summary>
    /// It would hide a part of the picture, and wouldn't answer taps until the poster has been coloured.
    /// </summary>
    [Fact]
    public void No_prop_stands_in_a_poster()
    {
        const float MinDistance = 0.6f;                      // metres, half as much as a poster is wide
        var props = Objects.Find("Things")!.AllInChildren<ObjectProxy>();
        foreach (var file in Files.Below("Posters/Layouts"))
        {
            var layout = Resources.Load<SceneObject>(file.Path)!;
            foreach (var spot in layout.AllInChildren<PosterSpawnPoint>(inactive: true))
            {
                var position = spot.Transform.Position.WithY(0);
                var inPoster = props.Where(prop =>
                    Vector3.Distance(prop.Transform.Position.WithY(0), position) < MinDistance);
                Assert.Empty(inPoster.Select(prop => $"{prop.Name} in {file.Path}"));
            }
        }
    }

    [Fact]
    public void Music_box_in_front_of_a_coloured_poster_can_be_tapped()
    {
        var poster = Posters.MinBy(static poster => poster.Transform.Position.Z)!;  // nothing stands in front of it
        var position = poster.Transform.Position.WithY(0) + new Vector3(-0.3f, 0, -0.2f);
        var box = Objects.Copy(Resources.Load<SceneObject>("Props/SaltmereBay/MusicBox")!, position, Quaternion.Identity).Get<Prop>()!;
        Tap(poster);
        box.Object.SetActive(true);
        GoTo(poster);
        int taps = 0;
        box.TouchBegan += _ => taps++;
        _play.Hand.Tap(Play.PointOf(box.Object));
        Assert.Equal((true, 1), (poster.IsGraffitied, taps));
    }

    /// <summary>The shimmer must not be lost, since the poster grants nothing more for 12 hours.</summary>
    [Theory, InlineData(0.1f), InlineData(1.2f), InlineData(2.5f)]
    public void Shimmer_of_a_poster_is_granted_at_the_next_launch_after_a_crash(float seconds)
    {
        GoTo(Posters[0]);
        int before = Shimmers;
        TapSheet(Posters[0]);
        _play.StepFor(seconds);
        _play.Crash();
        Visit();
        Assert.Equal((before + ShimmerPerPoster, 1), (Shimmers, ColouredCount));
    }

    /// <summary>All pictures but one have been coloured. There may be more pictures than posters.</summary>
    [Fact]
    public void New_poster_picture_grants_shimmer_after_all_others_were_coloured()
    {
        var last = Posters[1].ImageName;
        Tap(Posters[0]);
        SaveManager.Instance.Save("PosterActivityPostersGraffitied", 4);
        SaveManager.Instance.Save("PosterActivityPaintedPictures", 0b1111 & ~(1 << Array.IndexOf(["Boat", "Whale", "Balloon", "Cake"], last)));
        _play.Restart();
        Visit();
        var poster = Posters.Single(static poster => !poster.IsGraffitied);
        Assert.Equal((last, ShimmerPerPoster), (poster.ImageName, TapAndCountShimmer(poster)));
    }

    /// <summary>Older save data contains how many posters were coloured, but not which ones.</summary>
    [Fact]
    public void Older_save_data_keeps_the_number_of_coloured_posters()
    {
        Tap(Posters[0]);
        Tap(Posters[1]);
        SaveManager.Instance.Remove("PosterActivityPaintedPictures");
        _play.Restart();
        Visit();
        Assert.Equal(2, ColouredCount);
    }

    [Fact]
    public void Posters_neither_glitter_nor_get_coloured_during_a_mission()
    {
        var activities = CoreServices.Get<IActivitiesService>()!;
        var mission = activities.GetActivity("PosterActivity")!;  // any activity will do
        Assert.All(Posters, static poster => Assert.True(poster.Transform.Find("Shine")!.Object.ActiveSelf));
        activities.StartMission(mission);
        Tap(Posters[0]);
        Assert.Equal(0, ColouredCount);
        Assert.All(Posters, static poster => Assert.False(poster.Transform.Find("Shine")!.Object.ActiveSelf));
        activities.EndMission(mission);
        Tap(Posters[0]);
        Assert.Equal(1, ColouredCount);
    }
}
