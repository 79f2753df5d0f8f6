namespace Engine;

/// <summary>A finger, a mouse and a keyboard for tests; each gesture takes a frame.</summary>
public sealed class Hand(Play play)
{
    private InputDevices Hands => Input.Devices;

    public void Press(Vector2 point) => Touch(point);
    public void Move(Vector2 point) => Touch(point);

    private void Touch(Vector2 point)
    {
        Hands.Touches[0] = point;
        play.Step();
    }

    public void Lift()
    {
        Hands.Touches.Clear();
        play.Step();
    }

    /// <summary>The window goes away under the finger.</summary>
    public void CancelTouch()
    {
        Hands.ReleaseAll();
        play.Step();
    }

    public void Tap(Vector2 point)
    {
        Press(point);
        Lift();
    }

    /// <summary>The finger stays there until <see cref="Lift"/>.</summary>
    public void Drag(Vector2 from, Vector2 to, int frames = 5)
    {
        Press(from);
        for (int i = 1; i <= frames; i++) Move(Vector2.Lerp(from, to, i / (float)frames));
    }

    public void Mouse(Vector2 point, bool held = false, float scroll = 0)
    {
        Hands.MousePosition = point;
        Hands.MouseButtons[0] = held;
        Hands.Scroll(new(0, scroll));
        play.Step();
    }

    public void Type(string text)
    {
        Hands.Type(text);
        play.Step();
    }

    public void PressKey(Key key)
    {
        Hands.Keys.Add(key);
        play.Step();
        Hands.Keys.Remove(key);
        play.Step();
    }
}
