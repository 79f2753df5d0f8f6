using Kestry.UI;

namespace Kestry.Tests.UI.Widgets;

public sealed class ToggleTests
{
    [Fact]
    public void Toggle_changes_with_a_tap_but_not_when_the_touch_leaves_it()
    {
        using var stage = new TestCanvas();
        var events = new List<string>();
        var toggle = stage.New<KUIToggle>("Toggle", 100, 100, 100, 100);
        toggle.Pressed += _ => events.Add("pressed");
        toggle.Released += _ => events.Add("released");
        toggle.ValueChanged += on => events.Add(on ? "on" : "off");
        stage.Play.Step();
        stage.Tap(toggle);
        stage.Hand.Drag(Play.PointOf(toggle.Object), new(400, 400));
        stage.Hand.Lift();
        Assert.Equal("pressed released on pressed", string.Join(" ", events));
    }

    /// <summary>
    /// Toggles are added to the group by a method call, or refer to it in their Group property, as they do in content.
    /// </summary>
    [Theory, InlineData(true), InlineData(false)]
    public void Toggle_group_raises_one_event_per_change(bool isAdded)
    {
        using var stage = new TestCanvas();
        var group = Objects.New("Group").Add<KUIToggleGroup>();
        var toggles = new Dictionary<string, KUIToggle>();
        foreach (var name in (string[])["A", "B", "C"])
        {
            toggles[name] = stage.New<KUIToggle>(name, 0, 0, 10, 10);
            if (isAdded) group.AddToggle(toggles[name]);
            else toggles[name].Group = group;
        }
        group.AddToggle(toggles["A"]);
        var events = new List<string>();
        group.ActiveToggleChanged += toggle => events.Add(toggle?.Name ?? "none");
        toggles["A"].Value = true;
        toggles["B"].Value = true;
        toggles["B"].Value = false;                          // ignored, because one toggle has to stay on
        group.AllowAllOff = true;
        toggles["B"].Value = false;
        group.RemoveToggle(toggles["C"]);
        toggles["C"].Value = true;
        Assert.Equal("A B none", string.Join(" ", events));
    }

    [Fact]
    public void Toggle_that_joined_its_group_while_on_reports_being_switched_off()
    {
        using var stage = new TestCanvas();
        var group = Objects.New("Group").Add<KUIToggleGroup>();
        group.AllowAllOff = true;
        var toggle = stage.New<KUIToggle>("A", 0, 0, 10, 10);
        toggle.Value = true;
        group.AddToggle(toggle);
        var events = new List<Toggle?>();
        group.ActiveToggleChanged += events.Add;
        toggle.Value = false;
        Assert.Equal([null], events);
    }

    [Fact]
    public void Toggle_that_is_on_when_it_joins_a_group_becomes_the_active_one()
    {
        using var stage = new TestCanvas();
        var group = Objects.New("Group").Add<KUIToggleGroup>();
        var (first, added) = (stage.New<KUIToggle>("First", 0, 0, 10, 10), stage.New<KUIToggle>("Added", 0, 0, 10, 10));
        group.AddToggle(first);
        var events = new List<Toggle?>();
        group.ActiveToggleChanged += events.Add;
        first.Value = true;
        added.Value = true;
        group.AddToggle(added);
        Assert.Equal([added], group.ActiveToggles);
        Assert.Equal([first, added], events);

        group.Object.SetActive(false);
        foreach (var part in (Toggle[])[first, added]) part.Object.SetActive(false);
        // The toggle that was switched on last stays on, whatever was on before.
        foreach (var part in (Toggle[])[first, added]) part.Value = true;
        foreach (var part in (SceneObject[])[group.Object, added.Object, first.Object]) part.SetActive(true);
        Assert.Equal([added], group.ActiveToggles);
    }

