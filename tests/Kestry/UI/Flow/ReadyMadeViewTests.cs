using Kestry.Flow;
using Kestry.Platforms;

namespace Kestry.Tests.UI.Flow;

public sealed class ReadyMadeViewTests
{
    private const string Graph = """
        <flow><action key="CLOSE" queue="true"/><action key="ASK" view="P" popup="true"/><view key="A" name="A"/><view key="P" name="P"/></flow>
        """;

    [Theory]
    [InlineData("Rain", "Go\\nin", "Rain|Go\nin|"), InlineData("Rain", "", "||Rain"), InlineData(null, "Go in", "||Go in"), InlineData("", null, "||")]
    public void DialogView_shows_a_title_or_message_alone_in_a_separate_label(
        string? title, string? message, string shown)
    {
        using var play = new Play();
        using var folder = new TestContent();
        var labels = string.Join(", ", ((string[])["Title", "Message", "SingleMessage", "YesButton"]).Select(static name => $$"""{"name": "{{name}}", "components": [{"type": "TextMesh", "Value": "?"}]}"""));
        folder.Write("test/Scenes/Board.scene.json", $$"""
            {"objects": [{"name": "Board", "components": [{"type": "DialogView", "Title": "#Title", "Message": "#Message", "SingleMessage": "#SingleMessage", "YesButton": "#YesButton"}],
             "children": [{{labels}}]}]}
            """);
        play.Load("Board");
        Objects.FindFirst<DialogView>()!.OnViewLoaded(new() { ["TITLE"] = title, ["MESSAGE"] = message, ["YES_BUTTON"] = "Yes", ["IS_LOCALIZED"] = "true" });
        Assert.Equal(shown, string.Join("|", Text("Title"), Text("Message"), Text("SingleMessage")));
        Assert.Equal("Yes", Text("YesButton"));

        static string Text(string name) => Objects.Find(name)!.Need<TextMesh>().Value;
    }

    [Theory, InlineData(true), InlineData(false)]
    public void PermissionsGuide_closes_when_the_player_has_answered(bool isAlreadyGranted)
    {
        using var fixture = new FlowFixture(Graph, new()
        {
            ["Prefabs/Cameras/GUICamera.template"] = """{"name": "GUICamera", "components": [{"type": "Camera", "Orthographic": true}]}""",
            ["Prefabs/Cameras/MainCamera.template"] = """{"name": "MainCamera", "components": [{"type": "Camera"}]}""",
            ["Scenes/P.scene"] = """
                {"objects": [{"name": "P", "components": [{"type": "PermissionsGuide", "Arrow": "#Arrow", "TopText": "#Top", "RightText": "#Right"}],
                 "children": [{"name": "Arrow"}, {"name": "Top", "components": [{"type": "BoxCollider"}]}, {"name": "Right", "components": [{"type": "BoxCollider"}]}]}]}
                """
        }).Launch();
        if (!isAlreadyGranted) Phone.Current.DeniedPermissions.Add(PermissionMediaType.Camera);
        fixture.Trigger("ASK");
        if (!isAlreadyGranted)
        {
            fixture.Play.StepUntil(static () => Objects.Find("Arrow") is not null);
            // The texts fill the space above and beside the system dialog. The arrow is below its "OK" button and
            // points at it.
            var popup = Permissions.NativePopupBounds;
            var ok = Permissions.NativeOkButtonBounds;
            var arrow = Objects.Find("Arrow")!.Transform;
            var top = Objects.Find("Top")!.Need<BoxCollider>();
            Assert.Equal(popup.Max.Y, top.Transform.Position.Y - top.Size.Y / 2, 1e-2f);
            Assert.Equal(384, top.Transform.Position.Y + top.Size.Y / 2, 1e-2f);
            var right = Objects.Find("Right")!;
            Assert.Equal(popup.Max.X, right.Transform.Position.X - right.Need<BoxCollider>().Size.X / 2, 1e-2f);
            Assert.True(Vector3.Dot(arrow.Up, (ok.Center - arrow.Position).Normalized()) > 0.999f);
        }
        fixture.Settle();
        Assert.Equal("A blur, A focus", fixture.TakeEvents());
        Assert.Equal("A", fixture.Scenes);
    }
}
