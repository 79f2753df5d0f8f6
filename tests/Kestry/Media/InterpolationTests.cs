using Kestry.Animations.Interpolation;
using Kestry.Pausing;
using static Kestry.Animations.Interpolation.InterpolationAnimation;

namespace Kestry.Tests.Media;

public sealed class InterpolationTests : IDisposable
{
    private readonly Play _play = new();
    private readonly SceneObject _toy = Objects.New("Toy");
    private int _completed;

    private InterpolationAnimation Move(
        Vector3 to,
        Vector3 angle = default,
        float seconds = 1,
        InterpolationEaseInOutType ease = InterpolationEaseInOutType.Linear,
        bool canPause = true) =>
        InterpolateObject(_toy, to, angle, Vector3.One, seconds, ease, moved =>
        {
            Assert.Same(_toy, moved);
            _completed++;
        }, canPause, false);

    public void Dispose() => _play.Dispose();

    [Theory]
    [InlineData(InterpolationEaseInOutType.Linear, 0.5f), InlineData(InterpolationEaseInOutType.Quad, 0.5f), InlineData(InterpolationEaseInOutType.Expo, 0.25f)]
    [InlineData(InterpolationEaseInOutType.Cubique, 0.125f), InlineData(InterpolationEaseInOutType.QuadEaseOut, 0.75f)]
    public void Easing_determines_the_position_after_half_the_time(InterpolationEaseInOutType ease, float progress)
    {
        Move(new(8, 0, 0), ease: ease).StartAnimation();
        _play.StepFor(0.5f);
        Assert.Equal(8 * progress, _toy.Transform.LocalPosition.X, 0.15f);
        _play.StepFor(0.6f);
        Assert.Equal((8, 1, 0), (_toy.Transform.LocalPosition.X, _completed, _toy.Transform.ChildCount));
    }

    [Theory, InlineData(350, 10, 0), InlineData(10, 350, 0), InlineData(90, 180, 135), InlineData(0, -90, -45)]
    public void Rotation_takes_the_shorter_path(float from, float to, float expected)
    {
        _toy.Transform.LocalEuler = new(0, from, 0);
        Move(default, new(0, to, 0)).StartAnimation();
        _play.Step();
        _play.StepFor(0.5f);
        Assert.Equal(0, Maths.DeltaAngle(expected, _toy.Transform.LocalEuler.Y), 2f);
    }

    [Theory, InlineData(true, 0), InlineData(false, 1)]
    public void Pausing_the_game_pauses_the_animation_only_if_it_is_pausable(bool canPause, int completedDuringPause)
    {
        Move(new(1, 0, 0), canPause: canPause).StartAnimation();
        _play.StepFor(0.5f);
        PauseManager.Instance.Pause();
        _play.StepFor(1);
        Assert.Equal(completedDuringPause, _completed);
        PauseManager.Instance.Resume();
        _play.StepFor(0.6f);
        Assert.Equal(1, _completed);
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Stopped_animation_leaves_the_object_at_its_current_position(bool callsDelegate)
    {
        var move = Move(new(1, 0, 0));
        move.StopAnimation(callsDelegate);                  // no effect before the start
        move.StartAnimation();
        _play.StepFor(0.5f);
        move.StopAnimation(callsDelegate);
        move.StopAnimation(callsDelegate);
        _play.StepFor(1);
        Assert.InRange(_toy.Transform.LocalPosition.X, 0.3f, 0.7f);
        Assert.Equal((callsDelegate ? 1 : 0, 0), (_completed, _toy.Transform.ChildCount));
    }

    [Fact]
    public void Object_that_is_deactivated_on_the_way_continues_when_it_is_active_again()
    {
        Move(new(1, 0, 0)).StartAnimation();
        _play.StepFor(0.5f);
        _toy.SetActive(false);
        _play.StepFor(1);
        _toy.SetActive(true);
        _play.StepFor(0.6f);
        Assert.Equal((1, 1), (_toy.Transform.LocalPosition.X, _completed));
    }

    [Fact]
    public void Animation_without_a_distance_or_duration_ends_immediately()
    {
        Move(new(1, 0, 0), seconds: 0).StartAnimation();
        _play.Step(2);
        Move(new(1, 0, 0), seconds: 60).StartAnimation();
        _play.Step(2);
        Assert.Equal((1, 2), (_toy.Transform.LocalPosition.X, _completed));
    }

    [Fact]
    public void Camera_animation_changes_the_orthographic_size_and_the_field_of_view()
    {
        var camera = _toy.Add<Camera>();
        var animation = InterpolateCamera(
            camera, new(0, 2, 0), default, 30, 0.5f, InterpolationEaseInOutType.Quad, _ => _completed++, true);
        animation.StartAnimation();
        _play.StepFor(0.7f);
        Assert.Equal(
            (30, 30, 2, 1),
            (camera.OrthographicSize, camera.FieldOfView, _toy.Transform.LocalPosition.Y, _completed));
    }
}
