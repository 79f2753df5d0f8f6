namespace Engine.Tests;

public sealed class InputTests : IDisposable
{
    private readonly Play _play = new();
    private readonly InputDevices _devices = Input.Devices;

    public void Dispose() => _play.Dispose();

    [Fact]
    public void Touch_keeps_its_ID_until_it_ends()
    {
        _devices.Touches[7] = new(10, 10);
        _play.Step();
        Assert.Equal((7, TouchPhase.Began), (Input.GetTouch(0).Id, Input.GetTouch(0).Phase));
        _devices.Touches[9] = new(500, 50);
        _devices.Touches[7] = new(30, 10);
        _play.Step();
        var moved = Input.GetTouch(0);
        Assert.Equal((7, TouchPhase.Moved, new Vector2(20, 0)), (moved.Id, moved.Phase, moved.Delta));
        Assert.Equal((9, TouchPhase.Began), (Input.GetTouch(1).Id, Input.GetTouch(1).Phase));
        _devices.Touches.Remove(7);
        _play.Step();
        Assert.Equal((7, TouchPhase.Ended), (Input.GetTouch(0).Id, Input.GetTouch(0).Phase));
        Assert.Equal(TouchPhase.Stationary, Input.GetTouch(1).Phase);
        _play.Step();
        Assert.Equal(1, Input.TouchCount);
        Assert.Equal(9, Input.GetTouch(0).Id);
    }

    [Fact]
    public void Losing_the_window_focus_releases_touches_buttons_and_keys()
    {
        _devices.Touches[0] = new(10, 10);
        _devices.MouseButtons[0] = true;
        _devices.Keys.Add(Key.Left);
        _play.Step(2);
        _devices.ReleaseAll();
        _play.Step();
        Assert.Equal(TouchPhase.Canceled, Input.GetTouch(0).Phase);
        Assert.True(Input.MouseReleased(0) && Input.KeyReleased(Key.Left));
        _play.Step();
        Assert.False(Input.MouseHeld(0) || Input.MouseReleased(0) || Input.KeyHeld(Key.Left) || Input.TouchCount > 0);
    }

    [Fact]
    public void Touches_that_end_in_the_same_frame_keep_their_own_phase_and_last_position()
    {
        (_devices.Touches[0], _devices.Touches[1]) = (new(10, 10), new(500, 10));
        _play.Step();
        _devices.CancelTouch(0);
        _devices.Touches[1] = new(560, 10);                  // the last movement of a quick drag
        _devices.EndTouch(1);
        _play.Step();
        Assert.Equal((TouchPhase.Canceled, TouchPhase.Ended), (Input.GetTouch(0).Phase, Input.GetTouch(1).Phase));
        Assert.Equal((new(560, 10), new(60, 0)), (Input.GetTouch(1).Position, Input.GetTouch(1).Delta));
    }

    [Fact]
    public void Hand_that_rests_on_the_screen_no_longer_counts_as_a_touch()
    {
        for (int i = 0; i < 400; i++)
        {
            _devices.Touches[1] = new(100 + i % 2 * 8, 100 + i / 10f);         // trembles, and slowly slides away
            _play.Step();
        }
        Assert.False(Input.IsTouched);
        for (int i = 0; i < 6; i++)
        {
            _devices.Touches[1] += new Vector2(10, 0);
            _play.Step();
        }
        Assert.True(Input.IsTouched);
        _play.StepFor(1);
        Assert.True(Input.IsTouched);
    }

    [Theory, InlineData(0, 1), InlineData(1, 2), InlineData(2, 0)]
    public void Any_mouse_button_clicks_and_a_second_one_does_not_interrupt_it(int button, int other)
    {
        _devices.MouseButtons[button] = true;
        _play.Step();
        Assert.True(Input.MousePressed(0));
        _devices.MouseButtons[other] = true;
        _play.Step();
        Assert.True(Input.MouseHeld(0) && !Input.MousePressed(0));
        _devices.MouseButtons[other] = false;
        _play.Step();
        Assert.True(Input.MouseHeld(0));
        _devices.MouseButtons[button] = false;
        _play.Step();
        Assert.True(Input.MouseReleased(0));
    }

    [Theory, InlineData(3, 0, false), InlineData(60, 0, true), InlineData(0, 2, true)]
    public void Moving_the_mouse_counts_as_use_but_trembling_does_not(float trembling, float speed, bool isUse)
    {
        _devices.MousePosition = new(500, 300);
        _play.StepFor(1);
        double before = Input.LastUseTime;
        for (int i = 0; i < 60; i++)
        {
            _devices.MousePosition = new(500 + i % 2 * trembling + i * speed, 300);
            _play.Step();
        }
        Assert.Equal(isUse, Input.LastUseTime > before);
    }

    [Fact]
    public void Pressed_and_released_keys_are_reported_for_one_frame()
    {
        _devices.Keys.Add(Key.Escape);
        _play.Step();
        Assert.True(Input.KeyPressed(Key.Escape) && Input.KeyHeld(Key.Escape));
        _play.Step();
        Assert.True(!Input.KeyPressed(Key.Escape) && Input.KeyHeld(Key.Escape));
        _devices.Keys.Clear();
        _play.Step();
        Assert.True(Input.KeyReleased(Key.Escape));
        _devices.Type("ä");
        _devices.Scroll(new(0, 1));
        _devices.Scroll(new(0, 1));
        _play.Step();
        Assert.Equal(("ä", 2), (Input.TypedText, Input.Scroll.Y));
        _play.Step();
        Assert.Equal(("", 0), (Input.TypedText, Input.Scroll.Y));
    }

    [Theory, InlineData(0.1f, 5, 2), InlineData(0.6f, 5, 1), InlineData(0.1f, 200, 1)]
    public void Quick_taps_at_the_same_position_are_counted(float pause, float apart, int count)
    {
        _devices.Touches[0] = new(100, 100);
        _play.Step();
        _devices.Touches.Clear();
        _play.StepFor(pause);
        _devices.Touches[0] = new(100 + apart, 100);
        _play.Step();
        Assert.Equal(count, Input.GetTouch(0).TapCount);
    }
}
