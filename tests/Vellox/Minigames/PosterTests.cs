using Kestry.Characters;
using Kestry.Core;
using Kestry.Rewards;
using Kestry.Saving;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Minigames.Posters;
using Kestry.Vellox.Progression;

namespace Kestry.Vellox.Tests;

/// <summary>Four pencil drawings stand about in the town.</summary>
public sealed class PosterTests : IDisposable
{
    private const int Pay = 5;

    private readonly Play play = new();
    private DateTime now = new(2026, 5, 1, 8, 0, 0, DateTimeKind.Utc);

    public PosterTests() => Visit();

    public void Dispose() => play.Dispose();

    private void Visit()
    {
        Clock.CalendarSource = () => now;
        play.StartIn("SaltmereBay");
        if (Friend is null) play.Tap("Tansy");
        play.StepUntil(() => Friend is not null && Posters.Length == 4);
        CoreServices.Get<IShimmerService>()!.RevealGroundShimmer(false);           // what lies about would be counted, too
        play.StepFor(1.2f);
    }

    private static ICharacter? Friend => CoreServices.Get<ICharactersService>()?.ActiveCharacter;
    private static PosterInteractable[] Posters => Objects.FindActive<PosterInteractable>();
    private static int Coloured => Posters.Count(static poster => poster.IsGraffitied);
    private static IEnumerable<string> Painted => Posters.Where(static poster => poster.IsGraffitied).Select(static poster => poster.Transform.Find("Sheet")!.Object.Get<Renderer>()!.Material!.MainTexture!.Name).Order();
    private static int Shimmers => CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!.Value;

    /// <summary>Shimmer may lie there.</summary>
    private void GoTo(PosterInteractable poster)
    {
        Friend!.GetCachedComponent<ICharacterNavigator>()!.SetPosition(poster.Transform.Position.WithY(0) + new Vector3(-1.2f, 0, -1));
        play.StepFor(2);
    }

    private void Tap(PosterInteractable poster)
    {
        GoTo(poster);
        TapSheet(poster);
    }

    private void TapSheet(PosterInteractable poster) => play.Hand.Tap(Play.PointOf(poster.Transform.Find("Sheet")!.Object));

    /// <summary>What comes of it.</summary>
    private int Paid(PosterInteractable poster)
    {
        GoTo(poster);
        int before = Shimmers;
        TapSheet(poster);
        play.StepFor(2.5f);
        return Shimmers - before;
    }

    [Fact]
    public void Each_picture_gets_its_colours_once_and_keeps_them_for_half_a_day()
    {
        var picture = Posters[2];
        Assert.Equal((Pay, true), (Paid(picture), picture.IsGraffitied));
        Assert.Equal(0, Paid(picture));
        Assert.Equal(Pay, Paid(Posters[3]));

        var painted = Painted.ToList();
        now = now.AddHours(11.9);
        play.Restart();
        Visit();
        Assert.Equal(painted, Painted);
        Assert.Equal(2, Coloured);
        Assert.Equal(Pay, Paid(Posters.First(static poster => !poster.IsGraffitied)));

        now = now.AddHours(0.2);
        play.Restart();
        Visit();
        Assert.Equal(0, Coloured);
    }

    [Fact]
    public void Whoever_taps_a_picture_twice_does_not_send_her_behind_it()
    {
        var ways = Posters.Select(picture =>
        {
            GoTo(picture);
            var stood = Friend!.SceneObject!.Transform.Position;
            TapSheet(picture);
            play.StepFor(0.2f);
            TapSheet(picture);
            play.StepFor(1.5f);
            return Vector3.Distance(stood, Friend.SceneObject.Transform.Position);
        });
        Assert.All(ways, static way => Assert.InRange(way, 0, 0.1f));
    }

    /// <summary>It pays nothing more for half a day.</summary>
    [Theory, InlineData(0.1f), InlineData(1.2f), InlineData(2.5f)]
    public void Killed_after_a_picture_got_its_colours_the_game_pays_for_it_at_the_next_start(float seconds)
    {
        GoTo(Posters[0]);
        int before = Shimmers;
        TapSheet(Posters[0]);
        play.StepFor(seconds);
        play.Crash();
        Visit();
        Assert.Equal((before + Pay, 1), (Shimmers, Coloured));
    }

    /// <summary>There may be more pictures than spots for them.</summary>
    [Fact]
    public void A_picture_that_comes_after_all_others_were_painted_is_paid_too()
    {
        var last = Posters[1].ImageName;
        Tap(Posters[0]);
        SaveManager.Instance.Save("PosterActivityPostersGraffitied", 4);
        SaveManager.Instance.Save("PosterActivityPaintedPictures", 0b1111 & ~(1 << Array.IndexOf(["Boat", "Whale", "Balloon", "Cake"], last)));
        play.Restart();
        Visit();
        var picture = Posters.Single(static poster => !poster.IsGraffitied);
        Assert.Equal((last, Pay), (picture.ImageName, Paid(picture)));
    }

    /// <summary>Which ones they were, it does not know.</summary>
    [Fact]
    public void An_older_saved_game_keeps_as_many_as_were_painted()
    {
        Tap(Posters[0]);
        Tap(Posters[1]);
        SaveManager.Instance.Remove("PosterActivityPaintedPictures");
        play.Restart();
        Visit();
        Assert.Equal(2, Coloured);
    }

    [Fact]
    public void In_a_quest_they_neither_shine_nor_answer()
    {
        var activities = CoreServices.Get<IActivitiesService>()!;
        var quest = activities.GetActivity("PosterActivity")!;                 // anything will do
        Assert.All(Posters, static poster => Assert.True(poster.Transform.Find("Shine")!.Object.ActiveSelf));
        activities.StartMission(quest);
        Tap(Posters[0]);
        Assert.Equal(0, Coloured);
        Assert.All(Posters, static poster => Assert.False(poster.Transform.Find("Shine")!.Object.ActiveSelf));
        activities.EndMission(quest);
        Tap(Posters[0]);
        Assert.Equal(1, Coloured);
    }
}
