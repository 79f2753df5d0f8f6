using Kestry.Patterns.Observer;
using Kestry.Sprites;
using Kestry.TouchInput;
using Kestry.UI;
using Kestry.UI.Components;

namespace Kestry.Tests.Touch;

public sealed class InWorldWidgetTests : IDisposable, IObserver
{
    private static readonly Vector2 s_middle = new(640, 360), s_beside = new(1000, 360);

    private readonly Play _play = new();
    private readonly List<object?> _events = [];

    public InWorldWidgetTests()
    {
        var camera = Objects.New("Camera").Add<Camera>();
        camera.Transform.Position = new(0, 0, -10);
        (camera.IsMain, camera.Orthographic, camera.OrthographicSize) = (true, true, 5);
        _ = TouchManager.Instance;
    }

    public void Dispose() => _play.Dispose();

    void IObserver.OnNotify(ISubject subject, object? args) => _events.Add(args);

    private T New<T>(Action<T>? set = null) where T : Subject, new()
    {
        var owner = Objects.New(typeof(T).Name);
        owner.SetActive(false);
        owner.Add<BoxCollider>().Size = new(2, 2, 2);
        var made = owner.Add<T>();
        set?.Invoke(made);
        made.RegisterObserver(this);
        owner.SetActive(true);
        _play.Step();
        return made;
    }

    private string TakeEvents()
    {
        var events = string.Join(" ", _events).Replace("Button", "");
        _events.Clear();
        return events;
    }

    [Fact]
    public void Button_notifies_its_observers_of_each_event()
    {
        var button = New<UIButton>(static b => b.IconObject = Objects.New("Icon", b.Transform).Transform);
        button.IconObjectDownOffset = new(0, -1, 0);

        _play.Hand.Press(s_middle);
        Assert.Equal(-1, button.IconObject!.LocalPosition.Y);
        _play.Hand.Lift();
        Assert.Equal("Down Fire", TakeEvents());
        Assert.Equal(0, button.IconObject.LocalPosition.Y);

        _play.Hand.Press(s_middle);
        _play.Hand.Move(s_beside);
        _play.Hand.Lift();
        Assert.Equal("Down Up Cancel", TakeEvents());

        _play.Hand.Press(s_middle);
        button.CancelButton();                               // a list calls this when it starts to scroll
        _play.Hand.Lift();
        Assert.Equal("Down Cancel", TakeEvents());

        button.SetEnabled(false);
        _play.Hand.Tap(s_middle);
        Assert.Equal("", TakeEvents());
        Assert.Equal(ButtonComponentState.ButtonIdle, button.ButtonComponentState);
    }

    [Fact]
    public void Button_with_a_KUIButton_fires_wherever_that_one_is_pressed()
    {
        var canvas = Objects.New("Screen", layoutRectangle: true).Add<Canvas>();
        canvas.Mode = RenderMode.ScreenOverlay;
        canvas.Object.Add<CanvasRaycaster>();
        Objects.New("Events").Add<KUIEventSystem>();
        var rect = (LayoutRect)Objects.New("Quit", canvas.Transform, layoutRectangle: true).Transform;
        rect.Set(new(0.5f), new(0.5f), Vector2.Zero, new(100, 100));
        rect.Object.Add<Image>().TouchMargin = 14;
        int pressed = 0, fired = 0;
        rect.Object.Add<KUIButton>().Pressed += _ => pressed++;
        var button = rect.Object.Add<UIButton>();
        button.ButtonFiredResponse += () => fired++;
        _play.Step(2);
        foreach (int distance in (int[])[0, 45, 60, 70, 200])
        {
            _play.Hand.Tap(s_middle + new Vector2(distance, 0));
            _play.StepFor(0.6f);                             // a quicker tap would count as repeated
            Assert.Equal(pressed, fired);
        }
        Assert.Equal(3, fired);
        button.IsEnabled = false;
        _play.Hand.Tap(s_middle);
        Assert.Equal(3, fired);
    }

    [Theory, InlineData("hidden"), InlineData("disabled"), InlineData("disabled by its press")]
    public void Button_that_is_hidden_or_disabled_while_held_is_not_pressed(string change)
    {
        var button = New<UIButton>(static b => b.ClickOnDrag = true);
        if (change == "disabled by its press") button.ButtonDownResponse += () => button.IsEnabled = false;
        _play.Hand.Press(s_middle);
        if (change == "hidden") button.Object.SetActive(false);
        else if (change == "disabled") button.IsEnabled = false;
        _play.Hand.Move(s_beside);
        _play.Hand.Lift();
        Assert.Equal("Down Cancel", TakeEvents());
    }

