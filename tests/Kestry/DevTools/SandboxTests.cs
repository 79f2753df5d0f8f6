using Kestry.Sandbox.DemoTemplates;
using Kestry.TouchInput;
using Toggle = Kestry.Sandbox.DemoTemplates.Toggle;

namespace Kestry.Tests.DevTools;

/// <summary>Tests the objects in the sandbox scene.</summary>
public sealed class SandboxTests : IDisposable
{
    private readonly Play _play = new();

    public SandboxTests()
    {
        _play.Load("Sandbox");
        _play.StepFor(2);
    }

    public void Dispose() => _play.Dispose();

    private static Transform Find(string name) => Objects.Find(name)!.Transform;

    [Fact]
    public void Dragged_ball_falls_when_it_is_released()
    {
        var (ball, start) = (Find("Ball"), Play.PointOf(Objects.Find("Ball")!));
        float ground = ball.Position.Y;
        _play.Hand.Drag(start, start + new Vector2(100, 40));
        Assert.Equal(1.2f, ball.Position.Y, 0.01f);
        Input.Devices.Touches[1] = start + new Vector2(100, 40);                  // a second touch has no effect
        _play.Step(2);
        _play.Hand.Lift();
        _play.StepFor(4);
        Assert.Equal(ground, ball.Position.Y, 0.1f);

        // An exception in an event handler does not keep the ball in the air.
        _play.ExpectErrors();
        ball.Get<Draggable>()!.TouchBegan += static _ => throw new InvalidOperationException("hiccup");
        _play.Hand.Drag(Play.PointOf(ball.Object), start);
        _play.Hand.Lift();
        _play.StepFor(4);
        Assert.Equal(ground, ball.Position.Y, 0.1f);

        // Disabling the component ends the drag.
        _play.Hand.Press(Play.PointOf(ball.Object));
        ball.Get<Draggable>()!.Enabled = false;
        Assert.False(ball.Get<Rigidbody>()!.Kinematic);
    }

    [Fact]
    public void Tapping_the_switch_animates_it_and_throws_a_crate()
    {
        var (knob, handle, toggle) = (Find("Knob"), Find("Handle"), Find("Switch").Get<Toggle>()!);
        var (height, rotation) = (knob.LocalPosition.Y, handle.LocalRotation.Z);
        _play.Tap("Switch");
        _play.StepFor(0.15f);
        Assert.True(knob.LocalPosition.Y < height - 0.03f && handle.LocalRotation.Z < rotation - 0.03f);
        Assert.False(toggle.OnTapped(default));
        _play.StepFor(1);
        Assert.Equal(height, knob.LocalPosition.Y, 0.001f);
        Assert.Equal(rotation, handle.LocalRotation.Z, 0.001f);
        Assert.True(Vector3.Distance(Find("SandboxCrate").Position, Find("Thrower").Position) > 1);

        _play.Tap("Switch");
        toggle.Get<Lever>()!.Enabled = false;
        toggle.Get<Kestry.Sandbox.DemoTemplates.Toggles.Button>()!.Enabled = false;
        Assert.True(toggle.IsAcceptingTaps);
    }

    [Theory, InlineData("Shaker"), InlineData("Puncher"), InlineData("Vanisher")]
    public void Tapped_objects_return_to_their_initial_transform(string name)
    {
        var target = Find(name);
        var before = target.LocalToWorld;
        _play.Tap(name);
        _play.StepFor(0.25f);
        Assert.NotEqual(before, target.LocalToWorld);
        _play.StepFor(4);
        Assert.Equal(before, target.LocalToWorld);
    }

    [Theory, InlineData(0), InlineData(2)]
    public void Copied_object_is_animated_at_its_own_position(int frames)
    {
        var copy = Objects.Copy(Objects.Find("Puncher")!);
        copy.Transform.Position = new(3, 1, 3);
        _play.Step(frames);
        copy.Need<Punch>().StopAnimation();
        Assert.Equal(new(3, 1, 3), copy.Transform.Position);
    }

    [Fact]
    public void Despawn_can_be_restarted_from_its_Completed_handler()
    {
        var vanisher = Find("Vanisher").Get<Despawn>()!;
        int times = 0;
        vanisher.Completed.Add(Restart);
        vanisher.StartAnimation();
        _play.StepFor(6);
        Assert.Equal(3, times);

        void Restart()
        {
            if (++times == 3) return;
            vanisher.Completed.Add(Restart);
            vanisher.StartAnimation();
        }
    }

    [Fact]
    public void Touch_near_the_border_moves_the_camera()
    {
        var camera = Find("Camera");
        var before = camera.Position;
        _play.Hand.Press(Display.Main.RenderingSize * new Vector2(0.5f, 0.4f));
        _play.StepFor(0.5f);
        Assert.Equal(before, camera.Position);
        _play.Hand.Lift();
        _play.Hand.Press(Display.Main.RenderingSize * new Vector2(0.95f, 0.4f));
        _play.StepFor(0.5f);
        Assert.True(camera.Position.X < before.X - 0.5f);
        _play.Hand.Lift();
        before = camera.Position;
        _play.StepFor(0.5f);
        Assert.Equal(before, camera.Position);
    }
}
