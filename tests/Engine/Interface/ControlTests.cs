namespace Engine.Tests;

public sealed class ControlTests
{
    private static ScrollRect NewScrollRect(TestCanvas ui, ScrollMovement movement = ScrollMovement.Elastic)
    {
        var view = ui.New<ScrollRect>("View", 100, 100, 300, 300);
        view.Object.Add<RectMask>();
        view.Content = ui.New<Image>("Content", 0, -700, 300, 1000, view.Transform).Rect;
        (view.Horizontal, view.Movement) = (false, movement);
        return view;
    }

    [Fact]
    public void Scroll_content_follows_a_drag_and_then_slows_down()
    {
        using var ui = new TestCanvas();
        var view = NewScrollRect(ui);
        var events = new List<Vector2>();
        view.Changed.Add(events.Add);
        ui.Play.Step();
        Assert.Equal(1, view.VerticalNormalized, 3);                       // scrolled to the top

        float before = view.Content!.AnchoredPosition.Y;
        ui.Hand.Drag(new(200, 150), new(200, 250), frames: 10);
        Assert.Equal(before + 100, view.Content.AnchoredPosition.Y, 2);
        ui.Hand.Lift();
        Assert.True(view.Velocity.Y > 100);
        ui.Play.StepFor(0.5f);
        Assert.True(view.Content.AnchoredPosition.Y > before + 120);
        ui.Play.StepUntil(() => view.Velocity == Vector2.Zero, seconds: 10);
        Assert.Equal(view.NormalizedPosition, events[^1]);
    }

    /// <summary>On a slow computer, a quick swipe only lasts for a few frames.</summary>
    /// <remarks>Small steps don't count until they exceed the drag threshold.</remarks>
    [Theory, InlineData(1, 200), InlineData(2, 200), InlineData(20, 200), InlineData(100, 192)]
    public void Scroll_content_follows_a_whole_swipe_at_any_frame_rate_without_a_jump(int frames, float distance)
    {
        using var ui = new TestCanvas();
        var view = NewScrollRect(ui);
        ui.Play.Step();
        float before = view.Content!.AnchoredPosition.Y, longestStep = 0;
        ui.Hand.Press(new(200, 150));
        for (int i = 1; i <= frames; i++)
        {
            float last = view.Content.AnchoredPosition.Y;
            ui.Hand.Move(new(200, 150 + 200f * i / frames));
            longestStep = Math.Max(longestStep, view.Content.AnchoredPosition.Y - last);
        }
        Assert.Equal(before + distance, view.Content.AnchoredPosition.Y, 2);
        Assert.Equal(200f / frames, longestStep, 2);
    }

    [Theory]
    [InlineData(ScrollMovement.Clamped, 0, 0)]
    [InlineData(ScrollMovement.Elastic, 20, 100)]
    [InlineData(ScrollMovement.Unrestricted, 200, 200)]
    public void ScrollMovement_limits_how_far_a_list_can_be_dragged_beyond_its_end(
        ScrollMovement movement,
        float min,
        float max)
    {
        using var ui = new TestCanvas();
        var view = NewScrollRect(ui, movement);
        float end = view.Content!.AnchoredPosition.Y;
        view.Inertia = false;
        ui.Hand.Drag(new(200, 350), new(200, 150));
        Assert.InRange(end - view.Content.AnchoredPosition.Y, min - 0.01f, max + 0.01f);
        ui.Hand.Lift();
        ui.Play.StepFor(1);
        view.Content.PunchPosition(new(0, 40, 0), 0.5f);
        view.Content.PunchScale(new(0.1f), 0.5f);
        ui.Play.StepFor(1);
        Assert.Equal(movement == ScrollMovement.Unrestricted ? end - 200 : end, view.Content.AnchoredPosition.Y, 1);
    }

    /// <summary>For example, a tray that closes while the player scrolls it.</summary>
    [Fact]
    public void List_that_was_hidden_during_a_drag_can_be_scrolled_again()
    {
        using var ui = new TestCanvas();
        var view = NewScrollRect(ui);
        ui.Hand.Drag(new(200, 150), new(200, 250));
        view.Object.SetActive(false);
        ui.Hand.Lift();
        ui.Play.StepFor(0.2f);
        view.Object.SetActive(true);
        float before = view.Content!.AnchoredPosition.Y;
        ui.Hand.Drag(new(200, 150), new(200, 250));
        Assert.True(view.Content.AnchoredPosition.Y > before + 50);
    }

    [Fact]
    public void Mouse_wheel_scrolls_on_from_a_position_set_by_code()
    {
        using var ui = new TestCanvas();
        var view = NewScrollRect(ui);
        view.VerticalNormalized = 0.25f;
        Assert.Equal(0.25f, view.VerticalNormalized, 4);
        Assert.Equal(-0.25f * 700, view.ContentBounds.Min.Y - view.Transform.ToLocal(view.Transform.Position).Y, 1);
        ui.Hand.Mouse(new(200, 200));
        ui.Hand.Mouse(new(200, 200), scroll: -1);
        Assert.True(view.VerticalNormalized < 0.25f);

        view.Content!.SetSize(1, 200);                                      // everything fits into the view now
        var position = view.Content.AnchoredPosition;
        view.VerticalNormalized = 1;
        Assert.Equal(position, view.Content.AnchoredPosition);
    }

