using Kestry.Animations.Interpolation;
using Kestry.Pausing;
using static Kestry.Animations.Interpolation.InterpolationAnimation;

namespace Kestry.Tests.Media;

public sealed class InterpolationTests : IDisposable
{
    private readonly Play play = new();
    private readonly SceneObject toy = Objects.New("Toy");
    private int arrived;

    private InterpolationAnimation Move(Vector3 to, Vector3 angle = default, float seconds = 1, InterpolationEaseInOutType ease = InterpolationEaseInOutType.Linear, bool canPause = true) =>
        InterpolateObject(toy, to, angle, Vector3.One, seconds, ease, moved =>
        {
            Assert.Same(toy, moved);
            arrived++;
        }, canPause, false);

    public void Dispose() => play.Dispose();

    [Theory]
    [InlineData(InterpolationEaseInOutType.Linear, 0.5f), InlineData(InterpolationEaseInOutType.Quad, 0.5f), InlineData(InterpolationEaseInOutType.Expo, 0.25f)]
    [InlineData(InterpolationEaseInOutType.Cubique, 0.125f), InlineData(InterpolationEaseInOutType.QuadEaseOut, 0.75f)]
    public void Half_the_time_is_not_always_half_the_way(InterpolationEaseInOutType ease, float part)
    {
        Move(new(8, 0, 0), ease: ease).StartAnimation();
        play.StepFor(0.5f);
        Assert.Equal(8 * part, toy.Transform.LocalPosition.X, 0.15f);
        play.StepFor(0.6f);
        Assert.Equal((8, 1, 0), (toy.Transform.LocalPosition.X, arrived, toy.Transform.ChildCount));
    }

    [Theory, InlineData(350, 10, 0), InlineData(10, 350, 0), InlineData(90, 180, 135), InlineData(0, -90, -45)]
    public void It_turns_the_short_way(float from, float to, float half)
    {
        toy.Transform.LocalEuler = new(0, from, 0);
        Move(default, new(0, to, 0)).StartAnimation();
        play.Step();
        play.StepFor(0.5f);
        Assert.Equal(0, Maths.DeltaAngle(half, toy.Transform.LocalEuler.Y), 2f);
    }

    [Theory, InlineData(true, 0), InlineData(false, 1)]
    public void The_pause_of_the_game_holds_it_up_if_it_may(bool canPause, int arrivedMeanwhile)
    {
        Move(new(1, 0, 0), canPause: canPause).StartAnimation();
        play.StepFor(0.5f);
        PauseManager.Instance.Pause();
        play.StepFor(1);
        Assert.Equal(arrivedMeanwhile, arrived);
        PauseManager.Instance.Resume();
        play.StepFor(0.6f);
        Assert.Equal(1, arrived);
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Stopped_it_leaves_things_on_the_way(bool tells)
    {
        var move = Move(new(1, 0, 0));
        move.StopAnimation(tells);                          // it has not begun: nothing happens
        move.StartAnimation();
        play.StepFor(0.5f);
        move.StopAnimation(tells);
        move.StopAnimation(tells);
        play.StepFor(1);
        Assert.InRange(toy.Transform.LocalPosition.X, 0.3f, 0.7f);
        Assert.Equal((tells ? 1 : 0, 0), (arrived, toy.Transform.ChildCount));
    }

    [Fact]
    public void Hidden_on_its_way_it_arrives_afterwards()
    {
        Move(new(1, 0, 0)).StartAnimation();
        play.StepFor(0.5f);
        toy.SetActive(false);
        play.StepFor(1);
        toy.SetActive(true);
        play.StepFor(0.6f);
        Assert.Equal((1, 1), (toy.Transform.LocalPosition.X, arrived));
    }

    [Fact]
    public void Without_a_way_or_time_it_arrives_at_once()
    {
        Move(new(1, 0, 0), seconds: 0).StartAnimation();
        play.Step(2);
        Move(new(1, 0, 0), seconds: 60).StartAnimation();
        play.Step(2);
        Assert.Equal((1, 2), (toy.Transform.LocalPosition.X, arrived));
    }

    [Fact]
    public void A_camera_changes_its_size_and_its_view()
    {
        var camera = toy.Add<Camera>();
        InterpolateCamera(camera, new(0, 2, 0), default, 30, 0.5f, InterpolationEaseInOutType.Quad, _ => arrived++, true).StartAnimation();
        play.StepFor(0.7f);
        Assert.Equal((30, 30, 2, 1), (camera.OrthographicSize, camera.FieldOfView, toy.Transform.LocalPosition.Y, arrived));
    }
}
