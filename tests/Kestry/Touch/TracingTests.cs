using Kestry.TouchInput;
using Kestry.Tracing;

namespace Kestry.Tests.Foundation;

public sealed class TracingTests
{
    [Fact]
    public void A_finger_follows_the_path_and_begins_again_when_it_strays()
    {
        using var play = new Play();
        var camera = Objects.New("Camera").Add<Camera>();
        camera.Transform.Position = new(0, 0, -100);
        (camera.IsMain, camera.Orthographic, camera.OrthographicSize) = (true, true, 36);      // ten pixels are one unit
        _ = TouchManager.Instance;
        var slate = Objects.New("Slate");
        slate.Add<BoxCollider>().Size = new(120, 70, 1);
        var tracing = slate.Add<TracingHandler>();
        var line = Objects.New("Line").Add<LineRenderer>();
        int completed = 0;
        tracing.Completed += _ => completed++;
        tracing.PrepareForTracing(Enumerable.Range(0, 21).Select(static i => new Vector3(i * 2 - 20, 0, 0)), new LineRendererTracingVisual(line), camera);
        Assert.Equal(1, line.PointCount);

        play.Hand.Drag(new(440, 360), new(640, 360), frames: 50);
        Assert.Equal((10, 0), (line.PointCount, tracing.FailureCount));
        play.Hand.Lift();                                    // halfway
        Assert.Equal((1, 1), (line.PointCount, tracing.FailureCount));

        play.Hand.Drag(new(440, 360), new(640, 360), frames: 50);
        play.Hand.Move(new(640, 500));                       // too far away
        Assert.Equal((1, 2), (line.PointCount, tracing.FailureCount));
        play.Hand.Lift();

        tracing.FailureCount = 0;
        play.Hand.Tap(new(1000, 300));                       // beside it, before anything is drawn
        Assert.Equal(0, tracing.FailureCount);
        Input.Hands.Fingers[5] = new(700, 200);              // the palm
        play.Hand.Drag(new(440, 360), new(640, 360), frames: 50);
        Input.Hands.Fingers.Remove(5);
        play.Step();
        play.Hand.Drag(new(640, 360), new(850, 360), frames: 50);
        play.Hand.Lift();
        Assert.Equal((1, 0, 21, true), (completed, tracing.FailureCount, line.PointCount, tracing.IsTracingCompleted));
    }
}