    [Fact]
    public void Scroll_position_can_be_set_right_after_adding_rows()
    {
        using var ui = new TestCanvas();
        var view = NewScrollRect(ui);
        view.Content!.Object.Add<VerticalLayoutGroup>();
        view.Content.Object.Add<ContentSizeFitter>().VerticalFit = Fit.PreferredSize;
        ui.Play.Step();
        for (int i = 0; i < 10; i++)
        {
            var row = ui.New<Image>("Row", 0, 0, 300, 0, view.Content);
            row.Object.Add<LayoutElement>().PreferredHeight = 100;
        }
        view.VerticalNormalized = 0.4f;
        ui.Play.Step(2);
        Assert.Equal(0.4f, view.VerticalNormalized, 3);
    }

    [Fact]
    public void Scrollbar_and_ScrollRect_follow_each_other_and_raise_no_events_beyond_the_ends()
    {
        using var ui = new TestCanvas();
        var view = NewScrollRect(ui);
        var scrollbar = ui.New<Scrollbar>("Bar", 420, 100, 20, 300);
        scrollbar.HandleRect = ui.New<Image>("Handle", 0, 0, 0, 0, scrollbar.Transform).Rect;
        view.VerticalScrollbar = scrollbar;
        view.Enabled = false;
        view.Enabled = true;                                                // subscribes to the scrollbar
        var events = new List<float>();
        scrollbar.Changed.Add(events.Add);
        ui.Play.Step();
        Assert.Equal((1, 0.3f), (scrollbar.Value, scrollbar.Size));

        // This is half of the distance that the handle can move.
        ui.Hand.Drag(new(430, 390), new(430, 285));
        Assert.Equal(0.5f, scrollbar.Value, 2);
        Assert.Equal(0.5f, view.VerticalNormalized, 2);
        ui.Hand.Move(new(430, -500));
        int count = events.Count;
        ui.Hand.Move(new(430, -600));
        scrollbar.Value = -3;
        Assert.Equal((0, count), (scrollbar.Value, events.Count));
    }

    [Fact]
    public void Slider_follows_its_handle_and_ignores_NaN()
    {
        using var ui = new TestCanvas();
        var slider = ui.New<Slider>("Slider", 100, 100, 200, 40);
        var handle = ui.New<Image>("Knob", 0, 0, 40, 40, slider.Transform).Rect;
        handle.Pivot = new(0.5f, 0);
        (slider.HandleRect, slider.MaxValue) = (handle, 10);
        var events = new List<float>();
        slider.Changed.Add(events.Add);
        slider.Value = 5;
        Assert.Equal(200, handle.Position.X, 3);
        // Pressing the handle beside its centre must not move it.
        ui.Hand.Press(new(210, 120));
        Assert.Equal(5, slider.Value);
        ui.Hand.Move(new(250, 120));
        Assert.Equal(7, slider.Value, 3);
        ui.Hand.Move(new(900, 300));
        Assert.Equal(10, slider.Value);
        ui.Hand.Lift();
        slider.Value = float.NaN;
        slider.SetWithoutNotice(1);
        Assert.Equal([5, 7, 10], events.Select(value => MathF.Round(value)));
        Assert.Equal(1, slider.Value);
    }

    [Fact]
    public void ToggleGroup_keeps_exactly_one_toggle_on()
    {
        using var ui = new TestCanvas();
        var group = Objects.New("Group").Add<ToggleGroup>();
        Toggle[] toggles = [.. Enumerable.Range(0, 3).Select(i => ui.New<Toggle>($"Toggle {i}", 100 + i * 100, 100, 80, 80))];
        foreach (var toggle in toggles) toggle.Group = group;
        var events = new List<string>();
        foreach (var toggle in toggles) toggle.Changed.Add(on => events.Add($"{toggle.Name[^1]}{(on ? '+' : '-')}"));
        ui.Hand.Tap(new(140, 140));
        ui.Play.StepFor(1);
        ui.Hand.Tap(new(140, 140));                                         // must not turn the toggle off
        ui.Hand.Tap(new(240, 140));
        Assert.Equal(["0+", "0-", "1+"], events);
        Assert.Equal([toggles[1]], group.ActiveToggles);
        group.AllowAllOff = true;
        ui.Play.StepFor(1);
        ui.Hand.Tap(new(240, 140));
        Assert.False(group.AnyOn);
        toggles[2].SetWithoutNotice(true);
        Assert.Equal("1-", events[^1]);
    }

