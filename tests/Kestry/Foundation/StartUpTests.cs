using Kestry.Initialization;

namespace Kestry.Tests;

/// <summary>A module whose asset can define that it succeeds or fails immediately.</summary>
/// <remarks>Otherwise it succeeds when the test calls <see cref="Succeed"/>.</remarks>
public sealed class PlayedModule : ModuleInitializer
{
    public static readonly List<string> Started = [];

    [Authored] private string outcome = "";

    public override bool IsModuleInitialized => true;

    public void Succeed() => OnSuccess();

    protected override void InitializeModule()
    {
        Started.Add(Name);
        if (outcome == "succeeds") OnSuccess();
        if (outcome == "fails") Fail("the module fails");
    }
}

public sealed class PlayedGame : GameInitializer
{
    public static int Started;

    [Authored] private bool isIll = false;

    protected override void InitializeGame()
    {
        Started++;
        if (isIll) throw new InvalidOperationException("the game fails");
    }
}

public sealed class PlayedAction : ScriptableAction
{
    public static readonly List<string> Done = [];

    [Authored] private bool isIll = false;

    public override void Invoke()
    {
        Done.Add(Name);
        if (isIll) throw new InvalidOperationException("the action fails");
    }
}

/// <summary>Throws an exception after it has been hidden.</summary>
public sealed class IllScreen : InitializationScreen
{
    public override void Hide()
    {
        base.Hide();
        throw new InvalidOperationException("the initialization screen fails");
    }
}

public sealed class StartUpTests : IDisposable
{
    private readonly TestContent content = new();
    private readonly Play play = new();

    public StartUpTests()
    {
        PlayedModule.Started.Clear();
        PlayedAction.Done.Clear();
        PlayedGame.Started = 0;
        content.Write("a/Initialization/FrameworkSettings.asset.json", """{"type": "FrameworkSettings", "_settings": ["Splash"]}""");
        content.Write("a/Splash.asset.json", """{"type": "InitializationSettings", "_initializationScreen": "Screen"}""");
        content.Write("a/Screen.template.json", """{"name": "Screen", "components": [{"type": "InitializationScreen"}]}""");
        content.Write("a/Showing.asset.json", """{"type": "InitializationInitializer"}""");
        content.Write("a/Quick.asset.json", """{"type": "PlayedModule", "outcome": "succeeds"}""");
        content.Write("a/Next.asset.json", """{"type": "PlayedModule", "outcome": "succeeds", "Dependencies": ["Quick"]}""");
        content.Write("a/Slow.asset.json", """{"type": "PlayedModule"}""");
        content.Write("a/Ill.asset.json", """{"type": "PlayedModule", "outcome": "fails"}""");
        content.Write("a/Vital.asset.json", """{"type": "PlayedModule", "outcome": "fails", "_haltOnFailure": true}""");
        content.Write("a/First.asset.json", """{"type": "PlayedAction"}""");
        content.Write("a/Second.asset.json", """{"type": "PlayedAction"}""");
    }

    public void Dispose()
    {
        play.Dispose();
        content.Dispose();
    }

    private void Start(string modules, string? game = """{"type": "PlayedGame"}""")
    {
        if (game is not null) content.Write("a/Initialization/GameInitializer.asset.json", game);
        var list = string.Join(", ", modules.Split(' ', StringSplitOptions.RemoveEmptyEntries).Select(name => $"\"{name}\""));
        content.Write("a/Scenes/Start.scene.json",
            $$"""{"objects": [{"name": "App", "components": [{"type": "AppInitializer", "_moduleInitializers": [{{list}}], "_postInitializationActions": ["First", "Second"]}]}]}""");
        play.Load("Start");
        play.Step(10);
    }

    [Theory]
    [InlineData("", true), InlineData("Quick Next", true), InlineData("Slow Quick", true), InlineData("Ill Quick Next", true), InlineData("Quick Ill", true), InlineData("Showing Quick", true)]
    [InlineData("Quick Slow", false), InlineData("Quick Showing", false)]
    public void Game_starts_when_the_last_module_has_reported_its_result(string modules, bool starts)
    {
        Start(modules);
        Assert.Equal(starts ? 1 : 0, PlayedGame.Started);
        Assert.Equal(modules.Split(' ', StringSplitOptions.RemoveEmptyEntries).Where(name => name != "Showing"), PlayedModule.Started);
        if (!modules.EndsWith("Slow")) return;
        Resources.Load<PlayedModule>("Slow")!.Succeed();
        play.Step(2);
        Resources.Load<PlayedModule>("Slow")!.Succeed();
        play.Step(2);
        Assert.Equal(1, PlayedGame.Started);
    }

    [Fact]
    public void Game_does_not_start_until_a_module_that_halts_on_failure_succeeds()
    {
        play.ExpectErrors();
        Start("Showing Quick Vital");
        Assert.Equal(0, PlayedGame.Started);
        Assert.NotNull(Objects.FindFirst<InitializationScreen>());
        Resources.Load<PlayedModule>("Vital")!.Succeed();
        play.Step(2);
        Assert.Equal(1, PlayedGame.Started);
    }

    [Fact]
    public void Module_is_not_initialized_before_its_dependencies()
    {
        content.Write("a/Quick.asset.json", """{"type": "PlayedModule", "outcome": "succeeds", "Dependencies": ["Slow"]}""");
        Start("Slow Quick Next");
        Assert.Equal(["Slow"], PlayedModule.Started);
        Assert.Contains(play.LogLines, line => line.Contains("Uninitialized dependencies (PlayedModule)."));
    }

    [Theory, InlineData(null, true), InlineData("""{"type": "PlayedGame"}""", true), InlineData("""{"type": "PlayedGame", "isIll": true}""", false)]
    public void Start_actions_run_only_if_the_GameInitializer_succeeds(string? game, bool succeeds)
    {
        play.ExpectErrors();
        content.Write("a/Screen.template.json", """{"name": "Screen", "components": [{"type": "IllScreen"}]}""");
        content.Write("a/First.asset.json", """{"type": "PlayedAction", "isIll": true}""");
        Start("Showing Quick", game);
        Assert.Equal(succeeds, Objects.FindFirst<InitializationScreen>() is null);
        Assert.Equal(succeeds ? ["First", "Second"] : [], PlayedAction.Done);
        Assert.Equal(game is null, play.LogLines.Contains("Missing GameInitializer (\"Resources/Initialization/GameInitializer\")."));

        play.Load("Start");                                  // loading this scene again repeats the initialization
        play.Step(10);
        Assert.Equal(succeeds ? ["First", "Second", "First", "Second"] : [], PlayedAction.Done);
    }
}
