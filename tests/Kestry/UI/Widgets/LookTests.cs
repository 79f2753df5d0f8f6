namespace Kestry.Tests.Frame.Widgets;

/// <summary>The widgets as they come from their templates, used by a finger.</summary>
public sealed class LookTests
{
    private static Vector2 PlaceOf(string path)
    {
        var canvas = Objects.Find("Widgets")!;
        var rect = (LayoutRect)canvas.Transform.Find(path)!;
        return Camera.Main!.WorldToScreen(rect.ToWorld(new(rect.Rect.Center, 0))).XY();
    }

    private static T At<T>(string path) where T : class => Objects.Find("Widgets")!.Transform.Find(path)!.Object.Get<T>()!;

    [Fact]
    public void Every_widget_does_what_it_looks_like()
    {
        using var play = new Play();
        play.Load("Widgets");
        play.Step();
        var hand = new Hand(play);

        int pressed = 0;
        At<Button>("Round/Home").Click.Add(() => pressed++);
        At<Button>("Round/Asleep").Click.Add(() => pressed += 10);
        hand.Tap(PlaceOf("Round/Home"));
        hand.Tap(PlaceOf("Round/Asleep"));
        Assert.Equal(1, pressed);

        hand.Drag(PlaceOf("Settings/Rows/Volume/Slider/Track/Knob"), PlaceOf("Settings/Rows/Volume/Slider") - new Vector2(100, 0));
        hand.Lift();
        Assert.InRange(At<Slider>("Settings/Rows/Volume/Slider").Value, 0.05f, 0.2f);

        hand.Tap(PlaceOf("Settings/Rows/Voices/Off"));
        hand.Tap(PlaceOf("Settings/Rows/Hints"));
        Assert.True(At<Toggle>("Settings/Rows/Voices/Off").Value && At<Toggle>("Settings/Rows/Hints").Value);

        hand.Tap(PlaceOf("Settings/Rows/Language"));
        play.Step();
        var (list, caption) = (At<LayoutRect>("Options"), At<LayoutRect>("Settings/Rows/Language"));
        Assert.Equal((caption.Size.X, caption.Position.X), (list.Size.X, list.Position.X), (a, b) => Vector2.Distance(new(a.Item1, a.Item2), new(b.Item1, b.Item2)) < 0.1f);
        hand.Tap(PlaceOf("Options/Window/Items/日本語"));
        Assert.Equal("日本語", At<Dropdown>("Settings/Rows/Language").CaptionText!.Value);

        hand.Tap(PlaceOf("Settings/Rows/Name"));
        hand.Type("Tansy");
        Assert.Equal("Tansy", At<InputField>("Settings/Rows/Name").Value);
    }

    [Fact]
    public void A_pressed_face_sinks_and_comes_back()
    {
        using var play = new Play();
        play.Load("Widgets");
        play.Step();
        var hand = new Hand(play);
        var face = At<LayoutRect>("Round/Home/Face");
        var height = face.Position.Y;
        hand.Press(PlaceOf("Round/Home"));
        play.StepFor(0.2f);
        Assert.Equal(height - 5 * face.WorldScale.Y, face.Position.Y, 2);
        hand.Lift();
        play.StepFor(0.2f);
        Assert.Equal(height, face.Position.Y, 2);
    }
}
