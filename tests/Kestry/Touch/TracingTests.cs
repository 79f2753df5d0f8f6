using Kestry.TouchInput;
using Kestry.Tracing;

namespace Kestry.Tests.Foundation;

public sealed class TracingTests : IDisposable
{
    private readonly Play play = new();
    private readonly ContentFolder content = new();
    private readonly Camera camera = Objects.New("Camera").Add<Camera>();
    private readonly TracingHandler tracing;
    private readonly LineRenderer line = Objects.New("Line").Add<LineRenderer>();

    public TracingTests()
    {
        camera.Transform.Position = new(0, 0, -100);
        (camera.IsMain, camera.Orthographic, camera.OrthographicSize) = (true, true, 36);      // ten pixels are one unit
        _ = TouchManager.Instance;
        content.Write("test/Scenes/Slate.scene.json", """
            {"objects": [{"name": "Slate", "components": [{"type": "TracingHandler", "_cursor": "#Star"}, {"type": "BoxCollider", "Size": [120, 70, 1]}], "children": [{"name": "Star"}]}]}
            """);
        play.Load("Slate", LoadMode.Additive);
        tracing = Objects.FindFirst<TracingHandler>()!;
    }

    public void Dispose()
    {
        play.Dispose();
        content.Dispose();
    }

    /// <summary>Of the star at the end of the line, within a second.</summary>
    private float HighestHop()
    {
        float highest = 0;
        for (int i = 0; i < 60; i++)
        {
            play.Step();
            highest = Math.Max(highest, tracing.Transform.Child(0).Position.Y);
        }
        return highest;
    }

    [Fact]
    public void A_finger_follows_the_path_and_goes_on_where_it_was_lifted_or_went_astray()
    {
        int completed = 0;
        tracing.Completed += _ => completed++;
        tracing.PrepareForTracing(Enumerable.Range(0, 21).Select(static i => new Vector3(i * 2 - 20, 0, 0)), new LineRendererTracingVisual(line), camera);
        Assert.Equal(1, line.PointCount);

        play.Hand.Drag(new(440, 360), new(640, 360), frames: 50);
        Assert.Equal((10, 0), (line.PointCount, tracing.FailureCount));
        play.Hand.Lift();                                    // halfway
        Assert.Equal((10, 1), (line.PointCount, tracing.FailureCount));
        Assert.InRange(HighestHop(), 2, 4);                  // here it goes on

        play.Hand.Tap(new(1000, 300));                       // beside it
        Assert.Equal((10, 1), (line.PointCount, tracing.FailureCount));
        Assert.InRange(HighestHop(), 2, 4);
        play.Hand.Drag(new(620, 360), new(740, 360), frames: 30);
        Assert.Equal((15, 1), (line.PointCount, tracing.FailureCount));
        play.Hand.Move(new(740, 500));                       // too far away
        play.Hand.Move(new(735, 360));                       // and back
        Assert.Equal((15, 2), (line.PointCount, tracing.FailureCount));

        Input.Hands.Fingers[5] = new(700, 200);              // the palm
        play.Hand.Drag(new(740, 360), new(850, 360), frames: 50);
        Input.Hands.Fingers.Remove(5);
        play.Hand.Lift();
        Assert.Equal((1, 2, 21, true), (completed, tracing.FailureCount, line.PointCount, tracing.IsTracingCompleted));
    }

    [Fact]
    public void Who_turns_shortly_before_a_corner_has_drawn_it()
    {
        // As the notch of a heart: 20 units down and 20 up again, a little further to the right.
        tracing.PrepareForTracing(Enumerable.Range(-20, 41).Select(static i => new Vector3(i * 0.6f, Math.Abs(i), 0)), new LineRendererTracingVisual(line), camera);
        play.Hand.Drag(new(520, 560), new(640, 390), frames: 30);             // the tip lies at (640, 360)
        Assert.InRange(line.PointCount, 15, 25);
        play.Hand.Drag(new(640, 390), new(765, 565), frames: 30);
        Assert.Equal((0, true), (tracing.FailureCount, tracing.IsTracingCompleted));
    }
}
