namespace Engine.Tests;

public sealed class ControlTests
{
    private static ScrollRect View(TestCanvas stage, ScrollMovement movement = ScrollMovement.Elastic)
    {
        var view = stage.New<ScrollRect>("View", 100, 100, 300, 300);
        view.Object.Add<RectMask>();
        view.Content = stage.New<Image>("Content", 0, -700, 300, 1000, view.Transform).Rect;
        (view.Horizontal, view.Movement) = (false, movement);
        return view;
    }

    [Fact]
    public void Content_follows_the_finger_runs_on_and_comes_to_rest()
    {
        using var stage = new TestCanvas();
        var view = View(stage);
        var told = new List<Vector2>();
        view.Changed.Add(told.Add);
        stage.Play.Step();
        Assert.Equal(1, view.VerticalNormalized, 3);                       // its upper end

        float before = view.Content!.AnchoredPosition.Y;
        stage.Hand.Drag(new(200, 150), new(200, 250), frames: 10);           // the first step only begins the drag
        Assert.Equal(before + 90, view.Content.AnchoredPosition.Y, 2);
        stage.Hand.Lift();
        Assert.True(view.Velocity.Y > 100);
        stage.Play.StepFor(0.5f);
        Assert.True(view.Content.AnchoredPosition.Y > before + 120);
        stage.Play.StepUntil(() => view.Velocity == Vector2.Zero, seconds: 10);
        Assert.Equal(view.NormalizedPosition, told[^1]);
    }

    [Theory]
    [InlineData(ScrollMovement.Clamped, 0, 0)]
    [InlineData(ScrollMovement.Elastic, 20, 100)]
    [InlineData(ScrollMovement.Unrestricted, 160, 160)]
    public void An_end_stops_yields_or_lets_pass(ScrollMovement movement, float least, float most)
    {
        using var stage = new TestCanvas();
        var view = View(stage, movement);
        float end = view.Content!.AnchoredPosition.Y;
        view.Inertia = false;
        stage.Hand.Drag(new(200, 350), new(200, 150));
        Assert.InRange(end - view.Content.AnchoredPosition.Y, least - 0.01f, most + 0.01f);
        stage.Hand.Lift();
        stage.Play.StepFor(1);
        view.Content.PunchPosition(new(0, 40, 0), 0.5f);
        view.Content.PunchScale(new(0.1f), 0.5f);
        stage.Play.StepFor(1);
        Assert.Equal(movement == ScrollMovement.Unrestricted ? end - 160 : end, view.Content.AnchoredPosition.Y, 1);
    }

    [Fact]
    public void A_position_is_set_at_once_and_the_wheel_turns_on_from_there()
    {
        using var stage = new TestCanvas();
        var view = View(stage);
        view.VerticalNormalized = 0.25f;
        Assert.Equal(0.25f, view.VerticalNormalized, 4);
        Assert.Equal(-0.25f * 700, view.ContentBounds.Min.Y - view.Transform.ToLocal(view.Transform.Position).Y, 1);
        stage.Hand.Mouse(new(200, 200));
        stage.Hand.Mouse(new(200, 200), scroll: -1);
        Assert.True(view.VerticalNormalized < 0.25f);

        view.Content!.SetSize(1, 200);                                      // it all fits now
        var place = view.Content.AnchoredPosition;
        view.VerticalNormalized = 1;
        Assert.Equal(place, view.Content.AnchoredPosition);
    }

    [Fact]
    public void Who_fills_a_list_can_say_at_once_where_it_begins()
    {
        using var stage = new TestCanvas();
        var view = View(stage);
        view.Content!.Object.Add<VerticalLayoutGroup>();
        view.Content.Object.Add<ContentSizeFitter>().VerticalFit = Fit.PreferredSize;
        stage.Play.Step();
        for (int i = 0; i < 10; i++) stage.New<Image>("Row", 0, 0, 300, 0, view.Content).Object.Add<LayoutElement>().PreferredHeight = 100;
        view.VerticalNormalized = 0.4f;
        stage.Play.Step(2);
        Assert.Equal(0.4f, view.VerticalNormalized, 3);
    }

