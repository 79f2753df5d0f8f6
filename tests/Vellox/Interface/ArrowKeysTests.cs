using Kestry.AgeGates;
using Kestry.UI;

namespace Kestry.Vellox.Tests;

public sealed class ArrowKeysTests
{
    [Theory, InlineData("VideoPlayer"), InlineData("QuitPrompt"), InlineData("SequenceGate"), InlineData("DialogPrompt"), InlineData("WorldMap")]
    public void Arrow_keys_never_leave_the_topmost_view(string viewName)
    {
        using var play = new Play();
        if (viewName == "VideoPlayer") play.Begin();
        else if (viewName == "WorldMap") play.StartIn("SaltmereBay");
        else play.Start();
        if (viewName == "WorldMap") play.Tap("MapButton");
        else if (viewName == "QuitPrompt") play.Hand.PressKey(Key.Escape);
        else if (viewName == "SequenceGate") new AgeGateBuilder { FlowAction = "GO_TO_SEQUENCE_AGE_GATE" }.ShowAgeGate();
        else if (viewName == "DialogPrompt") new DialogBuilder { MessageText = "?", ConfirmButtonText = "!" }.ShowDialog();
        play.AwaitView(viewName);
        play.StepFor(1);
        var view = Objects.Find(viewName)!;
        var strays = new List<string>();
        foreach (var button in view.AllInChildren<Selectable>())
            foreach (var key in (Key[])[Key.Down, Key.Right, Key.Up, Key.Left])
            {
                button.Select();
                play.Hand.PressKey(key);
                var selected = EventSystem.Current!.Selected;
                if (selected is not null && selected.Transform.IsChildOf(view.Transform)) continue;
                strays.Add($"{button.Name} {key} {selected?.Name}");
            }
        Assert.True(strays.Count == 0, string.Join(", ", strays));
    }
}
