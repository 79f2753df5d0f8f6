using Kestry.Characters;
using Kestry.Configurations;
using Kestry.Core;
using Kestry.Initialization;
using Kestry.Platforms;
using Kestry.Purchasing;
using Kestry.Saving;

namespace Kestry.Vellox.Tests;

public sealed class ShippedStartTests
{
    [Fact]
    public void From_the_first_scene_the_program_comes_through_all_of_its_modules()
    {
        using var play = new Play();
        StartHooks.Add();
        App.ReachabilitySource = static () => Reachability.None;
        Scene.LoadAsync("0");
        for (int i = 0; i < 300 && Scene.ByName("LandingPage") is null; i++) play.Step(delta: 0.1f);    // a slow machine: it is soon measured
        Assert.NotNull(Scene.ByName("LandingPage"));
        Assert.DoesNotContain(play.LogLines, line => line.Contains("Initializer: "));
    }

    [Theory, InlineData(null, "Low"), InlineData("Medium", "Medium")]
    public void A_slow_machine_gets_the_plain_look_unless_somebody_has_chosen_one(string? chosen, string look)
    {
        using var play = new Play();
        if (chosen is not null) Quality.Set(Quality.Find(chosen));
        StartHooks.Add();
        App.ReachabilitySource = static () => Reachability.None;
        Scene.LoadAsync("0");
        for (int i = 0; i < 300 && Scene.ByName("LandingPage") is null; i++) play.Step(delta: 0.1f);
        Assert.Equal(look, Quality.Name);
    }

    [Fact]
    public void Nobody_is_asked_for_anything_and_nothing_is_told()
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
        Scene.LoadAsync("0");
        for (int i = 0; i < 300 && Scene.ByName("LandingPage") is null; i++) play.Step(delta: 0.1f);
        play.StepFor(40, 0.1f);
        Assert.Empty(calls);
    }

    [Fact]
    public void Only_the_first_start_is_the_first_one_and_the_country_is_known()
    {
        using var play = new Play();
        for (int start = 1; start <= 2; start++)
        {
            StartHooks.Add();
            App.ReachabilitySource = static () => Reachability.None;
            Phone.Current.LocaleId = "de-AT";
            Scene.LoadAsync("0");
            for (int i = 0; i < 300 && CoreServices.Get<ICharactersService>() is null; i++) play.Step(delta: 0.1f);
            Assert.Equal((start == 1, "AT"), (SaveManager.Instance.IsFirstLaunch, StoreLocalization.Locale.CountryCode));
            play.Restart();
        }
    }

    [Fact]
    public void No_module_is_forgotten()
    {
        var listed = File.ReadAllText(Files.At("Scenes/Initialization").Single().FullName);
        Assert.DoesNotContain(Files.Below("Modules"), module => !listed.Contains($"\"{module.Path}\""));
    }

    [Fact]
    public void Developers_can_look_at_what_was_measured()
    {
        using var play = new Play();
        StartHooks.Add();
        App.ReachabilitySource = static () => Reachability.None;
        play.Load("BenchmarksSummary");
        for (int i = 0; i < 300 && !Objects.FindActive<Text>().Any(text => text.Value.Contains("VertexCount")); i++) play.Step(delta: 0.1f);
        play.Step(2);
        play.Tap("Done");
        play.StepUntil(() => App.HasQuit);
    }

    [Theory, InlineData(true), InlineData(false)]
    public void A_run_that_begins_in_another_scene_gets_the_modules_beside_it_unless_somebody_minds(bool isEnabled)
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