    [Fact]
    public void InputField_receives_keys_until_something_else_is_touched()
    {
        using var ui = new TestCanvas();
        var field = ui.New<InputField>("Field", 100, 100, 300, 40);
        field.TextComponent = ui.New<Text>("Text", 10, 0, 280, 40, field.Transform);
        var hint = ui.New<Text>("Hint", 10, 0, 280, 40, field.Transform);
        (field.Placeholder, field.CharacterLimit) = (hint, 8);
        var (changed, ended) = (new List<string>(), new List<string>());
        field.Changed.Add(changed.Add);
        field.EndEdit.Add(ended.Add);
        ui.Hand.Type("lost");
        ui.Hand.Tap(new(150, 120));
        ui.Hand.Type("Tansi");
        ui.Hand.PressKey(Key.Backspace);
        ui.Hand.Type("y 123456");
        ui.Hand.PressKey(Key.Home);
        ui.Hand.PressKey(Key.Delete);
        ui.Hand.Type("T");
        Assert.Equal(("Tansy 12", "Tansy 12", false), (field.Value, field.TextComponent.Value, hint.Enabled));
        Assert.Empty(ended);
        ui.Hand.Tap(new(600, 600));
        Assert.Equal(["Tansy 12"], ended);
        Assert.Null(Input.Devices.TextField);               // otherwise, digits would no longer reach an age gate
        ui.Hand.Type("lost");
        Assert.Equal("Tansy 12", changed[^1]);
        Assert.Contains("ansy 12", changed);
    }

    [Fact]
    public void Dropdown_opens_above_everything_and_closes_after_a_choice_or_a_tap_outside()
    {
        using var ui = new TestCanvas();
        var dropdown = ui.New<Dropdown>("Language", 100, 400, 200, 40);
        dropdown.CaptionText = ui.New<Text>("Caption", 0, 0, 200, 40, dropdown.Transform);
        dropdown.Options = [new() { Text = "English" }, new() { Text = "Deutsch" }, new() { Text = "日本語" }];
        var template = ui.New<VerticalLayoutGroup>("List", 0, -150, 200, 150, dropdown.Transform);
        var item = ui.New<Toggle>("Item", 0, 0, 200, 50, template.Transform);
        item.Object.Add<LayoutElement>().PreferredHeight = 50;
        ui.New<Text>("Label", 0, 0, 200, 50, item.Transform).ReceivesRays = false;
        template.Object.SetActive(false);
        dropdown.Template = (LayoutRect)template.Transform;
        ui.New<Image>("Later sibling", 0, 0, 1280, 350);
        int selected = -1;
        dropdown.Changed.Add(value => selected = value);
        Assert.Equal("English", dropdown.CaptionText.Value);

        ui.Hand.Tap(new(150, 420));
        Assert.True(dropdown.IsOpen);
        ui.Hand.Tap(new(150, 325));
        Assert.Equal((1, 1, "Deutsch", false), (selected, dropdown.Value, dropdown.CaptionText.Value, dropdown.IsOpen));

        ui.Hand.Tap(new(150, 420));
        ui.Hand.Tap(new(900, 600));
        Assert.Equal((1, false), (dropdown.Value, dropdown.IsOpen));

        dropdown.Value = 2;
        Assert.Equal(2, Objects.Copy(dropdown).Value);
        dropdown.Options = [];
        dropdown.Options = [new() { Text = "English" }, new() { Text = "Deutsch" }];
        Assert.Equal((1, "Deutsch"), (dropdown.Value, dropdown.CaptionText.Value));
    }

    [Fact]
    public void Arrow_keys_select_the_nearest_control_in_their_direction()
    {
        using var ui = new TestCanvas();
        var a = ui.New<Button>("A", 100, 500, 80, 40);
        var b = ui.New<Button>("B", 300, 510, 80, 40);
        var c = ui.New<Button>("C", 110, 300, 80, 40);
        int pressed = 0;
        c.Click.Add(() => pressed++);
        ui.Hand.PressKey(Key.Down);
        Assert.Null(ui.System.Selected);                                    // nothing is selected at the start
        a.Select();
        ui.Hand.PressKey(Key.Right);
        Assert.Same(b.Object, ui.System.Selected);
        ui.Hand.PressKey(Key.Left);
        ui.Hand.PressKey(Key.Down);
        ui.Hand.PressKey(Key.Enter);
        Assert.Equal(1, pressed);
        c.Navigation = new() { Mode = NavigationMode.Explicit, Up = b };
        ui.Hand.PressKey(Key.Up);
        Assert.Same(b.Object, ui.System.Selected);
    }

    [Fact]
    public void Disabling_a_CanvasGroup_disables_its_controls_immediately()
    {
        using var ui = new TestCanvas();
        var panel = ui.New<CanvasGroup>("Panel", 0, 0, 600, 600);
        var button = ui.New<Button>("Button", 100, 100, 100, 100, panel.Transform);
        int pressed = 0;
        button.Click.Add(() => pressed++);
        panel.Interactable = false;
        Assert.False(button.IsInteractable());
        ui.Hand.Tap(new(150, 150));
        ui.Play.StepFor(0.2f);
        Assert.Equal(button.Colors.Disabled, button.TargetGraphic!.Tint);
        panel.Interactable = true;
        ui.Hand.Tap(new(150, 150));
        Assert.Equal(1, pressed);
    }
}
