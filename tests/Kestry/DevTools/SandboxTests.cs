using Kestry.Sandbox.DemoTemplates;
using Kestry.TouchInput;
using Toggle = Kestry.Sandbox.DemoTemplates.Toggle;

namespace Kestry.Tests.DevTools;

/// <summary>What can be tried out in the sandbox.</summary>
public sealed class SandboxTests : IDisposable
{
    private readonly Play play = new();

    public SandboxTests()
    {
        play.Load("Sandbox");
        play.StepFor(2);
    }

    public void Dispose() => play.Dispose();

    private static Transform Thing(string name) => Objects.Find(name)!.Transform;

    [Fact]
    public void The_ball_follows_a_finger_and_then_falls()
    {
        var (ball, place) = (Thing("Ball"), Play.PointOf(Objects.Find("Ball")!));
        float ground = ball.Position.Y;
        play.Hand.Drag(place, place + new Vector2(100, 40));
        Assert.Equal(1.2f, ball.Position.Y, 0.01f);
        Input.Devices.Touches[1] = place + new Vector2(100, 40);                  // a second one does no harm
        play.Step(2);
        play.Hand.Lift();
        play.StepFor(4);
        Assert.Equal(ground, ball.Position.Y, 0.1f);

        // So does somebody who fails on hearing of it,
        play.ExpectErrors();
        ball.Get<Draggable>()!.TouchBegan += static _ => throw new InvalidOperationException("hiccup");
        play.Hand.Drag(Play.PointOf(ball.Object), place);
        play.Hand.Lift();
        play.StepFor(4);
        Assert.Equal(ground, ball.Position.Y, 0.1f);

        // and one that is switched off in the middle.
        play.Hand.Press(Play.PointOf(ball.Object));
        ball.Get<Draggable>()!.Enabled = false;
        Assert.False(ball.Get<Rigidbody>()!.Kinematic);
    }

    [Fact]
    public void The_switch_moves_its_parts_and_throws_a_crate()
    {
        var (knob, handle, toggle) = (Thing("Knob"), Thing("Handle"), Thing("Switch").Get<Toggle>()!);
        var (height, turn) = (knob.LocalPosition.Y, handle.LocalRotation.Z);
        play.Tap("Switch");
        play.StepFor(0.15f);
        Assert.True(knob.LocalPosition.Y < height - 0.03f && handle.LocalRotation.Z < turn - 0.03f);
        Assert.False(toggle.OnTapped(default));
        play.StepFor(1);
        Assert.Equal(height, knob.LocalPosition.Y, 0.001f);
        Assert.Equal(turn, handle.LocalRotation.Z, 0.001f);
        Assert.True(Vector3.Distance(Thing("SandboxCrate").Position, Thing("Thrower").Position) > 1);

        play.Tap("Switch");
        toggle.Get<Lever>()!.Enabled = false;
        toggle.Get<Kestry.Sandbox.DemoTemplates.Toggles.Button>()!.Enabled = false;
        Assert.True(toggle.IsAcceptingTaps);
    }

    [Theory, InlineData("Shaker"), InlineData("Puncher"), InlineData("Vanisher")]
    public void Tapped_things_move_and_are_back_in_the_end(string name)
    {
        var thing = Thing(name);
        var before = thing.LocalToWorld;
        play.Tap(name);
        play.StepFor(0.25f);
        Assert.NotEqual(before, thing.LocalToWorld);
        play.StepFor(4);
        Assert.Equal(before, thing.LocalToWorld);
    }

    [Theory, InlineData(0), InlineData(2)]
    public void A_copy_moves_about_where_it_was_put(int frames)
    {
        var copy = Objects.Copy(Objects.Find("Puncher")!);
        copy.Transform.Position = new(3, 1, 3);
        play.Step(frames);
        copy.Need<Punch>().StopAnimation();
        Assert.Equal(new(3, 1, 3), copy.Transform.Position);
    }

    [Fact]
    public void Who_hears_that_something_has_gone_can_have_it_go_again_and_hears_that_too()
    {
        var vanisher = Thing("Vanisher").Get<Despawn>()!;
        int times = 0;
        vanisher.Completed.Add(Again);
        vanisher.StartAnimation();
        play.StepFor(6);
        Assert.Equal(3, times);

        void Again()
        {
            if (++times == 3) return;
            vanisher.Completed.Add(Again);
            vanisher.StartAnimation();
        }
    }

    [Fact]
    public void A_finger_at_the_border_moves_the_camera()
    {
        var camera = Thing("Camera");
        var before = camera.Position;
        play.Hand.Press(Display.Main.RenderingSize * new Vector2(0.5f, 0.4f));
        play.StepFor(0.5f);
        Assert.Equal(before, camera.Position);
        play.Hand.Lift();
        play.Hand.Press(Display.Main.RenderingSize * new Vector2(0.95f, 0.4f));
        play.StepFor(0.5f);
        Assert.True(camera.Position.X < before.X - 0.5f);
        play.Hand.Lift();
        before = camera.Position;
        play.StepFor(0.5f);
        Assert.Equal(before, camera.Position);
    }
}
