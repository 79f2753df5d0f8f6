using Kestry.Vellox.Minigames.FlightShow;

namespace Kestry.Vellox.Tests;

public sealed class MoveSelectionTests
{
    [Fact]
    public void A_figure_can_be_chosen_twice_and_what_is_chosen_when_all_slots_are_full_is_forgotten()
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
}
