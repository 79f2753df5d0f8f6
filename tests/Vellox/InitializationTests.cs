using Kestry.Characters;
using Kestry.Configurations;
using Kestry.Core;
using Kestry.Initialization;
using Kestry.Platforms;
using Kestry.Purchasing;
using Kestry.Saving;

namespace Kestry.Vellox.Tests;

public sealed class InitializationTests
{
    private static void OpenLandingPage(Play play)
    {
        Scene.LoadAsync("0");
        // With long frames, as on a slow device, the benchmark ends early.
        for (int i = 0; i < 300 && Scene.ByName("LandingPage") is null; i++) play.Step(delta: 0.1f);
        Assert.NotNull(Scene.ByName("LandingPage"));
    }

    [Fact]
    public void All_modules_are_initialized_without_warnings()
    {
        using var play = new Play();
        StartHooks.Add();
        App.ReachabilitySource = static () => Reachability.None;
        OpenLandingPage(play);
        Assert.DoesNotContain(play.LogLines, line => line.Contains("Initializer: "));
    }

    [Theory, InlineData(null, "Low"), InlineData("Medium", "Medium")]
    public void Slow_device_gets_low_quality_unless_the_player_has_chosen_another(string? chosen, string quality)
    {
        using var play = new Play();
        if (chosen is not null) Quality.Set(Quality.Find(chosen));
        StartHooks.Add();
        App.ReachabilitySource = static () => Reachability.None;
        OpenLandingPage(play);
        Assert.Equal(quality, Quality.Name);
    }

    [Fact]
    public void Game_sends_no_network_requests()
    {
        using var play = new Play();
        StartHooks.Add();
        Assert.Empty(OnlineServices.Instance!.TimeServer);
        App.ReachabilitySource = static () => Reachability.LocalNetwork;
        var calls = new List<string>();
        WebHosts.Fallback = call =>
        {
            calls.Add(call.Address.AbsoluteUri);
            return HostResponse.Unreachable;
        };
        OpenLandingPage(play);
        play.StepFor(40, 0.1f);
        Assert.Empty(calls);
    }

    [Fact]
    public void First_launch_and_country_are_detected()
    {
        using var play = new Play();
        for (int launch = 1; launch <= 2; launch++)
        {
            StartHooks.Add();
            App.ReachabilitySource = static () => Reachability.None;
            Phone.Current.LocaleId = "de-AT";
            Scene.LoadAsync("0");
            for (int i = 0; i < 300 && CoreServices.Get<ICharactersService>() is null; i++) play.Step(delta: 0.1f);
            Assert.Equal((launch == 1, "AT"), (SaveManager.Instance.IsFirstLaunch, StoreLocalization.Locale.CountryCode));
            play.Restart();
        }
    }

    [Fact]
    public void Initialization_scene_contains_all_modules()
    {
        var listed = File.ReadAllText(Files.At("Scenes/Initialization").Single().FullName);
        Assert.DoesNotContain(Files.Below("Modules"), module => !listed.Contains($"\"{module.Path}\""));
    }

    [Fact]
    public void Benchmark_summary_shows_the_results()
    {
        using var play = new Play();
        StartHooks.Add();
        App.ReachabilitySource = static () => Reachability.None;
        play.Load("BenchmarksSummary");
        static bool IsSummaryShown() => Objects.FindActive<Text>().Any(text => text.Value.Contains("VertexCount"));
        for (int i = 0; i < 300 && !IsSummaryShown(); i++) play.Step(delta: 0.1f);
        play.Step(2);
        play.Tap("Done");
        play.StepUntil(() => App.HasQuit);
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Initialization_scene_is_added_to_another_start_scene_only_if_enabled(bool isEnabled)
    {
        using var play = new Play();
        InitializationSceneLoader.IsEnabled = isEnabled;
        StartHooks.Add();
        App.ReachabilitySource = static () => Reachability.None;
        play.Load("Widgets");
        play.StepFor(1);
        Assert.NotNull(Scene.ByName("Widgets"));
        Assert.Equal(isEnabled, Scene.ByName("Initialization") is not null);
        Assert.Null(Scene.ByName("Preload"));
    }
}
