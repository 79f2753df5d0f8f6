namespace Engine.Tests;

public sealed class InputTests : IDisposable
{
    private readonly Play play = new();
    private readonly InputDevices hands = Input.Devices;

    public void Dispose() => play.Dispose();

    [Fact]
    public void A_finger_keeps_its_number_from_its_beginning_to_its_end()
    {
        hands.Touches[7] = new(10, 10);
        play.Step();
        Assert.Equal((7, TouchPhase.Began), (Input.GetTouch(0).Id, Input.GetTouch(0).Phase));
        hands.Touches[9] = new(50, 50);
        hands.Touches[7] = new(30, 10);
        play.Step();
        Assert.Equal((7, TouchPhase.Moved, new Vector2(20, 0)), (Input.GetTouch(0).Id, Input.GetTouch(0).Phase, Input.GetTouch(0).Delta));
        Assert.Equal((9, TouchPhase.Began), (Input.GetTouch(1).Id, Input.GetTouch(1).Phase));
        hands.Touches.Remove(7);
        play.Step();
        Assert.Equal((7, TouchPhase.Ended), (Input.GetTouch(0).Id, Input.GetTouch(0).Phase));
        Assert.Equal(TouchPhase.Stationary, Input.GetTouch(1).Phase);
        play.Step();
        Assert.Equal(1, Input.TouchCount);
        Assert.Equal(9, Input.GetTouch(0).Id);
    }

    [Fact]
    public void A_window_that_loses_the_hands_lets_nothing_hang()
    {
        hands.Touches[0] = new(10, 10);
        hands.MouseButtons[0] = true;
        hands.Keys.Add(Key.Left);
        play.Step(2);
        hands.ReleaseAll();
        play.Step();
        Assert.Equal(TouchPhase.Canceled, Input.GetTouch(0).Phase);
        Assert.True(Input.MouseReleased(0) && Input.KeyReleased(Key.Left));
        play.Step();
        Assert.False(Input.MouseHeld(0) || Input.MouseReleased(0) || Input.KeyHeld(Key.Left) || Input.TouchCount > 0);
    }

    [Fact]
    public void Pressed_and_released_are_true_for_one_frame()
    {
        hands.Keys.Add(Key.Escape);
        play.Step();
        Assert.True(Input.KeyPressed(Key.Escape) && Input.KeyHeld(Key.Escape));
        play.Step();
        Assert.True(!Input.KeyPressed(Key.Escape) && Input.KeyHeld(Key.Escape));
        hands.Keys.Clear();
        play.Step();
        Assert.True(Input.KeyReleased(Key.Escape));
        hands.Type("ä");
        hands.Scroll(new(0, 1));
        hands.Scroll(new(0, 1));
        play.Step();
        Assert.Equal(("ä", 2), (Input.TypedText, Input.Scroll.Y));
        play.Step();
        Assert.Equal(("", 0), (Input.TypedText, Input.Scroll.Y));
    }

    [Theory, InlineData(0.1f, 5, 2), InlineData(0.6f, 5, 1), InlineData(0.1f, 200, 1)]
    public void Quick_taps_on_one_place_are_counted(float pause, float apart, int count)
    {
        hands.Touches[0] = new(100, 100);
        play.Step();
        hands.Touches.Clear();
        play.StepFor(pause);
        hands.Touches[0] = new(100 + apart, 100);
        play.Step();
        Assert.Equal(count, Input.GetTouch(0).TapCount);
    }
}
