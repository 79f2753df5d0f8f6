using Kestry.Debugging.Dashboard;
using Kestry.Saving;

namespace Kestry.Tests.DevTools;

public sealed class Sign : Component
{
    [Authored] private int _size = 3;

    [Authored] public string Words { get; set; } = "";

    public int Size => _size;
}

public sealed class DashboardElementTests : IDisposable
{
    private readonly Play _play = new();

    public DashboardElementTests()
    {
        SaveManager.PrewarmInstance();
        DashboardActivator.ActivateDashboard();
        _play.StepUntil(static () => Objects.Find("HomeTab(Clone)") is not null);
    }

    public void Dispose() => _play.Dispose();

    private IReadOnlyList<IContentElement> Show(string tab)
    {
        Objects.FindFirst<Dashboard>()!.LoadContent(tab);
        _play.Step(5);
        return (Dashboard.GetContent(tab) as IAutoLayoutContent)?.Elements ?? [];
    }

    [Theory, InlineData("Example Content"), InlineData("Example Content Elements")]
    public void Dashboard_tab_creates_a_control_for_each_of_its_elements(string tab)
    {
        var elements = Show(tab);
        Assert.Equal(["InputContentElement", "TextContentElement", "ButtonContentElement"], elements.Select(static element => element.GetType().Name));
        Assert.Equal(elements, elements.OrderBy(static element => element.CreatedObject!.Transform.SiblingIndex));
        Assert.All(elements, static element =>
        {
            var texts = element.CreatedObject!.AllInChildren<Text>().Select(static text => text.Value);
            Assert.Contains(element.GetType().Name, string.Concat(texts));
        });

        var events = new List<string>();
        var (input, button) = ((InputContentElement)elements[0], (ButtonContentElement)elements[2]);
        input.UpdateStatus += events.Add;
        button.OnClick += () => events.Add("click");
        _play.Hand.Tap(Play.PointOf(input.CreatedObject!));
        foreach (var letter in (string[])["a", "b"]) _play.Hand.Type(letter);
        _play.Hand.Tap(Play.PointOf(button.CreatedObject!));
        Assert.Equal(["a", "ab", "click"], events);
        var field = input.CreatedObject!.Need<InputField>();
        Show("Home");
        Assert.True(EngineObject.IsMissing(field));
    }

    [Fact]
    public void Button_that_is_loaded_again_no_longer_calls_its_old_handlers()
    {
        int clicks = 0;
        var button = (ButtonContentElement)Show("Example Content Elements")[2];
        var parent = button.CreatedObject!.Transform.Parent!;
        button.OnClick += () => clicks++;
        button.UnloadElement();
        button.LoadElement(parent);
        _play.Step(5);
        button.OnClick += () => clicks++;
        _play.Hand.Tap(Play.PointOf(button.CreatedObject!));
        Assert.Equal(1, clicks);
    }

    [Fact]
    public void Scene_object_editor_changes_the_strings_of_selected_component_types()
    {
        var sign = Objects.New("Sign").Add<Sign>();
        Assert.Empty(Show("Scene Object Editor"));
        Show("Home");
        SceneObjectTab.SelectTypes = static () => [typeof(Sign)];
        Assert.Single(Show("Scene Object Editor")).CreatedObject!.Need<InputField>().Value = "Open";
        Assert.Equal(("Open", 3), (sign.Words, sign.Size));
    }
}
