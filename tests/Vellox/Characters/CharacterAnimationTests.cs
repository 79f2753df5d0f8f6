using Kestry.Characters;

namespace Kestry.Vellox.Tests;

public sealed class CharacterAnimationTests : IDisposable
{
    private readonly Play play = new();
    private readonly SceneObject tansy;
    private readonly CharacterNavigator navigator;

    public CharacterAnimationTests()
    {
        Objects.New("Ground").Add<NavigationMesh>().Outline = [new(-20, -20), new(20, -20), new(20, 20), new(-20, 20)];
        tansy = Objects.Copy(Resources.Load<SceneObject>("Friends/Tansy")!);
        navigator = tansy.Need<CharacterNavigator>();
        play.Step(2);
    }

    public void Dispose() => play.Dispose();

    private Animator Body => tansy.Need<CharacterAnimator>().MainAnimator!;

    [Fact]
    public void Running_character_brakes_once_when_it_is_sent_back()
    {
        navigator.SetDestination(new(0, 0, 15), false);
        play.StepFor(1.5f);
        Assert.False(Body.Current(0).Is("HoofBrake") || Body.Next(0).Is("HoofBrake"));
        navigator.SetDestination(new(0, 0, -5), false);
        play.Step(3);
        Assert.True(Body.Current(0).Is("HoofBrake") || Body.Next(0).Is("HoofBrake"));
        play.StepFor(0.8f);
        Assert.True(Body.Current(0).Is("Locomotion"));
        Assert.Equal(1, Body.GetFloat("RunSpeed"), 0.01f);
    }

    [Fact]
    public void Standing_character_plays_idle_animations_until_it_walks()
    {
        play.StepUntil(() => !Body.Current(3).Is("None"), 17);
        navigator.SetDestination(new(0, 0, 5), false);
        play.StepFor(0.5f);
        Assert.True(Body.Current(3).Is("None"));
    }

    [Fact]
    public void CharacterAnimator_without_an_assigned_body_uses_the_animator_of_a_child()
    {
        var duck = Objects.New("Duck");
        duck.Add<CharacterAnimator>();
        Objects.New("Body", duck.Transform).Add<Animator>();
        Assert.Equal("Body", Objects.Copy(duck).Need<CharacterAnimator>().MainAnimator?.Name);
    }
}
