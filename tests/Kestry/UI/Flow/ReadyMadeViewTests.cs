using Kestry.Flow;
using Kestry.Platforms;

namespace Kestry.Tests.Frame.Flow;

public sealed class ReadyMadeViewTests
{
    private const string Graph = """
        <flow><action key="CLOSE" queue="true"/><action key="ASK" view="P" popup="true"/><view key="A" name="A"/><view key="P" name="P"/></flow>
        """;

    [Theory]
    [InlineData("Rain", "Go\\nin", "Rain|Go\nin|"), InlineData("Rain", "", "||Rain"), InlineData(null, "Go in", "||Go in"), InlineData("", null, "||")]
    public void A_lone_title_or_message_has_a_place_of_its_own(string? title, string? message, string shown)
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
    public void The_guide_goes_when_the_answer_is_there(bool isGrantedAlready)
    {
        using var stage = new FlowFixture(Graph, new()
        {
            ["Prefabs/Cameras/GUICamera.template"] = """{"name": "GUICamera", "components": [{"type": "Camera", "Orthographic": true}]}""",
            ["Prefabs/Cameras/MainCamera.template"] = """{"name": "MainCamera", "components": [{"type": "Camera"}]}""",
            ["Scenes/P.scene"] = """
                {"objects": [{"name": "P", "components": [{"type": "PermissionsGuide", "Arrow": "#Arrow", "TopText": "#Top", "RightText": "#Right"}],
                 "children": [{"name": "Arrow"}, {"name": "Top", "components": [{"type": "BoxCollider"}]}, {"name": "Right", "components": [{"type": "BoxCollider"}]}]}]}
                """
        }).Launch();
        if (!isGrantedAlready) Phone.Current.Refused.Add(PermissionMediaType.Camera);
        stage.Trigger("ASK");
        if (!isGrantedAlready)
        {
            stage.Play.StepUntil(static () => Objects.Find("Arrow") is not null);
            // The free room above and beside the question, and the arrow below its "OK", turned towards it.
            var (popup, ok, arrow) = (Permissions.NativePopupBounds, Permissions.NativeOkButtonBounds, Objects.Find("Arrow")!.Transform);
            var top = Objects.Find("Top")!.Need<BoxCollider>();
            Assert.Equal(popup.Max.Y, top.Transform.Position.Y - top.Size.Y / 2, 1e-2f);
            Assert.Equal(384, top.Transform.Position.Y + top.Size.Y / 2, 1e-2f);
            Assert.Equal(popup.Max.X, Objects.Find("Right")!.Transform.Position.X - Objects.Find("Right")!.Need<BoxCollider>().Size.X / 2, 1e-2f);
            Assert.True(Vector3.Dot(arrow.Up, (ok.Center - arrow.Position).Normalized()) > 0.999f);
        }
        stage.Settle();
        Assert.Equal("A blur, A focus", stage.TakeEvents());
        Assert.Equal("A", stage.Scenes);
    }
}
