namespace Engine.Tests;

public sealed class VirtualCameraTests : IDisposable
{
    private readonly Play _play = new();
    private readonly Camera _output;
    private readonly CameraBrain _brain;
    private readonly Transform _hero = Objects.New("Hero").Transform;

    public VirtualCameraTests()
    {
        _output = Objects.New("Camera").Add<Camera>();
        _output.Far = 77;
        _brain = _output.Object.Add<CameraBrain>();
        _brain.DefaultBlend = new() { Duration = 1, Ease = Ease.Linear };
    }

    public void Dispose() => _play.Dispose();

    private static VirtualCamera Make(int priority, Vector3 at)
    {
        var camera = Objects.New("View").Add<VirtualCamera>();
        camera.Priority = priority;
        camera.Transform.Position = at;
        return camera;
    }

    [Fact]
    public void Live_camera_is_the_last_activated_one_with_the_highest_priority()
    {
        var first = Make(5, new(1, 0, 0));
        var second = Make(5, new(2, 0, 0));
        _play.Step();
        Assert.True(_brain.IsLive(second));
        Assert.Equal(2, _output.Transform.Position.X);
        first.Object.SetActive(false);
        first.Object.SetActive(true);
        Make(7, new(9, 0, 0)).Enabled = false;
        _play.Step();
        Assert.Same(first, _brain.Live);
        Assert.Equal(77, _output.Far);
    }