    [Theory, InlineData(false, false), InlineData(true, false), InlineData(true, true)]
    public void Toggle_button_that_is_on_looks_pressed_during_and_after_touches(bool on, bool isInactiveWhenStyled)
    {
        using var content = new TestContent();
        using var stage = new TestCanvas();
        content.Write("test/Choice.template.json", """
            {"name": "Choice", "rect": {"SizeDelta": [100, 100]}, "components": [{"type": "Image"}, {"type": "KUIToggleButton", "Transition": "None"}]}
            """);
        content.Write("test/Style.asset.json", """{"type": "KUIStyleResource", "_toggleButtonColors": {"Pressed": "FF0000"}}""");
        stage.Canvas.Object.SetActive(!isInactiveWhenStyled);
        var toggle = Objects.Copy(Resources.Load<KUIToggleButton>("Choice")!, stage.Canvas.Transform);
        toggle.Style = Resources.Load<KUIStyleResource>("Style");
        toggle.Value = on;
        stage.Canvas.Object.SetActive(true);
        stage.Play.StepFor(0.2f);
        var expected = on ? Color.Red : Color.White;
        Assert.Equal(expected, toggle.TargetGraphic!.Tint);
        stage.Hand.Drag(Play.PointOf(toggle.Object), new(10, 10));
        stage.Hand.Lift();
        stage.Play.StepFor(0.2f);
        Assert.Equal(expected, toggle.TargetGraphic.Tint);
    }

    [Fact]
    public void Toggle_button_without_a_style_uses_its_own_colours()
    {
        using var content = new TestContent().IncludeGameContent();
        using var stage = new TestCanvas();
        content.Write("test/Choice.template.json", """
            {"name": "Choice", "rect": {"SizeDelta": [100, 100]}, "components": [{"type": "KUIToggleButton", "_text": "#Label", "_textColors": {"Normal": "00FF00", "Pressed": "FF0000"}}],
             "children": [{"name": "Label", "rect": {}, "components": [{"type": "KUIText"}]}]}
            """);
        var toggle = Objects.Copy(Resources.Load<KUIToggleButton>("Choice")!, stage.Canvas.Transform);
        stage.Play.StepFor(0.2f);
        var label = toggle.Object.InChildren<KUIText>()!;
        Assert.Equal(new Color(0, 1, 0), label.Tint);
        toggle.Value = true;
        stage.Play.StepFor(0.2f);
        Assert.Equal(Color.Red, label.Tint);
        toggle.SetWithoutNotice(false);
        stage.Play.StepFor(0.2f);
        Assert.Equal(new Color(0, 1, 0), label.Tint);
    }

    /// <summary>
    /// A view that changes its widgets in <c>OnWake</c>, before the widgets' own <c>OnWake</c> is called.
    /// </summary>
    private sealed class TestView : Component
    {
        public Action? WakeAction;

        protected override void OnWake() => WakeAction?.Invoke();
    }

    /// <summary>At the start, the toggle "Middle" is on.</summary>
    [Theory, InlineData("Small", true), InlineData("Large", true), InlineData("Small", false), InlineData("Large", false)]
    public void Restoring_a_toggle_selection_raises_no_event_but_the_next_tap_does(string restored, bool isSetInOnWake)
    {
        using var stage = new TestCanvas();
        var page = Objects.New("Page", stage.Canvas.Transform, layoutRectangle: true);
        page.SetActive(false);
        var group = page.Add<KUIToggleGroup>();
        var sizes = new Dictionary<string, KUIToggle>();
        foreach (var name in (string[])["Small", "Middle", "Large"])
        {
            sizes[name] = stage.New<KUIToggle>(name, 100 * sizes.Count, 0, 80, 80, page.Transform);
            (sizes[name].Group, sizes[name].Value) = (group, name == "Middle");
        }
        var events = new List<string?>();
        group.ActiveToggleChanged += size => events.Add(size?.Name);
        if (isSetInOnWake) page.Add<TestView>().WakeAction = () => sizes[restored].Value = true;
        page.SetActive(true);
        if (!isSetInOnWake) sizes[restored].SetWithoutNotice(true);
        stage.Play.Step();
        Assert.Equal([sizes[restored]], group.ActiveToggles);
        stage.Tap(sizes["Middle"]);
        Assert.Equal(["Middle"], events);
    }

    [Theory]
    [InlineData("ToggleButton", nameof(Toggle.Value))]
    [InlineData("ToggleButton", nameof(Toggle.Interactable))]
    [InlineData("Section", nameof(Toggle.Value))]
    public void Toggle_changed_in_OnWake_looks_like_one_changed_later(string widget, string change)
    {
        using var content = new TestContent().IncludeGameContent();
        using var stage = new TestCanvas();
        var (early, late) = (Show(isEarly: true), Show(isEarly: false));
        stage.Play.StepFor(0.2f);
        Assert.Equal(Colors(late), Colors(early));

        SceneObject Show(bool isEarly)
        {
            var page = Objects.New("Page", stage.Canvas.Transform, layoutRectangle: true);
            page.SetActive(false);
            var template = Resources.Load<SceneObject>($"Interface/{widget}")!;
            var toggle = Objects.Copy(template, page.Transform).InChildren<KUIToggle>(inactive: true)!;
            if (isEarly) page.Add<TestView>().WakeAction = Change;
            page.SetActive(true);
            if (!isEarly) Change();
            return page;

            void Change()
            {
                if (change == nameof(Toggle.Value)) toggle.Value = true;
                else toggle.Interactable = false;
            }
        }

        static Color[] Colors(SceneObject page) =>
            [.. page.AllInChildren<Graphic>().Select(static graphic => graphic.Color * graphic.Tint)];
    }

