using Kestry.UI;

namespace Kestry.Tests.UI.Widgets;

public sealed class UIElementTests
{
    private sealed class Element(string id, List<string> events) : IUIElement
    {
        public string ID => id;
        public event Action<IShowable>? Shown;
        public event Action<IHideable>? Hidden;

        public void Show()
        {
            events.Add("+" + id);
            Shown?.Invoke(this);
        }

        public void Hide()
        {
            events.Add("-" + id);
            Hidden?.Invoke(this);
        }
    }

    private const string Panel = """
        {"name": "Panel", "rect": {}, "components": [{"type": "UIElementBehaviour", "_id": "Panel" $TRANSITIONS}]}
        """;

    [Fact]
    public void UIService_ignores_the_case_of_IDs_and_can_hide_all_elements_except_some()
    {
        var events = new List<string>();
        var (map, tray, badge) = (new Element("Map", events), new Element("Tray", events), new Element("Badge", events));
        using var service = new UIService();
        foreach (var element in (Element[])[map, tray, map, badge]) service.Add(element);
        Assert.Same(map, service.Get("mAP"));
        Assert.Null(service.Get("Nothing"));
        service.ShowAll();
        service.HideAllExcept([tray, tray, new Element("Stranger", events)]);
        Assert.Equal("+Map +Tray +Map +Badge -Map -Badge", string.Join(" ", events));
        service.Remove(map);
        Assert.Same(map, service.Get("Map"));
    }

    [Fact]
    public void Destroyed_or_failing_elements_do_not_keep_others_from_being_hidden()
    {
        using var play = new Play();
        play.ExpectErrors();
        using var service = new UIService();
        var panels = Enumerable.Range(0, 3).Select(static i => Objects.New($"{i}").Add<UIElementBehaviour>()).ToArray();
        foreach (var panel in panels)
        {
            panel.ID = "Panel";
            service.Add(panel);
        }
        Objects.DestroyNow(panels[0].Object);
        panels[1].Hidden += static _ => throw new InvalidOperationException("on purpose");
        service.HideAll();
        Assert.False(panels[2].Object.ActiveSelf);
        Assert.Same(panels[1], service.Get("panel"));
    }

    [Theory]
    [InlineData("", "hidden -; shown +")]
    [InlineData(""", "_showTransition": "Rise" """, "shown hidden -; showing shown +")]
    [InlineData(""", "_hideTransition": "Fall" """, "hiding hidden +; hidden shown +")]
    [InlineData(""", "_showTransition": "Rise", "_hideTransition": "Fall" """, "shown hiding hidden +; hidden showing shown +")]
    public void Element_raises_its_events_in_order_with_and_without_transitions(string transitions, string expected)
    {
        using var content = new TestContent();
        using var play = new Play();
        content.Write("test/Panel.template.json", Panel.Replace("$TRANSITIONS", transitions));
        content.Write("test/Rise.asset.json", """{"type": "ScaleTransitionAsset", "_duration": 0.2, "_target": [1, 1, 1]}""");
        content.Write("test/Fall.asset.json", """{"type": "MoveTransitionAsset", "_duration": 0.2, "_target": [0, -500, 0], "_isRelative": true}""");
        var panel = Objects.Copy(Resources.Load<UIElementBehaviour>("Panel")!);
        var events = new List<string>();
        panel.Shown += _ => events.Add("shown");
        panel.Hidden += _ => events.Add("hidden");
        panel.ShowTransitionStarted += () => events.Add("showing");
        panel.HideTransitionStarted += () => events.Add("hiding");
        panel.Hide();
        play.StepFor(0.3f);
        events.Add(panel.Object.ActiveSelf ? "+;" : "-;");
        panel.Show();
        play.StepFor(0.3f);
        events.Add(panel.Object.ActiveSelf ? "+" : "-");
        Assert.Equal(expected, string.Join(" ", events));
    }

    [Theory]
    // The easing OutBack would overshoot, but the transition must not move past its target.
    [InlineData("MoveTransitionAsset", """, "_target": [100, 0, 0], "_easeType": "OutBack" """, 100, 1)]
    [InlineData("MoveTransitionAsset", """, "_target": [100, 0, 0], "_isRelative": true """, 130, 1)]
    [InlineData("ScaleTransitionAsset", """, "_target": [2, 2, 2]""", 30, 2)]
    [InlineData("PulseTransitionAsset", """, "_target": [2, 2, 2], "_pulseCount": 3, "_pulseInterval": 0.1""", 30, 1)]
    public void Transition_ends_at_its_target_and_raises_Stopped_once(string type, string fields, float x, float scale)
    {
        using var content = new TestContent();
        using var play = new Play();
        content.Write("test/Move.asset.json", $$"""{"type": "{{type}}", "_delay": 0.1, "_duration": 0.2 {{fields}}}""");
        var moved = (LayoutRect)Objects.New("Moved", layoutRectangle: true).Transform;
        moved.AnchoredPosition = new(30, 0);
        var transition = Resources.Load<TransitionAsset>("Move")!;
        transition.Subject = moved;
        var events = new List<string>();
        transition.Started += _ => events.Add("started");
        transition.Stopped += _ => events.Add("stopped");
        transition.StartTransition();
        float farthest = 0;
        for (int i = 0; i < 120; i++)
        {
            play.Step();
            farthest = Math.Max(farthest, moved.AnchoredPosition.X);
        }
        Assert.Equal((x, x, scale), (moved.AnchoredPosition.X, farthest, moved.LocalScale.X));
        Assert.Equal("started stopped", string.Join(" ", events));
    }

    [Fact]
    public void Endless_pulse_restores_the_original_scale_when_it_is_stopped()
    {
        using var content = new TestContent();
        using var play = new Play();
        content.Write("test/Pulse.asset.json", """{"type": "PulseTransitionAsset", "_duration": 0.2, "_target": [2, 2, 2], "_pulseCount": -1}""");
        var pulse = Resources.Load<TransitionAsset>("Pulse")!;
        var moved = Objects.New("Moved").Transform;
        pulse.Subject = moved;
        int stopped = 0;
        pulse.Stopped += _ => stopped++;
        pulse.StartTransition();
        play.StepFor(5);
        Assert.True(moved.LocalScale.X > 1.1f);
        pulse.StopTransition();
        Assert.Equal((1, 1), (moved.LocalScale.X, stopped));
    }
}
