using Kestry.UI;

namespace Kestry.Tests.Frame.Widgets;

public sealed class ToggleTests
{
    [Fact]
    public void A_tap_turns_it_and_a_finger_that_leaves_does_not()
    {
        using var stage = new TestCanvas();
        var told = new List<string>();
        var toggle = stage.New<KUIToggle>("Toggle", 100, 100, 100, 100);
        toggle.Pressed += _ => told.Add("pressed");
        toggle.Released += _ => told.Add("released");
        toggle.ValueChanged += on => told.Add(on ? "on" : "off");
        stage.Play.Step();
        stage.Tap(toggle);
        stage.Hand.Drag(Play.PointOf(toggle.Object), new(400, 400));
        stage.Hand.Lift();
        Assert.Equal("pressed released on pressed", string.Join(" ", told));
    }

    /// <summary>Its toggles are added by code, or name it as their group, as they do in content.</summary>
    [Theory, InlineData(true), InlineData(false)]
    public void A_group_tells_once_for_each_choice(bool isAdded)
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
        var told = new List<string>();
        group.ActiveToggleChanged += toggle => told.Add(toggle?.Name ?? "none");
        toggles["A"].Value = true;
        toggles["B"].Value = true;
        toggles["B"].Value = false;                          // one is always on
        group.AllowAllOff = true;
        toggles["B"].Value = false;
        group.RemoveToggle(toggles["C"]);
        toggles["C"].Value = true;
        Assert.Equal("A B none", string.Join(" ", told));
    }

    [Fact]
    public void A_group_knows_what_was_on_before_it_came()
    {
        using var stage = new TestCanvas();
        var group = Objects.New("Group").Add<KUIToggleGroup>();
        group.AllowAllOff = true;
        var toggle = stage.New<KUIToggle>("A", 0, 0, 10, 10);
        toggle.Value = true;
        group.AddToggle(toggle);
        var told = new List<Toggle?>();
        group.ActiveToggleChanged += told.Add;
        toggle.Value = false;
        Assert.Equal([null], told);
    }

    [Fact]
    public void Who_is_on_and_comes_to_a_group_is_its_choice()
    {
        using var stage = new TestCanvas();
        var group = Objects.New("Group").Add<KUIToggleGroup>();
        var (first, added) = (stage.New<KUIToggle>("First", 0, 0, 10, 10), stage.New<KUIToggle>("Added", 0, 0, 10, 10));
        group.AddToggle(first);
        var told = new List<Toggle?>();
        group.ActiveToggleChanged += told.Add;
        first.Value = true;
        added.Value = true;
        group.AddToggle(added);
        Assert.Equal([added], group.ActiveToggles);
        Assert.Equal([first, added], told);

        group.Object.SetActive(false);
        foreach (var one in (Toggle[])[first, added]) one.Object.SetActive(false);
        foreach (var one in (Toggle[])[first, added]) one.Value = true;                     // the last wish counts, whatever was on before
        foreach (var one in (SceneObject[])[group.Object, added.Object, first.Object]) one.SetActive(true);
        Assert.Equal([added], group.ActiveToggles);
    }

    [Theory, InlineData(false, false), InlineData(true, false), InlineData(true, true)]
    public void A_toggle_button_that_is_on_looks_pressed_whatever_the_finger_does(bool on, bool isStyledAsleep)
    {
        using var content = new TestContent();
        using var stage = new TestCanvas();
        content.Write("test/Choice.template.json", """
            {"name": "Choice", "rect": {"SizeDelta": [100, 100]}, "components": [{"type": "Image"}, {"type": "KUIToggleButton", "Transition": "None"}]}
            """);
        content.Write("test/Style.asset.json", """{"type": "KUIStyleResource", "_toggleButtonColors": {"Pressed": "FF0000"}}""");
        stage.Canvas.Object.SetActive(!isStyledAsleep);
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
    public void A_toggle_button_without_a_style_has_the_colours_it_was_made_with()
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

    /// <summary>A screen wakes before what stands on it, and fills itself then.</summary>
    private sealed class Page : Component
    {
        public Action? Waking;

        protected override void OnWake() => Waking?.Invoke();
    }

    /// <summary>Content says that "Middle" is on.</summary>
    [Theory, InlineData("Small", true), InlineData("Large", true), InlineData("Small", false), InlineData("Large", false)]
    public void A_screen_may_bring_back_an_earlier_choice_and_hears_of_the_next_one(string earlier, bool isWaking)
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
        var told = new List<string?>();
        group.ActiveToggleChanged += size => told.Add(size?.Name);
        if (isWaking) page.Add<Page>().Waking = () => sizes[earlier].Value = true;
        page.SetActive(true);
        if (!isWaking) sizes[earlier].SetWithoutNotice(true);
        stage.Play.Step();
        Assert.Equal([sizes[earlier]], group.ActiveToggles);
        stage.Tap(sizes["Middle"]);
        Assert.Equal(["Middle"], told);
    }

    [Theory]
    [InlineData("ToggleButton", nameof(Toggle.Value))]
    [InlineData("ToggleButton", nameof(Toggle.Interactable))]
    [InlineData("Section", nameof(Toggle.Value))]
    public void What_a_screen_changes_as_it_wakes_looks_as_it_does_when_that_comes_later(string widget, string change)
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
            var toggle = Objects.Copy(Resources.Load<SceneObject>($"Interface/{widget}")!, page.Transform).InChildren<KUIToggle>(inactive: true)!;
            if (isEarly) page.Add<Page>().Waking = Change;
            page.SetActive(true);
            if (!isEarly) Change();
            return page;

            void Change()
            {
                if (change == nameof(Toggle.Value)) toggle.Value = true;
                else toggle.Interactable = false;
            }
        }

        static Color[] Colors(SceneObject page) => [.. page.AllInChildren<Graphic>().Select(static graphic => graphic.Color * graphic.Tint)];
    }

    /// <summary>Also while the game stands still.</summary>
    [Theory, InlineData(1), InlineData(0)]
    public void A_switch_begins_in_its_place_and_slides_later(float timeScale)
    {
        using var content = new TestContent().IncludeGameContent();
        using var stage = new TestCanvas();
        Clock.TimeScale = timeScale;
        var toggle = Objects.Copy(Resources.Load<KUIToggleSwitch>("Interface/Switch")!, stage.Canvas.Transform);
        float KnobAt() => ((LayoutRect)toggle.Transform.Find("Knob")!).AnchoredPosition.X;
        toggle.Value = true;
        stage.Play.Step();
        Assert.Equal(92 - 23, KnobAt(), 1f);
        toggle.Value = false;
        stage.Play.Step(3);
        Assert.InRange(KnobAt(), 24, 92 - 24);
        stage.Play.StepFor(0.3f);
        Assert.Equal(23, KnobAt(), 1f);
        toggle.SetWithoutNotice(true);
        Assert.Equal(92 - 23, KnobAt(), 1f);
    }

    [Theory, InlineData(1), InlineData(0)]
    public void A_section_opens_as_far_as_its_content_and_closes_again(float timeScale)
    {
        using var content = new TestContent().IncludeGameContent();
        using var stage = new TestCanvas();
        Clock.TimeScale = timeScale;
        var section = Objects.Copy(Resources.Load<SceneObject>("Interface/Section")!, stage.Canvas.Transform);
        var rows = section.Transform.Find("Part/Content")!;
        for (int i = 0; i < 3; i++) Objects.Copy(Resources.Load<SceneObject>("Interface/Toggle")!, rows);
        var part = section.InChildren<KUIExpandableLayoutElement>()!;
        var told = new List<string>();
        part.OpenStarted += () => told.Add("opening");
        part.Opened += () => told.Add("opened");
        part.Closed += () => told.Add("closed");
        stage.Play.Step();
        float closed = ((LayoutRect)section.Transform).Size.Y;

        stage.Tap(section.InChildren<KUIToggleButton>()!);
        stage.Play.StepFor(0.1f);
        Assert.False(part.IsOpen() || part.IsClosed());
        stage.Play.StepFor(0.3f);
        Assert.True(part.IsOpen());
        Assert.Equal(closed + 12 + 3 * 52 + 2 * 10 + 16, ((LayoutRect)section.Transform).Size.Y, 0.1f);
        Assert.True(rows.Object.ActiveInHierarchy);

        stage.Play.StepFor(0.3f);                           // or it would be a double click
        stage.Tap(section.InChildren<KUIToggleButton>()!);
        stage.Play.StepFor(0.4f);
        Assert.Equal((true, closed, false), (part.IsClosed(), ((LayoutRect)section.Transform).Size.Y, rows.Object.ActiveInHierarchy));
        Assert.Equal("opening opened closed", string.Join(" ", told));
    }

    [Fact]
    public void A_section_may_begin_open()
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
