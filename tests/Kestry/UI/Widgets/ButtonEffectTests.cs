using Kestry.Analytics;
using Kestry.UI;

namespace Kestry.Tests.UI.Widgets;

public sealed class ButtonEffectTests
{
    private sealed class TelemetryRecorder : IEventHandler
    {
        public List<string> Events { get; } = [];

        public void OnEventLogged(string eventName, Dictionary<string, string>? parameters, bool isLogged)
        {
            var texts = parameters?.Select(static p => $" {p.Key}={p.Value}") ?? [];
            Events.Add(eventName + string.Concat(texts));
        }
    }

    [Theory]
    [InlineData("""{"ButtonEffects": {"SHOP": {"FlowAction": "GO_TO_SALE", "UseAgeGate": false}, "": {"FlowAction": "X"}}}""", "GO_TO_SALE", false)]
    [InlineData("""{"ButtonEffects": {"SHOP": {"FlowAction": "", "UseAgeGate": "false"}}}""", "GO_TO_SHOP", true)]
    [InlineData("""{"ButtonEffects": {"SHOP": 7}}""", "GO_TO_SHOP", true)]
    [InlineData("""{"ButtonEffects": 7}""", "GO_TO_SHOP", true)]
    [InlineData("""{"Other": 7}""", "GO_TO_SHOP", true)]
    public void Remote_configuration_overrides_a_buttons_flow_action(
        string configuration, string expected, bool usesGate)
    {
        using var stage = new TestCanvas();
        KUIInitializer.OnApplicationLaunch();
        var effect = stage.New<KUIButton>("Shop", 0, 0, 100, 100).Object.Add<FlowButtonEffect>();
        (effect.ConfigID, effect.Action) = ("SHOP", "GO_TO_SHOP");
        KUIInitializer.Configuration!.LoadFromJsonString(configuration);
        Assert.Equal(expected, effect.Action);
        bool gate = true;
        KUIInitializer.Configuration.ButtonEffectsSettings.GetValueOrDefault("SHOP")?.UseAgeGate(ref gate);
        Assert.Equal(usesGate, gate);
        KUIInitializer.Configuration.LoadFromJsonString("""{"Version": 2}""");
        Assert.Equal(expected, effect.Action);
    }

    [Fact]
    public void Every_button_in_the_games_remote_configuration_exists_in_a_scene()
    {
        using var play = new Play();
        KUIInitializer.OnApplicationLaunch();
        var configuredIds = KUIInitializer.Configuration!.ButtonEffectsSettings.Keys;
        Assert.NotEmpty(configuredIds);
        var files = Directory.GetFiles(Files.Root, "*.scene.json", SearchOption.AllDirectories);
        var scenes = string.Concat(files.Select(File.ReadAllText));
        Assert.All(configuredIds, id => Assert.Contains($"\"ConfigID\": \"{id}\"", scenes));
    }

    [Fact]
    public void Last_value_of_a_duplicate_flow_parameter_is_used()
    {
        var parameters = FlowButtonEffect.ToDictionary(
        [
            new() { Key = "To", Value = "Town" },
            new() { Key = "By", Value = "Boat" },
            new() { Key = "To", Value = "Sea" }
        ]);
        Assert.Equal(new Dictionary<string, object?> { ["To"] = "Sea", ["By"] = "Boat" }, parameters);
    }

    [Fact]
    public void Pressed_button_shrinks_and_logs_telemetry_events()
    {
        using var content = new TestContent();
        using var stage = new TestCanvas();
        var recorder = new TelemetryRecorder();
        KestryTelemetry.AddEventHandler(recorder);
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
        Assert.Equal(["Paid.Sound_Tapped Toggled=True", "Paid.Sound_Released Toggled=True", "Paid.Sound_Tapped Toggled=False", "Paid.Sound_Released Toggled=False"], recorder.Events);
    }
}
