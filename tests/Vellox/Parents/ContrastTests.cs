using Desktop;
using Kestry.AgeGates;
using Kestry.Flow;
using Kestry.UI;

namespace Kestry.Vellox.Tests.Parents;

/// <summary>
/// Draws the screens for adults, and compares the brightness of each text with that of the pixels behind it.
/// </summary>
/// <remarks>Follows the Web Content Accessibility Guidelines, success criterion 1.4.3.</remarks>
public sealed class ContrastTests : IDisposable
{
    private const float MinContrast = 4.5f, MinLargeContrast = 3;
    // Canvas units; large enough even if the window is only half as high as the screen.
    private const int LargeSize = 48;

    private readonly Play _play = new();
    private readonly Window _window = new(1024, 768, "Contrast", isHidden: true);
    private readonly Texture _shown = new(), _hidden = new(); // the screen with and without its texts
    private readonly List<string> _pale = [];

    public ContrastTests()
    {
        Quality.Set(0);
        Device.GraphicsCard = null;                          // otherwise, the game would first measure how fast it is
        FrameLoop.Draw = null;                               // draws only what is measured
    }

    public void Dispose()
    {
        _window.Dispose();
        _play.Dispose();
    }

    [Fact]
    public void Texts_of_age_gates_and_dialogs_are_easy_to_read()
    {
        _play.Start();
        foreach (var type in Enum.GetValues<AgeGateChallengeType>())
            MeasureView("AgeGate", () => CreateGate(type).ShowAgeGate());
        MeasureView("MixedAudienceGate", static () => new AgeGateBuilder { FlowAction = "GO_TO_MIXED_AUDIENCE_AGE_GATE" }.ShowAgeGate());
        MeasureView("QuitPrompt", static () => FlowManager.Instance.TriggerAction("GO_TO_QUIT_PROMPT"));
        foreach (var (view, action) in ((string, string)[])[("DialogPrompt", "GO_TO_DIALOG_PROMPT"), ("LegalPrompt", "GO_TO_LEGAL_PROMPT")])
            MeasureView(view, () => new DialogBuilder
            {
                FlowAction = action,
                TitleText = "Title",
                MessageText = "Message",
                ScrollMessageText = "Text",
                CancelButtonText = "No",
                ConfirmButtonText = "Yes"
            }.ShowDialog());
        Assert.True(_pale.Count == 0, string.Join('\n', _pale));
    }

    [Fact]
    public void Texts_of_the_settings_are_easy_to_read()
    {
        _play.Start();
        _play.OpenSettings();
        Measure();
        foreach (var row in (string[])["Row05HowToPlay", "Row09Credits"])
        {
            var heading = Objects.Find(row)!.Transform.FindBelow("Heading")!.Object;
            heading.Need<KUIToggleButton>().Value = true;
        }
        _play.StepFor(1);
        Objects.FindActive<KUIScrollRect>().Single(static list => list.Name == "List").VerticalNormalized = 0;
        _play.StepFor(0.5f);
        Measure();
        Assert.True(_pale.Count == 0, string.Join('\n', _pale));
    }

    /// <remarks>Success criteria 2.4.7 and 1.4.11 of the guidelines.</remarks>
    [Fact]
    public void Control_that_Enter_presses_has_a_visible_outline_on_each_screen()
    {
        _play.Start();
        foreach (var type in Enum.GetValues<AgeGateChallengeType>())
            OpenAndPressKeys("AgeGate", () => CreateGate(type).ShowAgeGate());
        OpenAndPressKeys("MixedAudienceGate", static () => new AgeGateBuilder { FlowAction = "GO_TO_MIXED_AUDIENCE_AGE_GATE" }.ShowAgeGate());
        foreach (var (view, action) in ((string, string)[])[("DialogPrompt", "GO_TO_DIALOG_PROMPT"), ("LegalPrompt", "GO_TO_LEGAL_PROMPT")])
            OpenAndPressKeys(view, () => new DialogBuilder
            {
                FlowAction = action,
                TitleText = "Title",
                MessageText = "Message",
                CancelButtonText = "No",
                ConfirmButtonText = "Yes"
            }.ShowDialog());
        _play.OpenSettings();
        PressKeys(Enumerable.Repeat(Key.Down, 14).Append(Key.Left));
        Assert.True(_pale.Count == 0, string.Join('\n', _pale));

        void OpenAndPressKeys(string name, Action open)
        {
            open();
            _play.AwaitView(name);
            _play.StepFor(0.5f);                             // until the panel has stopped moving
            PressKeys([Key.Down, Key.Down, Key.Right, Key.Up, Key.Up, Key.Up]);
            _play.Hand.PressKey(Key.Escape);
            _play.AwaitView("LandingPage");
        }

        void PressKeys(IEnumerable<Key> keys)
        {
            foreach (var key in keys)
            {
                _play.Hand.PressKey(key);
                _play.StepFor(0.6f);                         // until the list has scrolled to the control
                MeasureOutline();
            }
        }
    }

