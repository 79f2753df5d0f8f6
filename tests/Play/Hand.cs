namespace Engine;

/// <summary>Simulates touches, a mouse and a keyboard. Each change of the input takes one frame.</summary>
public sealed class Hand(Driver driver)
{
    private InputDevices Devices => Input.Devices;

    public void Press(Vector2 point) => Touch(point);
    public void Move(Vector2 point) => Touch(point);

    private void Touch(Vector2 point)
    {
        Devices.Touches[0] = point;
        driver.Step();
    }

    public void Lift()
    {
        Devices.Touches.Clear();
        driver.Step();
    }

    /// <summary>Cancels the touch, as if the window had been closed or hidden under the finger.</summary>
    public void CancelTouch()
    {
        Devices.ReleaseAll();
        driver.Step();
    }

    public void Tap(Vector2 point)
    {
        Press(point);
        Lift();
    }

    /// <summary>Holds the touch at its last position until <see cref="Lift"/> is called.</summary>
    public void Drag(Vector2 from, Vector2 to, int frames = 5)
    {
        Press(from);
        for (int i = 1; i <= frames; i++) Move(Vector2.Lerp(from, to, i / (float)frames));
    }

    /// <summary>Drags like a dry or wet finger, which leaves the screen for a moment now and then.</summary>
    /// <param name="skips">The frames in which the finger leaves the screen. Each time, it misses four frames.</param>
    public void DragWithSkips(Vector2 from, Vector2 to, int frames, params int[] skips)
    {
        for (int i = 0; i <= frames; i++)
            if (Array.Exists(skips, skip => i >= skip && i < skip + 4))
            {
                Devices.EndTouch(0);
                driver.Step();
            }
            else Move(Vector2.Lerp(from, to, i / (float)frames));
    }

    public void Mouse(Vector2 point, bool held = false, float scroll = 0)
    {
        Devices.MousePosition = point;
        Devices.MouseButtons[0] = held;
        Devices.Scroll(new(0, scroll));
        driver.Step();
    }

    public void Type(string text)
    {
        Devices.Type(text);
        driver.Step();
    }

    public void PressKey(Key key)
    {
        Devices.Keys.Add(key);
        driver.Step();
        Devices.Keys.Remove(key);
        driver.Step();
    }
}
