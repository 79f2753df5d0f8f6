using Kestry.Characters;

namespace Kestry.Vellox.Tests;

public sealed class CharacterAnimationTests : IDisposable
{
    private readonly Play _play = new();
    private readonly SceneObject _tansy;
    private readonly CharacterNavigator _navigator;

    public CharacterAnimationTests()
    {
        Objects.New("Ground").Add<NavigationMesh>().Outline = [new(-20, -20), new(20, -20), new(20, 20), new(-20, 20)];
        _tansy = Objects.Copy(Resources.Load<SceneObject>("Friends/Tansy")!);
        _navigator = _tansy.Need<CharacterNavigator>();
        _play.Step(2);
    }

    public void Dispose() => _play.Dispose();

    private Animator Body => _tansy.Need<CharacterAnimator>().MainAnimator!;

    [Fact]
    public void Running_character_brakes_once_when_it_is_sent_back()
    {
        _navigator.SetDestination(new(0, 0, 15), false);
        _play.StepFor(1.5f);
        Assert.False(Body.Current(0).Is("HoofBrake") || Body.Next(0).Is("HoofBrake"));
        _navigator.SetDestination(new(0, 0, -5), false);
        _play.Step(3);
        Assert.True(Body.Current(0).Is("HoofBrake") || Body.Next(0).Is("HoofBrake"));
        _play.StepFor(0.8f);
        Assert.True(Body.Current(0).Is("Locomotion"));
        Assert.Equal(1, Body.GetFloat("RunSpeed"), 0.01f);
    }

    [Fact]
    public void Standing_character_plays_idle_animations_until_it_walks()
    {
        _play.StepUntil(() => !Body.Current(3).Is("None"), 17);
        _navigator.SetDestination(new(0, 0, 5), false);
        _play.StepFor(0.5f);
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
