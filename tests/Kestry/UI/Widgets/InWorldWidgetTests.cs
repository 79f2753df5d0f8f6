using Kestry.Patterns.Observer;
using Kestry.Sprites;
using Kestry.TouchInput;
using Kestry.UI.Components;

namespace Kestry.Tests.Touch;

public sealed class WidgetTests : IDisposable, IObserver
{
    private static readonly Vector2 Middle = new(640, 360), Beside = new(1000, 360);

    private readonly Play _play = new();
    private readonly List<object?> _heard = [];

    public WidgetTests()
    {
        var camera = Objects.New("Camera").Add<Camera>();
        camera.Transform.Position = new(0, 0, -10);
        (camera.IsMain, camera.Orthographic, camera.OrthographicSize) = (true, true, 5);
        _ = TouchManager.Instance;
    }

    public void Dispose() => _play.Dispose();

    void IObserver.OnNotify(ISubject subject, object? args) => _heard.Add(args);

    private T New<T>(Action<T>? set = null) where T : Subject, new()
    {
        var carrier = Objects.New(typeof(T).Name);
        carrier.SetActive(false);
        carrier.Add<BoxCollider>().Size = new(2, 2, 2);
        var made = carrier.Add<T>();
        set?.Invoke(made);
        made.RegisterObserver(this);
        carrier.SetActive(true);
        _play.Step();
        return made;
    }

    private string Heard()
    {
        var heard = string.Join(" ", _heard).Replace("Button", "");
        _heard.Clear();
        return heard;
    }

    [Fact]
    public void A_button_tells_what_happens_to_it()
    {
        var button = New<UIButton>(static b => b.IconObject = Objects.New("Icon", b.Transform).Transform);
        button.IconObjectDownOffset = new(0, -1, 0);

        _play.Hand.Press(Middle);
        Assert.Equal(-1, button.IconObject!.LocalPosition.Y);
        _play.Hand.Lift();
        Assert.Equal("Down Fire", Heard());
        Assert.Equal(0, button.IconObject.LocalPosition.Y);

        _play.Hand.Press(Middle);
        _play.Hand.Move(Beside);
        _play.Hand.Lift();
        Assert.Equal("Down Up Cancel", Heard());

        _play.Hand.Press(Middle);
        button.CancelButton();                               // a list takes its finger away
        _play.Hand.Lift();
        Assert.Equal("Down Cancel", Heard());

        button.SetEnabled(false);
        _play.Hand.Tap(Middle);
        Assert.Equal("", Heard());
        Assert.Equal(ButtonComponentState.ButtonIdle, button.ButtonComponentState);
    }

    [Theory, InlineData("hidden"), InlineData("off"), InlineData("off by its press")]
    public void A_button_that_goes_under_the_finger_is_not_pressed(string how)
    {
        var button = New<UIButton>(static b => b.ClickOnDrag = true);
        if (how == "off by its press") button.ButtonDownResponse += () => button.IsEnabled = false;
        _play.Hand.Press(Middle);
        if (how == "hidden") button.Object.SetActive(false);
        else if (how == "off") button.IsEnabled = false;
        _play.Hand.Move(Beside);
        _play.Hand.Lift();
        Assert.Equal("Down Cancel", Heard());
    }

    [Fact]
    public void Toys_that_answer_a_tap_lie_on_each_other()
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
    public void A_toggle_that_is_hidden_under_the_finger_stays_as_it_is()
    {
        var toggle = New<UIToggleButton>();
        _play.Hand.Press(Middle);
        toggle.Object.SetActive(false);
        _play.Hand.Lift();
        Assert.Equal(("Down Cancel", true), (Heard(), toggle.ButtonOn));
    }

    [Fact]
    public void One_that_may_be_pulled_is_pressed_once_by_a_tap_and_by_a_pull()
    {
        int pressed = 0;
        New<UIButton>(static button => button.ClickOnDrag = true).ButtonFiredResponse += () => pressed++;
        _play.Hand.Tap(Middle);
        Assert.Equal(1, pressed);
        _play.Hand.Drag(Middle, Beside);
        Assert.Equal(2, pressed);
        _play.Hand.Move(Middle);                             // and back
        _play.Hand.Lift();
        Assert.Equal(2, pressed);
    }

