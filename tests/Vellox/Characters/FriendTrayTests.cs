using Kestry.Characters;
using Kestry.Core;
using Kestry.UI;
using Kestry.Vellox.Characters.UI;

namespace Kestry.Vellox.Tests;

/// <summary>The tray in which the player selects a character, tested in the town.</summary>
[Trait("Process", "4")]
public sealed class FriendTrayTests : IDisposable
{
    private readonly Play _play = new();
    private readonly CharacterSelector _tray;

    public FriendTrayTests()
    {
        _play.StartIn("SaltmereBay");
        _tray = (CharacterSelector)CoreServices.Get<IUIService>()!.Get("CharacterSelector")!;
    }

    public void Dispose() => _play.Dispose();

    private static ICharacter? ActiveCharacter => CoreServices.Get<ICharactersService>()!.ActiveCharacter;
    private static string? ActiveID => ActiveCharacter?.ID;
    private static Vector3 Position => ActiveCharacter!.SceneObject!.Transform.Position;
    private IEnumerable<string> VisibleButtons =>
        from button in _tray.Object.AllInChildren<CharacterButton>()
        where button.Transform.LocalScale.X > 0.5f
        select button.CharacterID;

    private void TapButton(string name)
    {
        _play.Hand.Tap(Play.PointOf(_tray.Transform.FindBelow(name)!.Object));
        _play.StepFor(1.5f);
    }

    [Fact]
    public void Player_selects_a_character_and_later_another_one()
    {
        Assert.Equal(5, VisibleButtons.Count());
        _tray.TouchedWithoutCharacter += static () => Assert.Fail("a touch on a button was treated as a touch on the ground");
        TapButton("Brisa");
        Assert.Equal("Brisa", ActiveID);
        Assert.Equal(["Brisa"], VisibleButtons);

        TapButton("Brisa");
        Assert.Equal(["Brisa", "Tansy", "Garrow", "Wrenna", "Coralie"], VisibleButtons);
        TapButton("Garrow");
        Assert.Equal("Garrow", ActiveID);
        Assert.Equal(["Garrow"], VisibleButtons);
    }

    [Fact]
    public void Buttons_appear_one_after_the_other_at_equal_intervals()
    {
        TapButton("Tansy");
        _tray.Expand();
        // The frames in which the second button and each further one became visible.
        var frames = new List<int>();
        for (int frame = 1; frame < 60; frame++)
        {
            _play.Step(delta: 0.01f);
            var buttons = _tray.Object.AllInChildren<CharacterButton>();
            int visibleCount = buttons.Count(static button => button.Transform.LocalScale.X > 0);
            if (visibleCount > frames.Count + 1) frames.Add(frame);
        }
        Assert.Equal(4, frames.Count);
        for (int i = 0; i < 4; i++) Assert.InRange(frames[i], 5 * (i + 1), 5 * (i + 1) + 2);
    }