    [Fact]
    public void A_bar_and_its_view_lead_each_other_and_beyond_the_ends_nothing_is_told()
    {
        using var stage = new TestCanvas();
        var view = View(stage);
        var bar = stage.New<Scrollbar>("Bar", 420, 100, 20, 300);
        bar.HandleRect = stage.New<Image>("Handle", 0, 0, 0, 0, bar.Transform).Rect;
        view.VerticalScrollbar = bar;
        view.Enabled = false;
        view.Enabled = true;                                                // it listens from then on
        var told = new List<float>();
        bar.Changed.Add(told.Add);
        stage.Play.Step();
        Assert.Equal((1, 0.3f), (bar.Value, bar.Size));

        stage.Hand.Drag(new(430, 390), new(430, 285));                       // half of the way that the handle has
        Assert.Equal(0.5f, bar.Value, 2);
        Assert.Equal(0.5f, view.VerticalNormalized, 2);
        stage.Hand.Move(new(430, -500));
        int count = told.Count;
        stage.Hand.Move(new(430, -600));
        bar.Value = -3;
        Assert.Equal((0, count), (bar.Value, told.Count));
    }

    [Fact]
    public void A_slider_follows_its_knob_and_keeps_its_value_from_nonsense()
    {
        using var stage = new TestCanvas();
        var slider = stage.New<Slider>("Slider", 100, 100, 200, 40);
        var knob = stage.New<Image>("Knob", 0, 0, 40, 40, slider.Transform).Rect;
        knob.Pivot = new(0.5f, 0);
        (slider.HandleRect, slider.MaxValue) = (knob, 10);
        var told = new List<float>();
        slider.Changed.Add(told.Add);
        slider.Value = 5;
        Assert.Equal(200, knob.Position.X, 3);
        stage.Hand.Press(new(210, 120));                                    // takes the knob beside its middle: it must not jump
        Assert.Equal(5, slider.Value);
        stage.Hand.Move(new(250, 120));
        Assert.Equal(7, slider.Value, 3);
        stage.Hand.Move(new(900, 300));
        Assert.Equal(10, slider.Value);
        stage.Hand.Lift();
        slider.Value = float.NaN;
        slider.SetWithoutNotice(1);
        Assert.Equal([5, 7, 10], told.Select(value => MathF.Round(value)));
        Assert.Equal(1, slider.Value);
    }

    [Fact]
    public void Of_a_group_of_toggles_exactly_one_is_on()
    {
        using var stage = new TestCanvas();
        var group = Objects.New("Group").Add<ToggleGroup>();
        Toggle[] toggles = [.. Enumerable.Range(0, 3).Select(i => stage.New<Toggle>($"Toggle {i}", 100 + i * 100, 100, 80, 80))];
        foreach (var toggle in toggles) toggle.Group = group;
        var told = new List<string>();
        foreach (var toggle in toggles) toggle.Changed.Add(on => told.Add($"{toggle.Name[^1]}{(on ? '+' : '-')}"));
        stage.Hand.Tap(new(140, 140));
        stage.Play.StepFor(1);
        stage.Hand.Tap(new(140, 140));                                      // may not go off
        stage.Hand.Tap(new(240, 140));
        Assert.Equal(["0+", "0-", "1+"], told);
        Assert.Equal([toggles[1]], group.ActiveToggles);
        group.AllowAllOff = true;
        stage.Play.StepFor(1);
        stage.Hand.Tap(new(240, 140));
        Assert.False(group.AnyOn);
        toggles[2].SetWithoutNotice(true);
        Assert.Equal("1-", told[^1]);
    }

    [Fact]
    public void A_field_is_written_into_until_something_else_is_touched()
    {
        using var stage = new TestCanvas();
        var field = stage.New<InputField>("Field", 100, 100, 300, 40);
        field.TextComponent = stage.New<Text>("Text", 10, 0, 280, 40, field.Transform);
        var hint = stage.New<Text>("Hint", 10, 0, 280, 40, field.Transform);
        (field.Placeholder, field.CharacterLimit) = (hint, 8);
        var (changed, ended) = (new List<string>(), new List<string>());
        field.Changed.Add(changed.Add);
        field.EndEdit.Add(ended.Add);
        stage.Hand.Type("lost");
        stage.Hand.Tap(new(150, 120));
        stage.Hand.Type("Tansi");
        stage.Hand.PressKey(Key.Backspace);
        stage.Hand.Type("y 123456");
        stage.Hand.PressKey(Key.Home);
        stage.Hand.PressKey(Key.Delete);
        stage.Hand.Type("T");
        Assert.Equal(("Tansy 12", "Tansy 12", false), (field.Value, field.TextComponent.Value, hint.Enabled));
        Assert.Empty(ended);
        stage.Hand.Tap(new(600, 600));
        Assert.Equal(["Tansy 12"], ended);
        stage.Hand.Type("lost");
        Assert.Equal("Tansy 12", changed[^1]);
        Assert.Contains("ansy 12", changed);
    }