    [Fact]
    public void A_finger_that_slides_over_two_halves_presses_one_after_the_other()
    {
        UIButton left = New<UIButton>(static b => b.Transform.Position = new(50, 0, 0)), right = New<UIButton>(static b => b.Transform.Position = new(60, 0, 0));
        var both = New<UIDirectionalButton>(b => (b.ButtonLeft, b.ButtonRight) = (left, right));
        _heard.Clear();
        foreach (float x in (float[])[-0.6f, -0.5f, 0.5f, 3]) both.UpdateDirection(new(x, 0, 0));
        Assert.Equal("Down Cancel Left Cancel Down Right Cancel Cancel None", Heard());
    }

    [Fact]
    public void Two_halves_that_are_hidden_under_the_finger_let_go_of_what_they_press()
    {
        using var folder = new TestContent();
        foreach (var camera in (string[])["MainCamera", "GUICamera"])
            folder.Write($"test/Prefabs/Cameras/{camera}.template.json", """{"name": "Camera", "components": [{"type": "Camera", "Orthographic": true, "OrthographicSize": 5}]}""");
        UIButton left = New<UIButton>(static b => b.Transform.Position = new(50, 0, 0)), right = New<UIButton>(static b => b.Transform.Position = new(60, 0, 0));
        var both = New<UIDirectionalButton>(b => (b.ButtonLeft, b.ButtonRight) = (left, right));
        _play.Hand.Press(Middle - new Vector2(20, 0));
        both.Object.SetActive(false);
        Assert.Equal("Down Cancel Left Cancel None", Heard());
    }

    [Fact]
    public void Of_a_group_the_one_that_was_tapped_last_is_on()
    {
        var buttons = Enumerable.Range(0, 3).Select(i => New<UIToggleButton>(b =>
        {
            (b.UIButtonID, b.ButtonOn) = (i, i == 0);
            b.Transform.Position = new(i * 3, 0, 0);
        })).ToList();
        New<ToggleButtonGroup>(group => group.ToggleButtons = buttons);
        _heard.Clear();
        _play.Hand.Tap(Middle + new Vector2(3 * 72, 0));
        Assert.Equal([false, true, false], buttons.Select(button => button.ButtonOn));
        Assert.Contains(1, _heard);
        _play.Hand.Tap(Middle + new Vector2(3 * 72, 0));
        Assert.Equal([false, true, false], buttons.Select(button => button.ButtonOn));
    }

    [Fact]
    public void A_toggle_turns_the_pages_of_its_flip_book()
    {
        var atlas = Resources.Load<KestrySpriteAtlasData>("Atlases/TrackIcons")!;
        var toggle = New<UIToggleButton>(t =>
        {
            var data = t.Object.Add<KestrySpriteAnimationData>();
            foreach (int picture in (int[])[1, 2])
            {
                data.AnimationClips.Add(new() { CurrentWrapMode = KestrySpriteAnimationWrapMode.Once });
                data.AnimationClips[^1].ClipFrames.Add(new(atlas, picture));
            }
            t.Object.Add<KestryAnimatedSprite>().AnimationData = data;
        });
        var seen = new List<int> { toggle.AnimatedSprite!.SpriteId };
        _play.Hand.Tap(Middle);
        seen.Add(toggle.AnimatedSprite.SpriteId);
        _play.Hand.Press(Middle);                            // it looks on already
        seen.Add(toggle.AnimatedSprite.SpriteId);
        _play.Hand.Move(Beside);
        _play.Hand.Lift();
        seen.Add(toggle.AnimatedSprite.SpriteId);
        Assert.Equal([1, 2, 1, 2], seen);
        Assert.False(toggle.ButtonOn);
    }

