using Kestry.Characters;

namespace Kestry.Vellox.Tests;

public sealed class CharacterNavigatorTests : IDisposable
{
    private readonly Play play = new();
    private readonly CharacterNavigator walker;

    public CharacterNavigatorTests()
    {
        Objects.New("Ground").Add<NavigationMesh>().Outline = [new(-20, -20), new(20, -20), new(20, 20), new(-20, 20)];
        walker = Objects.Copy(Resources.Load<SceneObject>("Friends/Tansy")!).Need<CharacterNavigator>();
        play.Step(2);
    }

    public void Dispose() => play.Dispose();

    private Navigator Agent => walker.Agent!;

    [Fact]
    public void She_is_refused_what_a_lock_forbids_unless_somebody_insists()
    {
        var asked = new List<Vector3>();
        walker.DestinationUpdated += (_, place) => asked.Add(place);
        walker.IsControllable = false;
        Assert.False(walker.SetDestination(new(5, 0, 0), false));
        Assert.False(Agent.HasPath);
        Assert.True(walker.SetDestination(new(5, 0, 0), true));
        Assert.True(Agent.HasPath);
        Assert.Single(asked);
    }

    [Fact]
    public void She_walks_on_when_the_mark_of_her_place_has_gone()
    {
        var mark = Objects.New("Mark").Add<CharacterNavigatorTarget>();
        walker.SetTarget(mark);
        mark.SetPosition(new(2, 0, 0));
        Objects.Destroy(mark.Object);
        play.StepUntil(() => !Agent.HasPath, 5);
        Assert.Null(walker.Target);
    }

    [Fact]
    public void She_comes_to_a_mark_where_it_lies()
    {
        var mark = Objects.New("Mark");
        mark.Transform.Position = new(2, 0, 1);
        walker.SetTarget(mark.Add<CharacterNavigatorTarget>());
        play.StepUntil(() => !Agent.HasPath, 5);
        Assert.InRange(Vector3.Distance(walker.Transform.Position, new(2, 0, 1)), 0, 0.2f);
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Each_finger_meets_the_glass_before_the_camera(bool isFlat)
    {
        var camera = Objects.New("Camera").Add<Camera>();
        camera.Orthographic = isFlat;
        var glass = Objects.New("Glass", camera.Transform);
        glass.Add<BoxCollider>();
        glass.Add<CameraTouchHandler>();
        play.Step(2);
        foreach (float part in (float[])[0.01f, 0.99f]) Assert.True(Physics.Raycast(camera.ScreenRay(Display.Main.RenderingSize * part), out var met) && met.Collider.Object == glass);
    }

    [Fact]
    public void Nowhere_is_no_destination()
    {
        Assert.True(walker.SetDestination(new(float.PositiveInfinity, 0, 0), false));
        Assert.False(Agent.HasPath);
    }

    [Fact]
    public void Settings_are_taken_back_in_the_opposite_order()
    {
        float own = Agent.StoppingDistance;
        Assert.False(walker.TryPopAgentSettings());
        walker.PushAgentSettings(new NavMeshAgentSettings(Agent) { StoppingDistance = 1 });
        walker.PushAgentSettings(new NavMeshAgentSettings(Agent) { StoppingDistance = 2 });
        Assert.Equal(2, Agent.StoppingDistance);
        Assert.True(walker.TryPopAgentSettings());
        Assert.Equal(1, Agent.StoppingDistance);
        Assert.True(walker.TryPopAgentSettings());
        Assert.Equal(own, Agent.StoppingDistance);
        Assert.False(walker.TryPopAgentSettings());
    }

    [Fact]
    public void A_place_says_only_what_is_different_about_their_walk()
    {
        using var content = new TestContent().IncludeGameContent();
        content.Write("test/Friends/Stroll.asset.json", """{"type": "CharacterNavigatorSettings", "_agentSettings": {"Speed": 1}}""");
        content.Write("test/Yard.template.json", """{"name": "Yard", "template": "Places/Rig", "set": {"CharactersAnchor:CharacterNavigatorSettingsProvider": {"_settings": "Friends/Stroll"}}}""");
        walker.Settings = Resources.Load<SceneObject>("Yard")!.AllInChildren<CharacterNavigatorSettingsProvider>(inactive: true)[0].Settings;
        walker.SetDestination(new(2, 0, 0), false);
        play.StepFor(1);
        Assert.InRange(walker.Transform.Position.X, 0.7f, 1);
    }

    [Fact]
    public void She_slows_down_along_her_path_and_not_into_the_fence()
    {
        // The goal lies right behind the end of a fence.
        var fence = Objects.New("Fence").Add<NavigationObstacle>();
        (fence.Center, fence.Size) = (new(0, 0, 3), new(6, 1, 0.2f));
        walker.SetDestination(new(2.5f, 0, 3.7f), false);
        play.StepUntil(() => !Agent.HasPath, 8);
        Assert.InRange(Vector3.Distance(walker.Transform.Position, new(2.5f, 0, 3.7f)), 0, 0.2f);
    }

    [Fact]
    public void Somebody_who_does_not_play_stands_in_the_way()
    {
        var made = Objects.New("Somebody");
        made.Add<Navigator>();
        made.Add<NavigationObstacle>();
        made.Add<CharacterNavigator>();
        var somebody = Objects.Copy(made).Need<CharacterNavigator>();
        somebody.SetEnabled(false);
        Assert.False(somebody.Agent!.Enabled);
        Assert.True(somebody.Get<NavigationObstacle>()!.Enabled);
        somebody.SetEnabled(true);
        Assert.True(somebody.Agent.Enabled);
        Assert.False(somebody.Get<NavigationObstacle>()!.Enabled);
    }

    [Fact]
    public void What_holds_her_is_asked_to_let_go()
    {
        Assert.False(walker.IsOnAnchor);
        walker.Deanchor += LetGo;
        Assert.True(walker.IsOnAnchor);
        walker.InvokeDeanchor();
        Assert.False(walker.IsOnAnchor);

        void LetGo(ICharacterNavigator navigator) => navigator.Deanchor -= LetGo;
    }
}
