using Kestry.Sprites;
using Kestry.TouchInput;
using Kestry.UI;
using Kestry.Vellox.Minigames.FlightShow;

namespace Kestry.Vellox.Tests;

public sealed class MoveSelectionTests
{
    [Fact]
    public void Flight_figure_can_be_chosen_twice_until_all_slots_are_full()
    {
        using var play = new Play();
        var (loop, wave) = (Resources.Create<MoveDefinition>(), Resources.Create<MoveDefinition>());
        using var chosen = new MoveSelectionController(3, null, null);
        int filled = 0;
        chosen.SlotsFilled += () => filled++;
        chosen.AddMove(loop);
        chosen.AddMove(loop);
        Assert.Equal((0, false), (filled, chosen.IsFilled));
        chosen.AddMove(wave);
        chosen.AddMove(loop);
        Assert.Equal([loop, loop, wave], chosen.MoveDefinitions);
        Assert.Equal((1, true), (filled, chosen.IsFilled));
        Assert.Throws<ArgumentException>(() => chosen.SetMove(3, wave));
    }

    [Theory, InlineData(4, 1), InlineData(8, 1), InlineData(9, 2), InlineData(16, 2)]
    public void Figure_tray_shows_locked_figures_as_shapes_and_hides_rows_without_owned_ones(int owned, int rows)
    {
        using var play = new Play();
        var all = Resources.Load<MoveCollection>("FlightShow/Moves")!.Moves;
        var tray = Objects.Copy(Resources.Load<SceneObject>("FlightShow/Tray")!);
        tray.Need<MovesTray>().SetupTrayItems([.. all.Take(owned)], static _ => { }, [.. all.Skip(owned)]);

        var names = tray.AllInChildren<KestrySprite>().Select(static sprite => sprite.CurrentSprite);
        var sprites = names.Where(static name => name != "Hollow");
        var expected = all.Take(rows * 8).Select((move, i) => i < owned ? move.IconSpriteID : move.DentSpriteID);
        Assert.Equal(expected, sprites);
        var board = (LayoutRect)tray.Transform.FindBelow("Board")!;
        foreach (var item in tray.AllInChildren<MoveTrayItem>())
            Assert.InRange(item.Transform.LocalPosition.Y, board.Rect.YMin + 60, board.Rect.YMax - 60);
    }

    [Fact]
    public void Figure_tray_pulses_one_figure_at_a_time_while_the_player_is_inactive()
    {
        using var play = new Play();
        TouchManager.Instance.AddCamera(Objects.New("Camera").Add<Camera>());
        var tray = Objects.Copy(Resources.Load<SceneObject>("FlightShow/Tray")!);
        tray.Need<MovesTray>().SetupTrayItems(Resources.Load<MoveCollection>("FlightShow/Moves")!.Moves, static _ => { });
        for (int i = 0; i < 4; i++)
        {
            play.Hand.Tap(new(10, 10));                      // misses all buttons
            play.StepFor(5.3f);
            Assert.Equal(1, CountPulsing());
        }
        tray.Need<MovesTray>().StopInactivity();
        play.StepFor(0.3f);
        Assert.Equal(0, CountPulsing());

        int CountPulsing() => tray.AllInChildren<MoveTrayItem>().Count(static item => item.Transform.LocalScale.X > 1);
    }

    [Fact]
    public void Empty_figure_slots_show_their_numbers()
    {
        using var play = new Play();
        var slots = Objects.Copy(Resources.Load<SceneObject>("FlightShow/Slots")!);
        play.Step();
        var numbers = slots.AllInChildren<KUIText>();
        Assert.Equal(["1", "2", "3"], numbers.Select(static number => number.Value));
        Assert.All(numbers, static number =>
        {
            bool isCentred = Vector2.Distance(number.Transform.LocalPosition.XY(), default) < 1;
            Assert.True(isCentred && number.Transform.LocalScale == Vector3.One);
        });
    }
}