    [Theory, InlineData(true, 1), InlineData(false, 1), InlineData(true, -1), InlineData(false, -1)]
    public void A_knob_is_drawn_between_its_marks(bool isHorizontal, int direction)
    {
        var along = direction * (isHorizontal ? Vector3.UnitX : Vector3.UnitY);
        var slider = New<UISlider>(s =>
        {
            s.Transform.Position = new(0, 0, 1);
            (s.Camera, s.IsHorizontal, s.MinValue, s.MaxValue) = (Camera.Main, isHorizontal, 10, 20);
            (s.MinBound, s.MaxBound, s.Slider) = (Child("Min", -2 * along), Child("Max", 2 * along), Child("Knob", default));

            Transform Child(string name, Vector3 at)
            {
                var made = Objects.New(name, s.Transform).Transform;
                made.LocalPosition = at;
                return made;
            }
        });
        Assert.Equal(15, slider.CurrentValue);
        _play.Hand.Press(Middle + along.XY() * 72 * 0.5f);
        Assert.Equal(16.25f, slider.CurrentValue, 0.01f);
        Assert.Equal(0.5f, Vector3.Dot(slider.Slider!.LocalPosition, along), 0.01f);
        _play.Hand.Move(Middle + along.XY() * 72 * 4);
        Assert.Equal((1, 20), (slider.Ratio, slider.CurrentValue));
        slider.CurrentValue = 10;
        Assert.Equal(-2 * along, slider.Slider.LocalPosition);
    }

    [Fact]
    public void The_buttons_of_a_slider_outlive_it()
    {
        UIButton less = New<UIButton>(), more = New<UIButton>();
        var slider = New<UISlider>(s =>
        {
            var end = Objects.New("End", s.Transform).Transform;
            (s.Camera, s.MinButton, s.MaxButton, s.MinBound, s.MaxBound, s.Slider) = (Camera.Main, less, more, s.Transform, end, end);
        });
        less.OnButtonDown();
        Assert.InRange(slider.Ratio, 0.4f, 0.499f);
        Objects.Destroy(slider.Object);
        _play.Step();
        less.OnButtonDown();
        more.OnButtonDown();
    }

    [Fact]
    public void Who_hears_that_a_panel_turns_back_may_turn_it_once_more()
    {
        var panel = Objects.New("Panel").Add<UIPanel>();
        panel.HiddenPositionDiff = new(0, 5, 0);
        var told = new List<bool>();
        panel.PanelAnimationComplete += isHidden =>
        {
            told.Add(isHidden);
            if (told.Count == 1) panel.Hide();
        };
        panel.Hide();
        _play.StepFor(0.1f);
        panel.Show();
        _play.StepFor(0.5f);
        Assert.Equal([false, true], told);
        Assert.Equal(5, panel.Transform.Position.Y);
    }

    [Fact]
    public void A_panel_slides_out_of_sight_and_back()
    {
        var panel = Objects.New("Panel").Add<UIPanel>();
        panel.Transform.Position = new(0, 5, 0);
        (panel.HiddenPositionDiff, panel.IsHiddenAtStart) = (new(0, 5, 0), true);
        _play.Step();
        Assert.True(panel.IsHidden);

        panel.Show();
        _play.StepFor(0.15f);
        Assert.InRange(panel.Transform.Position.Y, 0.5f, 4.5f);
        var told = new List<bool>();
        panel.PanelAnimationComplete += told.Add;
        panel.Hide();                                        // the other way around, from where it is
        Assert.Equal([true], told);
        _play.StepFor(0.5f);
        Assert.Equal([true, true], told);
        Assert.Equal(5, panel.Transform.Position.Y);
        panel.Show();
        _play.StepFor(0.5f);
        Assert.Equal(0, panel.Transform.Position.Y);
        Assert.Equal(0, panel.Transform.ChildCount);

        panel.Hide();
        _play.StepFor(0.15f);
        panel.Object.SetActive(false);                      // what it lies on goes in the middle of the slide, and comes back
        panel.Object.SetActive(true);
        Assert.Equal((5, 4), (panel.Transform.Position.Y, told.Count));
    }
}
