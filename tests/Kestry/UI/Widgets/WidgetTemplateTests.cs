namespace Kestry.Tests.UI.Widgets;

/// <summary>Uses the widget templates as a player would, by touching them.</summary>
public sealed class WidgetTemplateTests
{
    private static Vector2 GetScreenPosition(string path)
    {
        var canvas = Objects.Find("Widgets")!;
        var rect = (LayoutRect)canvas.Transform.Find(path)!;
        return Camera.Main!.WorldToScreen(rect.ToWorld(new(rect.Rect.Center, 0))).XY();
    }

    private static T Find<T>(string path) where T : class => Objects.Find("Widgets")!.Transform.Find(path)!.Object.Get<T>()!;

    [Fact]
    public void Every_widget_reacts_to_touches()
    {
        using var play = new Play();
        play.Load("Widgets");
        play.Step();
        var hand = new Hand(play);

        int pressed = 0;
        Find<Button>("Round/Home").Click.Add(() => pressed++);
        Find<Button>("Round/Asleep").Click.Add(() => pressed += 10);
        hand.Tap(GetScreenPosition("Round/Home"));
        hand.Tap(GetScreenPosition("Round/Asleep"));
        Assert.Equal(1, pressed);

        hand.Drag(GetScreenPosition("Settings/Rows/Volume/Slider/Track/Knob"), GetScreenPosition("Settings/Rows/Volume/Slider") - new Vector2(100, 0));
        hand.Lift();
        Assert.InRange(Find<Slider>("Settings/Rows/Volume/Slider").Value, 0.05f, 0.2f);

        hand.Tap(GetScreenPosition("Settings/Rows/Voices/Off"));
        hand.Tap(GetScreenPosition("Settings/Rows/Hints"));
        Assert.True(Find<Toggle>("Settings/Rows/Voices/Off").Value && Find<Toggle>("Settings/Rows/Hints").Value);

        hand.Tap(GetScreenPosition("Settings/Rows/Language"));
        // A quicker tap would count as a repeated one on the toggle below the list.
        play.StepFor(0.6f);
        var (list, caption) = (Find<LayoutRect>("Options"), Find<LayoutRect>("Settings/Rows/Language"));
        Assert.Equal(
            (caption.Size.X, caption.Position.X),
            (list.Size.X, list.Position.X),
            (a, b) => Vector2.Distance(new(a.Item1, a.Item2), new(b.Item1, b.Item2)) < 0.1f);
        hand.Tap(GetScreenPosition("Options/Window/Items/日本語"));
        Assert.Equal("日本語", Find<Dropdown>("Settings/Rows/Language").CaptionText!.Value);

        hand.Tap(GetScreenPosition("Settings/Rows/Name"));
        hand.Type("Tansy");
        Assert.Equal("Tansy", Find<InputField>("Settings/Rows/Name").Value);
    }

    [Fact]
    public void Face_of_a_button_is_lower_while_the_button_is_pressed()
    {
        using var play = new Play();
        play.Load("Widgets");
        play.Step();
        var hand = new Hand(play);
        var face = Find<LayoutRect>("Round/Home/Face");
        var height = face.Position.Y;
        hand.Press(GetScreenPosition("Round/Home"));
        play.StepFor(0.2f);
        Assert.Equal(height - 5 * face.WorldScale.Y, face.Position.Y, 2);
        hand.Lift();
        play.StepFor(0.2f);
        Assert.Equal(height, face.Position.Y, 2);
    }
}
