using Kestry.Flow;
using Kestry.UI;

namespace Kestry.Tests.Frame.Widgets;

public sealed class DialogTests : IDisposable
{
    private readonly ContentFolder _content = new ContentFolder().WithGame();
    private readonly Play _play = new();
    private readonly List<string> _told = [];

    public DialogTests()
    {
        _content.Write("test/XML/Flow.xml", """<flow><view key="MEADOW" name="Meadow" exitsOnBack="true"/><view key="SHOP" name="Shop"/><action key="GO_TO_SHOP" view="SHOP"/></flow>""");
        foreach (var name in (string[])["Meadow", "Shop"]) _content.Write($"test/Scenes/{name}.scene.json", $$"""{"objects": [{"name": "{{name}}", "components": [{"type": "View"}]}]}""");
        FlowManager.Instance.Launch("XML/Flow", "MEADOW");
        Settle();
    }

    public void Dispose()
    {
        _play.Dispose();
        _content.Dispose();
    }

    private void Settle()
    {
        _play.Step();
        _play.StepUntil(() => !FlowManager.Instance.IsBusy, seconds: 5);
        _play.Step(3);
    }

    private DialogBuilder Builder(bool hears = true)
    {
        var builder = new DialogBuilder { TitleText = "Rain", MessageText = "Shall we go in?\\nIt is wet.", ConfirmButtonText = "Yes", CancelButtonText = "No" };
        builder.Opened += () => _told.Add("opened");
        builder.Closed += () => _told.Add("closed");
        if (!hears) return builder;
        builder.Confirmed += () => _told.Add("confirmed");
        builder.Confirmed += DialogPromptView.CloseView;
        builder.Cancelled += () => _told.Add("cancelled");
        builder.Cancelled += DialogPromptView.CloseView;
        return builder;
    }

    private static string? Screen => FlowManager.Instance.CurrentViewNode?.Key;
    private static bool IsShown(string name) => Objects.Find(name) is not null;

    [Theory]
    [InlineData("Yes", "opened confirmed closed")]
    [InlineData("No", "opened cancelled closed")]
    [InlineData("Close", "opened closed")]
    public void A_dialog_tells_what_was_pressed_and_that_it_is_closed(string button, string expected)
    {
        Builder().ShowDialog();
        Settle();
        Assert.Equal(("DIALOG_PROMPT", "Shall we go in?\nIt is wet."), (Screen, Objects.Find("Message")!.Get<KUIText>()!.Value));
        _play.Tap(button);
        Settle();
        Assert.Equal(("MEADOW", expected), (Screen, string.Join(" ", _told)));
        Assert.False(IsShown("DialogPrompt"));
    }
}