    [Fact]
    public void A_list_of_options_opens_over_everything_and_closes_by_a_choice_or_a_tap_beside_it()
    {
        using var stage = new TestCanvas();
        var dropdown = stage.New<Dropdown>("Language", 100, 400, 200, 40);
        dropdown.CaptionText = stage.New<Text>("Caption", 0, 0, 200, 40, dropdown.Transform);
        dropdown.Options = [new() { Text = "English" }, new() { Text = "Deutsch" }, new() { Text = "日本語" }];
        var template = stage.New<VerticalLayoutGroup>("List", 0, -150, 200, 150, dropdown.Transform);
        var item = stage.New<Toggle>("Item", 0, 0, 200, 50, template.Transform);
        item.Object.Add<LayoutElement>().PreferredHeight = 50;
        stage.New<Text>("Label", 0, 0, 200, 50, item.Transform).ReceivesRays = false;
        template.Object.SetActive(false);
        dropdown.Template = (LayoutRect)template.Transform;
        stage.New<Image>("Later sibling", 0, 0, 1280, 350);
        int told = -1;
        dropdown.Changed.Add(value => told = value);
        Assert.Equal("English", dropdown.CaptionText.Value);

        stage.Hand.Tap(new(150, 420));
        Assert.True(dropdown.IsOpen);
        stage.Hand.Tap(new(150, 325));
        Assert.Equal((1, 1, "Deutsch", false), (told, dropdown.Value, dropdown.CaptionText.Value, dropdown.IsOpen));

        stage.Hand.Tap(new(150, 420));
        stage.Hand.Tap(new(900, 600));
        Assert.Equal((1, false), (dropdown.Value, dropdown.IsOpen));

        dropdown.Value = 2;
        Assert.Equal(2, Objects.Copy(dropdown).Value);
        dropdown.Options = [];
        dropdown.Options = [new() { Text = "English" }, new() { Text = "Deutsch" }];
        Assert.Equal((1, "Deutsch"), (dropdown.Value, dropdown.CaptionText.Value));
    }

    [Fact]
    public void Arrow_keys_lead_to_the_nearest_control_that_way()
    {
        using var stage = new TestCanvas();
        var (a, b, c) = (stage.New<Button>("A", 100, 500, 80, 40), stage.New<Button>("B", 300, 510, 80, 40), stage.New<Button>("C", 110, 300, 80, 40));
        int pressed = 0;
        c.Click.Add(() => pressed++);
        stage.Hand.PressKey(Key.Down);
        Assert.Null(stage.System.Selected);                                 // nothing is selected by itself
        a.Select();
        stage.Hand.PressKey(Key.Right);
        Assert.Same(b.Object, stage.System.Selected);
        stage.Hand.PressKey(Key.Left);
        stage.Hand.PressKey(Key.Down);
        stage.Hand.PressKey(Key.Enter);
        Assert.Equal(1, pressed);
        c.Navigation = new() { Mode = NavigationMode.Explicit, Up = b };
        stage.Hand.PressKey(Key.Up);
        Assert.Same(b.Object, stage.System.Selected);
    }

    [Fact]
    public void A_group_that_is_switched_off_disables_what_is_in_it_at_once()
    {
        using var stage = new TestCanvas();
        var panel = stage.New<CanvasGroup>("Panel", 0, 0, 600, 600);
        var button = stage.New<Button>("Button", 100, 100, 100, 100, panel.Transform);
        int pressed = 0;
        button.Click.Add(() => pressed++);
        panel.Interactable = false;
        Assert.False(button.IsInteractable());
        stage.Hand.Tap(new(150, 150));
        stage.Play.StepFor(0.2f);
        Assert.Equal(button.Colors.Disabled, button.TargetGraphic!.Tint);
        panel.Interactable = true;
        stage.Hand.Tap(new(150, 150));
        Assert.Equal(1, pressed);
    }
}
