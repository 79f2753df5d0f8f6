using Kestry.Analytics;
using Kestry.UI;

namespace Kestry.Tests.Frame.Widgets;

public sealed class ButtonEffectTests
{
    private sealed class Diary : IEventHandler
    {
        public List<string> Events { get; } = [];
        public void OnEventLogged(string eventName, Dictionary<string, string>? parameters, bool isLogged) => Events.Add(eventName + string.Concat(parameters?.Select(p => $" {p.Key}={p.Value}") ?? []));
    }

    [Theory]
    [InlineData("""{"ButtonEffects": {"SHOP": {"FlowAction": "GO_TO_SALE", "UseAgeGate": false}, "": {"FlowAction": "X"}}}""", "GO_TO_SALE", false)]
    [InlineData("""{"ButtonEffects": {"SHOP": {"FlowAction": "", "UseAgeGate": "false"}}}""", "GO_TO_SHOP", true)]
    [InlineData("""{"ButtonEffects": {"SHOP": 7}}""", "GO_TO_SHOP", true)]
    [InlineData("""{"ButtonEffects": 7}""", "GO_TO_SHOP", true)]
    [InlineData("""{"Other": 7}""", "GO_TO_SHOP", true)]
    public void The_operators_can_lead_a_button_elsewhere(string document, string expected, bool usesGate)
    {
        using var stage = new TestCanvas();
        KUIInitializer.OnApplicationLaunch();
        var effect = stage.New<KUIButton>("Shop", 0, 0, 100, 100).Object.Add<FlowButtonEffect>();
        (effect.ConfigID, effect.Action) = ("SHOP", "GO_TO_SHOP");
        KUIInitializer.Configuration!.LoadFromJsonString(document);
        Assert.Equal(expected, effect.Action);
        bool gate = true;
        KUIInitializer.Configuration.ButtonEffectsSettings.GetValueOrDefault("SHOP")?.UseAgeGate(ref gate);
        Assert.Equal(usesGate, gate);
        KUIInitializer.Configuration.LoadFromJsonString("""{"Version": 2}""");
        Assert.Equal(expected, effect.Action);
    }

    [Fact]
    public void Each_button_that_the_game_s_document_tunes_is_on_a_screen()
    {
        using var play = new Play();
        KUIInitializer.OnApplicationLaunch();
        var tuned = KUIInitializer.Configuration!.ButtonEffectsSettings.Keys;
        Assert.NotEmpty(tuned);
        var screens = string.Concat(Directory.GetFiles(Files.Root, "*.scene.json", SearchOption.AllDirectories).Select(File.ReadAllText));
        Assert.All(tuned, id => Assert.Contains($"\"ConfigID\": \"{id}\"", screens));
    }

    [Fact]
    public void Of_two_parameters_with_one_name_the_last_counts() =>
        Assert.Equal(new Dictionary<string, object?> { ["To"] = "Sea", ["By"] = "Boat" }, FlowButtonEffect.ToDictionary([new() { Key = "To", Value = "Town" }, new() { Key = "By", Value = "Boat" }, new() { Key = "To", Value = "Sea" }]));

    [Fact]
    public void A_pressed_button_shrinks_and_reports()
    {
        using var content = new TestContent();
        using var stage = new TestCanvas();
        var diary = new Diary();
        KestryTelemetry.AddEventHandler(diary);
        Objects.New("Listens").Add<KUIEventSystem>();
        content.Write("test/Sound.template.json", """
            {"name": "Sound", "rect": {"SizeDelta": [100, 100]}, "scale": [2, 2, 1],
             "components": [{"type": "Image"}, {"type": "KUIToggle"}, {"type": "ScaleButtonEffect", "_useScaleByFactor": true, "_scaleByFactor": 0.9},
                            {"type": "TelemetryButtonEffect", "_eventName": "Sound", "_logPressedEvent": true, "_logReleasedEvent": true}]}
            """);
        var toggle = Objects.Copy(Resources.Load<KUIToggle>("Sound")!, stage.Canvas.Transform);
        stage.Play.Step();
        stage.Hand.Press(Play.PointOf(toggle.Object));
        Assert.Equal(new(1.8f, 1.8f, 0.9f), toggle.Transform.LocalScale);
        stage.Hand.Lift();
        Assert.Equal(new(2, 2, 1), toggle.Transform.LocalScale);
        stage.Tap(toggle);
        Assert.Equal(["Paid.Sound_Tapped Toggled=True", "Paid.Sound_Released Toggled=True", "Paid.Sound_Tapped Toggled=False", "Paid.Sound_Released Toggled=False"], diary.Events);
    }
}
