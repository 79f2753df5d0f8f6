using Kestry.UI.Components;
using Kestry.Vellox.UI;

namespace Kestry.Vellox.Tests;

public sealed class QuitMenuTests : IDisposable
{
    private readonly TestContent _content = new();
    private readonly Play _play = new();
    private readonly List<string> _events = [];

    public void Dispose()
    {
        _play.Dispose();
        _content.Dispose();
    }

    private QuitHandler CreateHandler(string menu)
    {
        _content.Write("test/Quit/Menu.template.json", """
            {"name": "Menu", "components": [{"type": "QuitMenu", "_quitUIButton": "#Leave", "_resumeUIButton": "#GoOn"}],
             "children": [{"name": "Leave", "components": [{"type": "UIButton"}]}, {"name": "GoOn", "components": [{"type": "UIButton"}]}]}
            """);
        _content.Write("test/Quit/Handler.template.json", $$"""
            {"name": "Handler", "components": [{"type": "QuitHandler", "_uiButton": "#Stop", "_quitMenuAssetReference": {{menu}}}],
             "children": [{"name": "Stop", "components": [{"type": "UIButton"}]}]}
            """);
        var handler = Objects.Copy(Resources.Load<SceneObject>("Quit/Handler")!).Get<QuitHandler>()!;
        handler.Pause += _ => _events.Add("pause");
        handler.Resume += _ => _events.Add("resume");
        handler.Quit += _ => _events.Add("quit");
        return handler;
    }

    private void Press(string button)
    {
        Objects.Find(button)!.Get<UIButton>()!.OnButtonFire();
        _play.Step(3);
    }

    [Theory, InlineData("GoOn", "resume"), InlineData("Leave", "quit")]
    public void Game_is_paused_until_the_player_answers_the_quit_menu(string button, string expectedEvent)
    {
        CreateHandler("\"Quit/Menu\"");
        Press("Stop");
        Press("Stop");                                      // must not open a second menu
        Assert.Single(Objects.FindActive<QuitMenu>());
        Press(button);
        Assert.Equal(["pause", expectedEvent], _events);
        Assert.Empty(Objects.FindActive<QuitMenu>());
    }

    [Fact]
    public void Game_resumes_immediately_if_no_quit_menu_is_configured()
    {
        CreateHandler("null");
        Press("Stop");
        Assert.Equal(["pause", "resume"], _events);
    }
}
