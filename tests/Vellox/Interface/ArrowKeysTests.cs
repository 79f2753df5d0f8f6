using Kestry.AgeGates;
using Kestry.UI;

namespace Kestry.Vellox.Tests;

public sealed class ArrowKeysTests
{
    [Theory, InlineData("VideoPlayer"), InlineData("QuitPrompt"), InlineData("SequenceGate"), InlineData("DialogPrompt"), InlineData("WorldMap")]
    public void They_stay_on_the_screen_that_lies_on_top(string screen)
    {
        using var play = new Play();
        if (screen == "VideoPlayer") play.Begin();
        else if (screen == "WorldMap") play.StartIn("SaltmereBay");
        else play.Start();
        if (screen == "WorldMap") play.Tap("MapButton");
        else if (screen == "QuitPrompt") play.Hand.PressKey(Key.Escape);
        else if (screen == "SequenceGate") new AgeGateBuilder { FlowAction = "GO_TO_SEQUENCE_AGE_GATE" }.ShowAgeGate();
        else if (screen == "DialogPrompt") new DialogBuilder { MessageText = "?", ConfirmButtonText = "!" }.ShowDialog();
        play.AwaitScreen(screen);
        play.StepFor(1);
        var own = Objects.Find(screen)!;
        var strays = new List<string>();
        foreach (var from in own.AllInChildren<Selectable>())
            foreach (var key in (Key[])[Key.Down, Key.Right, Key.Up, Key.Left])
            {
                from.Select();
                play.Hand.PressKey(key);
                var selected = EventSystem.Current!.Selected;
                if (selected is null || !selected.Transform.IsChildOf(own.Transform)) strays.Add($"{from.Name} {key} {selected?.Name}");
            }
        Assert.True(strays.Count == 0, string.Join(", ", strays));
    }
}
