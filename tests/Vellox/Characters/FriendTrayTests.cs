using Kestry.Characters;
using Kestry.Core;
using Kestry.UI;
using Kestry.Vellox.Characters.UI;

namespace Kestry.Vellox.Tests;

/// <summary>The faces at the side of the screen, used in the town.</summary>
public sealed class FriendTrayTests : IDisposable
{
    private readonly Play play = new();
    private readonly CharacterSelector tray;

    public FriendTrayTests()
    {
        play.StartIn("SaltmereBay");
        tray = (CharacterSelector)CoreServices.Get<IUIService>()!.Get("CharacterSelector")!;
    }

    public void Dispose() => play.Dispose();

    private static string? Played => CoreServices.Get<ICharactersService>()!.ActiveCharacter?.ID;
    private IEnumerable<string> Faces => tray.Object.AllInChildren<CharacterButton>().Where(face => face.Transform.LocalScale.X > 0.5f).Select(face => face.CharacterID);

    private void Choose(string name)
    {
        play.Hand.Tap(Play.PointOf(tray.Transform.FindBelow(name)!.Object));
        play.StepFor(1.5f);
    }

    [Fact]
    public void The_child_chooses_a_friend_and_another_one_later()
    {
        Assert.Equal(5, Faces.Count());
        tray.TouchedWithoutCharacter += static () => Assert.Fail("a face was taken for the ground");
        Choose("Brisa");
        Assert.Equal("Brisa", Played);
        Assert.Equal(["Brisa"], Faces);

        Choose("Brisa");
        Assert.Equal(["Brisa", "Tansy", "Garrow", "Wrenna", "Coralie"], Faces);
        Choose("Garrow");
        Assert.Equal("Garrow", Played);
        Assert.Equal(["Garrow"], Faces);
    }

    [Fact]
    public void The_faces_come_one_after_the_other_with_the_same_time_before_each()
    {
        Choose("Tansy");
        tray.Expand();
        var frames = new List<int>();                        // in which somebody new was seen
        for (int frame = 1; frame < 60; frame++)
        {
            play.Step(delta: 0.01f);
            if (tray.Object.AllInChildren<CharacterButton>().Count(static face => face.Transform.LocalScale.X > 0) > frames.Count + 1) frames.Add(frame);
        }
        Assert.Equal(4, frames.Count);
        for (int i = 0; i < 4; i++) Assert.InRange(frames[i], 5 * (i + 1), 5 * (i + 1) + 2);
    }