    [Fact]
    public void Camera_blend_starts_from_the_current_view_even_during_another_blend()
    {
        var a = Make(1, default);
        a.FieldOfView = 20;
        var b = Make(0, new(10, 0, 0));
        b.FieldOfView = 40;
        _play.Step();
        b.Priority = 2;
        _play.Step();
        Assert.Equal(1, _brain.ActiveBlend?.Duration);
        _play.StepFor(0.5f - 1 / 60f);
        Assert.Equal(5, _output.Transform.Position.X, 2);
        Assert.Equal(30, _output.FieldOfView, 2);

        a.Priority = 3;
        _play.Step(1, 0.001f);
        Assert.InRange(_output.Transform.Position.X, 4.9f, 5.1f);
        _play.StepFor(0.5f);
        Assert.InRange(_output.Transform.Position.X, 2, 3);
        _play.StepFor(0.6f);
        Assert.Equal((0, null), (_output.Transform.Position.X, _brain.ActiveBlend));

        b.Priority = 9;
        _play.StepFor(0.2f);
        _brain.Enabled = false;
        _play.Step();
        _brain.Enabled = true;
        _play.Step();
        Assert.Equal((10, null), (_output.Transform.Position.X, _brain.ActiveBlend));
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Moving_picture_does_not_stop_when_a_blend_begins(bool disablesOldCamera)
    {
        var old = Make(1, default);
        old.Follow = _hero;
        old.Framing = new();
        for (int i = 0; i < 120; i++) Walk();
        Make(2, _output.Transform.Position + new Vector3(0, 9, 0));
        if (disablesOldCamera) old.Enabled = false;
        for (int i = 0; i < 5; i++) Assert.InRange(Walk(), 0.03f, 0.06f);

        float Walk()
        {
            float before = _output.Transform.Position.X;
            _hero.Position += new Vector3(0.05f, 0, 0);
            _play.Step();
            return _output.Transform.Position.X - before;
        }
    }

    /// <summary>The third camera is ahead, beside the picture, or where the blend has come from.</summary>
    [Theory, InlineData(20), InlineData(5), InlineData(0)]
    public void Picture_does_not_stop_when_a_blend_interrupts_another_one(float x)
    {
        _brain.DefaultBlend = new() { Duration = 1 };
        Make(1, default).FieldOfView = 20;
        _play.Step();
        var second = Make(2, new(10, 0, 0));
        (second.FieldOfView, second.Transform.Euler) = (40, new(0, 50, 0));
        _play.StepFor(0.5f);
        var before = Move();
        var third = Make(3, new(x, 0, 0));
        var after = Move();
        foreach (int axis in (int[])[0, 1, 2]) Assert.InRange(after[axis], before[axis] * 0.9f, before[axis] * 1.1f);
        _play.StepFor(1);
        Assert.Equal((third.Transform.Position, third.FieldOfView), (_output.Transform.Position, _output.FieldOfView));

        // Returns by how much position, rotation and field of view change in a frame.
        Vector3 Move()
        {
            var position = _output.Transform.Position;
            var euler = _output.Transform.Euler;
            float fieldOfView = _output.FieldOfView;
            _play.Step();
            return new(
                _output.Transform.Position.X - position.X,
                _output.Transform.Euler.Y - euler.Y,
                _output.FieldOfView - fieldOfView);
        }
    }

    [Fact]
    public void Camera_follows_its_target_smoothly_but_jumps_to_it_after_InvalidatePrevious()
    {
        var view = Make(1, new(50, 0, 0));
        view.Transform.Euler = new(90, 0, 0);
        _play.Step();
        Assert.Equal(new Vector3(50, 0, 0), view.Transform.Position);
        view.Follow = _hero;
        view.Framing = new() { Offset = new(0, 0, 10), DampingX = 2, DampingY = 0 };
        view.InvalidatePrevious();
        _play.Step();
        AssertNear(new(0, 10, 0), view.Transform.Position);

        _hero.Position = new(4, 0, 3);
        _play.Step();
        Assert.InRange(view.Transform.Position.X, 0.01f, 0.4f);
        Assert.Equal(3, view.Transform.Position.Z, 2);
        _play.StepFor(2);
        Assert.Equal(4, view.Transform.Position.X, 1);
        _hero.Position = default;
        view.InvalidatePrevious();
        _play.Step();
        AssertNear(new(0, 10, 0), view.Transform.Position);
        view.Follow = null;
        view.Transform.Position = new(1, 2, 3);
        _play.Step();
        Assert.Equal(new Vector3(1, 2, 3), _output.Transform.Position);
    }

    [Fact]
    public void Damped_camera_path_is_the_same_at_every_frame_rate()
    {
        float[] endPositions = [.. ((float[])[1 / 60f, 1 / 30f, 1 / 10f]).Select(delta =>
        {
            var view = Make(1, default);
            view.Follow = _hero;
            view.Framing = new();
            _hero.Position = default;
            _play.Step(1, delta);
            for (float t = delta; t < 1.001f; t += delta)
            {
                _hero.Position = new(3 * t, 0, 0);
                _play.Step(1, delta);
            }
            return view.Transform.Position.X;
        })];
        Assert.InRange(endPositions[0], 2, 2.9f);
        Assert.All(endPositions, position => Assert.Equal(endPositions[0], position, 2));
    }

    [Fact]
    public void Camera_stays_in_its_confiner_and_follows_the_centre_of_a_target_group()
    {
        var box = Objects.New("Box").Add<BoxCollider>();
        box.Transform.Euler = new(0, 90, 0);
        box.Size = new(2, 20, 8);
        var view = Make(1, default);
        view.Confiner = view.Object.Add<Confiner>();
        view.Confiner.Volume = box;
        view.Transform.Position = new(9, 5, 9);
        _play.Step();
        AssertNear(new(4, 5, 1), _output.Transform.Position);

        view.Confiner.Volume = null;
        var group = Objects.New("Group").Add<TargetGroup>();
        var guide = Objects.New("Guide").Transform;
        guide.Position = new(4, 0, 0);
        var gone = Objects.New("Gone");
        group.Members = [(_hero, 1, 0.5f), (guide, 3, 3), (gone.Transform, 100, 1)];
        Objects.DestroyNow(gone);
        view.Follow = group.Transform;
        view.LookAt = _hero;
        view.Framing = new() { Offset = new(0, 0, 5) };
        view.InvalidatePrevious();
        _play.Step();
        AssertNear(new(3, 0, -5), _output.Transform.Position);
        _play.Step(20);
        AssertNear(new(3, 0, -5), _output.Transform.Position);
        AssertNear(new Vector3(-3, 0, 5).Normalized(), _output.Transform.Forward);
    }

    private static void AssertNear(Vector3 expected, Vector3 actual) =>
        Assert.True(Vector3.Distance(expected, actual) < 0.02f, $"{actual} instead of {expected}");
}