    [Theory, InlineData("two taps"), InlineData("a row of taps"), InlineData("two fingers"), InlineData("a drag with the whole hand"), InlineData("a tap where a button is yet to come")]
    public void Tray_stays_open_after_clumsy_touches(string how)
    {
        TapButton("Tansy");
        var point = Play.PointOf(_tray.Transform.FindBelow("Tansy")!.Object);
        var fingers = Input.Devices.Touches;
        fingers[0] = point;
        if (how.Contains("finger") || how.Contains("hand")) fingers[1] = point + new Vector2(25, 10);
        _play.Step(4);
        for (int i = 0; i < 10 && how.StartsWith("a drag", StringComparison.Ordinal); i++)
        {
            foreach (int finger in (int[])[0, 1]) fingers[finger] += new Vector2(40, -20);
            _play.Step();
        }
        fingers.Remove(0);
        _play.Step(3);
        _play.Hand.Lift();
        for (int i = how switch { "two taps" => 1, "a row of taps" => 3, _ => 0 }; i > 0; i--)
        {
            _play.StepFor(0.25f);
            _play.Hand.Tap(point);
        }
        if (how.EndsWith("to come", StringComparison.Ordinal)) _play.Hand.Tap(Play.PointOf(_tray.Transform.FindBelow("Coralie")!.Object));
        _play.StepFor(1);
        Assert.Equal(5, VisibleButtons.Count());
        TapButton("Tansy");
        Assert.Equal(["Tansy"], VisibleButtons);
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Second_quick_tap_in_the_open_tray_is_ignored(bool reopens)
    {
        TapButton("Tansy");
        TapButton("Tansy");
        if (reopens) _tray.Collapsed += () => _tray.ExpandHighlightingCharacter("Coralie");
        string[] ids = ["Brisa", "Garrow"];
        Vector2[] points = [.. ids.Select(id => Play.PointOf(_tray.Transform.FindBelow(id)!.Object))];
        foreach (var point in points)
        {
            _play.Hand.Tap(point);
            _play.StepFor(0.1f);
        }
        _play.StepFor(1.5f);
        Assert.Equal("Brisa", ActiveID);
    }

    /// <summary>The marker of the exit to the garden is behind the second button.</summary>
    [Theory, InlineData(0.1f), InlineData(0.25f), InlineData(0.4f)]
    public void Second_quick_tap_does_not_reach_a_marker_behind_the_tray(float delay)
    {
        foreach (var location in (string[])["NimbrelHeights", "FlightShow", "Beach"]) Locations.LocationNotifications.SetVisited(location, true);
        _play.StepFor(2);
        var second = Play.PointOf(_tray.Transform.FindBelow("Garrow")!.Object);
        _play.Hand.Tap(Play.PointOf(_tray.Transform.FindBelow("Tansy")!.Object));
        _play.StepFor(delay);
        var tansy = CoreServices.Get<ICharactersService>()!.ActiveCharacter!.SceneObject!.Transform;
        var position = tansy.Position;
        _play.Hand.Tap(second);
        _play.StepFor(2);
        Assert.Equal("Tansy", ActiveID);
        Assert.InRange(Vector3.Distance(position, tansy.Position), 0, 1);
    }

    /// <summary>The tray reopens immediately.</summary>
    /// <remarks>It ignores taps for a moment, until the player has seen where the buttons are now.</remarks>
    [Fact]
    public void Repeated_taps_select_a_character_after_the_tray_has_reopened()
    {
        TapButton("Tansy");
        TapButton("Tansy");
        _tray.Collapsed += () => _tray.ExpandHighlightingCharacter("Coralie");
        _play.Hand.Tap(Play.PointOf(_tray.Transform.FindBelow("Brisa")!.Object));
        _play.StepUntil(static () => ActiveID == "Brisa");
        for (int taps = 0; taps < 6 && ActiveID == "Brisa"; taps++)
        {
            _play.StepFor(0.2f);
            _play.Hand.Tap(Play.PointOf(_tray.Transform.FindBelow("Coralie")!.Object));
        }
        _play.StepUntil(static () => ActiveID == "Coralie", seconds: 2);
    }

    [Fact]
    public void Hidden_tray_button_does_not_receive_taps_on_a_character_behind_it()
    {
        TapButton("Brisa");
        var brisa = CoreServices.Get<ICharactersService>()!.ActiveCharacter!;
        TapButton("Brisa");
        TapButton("Tansy");
        _play.StepFor(1);                                   // until the camera stops
        var point = Play.PointOf(_tray.Transform.FindBelow("Brisa")!.Object) + new Vector2(12, -12);
        var ray = Camera.Main!.ScreenRay(point);
        float distance = (0.7f - ray.Origin.Y) / ray.Direction.Y;
        brisa.GetCachedComponent<ICharacterNavigator>()!.SetPosition(ray.Origin + ray.Direction * distance);
        _play.Step(3);
        _play.Hand.Tap(point);
        _play.StepFor(1.5f);
        Assert.Equal("Brisa", ActiveID);
        Assert.Equal(["Brisa"], VisibleButtons);
    }

    /// <summary>The player may not want to choose a character, or another player may be choosing one.</summary>
    [Fact]
    public void Touches_beside_the_open_tray_lead_the_character_and_leave_time_to_choose_another_one()
    {
        TapButton("Tansy");
        TapButton("Tansy");
        for (int i = 0; i < 5; i++)
        {
            var position = Position;
            _play.Hand.Tap(new(i % 2 == 0 ? 800 : 500, 200));
            _play.StepFor(1);
            Assert.True(Vector3.Distance(position, Position) > 0.5f);
        }
        TapButton("Garrow");
        Assert.Equal("Garrow", ActiveID);
    }

    [Fact]
    public void Tray_stays_open_while_a_player_hesitates_and_closes_when_the_player_plays_on()
    {
        TapButton("Tansy");
        TapButton("Tansy");
        _play.StepFor(20);
        Assert.Equal(5, VisibleButtons.Count());
        var position = Position;
        _play.Hand.Tap(new(800, 200));
        _play.StepFor(1);
        Assert.Equal(["Tansy"], VisibleButtons);
        Assert.True(Vector3.Distance(position, Position) > 0.5f);
    }

    /// <summary>One child can play on while another one is still choosing.</summary>
    [Fact]
    public void Tray_stays_open_until_nobody_has_touched_it_for_a_while()
    {
        TapButton("Tansy");
        TapButton("Tansy");
        var coralie = Play.PointOf(_tray.Transform.FindBelow("Coralie")!.Object);
        for (int i = 0; i < 4; i++)
        {
            _play.Hand.Press(coralie);
            _play.Hand.CancelTouch();                       // so that it doesn't select her
            PlayOn(5);
            Assert.Equal(5, VisibleButtons.Count());
        }
        PlayOn(5);
        Assert.Equal(["Tansy"], VisibleButtons);

        void PlayOn(int seconds)
        {
            for (int i = 0; i < seconds; i++)
            {
                _play.Hand.Tap(new(i % 2 == 0 ? 800 : 500, 200));
                _play.StepFor(1);
            }
        }
    }

    [Fact]
    public void Tray_shows_a_character_that_was_activated_while_it_was_disabled()
    {
        TapButton("Tansy");
        TapButton("Tansy");
        _tray.Object.SetActive(false);
        new Characters.CharacterActivator().ActivateCharacter("Wrenna");
        _play.StepUntil(() => ActiveID == "Wrenna");
        _tray.Object.SetActive(true);
        _play.StepFor(1);
        Assert.Equal(["Wrenna"], VisibleButtons);
    }

    [Fact]
    public void Highlight_of_a_character_button_ends_when_the_tray_closes()
    {
        TapButton("Tansy");
        _tray.ExpandHighlightingCharacter("Coralie");
        _play.StepFor(0.5f);
        var glow = _tray.Transform.FindBelow("Coralie")!.FindBelow("Glow")!.Object;
        Assert.True(glow.ActiveSelf);
        _tray.Collapse();
        Assert.False(glow.ActiveSelf);
    }
}