    [Fact]
    public void World_space_buttons_collide_with_physics_bodies()
    {
        New<UIButton>();
        var upper = New<UIButton>(static b =>
        {
            b.Transform.Position = new(0, 3, 0);
            b.Object.Add<Rigidbody>();
        });
        _play.StepFor(2);
        Assert.Equal(2, upper.Transform.Position.Y, 0.05f);
    }

    [Fact]
    public void Toggle_that_is_hidden_while_held_keeps_its_value()
    {
        var toggle = New<UIToggleButton>();
        _play.Hand.Press(s_middle);
        toggle.Object.SetActive(false);
        _play.Hand.Lift();
        Assert.Equal(("Down Cancel", true), (TakeEvents(), toggle.ButtonOn));
    }

    [Fact]
    public void Button_with_ClickOnDrag_is_pressed_once_by_a_tap_or_a_drag()
    {
        int pressed = 0;
        New<UIButton>(static button => button.ClickOnDrag = true).ButtonFiredResponse += () => pressed++;
        _play.Hand.Tap(s_middle);
        Assert.Equal(1, pressed);
        _play.Hand.Drag(s_middle, s_beside);
        Assert.Equal(2, pressed);
        _play.Hand.Move(s_middle);                           // back onto the button
        _play.Hand.Lift();
        Assert.Equal(2, pressed);
    }

    [Fact]
    public void Sliding_over_a_directional_button_presses_its_left_then_its_right_half()
    {
        var left = New<UIButton>(static b => b.Transform.Position = new(50, 0, 0));
        var right = New<UIButton>(static b => b.Transform.Position = new(60, 0, 0));
        var both = New<UIDirectionalButton>(b => (b.ButtonLeft, b.ButtonRight) = (left, right));
        _events.Clear();
        foreach (float x in (float[])[-0.6f, -0.5f, 0.5f, 3]) both.UpdateDirection(new(x, 0, 0));
        Assert.Equal("Down Cancel Left Cancel Down Right Cancel Cancel None", TakeEvents());
    }

    [Fact]
    public void Directional_button_that_is_hidden_while_held_cancels_the_pressed_half()
    {
        using var folder = new TestContent();
        foreach (var camera in (string[])["MainCamera", "GUICamera"])
            folder.Write($"test/Prefabs/Cameras/{camera}.template.json", """{"name": "Camera", "components": [{"type": "Camera", "Orthographic": true, "OrthographicSize": 5}]}""");
        var left = New<UIButton>(static b => b.Transform.Position = new(50, 0, 0));
        var right = New<UIButton>(static b => b.Transform.Position = new(60, 0, 0));
        var both = New<UIDirectionalButton>(b => (b.ButtonLeft, b.ButtonRight) = (left, right));
        _play.Hand.Press(s_middle - new Vector2(20, 0));
        both.Object.SetActive(false);
        Assert.Equal("Down Cancel Left Cancel None", TakeEvents());
    }

    [Fact]
    public void Only_the_button_of_a_group_that_was_tapped_last_is_on()
    {
        var buttons = Enumerable.Range(0, 3).Select(i => New<UIToggleButton>(b =>
        {
            (b.UIButtonID, b.ButtonOn) = (i, i == 0);
            b.Transform.Position = new(i * 3, 0, 0);
        })).ToList();
        New<ToggleButtonGroup>(group => group.ToggleButtons = buttons);
        _events.Clear();
        _play.Hand.Tap(s_middle + new Vector2(3 * 72, 0));
        Assert.Equal([false, true, false], buttons.Select(button => button.ButtonOn));
        Assert.Contains(1, _events);
        _play.Hand.Tap(s_middle + new Vector2(3 * 72, 0));
        Assert.Equal([false, true, false], buttons.Select(button => button.ButtonOn));
    }

    [Fact]
    public void Toggle_button_plays_the_clips_of_its_animated_sprite()
    {
        var atlas = Resources.Load<KestrySpriteAtlasData>("Atlases/TrackIcons")!;
        var toggle = New<UIToggleButton>(t =>
        {
            var data = t.Object.Add<KestrySpriteAnimationData>();
            foreach (int spriteId in (int[])[1, 2])
            {
                data.AnimationClips.Add(new() { CurrentWrapMode = KestrySpriteAnimationWrapMode.Once });
                data.AnimationClips[^1].ClipFrames.Add(new(atlas, spriteId));
            }
            t.Object.Add<KestryAnimatedSprite>().AnimationData = data;
        });
        var spriteIds = new List<int> { toggle.AnimatedSprite!.SpriteId };
        _play.Hand.Tap(s_middle);
        spriteIds.Add(toggle.AnimatedSprite.SpriteId);
        _play.Hand.Press(s_middle);                          // while the toggle is held, it looks as if it were on
        spriteIds.Add(toggle.AnimatedSprite.SpriteId);
        _play.Hand.Move(s_beside);
        _play.Hand.Lift();
        spriteIds.Add(toggle.AnimatedSprite.SpriteId);
        Assert.Equal([1, 2, 1, 2], spriteIds);
        Assert.False(toggle.ButtonOn);
    }

