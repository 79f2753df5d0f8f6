using Kestry.Initialization;

namespace Kestry.Tests;

/// <summary>A module that reports when the test says so, or at once, as its file tells.</summary>
public sealed class PlayedModule : ModuleInitializer
{
    public static readonly List<string> Begun = [];

    [Authored] private string outcome = "";

    public override bool IsModuleInitialized => true;

    public void Succeed() => OnSuccess();

    protected override void InitializeModule()
    {
        Begun.Add(Name);
        if (outcome == "succeeds") OnSuccess();
        if (outcome == "fails") Fail("it has a cold");
    }
}

public sealed class PlayedGame : GameInitializer
{
    public static int Begun;

    [Authored] private bool isIll = false;

    protected override void InitializeGame()
    {
        Begun++;
        if (isIll) throw new InvalidOperationException("the game has a cold");
    }
}

public sealed class PlayedAction : ScriptableAction
{
    public static readonly List<string> Done = [];

    [Authored] private bool isIll = false;

    public override void Invoke()
    {
        Done.Add(Name);
        if (isIll) throw new InvalidOperationException("this step has a cold");
    }
}

/// <summary>Stumbles as it goes.</summary>
public sealed class IllScreen : InitializationScreen
{
    public override void Hide()
    {
        base.Hide();
        throw new InvalidOperationException("the splash has a cold");
    }
}

public sealed class StartUpTests : IDisposable
{
    private readonly TestContent content = new();
    private readonly Play play = new();

    public StartUpTests()
    {
        PlayedModule.Begun.Clear();
        PlayedAction.Done.Clear();
        PlayedGame.Begun = 0;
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
    public void The_game_begins_when_the_last_module_has_reported(string modules, bool begins)
    {
        Start(modules);
        Assert.Equal(begins ? 1 : 0, PlayedGame.Begun);
        Assert.Equal(modules.Split(' ', StringSplitOptions.RemoveEmptyEntries).Where(name => name != "Showing"), PlayedModule.Begun);
        if (!modules.EndsWith("Slow")) return;
        Resources.Load<PlayedModule>("Slow")!.Succeed();
        play.Step(2);
        Resources.Load<PlayedModule>("Slow")!.Succeed();
        play.Step(2);
        Assert.Equal(1, PlayedGame.Begun);
    }

    [Fact]
    public void Without_a_vital_module_there_is_no_game_until_it_comes()
    {
        play.ExpectErrors();
        Start("Showing Quick Vital");
        Assert.Equal(0, PlayedGame.Begun);
        Assert.NotNull(Objects.FindFirst<InitializationScreen>());
        Resources.Load<PlayedModule>("Vital")!.Succeed();
        play.Step(2);
        Assert.Equal(1, PlayedGame.Begun);
    }

    [Fact]
    public void A_module_does_not_begin_before_those_that_it_needs()
    {
        content.Write("a/Quick.asset.json", """{"type": "PlayedModule", "outcome": "succeeds", "Dependencies": ["Slow"]}""");
        Start("Slow Quick Next");
        Assert.Equal(["Slow"], PlayedModule.Begun);
        Assert.Contains(play.LogLines, line => line.Contains("Uninitialized dependencies (PlayedModule)."));
    }

    [Theory, InlineData(null, true), InlineData("""{"type": "PlayedGame"}""", true), InlineData("""{"type": "PlayedGame", "isIll": true}""", false)]
    public void The_splash_goes_and_the_first_steps_are_taken_unless_the_game_fails(string? game, bool goesOn)
    {
        play.ExpectErrors();
        content.Write("a/Screen.template.json", """{"name": "Screen", "components": [{"type": "IllScreen"}]}""");
        content.Write("a/First.asset.json", """{"type": "PlayedAction", "isIll": true}""");
        Start("Showing Quick", game);
        Assert.Equal(goesOn, Objects.FindFirst<InitializationScreen>() is null);
        Assert.Equal(goesOn ? ["First", "Second"] : [], PlayedAction.Done);
        Assert.Equal(game is null, play.LogLines.Contains("Missing GameInitializer (\"Resources/Initialization/GameInitializer\")."));

        play.Load("Start");                                  // all over again
        play.Step(10);
        Assert.Equal(goesOn ? ["First", "Second", "First", "Second"] : [], PlayedAction.Done);
    }
}
