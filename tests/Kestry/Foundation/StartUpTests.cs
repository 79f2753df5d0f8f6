using Kestry.Initialization;

namespace Kestry.Tests;

/// <summary>A module whose asset can define that it succeeds or fails immediately.</summary>
/// <remarks>Otherwise it succeeds when the test calls <see cref="Succeed"/>.</remarks>
public sealed class PlayedModule : ModuleInitializer
{
    public static readonly List<string> Started = [];

    [Authored] private string _outcome = "";

    public override bool IsModuleInitialized => true;

    public void Succeed() => OnSuccess();

    protected override void InitializeModule()
    {
        Started.Add(Name);
        if (_outcome == "succeeds") OnSuccess();
        if (_outcome == "fails") Fail("the module fails");
    }
}

public sealed class PlayedGame : GameInitializer
{
    public static int Started;

    [Authored] private bool _isIll = false;

    protected override void InitializeGame()
    {
        Started++;
        if (_isIll) throw new InvalidOperationException("the game fails");
    }
}

public sealed class PlayedAction : ScriptableAction
{
    public static readonly List<string> Done = [];

    [Authored] private bool _isIll = false;

    public override void Invoke()
    {
        Done.Add(Name);
        if (_isIll) throw new InvalidOperationException("the action fails");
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
    private readonly TestContent _content = new();
    private readonly Play _play = new();

    public StartUpTests()
    {
        PlayedModule.Started.Clear();
        PlayedAction.Done.Clear();
        PlayedGame.Started = 0;
        _content.Write("a/Initialization/FrameworkSettings.asset.json", """{"type": "FrameworkSettings", "_settings": ["Splash"]}""");
        _content.Write("a/Splash.asset.json", """{"type": "InitializationSettings", "_initializationScreen": "Screen"}""");
        _content.Write("a/Screen.template.json", """{"name": "Screen", "components": [{"type": "InitializationScreen"}]}""");
        _content.Write("a/Showing.asset.json", """{"type": "InitializationInitializer"}""");
        _content.Write("a/Quick.asset.json", """{"type": "PlayedModule", "_outcome": "succeeds"}""");
        _content.Write("a/Next.asset.json", """{"type": "PlayedModule", "_outcome": "succeeds", "Dependencies": ["Quick"]}""");
        _content.Write("a/Slow.asset.json", """{"type": "PlayedModule"}""");
        _content.Write("a/Ill.asset.json", """{"type": "PlayedModule", "_outcome": "fails"}""");
        _content.Write("a/Vital.asset.json", """{"type": "PlayedModule", "_outcome": "fails", "_haltOnFailure": true}""");
        _content.Write("a/First.asset.json", """{"type": "PlayedAction"}""");
        _content.Write("a/Second.asset.json", """{"type": "PlayedAction"}""");
    }

    public void Dispose()
    {
        _play.Dispose();
        _content.Dispose();
    }

    private void Start(string modules, string? game = """{"type": "PlayedGame"}""")
    {
        if (game is not null) _content.Write("a/Initialization/GameInitializer.asset.json", game);
        var list = string.Join(", ", modules.Split(' ', StringSplitOptions.RemoveEmptyEntries).Select(name => $"\"{name}\""));
        _content.Write("a/Scenes/Start.scene.json",
            $$"""{"objects": [{"name": "App", "components": [{"type": "AppInitializer", "_moduleInitializers": [{{list}}], "_postInitializationActions": ["First", "Second"]}]}]}""");
        _play.Load("Start");
        _play.Step(10);
    }

    [Theory]
    [InlineData("", true), InlineData("Quick Next", true), InlineData("Slow Quick", true), InlineData("Ill Quick Next", true), InlineData("Quick Ill", true), InlineData("Showing Quick", true)]
    [InlineData("Quick Slow", false), InlineData("Quick Showing", false)]
    public void Game_starts_when_the_last_module_has_reported_its_result(string modules, bool starts)
    {
        Start(modules);
        Assert.Equal(starts ? 1 : 0, PlayedGame.Started);
        var expected = modules.Split(' ', StringSplitOptions.RemoveEmptyEntries).Where(name => name != "Showing");
        Assert.Equal(expected, PlayedModule.Started);
        if (!modules.EndsWith("Slow")) return;
        Resources.Load<PlayedModule>("Slow")!.Succeed();
        _play.Step(2);
        Resources.Load<PlayedModule>("Slow")!.Succeed();
        _play.Step(2);
        Assert.Equal(1, PlayedGame.Started);
    }

    [Fact]
    public void Game_does_not_start_until_a_module_that_halts_on_failure_succeeds()
    {
        _play.ExpectErrors();
        Start("Showing Quick Vital");
        Assert.Equal(0, PlayedGame.Started);
        Assert.NotNull(Objects.FindFirst<InitializationScreen>());
        Resources.Load<PlayedModule>("Vital")!.Succeed();
        _play.Step(2);
        Assert.Equal(1, PlayedGame.Started);
    }

    [Fact]
    public void Module_is_not_initialized_before_its_dependencies()
    {
        _content.Write("a/Quick.asset.json", """{"type": "PlayedModule", "_outcome": "succeeds", "Dependencies": ["Slow"]}""");
        Start("Slow Quick Next");
        Assert.Equal(["Slow"], PlayedModule.Started);
        Assert.Contains(_play.LogLines, line => line.Contains("Uninitialized dependencies (PlayedModule)."));
    }

    [Theory, InlineData(null, true), InlineData("""{"type": "PlayedGame"}""", true), InlineData("""{"type": "PlayedGame", "_isIll": true}""", false)]
    public void Start_actions_run_only_if_the_GameInitializer_succeeds(string? game, bool succeeds)
    {
        _play.ExpectErrors();
        _content.Write("a/Screen.template.json", """{"name": "Screen", "components": [{"type": "IllScreen"}]}""");
        _content.Write("a/First.asset.json", """{"type": "PlayedAction", "_isIll": true}""");
        Start("Showing Quick", game);
        Assert.Equal(succeeds, Objects.FindFirst<InitializationScreen>() is null);
        Assert.Equal(succeeds ? ["First", "Second"] : [], PlayedAction.Done);
        Assert.Equal(game is null, _play.LogLines.Contains("Missing GameInitializer (\"Resources/Initialization/GameInitializer\")."));

        _play.Load("Start");                                 // loading this scene again repeats the initialization
        _play.Step(10);
        Assert.Equal(succeeds ? ["First", "Second", "First", "Second"] : [], PlayedAction.Done);
    }
}
