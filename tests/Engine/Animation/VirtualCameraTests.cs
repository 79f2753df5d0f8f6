namespace Engine.Tests;

public sealed class VirtualCameraTests : IDisposable
{
    private readonly Play play = new();
    private readonly Camera output;
    private readonly CameraBrain brain;
    private readonly Transform hero = Objects.New("Hero").Transform;

    public VirtualCameraTests()
    {
        output = Objects.New("Camera").Add<Camera>();
        output.Far = 77;
        brain = output.Object.Add<CameraBrain>();
        brain.DefaultBlend = new() { Duration = 1, Ease = Ease.Linear };
    }

    public void Dispose() => play.Dispose();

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
        play.Step();
        Assert.True(brain.IsLive(second));
        Assert.Equal(2, output.Transform.Position.X);
        first.Object.SetActive(false);
        first.Object.SetActive(true);
        Make(7, new(9, 0, 0)).Enabled = false;
        play.Step();
        Assert.Same(first, brain.Live);
        Assert.Equal(77, output.Far);
    }

    [Fact]
    public void Camera_blend_starts_from_the_current_view_even_during_another_blend()
    {
        var a = Make(1, default);
        a.FieldOfView = 20;
        var b = Make(0, new(10, 0, 0));
        b.FieldOfView = 40;
        play.Step();
        b.Priority = 2;
        play.Step();
        Assert.Equal(1, brain.ActiveBlend?.Duration);
        play.StepFor(0.5f - 1 / 60f);
        Assert.Equal(5, output.Transform.Position.X, 2);
        Assert.Equal(30, output.FieldOfView, 2);

        a.Priority = 3;
        play.Step(1, 0.001f);
        Assert.InRange(output.Transform.Position.X, 4.9f, 5.1f);
        play.StepFor(0.5f);
        Assert.InRange(output.Transform.Position.X, 2, 3);
        play.StepFor(0.6f);
        Assert.Equal((0, null), (output.Transform.Position.X, brain.ActiveBlend));

        b.Priority = 9;
        play.StepFor(0.2f);
        brain.Enabled = false;
        play.Step();
        brain.Enabled = true;
        play.Step();
        Assert.Equal((10, null), (output.Transform.Position.X, brain.ActiveBlend));
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Moving_picture_does_not_stop_when_a_blend_begins(bool disablesOldCamera)
    {
        var old = Make(1, default);
        old.Follow = hero;
        old.Framing = new();
        for (int i = 0; i < 120; i++) Walk();
        Make(2, output.Transform.Position + new Vector3(0, 9, 0));
        if (disablesOldCamera) old.Enabled = false;
        for (int i = 0; i < 5; i++) Assert.InRange(Walk(), 0.03f, 0.06f);

        float Walk()
        {
            float before = output.Transform.Position.X;
            hero.Position += new Vector3(0.05f, 0, 0);
            play.Step();
            return output.Transform.Position.X - before;
        }
    }

    /// <summary>The third camera is ahead, beside the picture, or where the blend has come from.</summary>
    [Theory, InlineData(20), InlineData(5), InlineData(0)]
    public void Picture_does_not_stop_when_a_blend_interrupts_another_one(float x)
    {
        brain.DefaultBlend = new() { Duration = 1 };
        Make(1, default).FieldOfView = 20;
        play.Step();
        var second = Make(2, new(10, 0, 0));
        (second.FieldOfView, second.Transform.Euler) = (40, new(0, 50, 0));
        play.StepFor(0.5f);
        var before = Move();
        var third = Make(3, new(x, 0, 0));
        var after = Move();
        foreach (int axis in (int[])[0, 1, 2]) Assert.InRange(after[axis], before[axis] * 0.9f, before[axis] * 1.1f);
        play.StepFor(1);
        Assert.Equal((third.Transform.Position, third.FieldOfView), (output.Transform.Position, output.FieldOfView));

        // Returns by how much position, rotation and field of view change in a frame.
        Vector3 Move()
        {
            var (position, euler, fieldOfView) = (output.Transform.Position, output.Transform.Euler, output.FieldOfView);
            play.Step();
            return new(output.Transform.Position.X - position.X, output.Transform.Euler.Y - euler.Y, output.FieldOfView - fieldOfView);
        }
    }

    [Fact]
    public void Camera_follows_its_target_smoothly_but_jumps_to_it_after_InvalidatePrevious()
    {
        var view = Make(1, new(50, 0, 0));
        view.Transform.Euler = new(90, 0, 0);
        play.Step();
        Assert.Equal(new Vector3(50, 0, 0), view.Transform.Position);
        view.Follow = hero;
        view.Framing = new() { Offset = new(0, 0, 10), DampingX = 2, DampingY = 0 };
        view.InvalidatePrevious();
        play.Step();
        AssertNear(new(0, 10, 0), view.Transform.Position);

        hero.Position = new(4, 0, 3);
        play.Step();
        Assert.InRange(view.Transform.Position.X, 0.01f, 0.4f);
        Assert.Equal(3, view.Transform.Position.Z, 2);
        play.StepFor(2);
        Assert.Equal(4, view.Transform.Position.X, 1);
        hero.Position = default;
        view.InvalidatePrevious();
        play.Step();
        AssertNear(new(0, 10, 0), view.Transform.Position);
        view.Follow = null;
        view.Transform.Position = new(1, 2, 3);
        play.Step();
        Assert.Equal(new Vector3(1, 2, 3), output.Transform.Position);
    }

    [Fact]
    public void Damped_camera_path_is_the_same_at_every_frame_rate()
    {
        float[] endPositions = [.. ((float[])[1 / 60f, 1 / 30f, 1 / 10f]).Select(delta =>
        {
            var view = Make(1, default);
            view.Follow = hero;
            view.Framing = new();
            hero.Position = default;
            play.Step(1, delta);
            for (float t = delta; t < 1.001f; t += delta)
            {
                hero.Position = new(3 * t, 0, 0);
                play.Step(1, delta);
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
        play.Step();
        AssertNear(new(4, 5, 1), output.Transform.Position);

        view.Confiner.Volume = null;
        var group = Objects.New("Group").Add<TargetGroup>();
        var guide = Objects.New("Guide").Transform;
        guide.Position = new(4, 0, 0);
        var gone = Objects.New("Gone");
        group.Members = [(hero, 1, 0.5f), (guide, 3, 3), (gone.Transform, 100, 1)];
        Objects.DestroyNow(gone);
        view.Follow = group.Transform;
        view.LookAt = hero;
        view.Framing = new() { Offset = new(0, 0, 5) };
        view.InvalidatePrevious();
        play.Step();
        AssertNear(new(3, 0, -5), output.Transform.Position);
        play.Step(20);
        AssertNear(new(3, 0, -5), output.Transform.Position);
        AssertNear(new Vector3(-3, 0, 5).Normalized(), output.Transform.Forward);
    }

    private static void AssertNear(Vector3 expected, Vector3 actual) => Assert.True(Vector3.Distance(expected, actual) < 0.02f, $"{actual} instead of {expected}");
}
