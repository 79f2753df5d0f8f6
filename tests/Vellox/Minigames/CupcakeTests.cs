using Kestry.Audio;
using Kestry.Characters;
using Kestry.Core;
using Kestry.Saving;
using Kestry.Vellox.Minigames.Cupcakes;
using Kestry.Vellox.Progression;

namespace Kestry.Vellox.Tests;

/// <summary>Cupcakes before a friend's feet.</summary>
public sealed class CupcakeTests : IDisposable
{
    private const float TrailDuration = 100;

    private readonly Play play = new();

    public CupcakeTests() => Visit();

    public void Dispose() => play.Dispose();

    private void Visit()
    {
        play.StartIn("SaltmereBay");
        if (Friend is null) play.Tap("Tansy");
        play.StepUntil(() => Friend is not null);
        play.StepFor(1);
    }

    private static ICharactersService Friends => CoreServices.Get<ICharactersService>()!;
    private static ICharacter? Friend => Friends.ActiveCharacter;
    private static ICupcakeService Cupcakes => CoreServices.Get<ICupcakeService>()!;
    private static CupcakeController[] Lying => Objects.FindActive<CupcakeController>();
    /// <summary>Behind the friend who is played.</summary>
    private static string? Trail => Friend!.GetCachedComponent<CharacterTrailController>() is { Object: { ActiveInHierarchy: true, Transform: { ChildCount: > 0 } there } } ? there.Child(0).Name : null;

    private Vector3 Lay()
    {
        Cupcakes.CreateCupcake();
        play.StepUntil(() => Lying.Length == 1);
        return Lying[0].Transform.Position;
    }

    private void Eat()
    {
        Friend!.GetCachedComponent<ICharacterNavigator>()!.SetPosition(Lying[0].Transform.Position);
        play.StepFor(1);
    }

    [Fact]
    public void Who_eats_one_leaves_a_trail_that_goes_with_the_child_from_friend_to_friend()
    {
        Lay();
        Assert.Null(Trail);
        play.StepUntil(static () => AudioManager.Instance.NarratorAudioSource is { IsPlaying: true, Clip.Name: "VO_GIFT_CUPCAKE" });
        Eat();
        Assert.Empty(Lying);
        var trail = Trail;
        Assert.NotNull(trail);

        play.StepFor(TrailDuration * 0.6f, 0.1f);
        var first = Friend;
        Friends.Load("Brisa");
        play.StepUntil(() => Friends.GetCharacter("Brisa") is not null);
        Friends.ActiveCharacter = Friends.GetCharacter("Brisa");
        play.Step(2);
        Assert.NotEqual(first, Friend);
        Assert.Equal(trail, Trail);
        play.StepFor(TrailDuration * 0.35f, 0.1f);
        Assert.Equal(trail, Trail);
        Lay();                                              // does not end with the old trail
        play.StepFor(TrailDuration * 0.1f, 0.1f);
        Assert.Null(Trail);
        Eat();
        Assert.True(Trail is { } next && next != trail);    // each kind in its turn
    }

    [Fact]
    public void None_lies_behind_a_stack_of_crates()
    {
        var friend = Friend!.SceneObject!.Transform;
        var crates = Objects.New("Crates").Add<BoxCollider>();
        (crates.Size, crates.Transform.Position) = (new(1, 3, 1), friend.Position + new Vector3(0, 1, 1));
        friend.Rotation = Quaternion.Identity;
        play.Step();
        var way = (Lay() - friend.Position).WithY(0);
        Assert.InRange(way.Length(), 1.5f, 2.5f);
        Assert.InRange(way.Normalized().Z, -1, 0.9f);
    }

    /// <summary>She would eat it before anybody has seen it.</summary>
    [Fact]
    public void None_lies_under_her_hooves_when_she_looks_where_nobody_can_walk()
    {
        var friend = Friend!.SceneObject!.Transform;
        Assert.True(Navigation.Nearest(new(-40, 0, -14), 40, Navigation.AllAreas, out var rim));
        Friend!.GetCachedComponent<ICharacterNavigator>()!.SetPosition(rim.Point);
        play.StepFor(1);
        friend.Rotation = Maths.Look(-Vector3.UnitX);
        Assert.InRange((Lay() - friend.Position).WithY(0).Length(), 1, 2.5f);
        play.StepFor(1);
        Assert.Single(Lying);
    }

    [Fact]
    public void A_trail_that_is_still_on_its_way_finds_the_friend_who_is_played_when_it_comes()
    {
        Friends.Load("Brisa");
        play.StepUntil(() => Friends.GetCharacter("Brisa") is not null);
        Lay();
        Lying[0].OnItemPickedUp += static () => Friends.ActiveCharacter = Friends.GetCharacter("Brisa");
        Eat();
        Assert.Equal("Brisa", Friend!.ID);
        Assert.NotNull(Trail);
    }

    [Theory, InlineData(null), InlineData("3,14"), InlineData("a,b,c")]
    public void One_that_was_left_lies_there_again(string? spoilt)
    {
        var place = Lay();
        play.Travel("Garden");
        Assert.Empty(Lying);
        if (spoilt is not null) SaveManager.Instance.Save("CupcakeSavedPosition", spoilt);
        play.Travel("SaltmereBay");
        play.StepUntil(() => Lying.Length == 1);
        if (spoilt is null) Assert.Equal(place, Lying[0].Transform.Position);
        else Assert.True(Navigation.Nearest(Lying[0].Transform.Position, 0.3f, Navigation.AllAreas, out _));
        Eat();
        Assert.NotNull(Trail);
        play.Travel("Garden");
        play.Travel("SaltmereBay");
        play.StepFor(0.5f);
        Assert.Empty(Lying);
    }

    /// <summary>The friend stands at the quay's edge and looks over the water.</summary>
    [Fact]
    public void None_lies_where_nobody_can_go()
    {
        var friend = Friend!.SceneObject!.Transform;
        Friend.GetCachedComponent<ICharacterNavigator>()!.SetPosition(new(5, 0, 0));
        friend.LookAlong(Vector3.UnitX);
        Assert.True(Lay().X < 5.5f);
    }
}
