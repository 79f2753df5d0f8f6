using Kestry.Characters;
using Kestry.Core;

namespace Kestry.Vellox.Tests;

public sealed class CharacterNavigatorTests : IDisposable
{
    private readonly Play _play = new();
    private readonly CharacterNavigator _navigator;

    public CharacterNavigatorTests()
    {
        Objects.New("Ground").Add<NavigationMesh>().Outline = [new(-20, -20), new(20, -20), new(20, 20), new(-20, 20)];
        _navigator = Objects.Copy(Resources.Load<SceneObject>("Friends/Tansy")!).Need<CharacterNavigator>();
        _play.Step(2);
    }

    public void Dispose() => _play.Dispose();

    private Navigator Agent => _navigator.Agent!;

    [Fact]
    public void Locked_character_moves_only_if_the_lock_is_overridden()
    {
        var destinations = new List<Vector3>();
        _navigator.DestinationUpdated += (_, position) => destinations.Add(position);
        _navigator.IsControllable = false;
        Assert.False(_navigator.SetDestination(new(5, 0, 0), false));
        Assert.False(Agent.HasPath);
        Assert.True(_navigator.SetDestination(new(5, 0, 0), true));
        Assert.True(Agent.HasPath);
        Assert.Single(destinations);
    }

    /// <summary>Exits and minigames only start if they are the goal of the character.</summary>
    [Fact]
    public void Goal_is_set_by_the_player_until_the_character_arrives_but_not_when_it_steps_aside()
    {
        var friend = (CharacterNavigator)AddFriend();
        friend.SetPosition(new(5, 0, 0));
        _navigator.SetDestination(new(5, 0, 0), false);
        Assert.True(friend.Agent!.HasPath);
        Assert.Null(friend.Goal);
        Assert.True(_navigator.IsGoingToGoal);
        _play.StepFor(5);
        Assert.Equal((null, false), (_navigator.Goal, _navigator.IsGoingToGoal));

        _navigator.SetDestination(Vector3.Zero, false);
        _play.StepFor(0.5f);
        _navigator.Stop();
        Assert.Equal((Vector3.Zero, false), (_navigator.Goal, _navigator.IsGoingToGoal));
        _navigator.SetDestination(Vector3.Zero, overrideControlLock: true);      // a cutscene
        Assert.False(_navigator.IsGoingToGoal);
    }

    /// <summary>
    /// The character would otherwise be hidden behind its friend, for example after it has got up from a bench.
    /// </summary>
    [Fact]
    public void Friend_steps_aside_if_it_keeps_the_character_in_a_corner()
    {
        var mesh = Objects.FindFirst<NavigationMesh>()!;
        mesh.Outline = [new(-0.5f, -0.5f), new(0.5f, -0.5f), new(0.5f, 8), new(-0.5f, 8)];
        var friend = AddFriend();
        friend.IsControllable = false;                       // as if it had no space for a step of its own either
        _navigator.SetPosition(Vector3.Zero);
        friend.SetPosition(new(0, 0, 0.6f));
        _play.Step();
        Assert.True(Agent.OverlapsCharacter);
        _play.StepFor(3);
        Assert.False(Agent.OverlapsCharacter);
    }

    private ICharacterNavigator AddFriend()
    {
        var characters = new CharactersService([Resources.Load<CharacterDescriptorAsset>("Friends/Known/Brisa")]);
        CoreServices.Set<ICharactersService>(characters);
        characters.Load("Brisa");
        _play.StepUntil(() => characters.AllCharacters.Count == 1);
        return characters.AllCharacters.Single().GetCachedComponent<ICharacterNavigator>()!;
    }

    [Fact]
    public void Character_walks_on_when_its_target_is_destroyed()
    {
        var target = Objects.New("Target").Add<CharacterNavigatorTarget>();
        _navigator.SetTarget(target);
        target.SetPosition(new(2, 0, 0));
        Objects.Destroy(target.Object);
        _play.StepUntil(() => !Agent.HasPath, 5);
        Assert.Null(_navigator.Target);
    }

