using Kestry.UI.Components;
using Kestry.Vellox.UI;

namespace Kestry.Vellox.Tests;

public sealed class QuitMenuTests : IDisposable
{
    private readonly TestContent _folder = new();
    private readonly Play _play = new();
    private readonly List<string> _told = [];

    public void Dispose()
    {
        _play.Dispose();
        _folder.Dispose();
    }

    private QuitHandler Make(string menu)
    {
        _folder.Write("test/Quit/Menu.template.json", """
            {"name": "Menu", "components": [{"type": "QuitMenu", "_quitUIButton": "#Leave", "_resumeUIButton": "#GoOn"}],
             "children": [{"name": "Leave", "components": [{"type": "UIButton"}]}, {"name": "GoOn", "components": [{"type": "UIButton"}]}]}
            """);
        _folder.Write("test/Quit/Handler.template.json", $$"""
            {"name": "Handler", "components": [{"type": "QuitHandler", "_uiButton": "#Stop", "_quitMenuAssetReference": {{menu}}}],
             "children": [{"name": "Stop", "components": [{"type": "UIButton"}]}]}
            """);
        var handler = Objects.Copy(Resources.Load<SceneObject>("Quit/Handler")!).Get<QuitHandler>()!;
        handler.Pause += _ => _told.Add("pause");
        handler.Resume += _ => _told.Add("resume");
        handler.Quit += _ => _told.Add("quit");
        return handler;
    }

    private void Press(string button)
    {
        Objects.Find(button)!.Get<UIButton>()!.OnButtonFire();
        _play.Step(3);
    }

    [Theory, InlineData("GoOn", "resume"), InlineData("Leave", "quit")]
    public void The_game_is_paused_until_the_menu_is_answered(string button, string answer)
    {
        Make("\"Quit/Menu\"");
        Press("Stop");
        Press("Stop");                                      // one menu is enough
        Assert.Single(Objects.FindActive<QuitMenu>());
        Press(button);
        Assert.Equal(["pause", answer], _told);
        Assert.Empty(Objects.FindActive<QuitMenu>());
    }

    [Fact]
    public void Without_a_menu_the_game_goes_on()
    {
        Make("null");
        Press("Stop");
        Assert.Equal(["pause", "resume"], _told);
    }
}