    /// <summary>Measures how thick the visible part of the outline is, on average.</summary>
    private void MeasureOutline()
    {
        const float minThickness = 2;                        // pixels
        var control = EventSystem.Current!.Selected!;
        var outline = Objects.Find("SelectionFrame")!;
        Draw(_shown);
        outline.SetActive(false);
        Draw(_hidden);
        outline.SetActive(true);
        int visible = 0;
        for (int i = 0; i < _shown.Pixels.Length; i++)
        {
            float with = FlashMeter.LuminanceOf(_shown.Pixels[i]);
            float without = FlashMeter.LuminanceOf(_hidden.Pixels[i]);
            if (Contrast(with, without) >= MinLargeContrast) visible++;
        }
        var size = AreaOf((LayoutRect)control.Transform).Size;
        float thickness = visible / (2 * (size.X + size.Y));
        if (thickness < minThickness) _pale.Add($"{FlowManager.Instance.CurrentView!.Name}: the outline of {control.Name} is only {thickness:0.0} pixels thick");
    }

    private static float Contrast(float one, float other) =>
        (Math.Max(one, other) + 0.05f) / (Math.Min(one, other) + 0.05f);

    private static AgeGateBuilder CreateGate(AgeGateChallengeType type) => new()
    {
        ChallengeType = type,
        ChallengeParameters = { [AgeGateChallengeParameters.AppName] = "Hello" }
    };

    private void MeasureView(string name, Action open)
    {
        open();
        _play.AwaitView(name);
        _play.StepFor(0.5f);                                 // until the panel has stopped moving
        Measure();
        _play.Hand.PressKey(Key.Escape);
        _play.AwaitView("LandingPage");
    }

    private void Measure()
    {
        var view = FlowManager.Instance.CurrentView!;
        var texts = Array.FindAll(Objects.FindActive<KUIText>(), text =>
            text.Value.Length > 0 && text.Object.InParents<View>() == view && IsWhole(text));
        Assert.NotEmpty(texts);
        Draw(_shown);
        var alphas = Array.ConvertAll(texts, static text => text.Alpha);
        foreach (var text in texts) text.Alpha = 0;
        Draw(_hidden);
        for (int i = 0; i < texts.Length; i++) texts[i].Alpha = alphas[i];
        foreach (var text in texts)
        {
            float contrast = ContrastOf(text);
            float minContrast = text.Size < LargeSize ? MinContrast : MinLargeContrast;
            if (contrast < minContrast)
                _pale.Add($"{view.Name}: \"{text.Value}\" ({text.Name}) has a contrast of {contrast:0.0}");
        }
    }

    private void Draw(Texture into)
    {
        FrameLoop.Draw = _window.Painter.Draw;
        _play.Step(1, delta: 0);
        FrameLoop.Draw = null;
        _window.Painter.Read(null, into);
    }

    private float ContrastOf(Text text)
    {
        var area = AreaOf(text.Rect);
        var pixels = new List<(float Text, float Background)>();
        for (int y = (int)area.Y; y < area.YMax; y++)
            for (int x = (int)area.X; x < area.XMax; x++)
            {
                int i = y * _shown.Width + x;
                pixels.Add((FlashMeter.LuminanceOf(_shown.Pixels[i]), FlashMeter.LuminanceOf(_hidden.Pixels[i])));
            }
        // Only the pixels that differ most have the colour of the text, because the edges of letters are smoothed.
        // Paper and felt have a grain, so use the average.
        float largest = pixels.Max(Difference);
        pixels.RemoveAll(pixel => Difference(pixel) < 0.9f * largest);
        float inner = pixels.Average(static pixel => pixel.Text);
        float outer = pixels.Average(static pixel => pixel.Background);
        return Contrast(inner, outer);

        static float Difference((float Text, float Background) pixel) => Math.Abs(pixel.Text - pixel.Background);
    }

    /// <summary>Returns false for a text that is partly scrolled out of view.</summary>
    private static bool IsWhole(Text text)
    {
        var area = AreaOf(text.Rect);
        for (Transform? parent = text.Rect; parent is not null; parent = parent.Parent)
        {
            if (parent.Object.Get<ClippingArea>() is null) continue;
            var view = AreaOf((LayoutRect)parent);
            if (!view.Contains(area.Min) || !view.Contains(area.Max)) return false;
        }
        return true;
    }

    /// <summary>Returns the rectangle that a UI element covers on the screen, in pixels.</summary>
    private static Rect AreaOf(LayoutRect element)
    {
        var bounds = ScreenBounds.Of(element.Object)!.Value;
        var size = element.Size * (bounds.Size / element.Size.Length());
        return new(bounds.Middle - size / 2, size);
    }
}