    [Theory, InlineData("two taps"), InlineData("a row of taps"), InlineData("two fingers"), InlineData("a pull with the whole hand"), InlineData("a tap where a face is yet to come")]
    public void However_clumsily_it_is_opened_it_stays_open(string how)
    {
        Choose("Tansy");
        var face = Play.PointOf(tray.Transform.FindBelow("Tansy")!.Object);
        var fingers = Input.Devices.Touches;
        fingers[0] = face;
        if (how.Contains("finger") || how.Contains("hand")) fingers[1] = face + new Vector2(25, 10);
        play.Step(4);
        for (int i = 0; i < 10 && how.StartsWith("a pull", StringComparison.Ordinal); i++)
        {
            foreach (int finger in (int[])[0, 1]) fingers[finger] += new Vector2(40, -20);
            play.Step();
        }
        fingers.Remove(0);
        play.Step(3);
        play.Hand.Lift();
        for (int i = how switch { "two taps" => 1, "a row of taps" => 3, _ => 0 }; i > 0; i--)
        {
            play.StepFor(0.25f);
            play.Hand.Tap(face);
        }
        if (how.EndsWith("to come", StringComparison.Ordinal)) play.Hand.Tap(Play.PointOf(tray.Transform.FindBelow("Coralie")!.Object));
        play.StepFor(1);
        Assert.Equal(5, Faces.Count());
        Choose("Tansy");
        Assert.Equal(["Tansy"], Faces);
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Who_taps_on_two_friends_with_both_hands_gets_no_third_one(bool opensAgainToShowWhoCanHelp)
    {
        Choose("Tansy");
        Choose("Tansy");
        if (opensAgainToShowWhoCanHelp) tray.Collapsed += () => tray.ExpandHighlightingCharacter("Coralie");
        foreach (var face in (Vector2[])[.. ((string[])["Brisa", "Garrow"]).Select(friend => Play.PointOf(tray.Transform.FindBelow(friend)!.Object))])
        {
            play.Hand.Tap(face);
            play.StepFor(0.1f);
        }
        play.StepFor(1.5f);
        Assert.Equal("Brisa", Played);
    }

    /// <summary>Behind the second face lies the sign of the way to the garden.</summary>
    [Theory, InlineData(0.1f), InlineData(0.25f), InlineData(0.4f)]
    public void Who_chooses_two_friends_at_once_gets_the_first_one_and_stays(float pause)
    {
        foreach (var seen in (string[])["NimbrelHeights", "FlightShow", "Beach"]) Locations.LocationNotifications.SetVisited(seen, true);
        play.StepFor(2);
        var second = Play.PointOf(tray.Transform.FindBelow("Garrow")!.Object);
        play.Hand.Tap(Play.PointOf(tray.Transform.FindBelow("Tansy")!.Object));
        play.StepFor(pause);
        var tansy = CoreServices.Get<ICharactersService>()!.ActiveCharacter!.SceneObject!.Transform;
        var place = tansy.Position;
        play.Hand.Tap(second);
        play.StepFor(2);
        Assert.Equal("Tansy", Played);
        Assert.InRange(Vector3.Distance(place, tansy.Position), 0, 1);
    }

    /// <summary>It opens again at once, and the first tap may come before anybody has seen who is where.</summary>
    [Fact]
    public void Who_taps_and_taps_on_whoever_can_help_has_her()
    {
        Choose("Tansy");
        Choose("Tansy");
        tray.Collapsed += () => tray.ExpandHighlightingCharacter("Coralie");
        play.Hand.Tap(Play.PointOf(tray.Transform.FindBelow("Brisa")!.Object));
        play.StepUntil(static () => Played == "Brisa");
        for (int taps = 0; taps < 6 && Played == "Brisa"; taps++)
        {
            play.StepFor(0.2f);
            play.Hand.Tap(Play.PointOf(tray.Transform.FindBelow("Coralie")!.Object));
        }
        play.StepUntil(static () => Played == "Coralie", seconds: 2);
    }

    [Fact]
    public void A_friend_who_stands_behind_her_own_folded_face_is_chosen_and_no_more()
    {
        Choose("Brisa");
        var brisa = CoreServices.Get<ICharactersService>()!.ActiveCharacter!;
        Choose("Brisa");
        Choose("Tansy");
        play.StepFor(1);                                     // the view comes to rest
        var beside = Play.PointOf(tray.Transform.FindBelow("Brisa")!.Object) + new Vector2(12, -12);
        var ray = Camera.Main!.ScreenRay(beside);
        brisa.GetCachedComponent<ICharacterNavigator>()!.SetPosition(ray.Origin + ray.Direction * ((0.7f - ray.Origin.Y) / ray.Direction.Y));
        play.Step(3);
        play.Hand.Tap(beside);
        play.StepFor(1.5f);
        Assert.Equal("Brisa", Played);
        Assert.Equal(["Brisa"], Faces);
    }

    [Fact]
    public void A_touch_beside_the_open_tray_closes_it_and_sends_nobody_away()
    {
        Choose("Tansy");
        Choose("Tansy");
        var place = CoreServices.Get<ICharactersService>()!.ActiveCharacter!.SceneObject!.Transform.Position;
        play.Hand.Tap(new(700, 200));
        play.StepFor(1);
        Assert.Equal(["Tansy"], Faces);
        Assert.Equal(place, CoreServices.Get<ICharactersService>()!.ActiveCharacter!.SceneObject!.Transform.Position);
    }

    [Fact]
    public void It_knows_who_is_played_although_it_was_off_meanwhile()
    {
        Choose("Tansy");
        Choose("Tansy");
        tray.Object.SetActive(false);
        new Characters.CharacterActivator().ActivateCharacter("Wrenna");
        play.StepUntil(() => Played == "Wrenna");
        tray.Object.SetActive(true);
        play.StepFor(1);
        Assert.Equal(["Wrenna"], Faces);
    }

    [Fact]
    public void A_face_beckons_until_the_tray_closes()
    {
        Choose("Tansy");
        tray.ExpandHighlightingCharacter("Coralie");
        play.StepFor(0.5f);
        var glow = tray.Transform.FindBelow("Coralie")!.FindBelow("Glow")!.Object;
        Assert.True(glow.ActiveSelf);
        tray.Collapse();
        Assert.False(glow.ActiveSelf);
    }
}
