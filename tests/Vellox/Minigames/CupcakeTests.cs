using Kestry.Audio;
using Kestry.Characters;
using Kestry.Core;
using Kestry.Saving;
using Kestry.Vellox.Minigames.Bubbles;
using Kestry.Vellox.Minigames.Cupcakes;
using Kestry.Vellox.Progression;

namespace Kestry.Vellox.Tests;

[Trait("Process", "4")]
public sealed class CupcakeTests : IDisposable
{
    private const float TrailDuration = 100;

    private readonly Play _play = new();

    public CupcakeTests() => Visit();

    public void Dispose() => _play.Dispose();

    private void Visit()
    {
        _play.StartIn("SaltmereBay");
        if (Character is null) _play.Tap("Tansy");
        _play.StepUntil(() => Character is not null);
        _play.StepFor(1);
    }

    private static ICharactersService Characters => CoreServices.Get<ICharactersService>()!;
    private static ICharacter? Character => Characters.ActiveCharacter;
    private static ICupcakeService Cupcakes => CoreServices.Get<ICupcakeService>()!;
    private static CupcakeController[] Visible => Objects.FindActive<CupcakeController>();
    /// <summary>Name of the player character's trail, or null if none is visible.</summary>
    private static string? Trail
    {
        get
        {
            var trail = Character!.GetCachedComponent<CharacterTrailController>()?.Object;
            if (trail is not { ActiveInHierarchy: true, Transform.ChildCount: > 0 }) return null;
            return trail.Transform.Child(0).Name;
        }
    }

    private Vector3 CreateCupcake()
    {
        Cupcakes.CreateCupcake();
        _play.StepUntil(() => Visible.Length == 1);
        return Visible[0].Transform.Position;
    }

    private void Eat()
    {
        Character!.GetCachedComponent<ICharacterNavigator>()!.SetPosition(Visible[0].Transform.Position);
        _play.StepFor(1);
    }

    [Fact]
    public void Particle_trail_of_a_cupcake_moves_to_the_next_player_character()
    {
        CreateCupcake();
        Assert.Null(Trail);
        _play.StepUntil(static () => AudioManager.Instance.NarratorAudioSource is { IsPlaying: true, Clip.Name: "VO_GIFT_CUPCAKE" });
        Eat();
        Assert.Empty(Visible);
        var trail = Trail;
        Assert.NotNull(trail);

        _play.StepFor(TrailDuration * 0.6f, 0.1f);
        _play.OpenMap();
        _play.StepFor(TrailDuration, 0.1f);                 // the time of the trail is paused
        _play.Tap("Back");
        _play.AwaitView("SaltmereBay_Stage");
        var first = Character;
        Characters.Load("Brisa");
        _play.StepUntil(() => Characters.GetCharacter("Brisa") is not null);
        Characters.ActiveCharacter = Characters.GetCharacter("Brisa");
        _play.Step(2);
        Assert.NotEqual(first, Character);
        Assert.Equal(trail, Trail);
        _play.StepFor(TrailDuration * 0.35f, 0.1f);
        Assert.Equal(trail, Trail);
        CreateCupcake();                                    // the new cupcake stays when the old trail ends
        _play.StepFor(TrailDuration * 0.1f, 0.1f);
        Assert.Null(Trail);
        Eat();
        Assert.True(Trail is { } next && next != trail);    // the next cupcake is of another kind
    }

    [Fact]
    public void Cupcake_is_not_placed_behind_a_stack_of_crates()
    {
        var transform = Character!.SceneObject!.Transform;
        var crates = Objects.New("Crates").Add<BoxCollider>();
        (crates.Size, crates.Transform.Position) = (new(1, 3, 1), transform.Position + new Vector3(0, 1, 1));
        transform.Rotation = Quaternion.Identity;
        _play.Step();
        var offset = (CreateCupcake() - transform.Position).WithY(0);
        Assert.InRange(offset.Length(), 1.5f, 2.5f);
        Assert.InRange(offset.Normalized().Z, -1, 0.9f);
    }

    /// <summary>Otherwise the machine would start when the character has eaten the cupcake.</summary>
    [Fact]
    public void Cupcake_is_not_placed_on_the_spot_of_the_bubble_machine()
    {
        var navigator = Character!.GetCachedComponent<ICharacterNavigator>()!;
        navigator.SetPosition(new(13.6f, 0, -4.4f));
        _play.StepUntil(static () => Objects.FindActive<BubbleMakerProximityHotspot>().Length == 1);
        var spot = Objects.FindActive<BubbleMakerProximityHotspot>().Single();
        navigator.SetPosition(spot.Transform.Position - new Vector3(0, 0, 2));
        _play.StepFor(2);
        Character.SceneObject!.Transform.Rotation = Quaternion.Identity;
        var offset = (CreateCupcake() - spot.Transform.Position).WithY(0);
        Assert.True(offset.Length() >= spot.StartVolume.Range);
    }

    /// <summary>Otherwise the character would eat the cupcake before the player has seen it.</summary>
    [Fact]
    public void Cupcake_appears_beside_a_character_that_faces_unreachable_ground()
    {
        var transform = Character!.SceneObject!.Transform;
        Assert.True(Navigation.Nearest(new(-40, 0, -14), 40, Navigation.AllAreas, out var edge));
        Character!.GetCachedComponent<ICharacterNavigator>()!.SetPosition(edge.Point);
        _play.StepFor(1);
        transform.Rotation = Maths.Look(-Vector3.UnitX);
        Assert.InRange((CreateCupcake() - transform.Position).WithY(0).Length(), 1, 2.5f);
        _play.StepFor(1);
        Assert.Single(Visible);
    }

    [Fact]
    public void Cupcake_trail_follows_a_character_that_is_activated_while_it_loads()
    {
        Characters.Load("Brisa");
        _play.StepUntil(() => Characters.GetCharacter("Brisa") is not null);
        CreateCupcake();
        Visible[0].OnItemPickedUp += static () => Characters.ActiveCharacter = Characters.GetCharacter("Brisa");
        Eat();
        Assert.Equal("Brisa", Character!.ID);
        Assert.NotNull(Trail);
    }

    [Theory, InlineData(null), InlineData("3,14"), InlineData("a,b,c")]
    public void Cupcake_that_was_not_eaten_is_restored_on_the_next_visit(string? invalidPosition)
    {
        var position = CreateCupcake();
        _play.Travel("Garden");
        Assert.Empty(Visible);
        if (invalidPosition is not null) SaveManager.Instance.Save("CupcakeSavedPosition", invalidPosition);
        _play.Travel("SaltmereBay");
        _play.StepUntil(() => Visible.Length == 1);
        if (invalidPosition is null) Assert.Equal(position, Visible[0].Transform.Position);
        else Assert.True(Navigation.Nearest(Visible[0].Transform.Position, 0.3f, Navigation.AllAreas, out _));
        Eat();
        Assert.NotNull(Trail);
        _play.Travel("Garden");
        _play.Travel("SaltmereBay");
        _play.StepFor(0.5f);
        Assert.Empty(Visible);
    }

    /// <summary>The character stands at the edge of the quay and faces the water.</summary>
    [Fact]
    public void Cupcake_is_placed_on_reachable_ground()
    {
        var transform = Character!.SceneObject!.Transform;
        Character.GetCachedComponent<ICharacterNavigator>()!.SetPosition(new(5, 0, 0));
        transform.LookAlong(Vector3.UnitX);
        Assert.True(CreateCupcake().X < 5.5f);
    }
}
