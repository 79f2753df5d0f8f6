using Kestry.Characters;

namespace Kestry.Vellox.Tests;

public sealed class CharacterAnimationTests : IDisposable
{
    private readonly Play play = new();
    private readonly SceneObject tansy;
    private readonly CharacterNavigator walker;

    public CharacterAnimationTests()
    {
        Objects.New("Ground").Add<NavigationMesh>().Outline = [new(-20, -20), new(20, -20), new(20, 20), new(-20, 20)];
        tansy = Objects.Copy(Resources.Load<SceneObject>("Friends/Tansy")!);
        walker = tansy.Need<CharacterNavigator>();
        play.Step(2);
    }

    public void Dispose() => play.Dispose();

    private Animator Body => tansy.Need<CharacterAnimator>().MainAnimator!;

    [Fact]
    public void Who_is_called_back_at_a_run_skids_once()
    {
        walker.SetDestination(new(0, 0, 15), false);
        play.StepFor(1.5f);
        Assert.False(Body.Current(0).Is("HoofBrake") || Body.Next(0).Is("HoofBrake"));
        walker.SetDestination(new(0, 0, -5), false);
        play.Step(3);
        Assert.True(Body.Current(0).Is("HoofBrake") || Body.Next(0).Is("HoofBrake"));
        play.StepFor(0.8f);
        Assert.True(Body.Current(0).Is("Locomotion"));
        Assert.Equal(1, Body.GetFloat("RunSpeed"), 0.01f);
    }

    [Fact]
    public void Who_stands_about_does_something_now_and_then_and_stops_it_to_walk()
    {
        play.StepUntil(() => !Body.Current(3).Is("None"), 17);
        walker.SetDestination(new(0, 0, 5), false);
        play.StepFor(0.5f);
        Assert.True(Body.Current(3).Is("None"));
    }

    [Fact]
    public void Whose_body_nobody_has_named_moves_what_hangs_below()
    {
        var duck = Objects.New("Duck");
        duck.Add<CharacterAnimator>();
        Objects.New("Body", duck.Transform).Add<Animator>();
        Assert.Equal("Body", Objects.Copy(duck).Need<CharacterAnimator>().MainAnimator?.Name);
    }
}
