using Kestry.Initialization;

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
        play.StepUntil(() => Scene.Active.Name == "Initialization");
        var modules = Resources.LoadAll<ModuleInitializer>("Modules");
        for (int i = 0; i < 300 && Missing().Any(); i++) play.Step(delta: 0.1f);    // a slow machine: it is soon measured
        Assert.Empty(Missing());

        IEnumerable<string> Missing() => modules.Where(module => !module.IsInitialized && module is not InitializationInitializer).Select(module => module.Name);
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
    }
}