    /// <summary>Also works while the game is paused.</summary>
    [Theory, InlineData(1), InlineData(0)]
    public void Toggle_switch_shows_its_initial_value_immediately_and_animates_changes(float timeScale)
    {
        using var content = new TestContent().IncludeGameContent();
        using var stage = new TestCanvas();
        Clock.TimeScale = timeScale;
        var toggle = Objects.Copy(Resources.Load<KUIToggleSwitch>("Interface/Switch")!, stage.Canvas.Transform);
        float GetKnobPosition() => ((LayoutRect)toggle.Transform.Find("Knob")!).AnchoredPosition.X;
        toggle.Value = true;
        stage.Play.Step();
        Assert.Equal(92 - 23, GetKnobPosition(), 1f);
        toggle.Value = false;
        stage.Play.Step(3);
        Assert.InRange(GetKnobPosition(), 24, 92 - 24);
        stage.Play.StepFor(0.3f);
        Assert.Equal(23, GetKnobPosition(), 1f);
        toggle.SetWithoutNotice(true);
        Assert.Equal(92 - 23, GetKnobPosition(), 1f);
    }

    [Theory, InlineData(1), InlineData(0)]
    public void Expandable_section_grows_to_the_height_of_its_content_and_collapses(float timeScale)
    {
        using var content = new TestContent().IncludeGameContent();
        using var stage = new TestCanvas();
        Clock.TimeScale = timeScale;
        var section = Objects.Copy(Resources.Load<SceneObject>("Interface/Section")!, stage.Canvas.Transform);
        var rows = section.Transform.Find("Part/Content")!;
        for (int i = 0; i < 3; i++) Objects.Copy(Resources.Load<SceneObject>("Interface/Toggle")!, rows);
        var part = section.InChildren<KUIExpandableLayoutElement>()!;
        var events = new List<string>();
        part.OpenStarted += () => events.Add("opening");
        part.Opened += () => events.Add("opened");
        part.Closed += () => events.Add("closed");
        stage.Play.Step();
        float closed = ((LayoutRect)section.Transform).Size.Y;

        stage.Tap(section.InChildren<KUIToggleButton>()!);
        stage.Play.StepFor(0.1f);
        Assert.False(part.IsOpen() || part.IsClosed());
        stage.Play.StepFor(0.3f);
        Assert.True(part.IsOpen());
        Assert.Equal(closed + 12 + 3 * 52 + 2 * 10 + 16, ((LayoutRect)section.Transform).Size.Y, 0.1f);
        Assert.True(rows.Object.ActiveInHierarchy);

        stage.Play.StepFor(0.3f);                           // otherwise this would be a double click
        stage.Tap(section.InChildren<KUIToggleButton>()!);
        stage.Play.StepFor(0.4f);
        Assert.Equal(
            (true, closed, false),
            (part.IsClosed(), ((LayoutRect)section.Transform).Size.Y, rows.Object.ActiveInHierarchy));
        Assert.Equal("opening opened closed", string.Join(" ", events));
    }

    [Fact]
    public void Expandable_section_can_be_open_initially()
    {
        using var content = new TestContent().IncludeGameContent();
        using var stage = new TestCanvas();
        content.Write("test/First.template.json", """{"name": "First", "template": "Interface/Section", "set": {"Heading:KUIToggleButton": {"Value": true}}}""");
        var section = Objects.Copy(Resources.Load<SceneObject>("First")!, stage.Canvas.Transform);
        Objects.Copy(Resources.Load<SceneObject>("Interface/Toggle")!, section.Transform.Find("Part/Content")!);
        stage.Play.StepFor(0.4f);
        Assert.True(section.InChildren<KUIExpandableLayoutElement>()!.IsOpen());
    }
}