    [Theory, InlineData(true, 1), InlineData(false, 1), InlineData(true, -1), InlineData(false, -1)]
    public void Slider_knob_follows_the_touch_between_its_ends(bool isHorizontal, int direction)
    {
        var along = direction * (isHorizontal ? Vector3.UnitX : Vector3.UnitY);
        var slider = New<UISlider>(s =>
        {
            s.Transform.Position = new(0, 0, 1);
            (s.Camera, s.IsHorizontal, s.MinValue, s.MaxValue) = (Camera.Main, isHorizontal, 10, 20);
            (s.MinBound, s.MaxBound, s.Slider) = (Child("Min", -2 * along), Child("Max", 2 * along), Child("Knob", default));

            Transform Child(string name, Vector3 position)
            {
                var made = Objects.New(name, s.Transform).Transform;
                made.LocalPosition = position;
                return made;
            }
        });
        Assert.Equal(15, slider.CurrentValue);
        _play.Hand.Press(s_middle + along.XY() * 72 * 0.5f);
        Assert.Equal(16.25f, slider.CurrentValue, 0.01f);
        Assert.Equal(0.5f, Vector3.Dot(slider.Slider!.LocalPosition, along), 0.01f);
        _play.Hand.Move(s_middle + along.XY() * 72 * 4);
        Assert.Equal((1, 20), (slider.Ratio, slider.CurrentValue));
        slider.CurrentValue = 10;
        Assert.Equal(-2 * along, slider.Slider.LocalPosition);
    }

    [Fact]
    public void Buttons_of_a_slider_still_work_after_its_destruction()
    {
        UIButton less = New<UIButton>(), more = New<UIButton>();
        var slider = New<UISlider>(s =>
        {
            var end = Objects.New("End", s.Transform).Transform;
            s.Camera = Camera.Main;
            s.MinButton = less;
            s.MaxButton = more;
            s.MinBound = s.Transform;
            s.MaxBound = end;
            s.Slider = end;
        });
        less.OnButtonDown();
        Assert.InRange(slider.Ratio, 0.4f, 0.499f);
        Objects.Destroy(slider.Object);
        _play.Step();
        less.OnButtonDown();
        more.OnButtonDown();
    }

    [Fact]
    public void Completion_handler_of_a_panel_can_start_another_slide()
    {
        var panel = Objects.New("Panel").Add<UIPanel>();
        panel.HiddenPositionDiff = new(0, 5, 0);
        var events = new List<bool>();
        panel.PanelAnimationComplete += isHidden =>
        {
            events.Add(isHidden);
            if (events.Count == 1) panel.Hide();
        };
        panel.Hide();
        _play.StepFor(0.1f);
        panel.Show();
        _play.StepFor(0.5f);
        Assert.Equal([false, true], events);
        Assert.Equal(5, panel.Transform.Position.Y);
    }

    [Fact]
    public void Panel_slides_off_the_screen_and_back()
    {
        var panel = Objects.New("Panel").Add<UIPanel>();
        panel.Transform.Position = new(0, 5, 0);
        (panel.HiddenPositionDiff, panel.IsHiddenAtStart) = (new(0, 5, 0), true);
        _play.Step();
        Assert.True(panel.IsHidden);

        panel.Show();
        _play.StepFor(0.15f);
        Assert.InRange(panel.Transform.Position.Y, 0.5f, 4.5f);
        var events = new List<bool>();
        panel.PanelAnimationComplete += events.Add;
        panel.Hide();                                        // reverses at the current position
        Assert.Equal([true], events);
        _play.StepFor(0.5f);
        Assert.Equal([true, true], events);
        Assert.Equal(5, panel.Transform.Position.Y);
        panel.Show();
        _play.StepFor(0.5f);
        Assert.Equal(0, panel.Transform.Position.Y);
        Assert.Equal(0, panel.Transform.ChildCount);

        panel.Hide();
        _play.StepFor(0.15f);
        panel.Object.SetActive(false);                      // disabled in the middle of the slide, and enabled again
        panel.Object.SetActive(true);
        Assert.Equal((5, 4), (panel.Transform.Position.Y, events.Count));
    }
}