    [Fact]
    public void Character_walks_to_the_initial_position_of_a_new_target()
    {
        var target = Objects.New("Target");
        target.Transform.Position = new(2, 0, 1);
        _navigator.SetTarget(target.Add<CharacterNavigatorTarget>());
        _play.StepUntil(() => !Agent.HasPath, 5);
        Assert.InRange(Vector3.Distance(_navigator.Transform.Position, new(2, 0, 1)), 0, 0.2f);
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Touch_collider_covers_the_whole_view_of_the_camera(bool isOrthographic)
    {
        var camera = Objects.New("Camera").Add<Camera>();
        camera.Orthographic = isOrthographic;
        var touchArea = Objects.New("TouchArea", camera.Transform);
        touchArea.Add<BoxCollider>();
        touchArea.Add<CameraTouchHandler>();
        _play.Step(2);
        foreach (float fraction in (float[])[0.01f, 0.99f])
        {
            var ray = camera.ScreenRay(Display.Main.RenderingSize * fraction);
            Assert.True(Physics.Raycast(ray, out var hit) && hit.Collider.Object == touchArea);
        }
    }

    [Fact]
    public void Infinite_destination_starts_no_path()
    {
        Assert.True(_navigator.SetDestination(new(float.PositiveInfinity, 0, 0), false));
        Assert.False(Agent.HasPath);
    }

    [Fact]
    public void TryPopAgentSettings_restores_the_previously_pushed_settings()
    {
        float initial = Agent.StoppingDistance;
        Assert.False(_navigator.TryPopAgentSettings());
        _navigator.PushAgentSettings(new NavMeshAgentSettings(Agent) { StoppingDistance = 1 });
        _navigator.PushAgentSettings(new NavMeshAgentSettings(Agent) { StoppingDistance = 2 });
        Assert.Equal(2, Agent.StoppingDistance);
        Assert.True(_navigator.TryPopAgentSettings());
        Assert.Equal(1, Agent.StoppingDistance);
        Assert.True(_navigator.TryPopAgentSettings());
        Assert.Equal(initial, Agent.StoppingDistance);
        Assert.False(_navigator.TryPopAgentSettings());
    }

    [Fact]
    public void Stage_overrides_only_the_agent_settings_that_it_names()
    {
        using var content = new TestContent().IncludeGameContent();
        content.Write("test/Friends/Stroll.asset.json", """{"type": "CharacterNavigatorSettings", "_agentSettings": {"Speed": 1}}""");
        content.Write("test/Yard.template.json", """{"name": "Yard", "template": "Places/Rig", "set": {"CharactersAnchor:CharacterNavigatorSettingsProvider": {"_settings": "Friends/Stroll"}}}""");
        var yard = Resources.Load<SceneObject>("Yard")!;
        _navigator.Settings = yard.AllInChildren<CharacterNavigatorSettingsProvider>(inactive: true)[0].Settings;
        _navigator.SetDestination(new(2, 0, 0), false);
        _play.StepFor(1);
        Assert.InRange(_navigator.Transform.Position.X, 0.7f, 1);
    }

    [Fact]
    public void Character_reaches_a_destination_behind_the_end_of_a_fence()
    {
        // The character has to slow down depending on the length of its path. With the direct distance, it would
        // already slow down at the fence.
        var fence = Objects.New("Fence").Add<NavigationObstacle>();
        (fence.Center, fence.Size) = (new(0, 0, 3), new(6, 1, 0.2f));
        _navigator.SetDestination(new(2.5f, 0, 3.7f), false);
        _play.StepUntil(() => !Agent.HasPath, 8);
        Assert.InRange(Vector3.Distance(_navigator.Transform.Position, new(2.5f, 0, 3.7f)), 0, 0.2f);
    }

    [Fact]
    public void Disabled_navigator_becomes_an_obstacle()
    {
        var template = Objects.New("Character");
        template.Add<Navigator>();
        template.Add<NavigationObstacle>();
        template.Add<CharacterNavigator>();
        var character = Objects.Copy(template).Need<CharacterNavigator>();
        character.SetEnabled(false);
        Assert.False(character.Agent!.Enabled);
        Assert.True(character.Get<NavigationObstacle>()!.Enabled);
        character.SetEnabled(true);
        Assert.True(character.Agent.Enabled);
        Assert.False(character.Get<NavigationObstacle>()!.Enabled);
    }

    [Fact]
    public void InvokeDeanchor_detaches_the_character_from_its_anchor()
    {
        Assert.False(_navigator.IsOnAnchor);
        _navigator.Deanchor += Release;
        Assert.True(_navigator.IsOnAnchor);
        _navigator.InvokeDeanchor();
        Assert.False(_navigator.IsOnAnchor);

        void Release(ICharacterNavigator anchored) => anchored.Deanchor -= Release;
    }
}
