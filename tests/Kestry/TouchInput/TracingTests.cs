using Kestry.TouchInput;
using Kestry.Tracing;

namespace Kestry.Tests.Touch;

public sealed class TracingTests : IDisposable
{
    private readonly Play _play = new();
    private readonly TestContent _content = new();
    private readonly Camera _camera = Objects.New("Camera").Add<Camera>();
    private TracingHandler _tracing;
    private readonly LineRenderer _line = Objects.New("Line").Add<LineRenderer>();

    public TracingTests()
    {
        _camera.Transform.Position = new(0, 0, -100);
        _camera.IsMain = true;
        _camera.Orthographic = true;
        _camera.OrthographicSize = 36;                        // 10 pixels are one unit
        _ = TouchManager.Instance;
        _content.Write("test/Scenes/Slate.scene.json", """
            {"objects": [{"name": "Slate", "components": [{"type": "TracingHandler", "_cursor": "#Star"}, {"type": "BoxCollider", "Size": [120, 70, 1]}], "children": [{"name": "Star"}]}]}
            """);
        _play.Load("Slate", LoadMode.Additive);
        _tracing = Objects.FindFirst<TracingHandler>()!;
    }

    public void Dispose()
    {
        _play.Dispose();
        _content.Dispose();
    }

    /// <summary>Returns how high the cursor, a star at the end of the line, jumps within a second.</summary>
    private float MaxCursorHeight()
    {
        float highest = 0;
        for (int i = 0; i < 60; i++)
        {
            _play.Step();
            highest = Math.Max(highest, _tracing.Transform.Child(0).VisualPosition.Y);
        }
        return highest;
    }

    [Fact]
    public void Tracing_continues_where_the_touch_was_lifted_or_left_the_path()
    {
        int completed = 0, refused = 0;
        _tracing.Completed += _ => completed++;
        _tracing.Refused += _ => refused++;
        var path = Enumerable.Range(0, 21).Select(static i => new Vector3(i * 2 - 20, 0, 0));
        _tracing.PrepareForTracing(path, new LineRendererTracingVisual(_line), _camera);
        Assert.Equal(1, _line.PointCount);

        _play.Hand.Drag(new(440, 360), new(640, 360), frames: 50);
        Assert.Equal((10, 0), (_line.PointCount, _tracing.FailureCount));
        _play.Hand.Lift();                                    // lifts the finger halfway along the path
        _play.StepFor(0.2f);                                  // before that, it may only have skipped
        Assert.Equal((10, 1), (_line.PointCount, _tracing.FailureCount));
        Assert.InRange(MaxCursorHeight(), 2, 4);             // the cursor shows where to continue
        Assert.Equal(1, refused);

        _play.Hand.Tap(new(1000, 300));                       // beside the path
        Assert.Equal((10, 1), (_line.PointCount, _tracing.FailureCount));
        Assert.InRange(MaxCursorHeight(), 2, 4);
        Assert.Equal(2, refused);
        _play.Hand.Drag(new(620, 360), new(740, 360), frames: 30);
        Assert.Equal((15, 1), (_line.PointCount, _tracing.FailureCount));
        _play.Hand.Move(new(740, 500));                       // too far away from the path
        _play.Hand.Move(new(735, 360));                       // back on the path
        Assert.Equal((15, 2), (_line.PointCount, _tracing.FailureCount));

        Input.Devices.Touches[5] = new(700, 200);              // a palm rests on the screen
        _play.Hand.Drag(new(740, 360), new(850, 360), frames: 50);
        Input.Devices.Touches.Remove(5);
        _play.Hand.Lift();
        Assert.Equal((1, 2), (completed, _tracing.FailureCount));
        Assert.Equal((21, true), (_line.PointCount, _tracing.IsTracingCompleted));
    }

    [Fact]
    public void Resting_or_skipping_finger_and_cancelled_touch_are_no_mistakes()
    {
        var path = Enumerable.Range(0, 21).Select(static i => new Vector3(i * 2 - 20, 0, 0));
        _tracing.PrepareForTracing(path, new LineRendererTracingVisual(_line), _camera);
        Input.Devices.Touches[5] = new(500, 360);              // on the path
        _play.StepFor(1);
        _play.Hand.Drag(new(440, 360), new(640, 360), frames: 50);
        Assert.InRange(_line.PointCount, 9, 11);
        Input.Devices.Touches[6] = new(1100, 600);             // another child
        _play.Step(2);
        Input.Devices.EndTouch(6);
        _play.Step(2);
        _play.Hand.CancelTouch();
        _play.Hand.Drag(new(630, 360), new(740, 360), frames: 25);
        _play.Hand.Lift();                                    // a dry finger leaves the screen for a moment
        _play.StepFor(0.05f);
        _play.Hand.Drag(new(755, 360), new(850, 360), frames: 25);
        _play.StepFor(0.2f);
        Assert.Equal((0, true), (_tracing.FailureCount, _tracing.IsTracingCompleted));
    }

    /// <summary>Uses a handler that lets the player trace in any direction.</summary>
    private void TurnToEasel()
    {
        _content.Write("test/Scenes/Easel.scene.json", """
            {"objects": [{"name": "Easel", "components": [
                {"type": "TracingHandler", "_acceptsAnyDirection": true, "_traceFailureRange": 4, "_pointer": "#Hand"},
                {"type": "BoxCollider", "Size": [120, 70, 1]}
            ], "children": [{"name": "Hand"}]}]}
            """);
        Objects.Destroy(_tracing.Object);
        _play.Load("Easel", LoadMode.Additive);
        _tracing = Objects.FindFirst<TracingHandler>()!;
    }

    [Fact]
    public void Line_follows_the_finger_in_both_directions_and_in_several_parts()
    {
        TurnToEasel();
        var path = Enumerable.Range(0, 101).Select(static i => new Vector3(i * 0.4f - 20, 0, 0));
        _tracing.PrepareForTracing(path, new LineRendererTracingVisual(_line), _camera);
        _play.Hand.Tap(new(700, 360));
        Assert.Equal(0, _line.PointCount);
        _play.Hand.Drag(new(700, 360), new(600, 360), frames: 20);
        Assert.Equal((-4, 6), (MathF.Round(_line.GetPoint(0).X), MathF.Round(_line.GetPoint(_line.PointCount - 1).X)));
        _play.Hand.Lift();
        _play.StepFor(0.2f);                                  // before that, it may only have skipped
        Assert.Equal(1, _tracing.FailureCount);
        _tracing.DemonstratePath();
        _play.StepFor(3.1f);
        Assert.Equal(-20, _tracing.Transform.Child(0).Position.X, 0.1f);      // the pointer leads on to the left

        _play.Hand.Drag(new(440, 360), new(600, 360), frames: 20);
        _play.Hand.Lift();
        _play.StepFor(0.2f);
        _play.Hand.Drag(new(780, 360), new(820, 360), frames: 20);
        // The line has a gap from 6 to 14.
        Assert.Contains(Enumerable.Range(0, _line.PointCount), i => float.IsNaN(_line.GetPoint(i).X));
        Assert.False(_tracing.IsTracingCompleted);
        _play.Hand.Drag(new(820, 360), new(700, 360), frames: 20);
        Assert.True(_tracing.IsTracingCompleted);             // although the finger has not reached the end
        _play.Hand.Lift();
        _play.StepFor(0.2f);
        Assert.Equal(20, _line.GetPoint(_line.PointCount - 1).X, 0.01f);
    }

    /// <summary>Small children often lift the finger, and don't land exactly where the line ends.</summary>
    [Fact]
    public void Path_can_be_traced_in_short_strokes_with_small_gaps()
    {
        TurnToEasel();
        var path = Enumerable.Range(0, 101).Select(static i => new Vector3(i * 0.4f - 20, 0, 0));
        _tracing.PrepareForTracing(path, new LineRendererTracingVisual(_line), _camera);
        for (float x = 440; x < 840; x += 80)
        {
            _play.Hand.Drag(new(x, 360), new(x + 60, 360), frames: 10);
            _play.Hand.Lift();
            _play.StepFor(0.2f);
        }
        Assert.True(_tracing.IsTracingCompleted);
    }

    /// <summary>The path crosses itself at (0, 0). The finger begins there, or passes a little beside it.</summary>
    [Theory, InlineData(0, 0, 8, 8), InlineData(0, 0, -8, 8), InlineData(-8, -9, 8, 7), InlineData(8, -7, -8, 9)]
    public void Line_stays_under_the_finger_where_the_path_crosses_itself(
        float fromX, float fromY, float toX, float toY)
    {
        TurnToEasel();
        Vector3[] path = [new(-10, -10, 0), new(10, 10, 0), new(10, -10, 0), new(-10, 10, 0)];
        _tracing.PrepareForTracing(path, new LineRendererTracingVisual(_line), _camera);
        var (from, to) = (new Vector2(fromX, fromY), new Vector2(toX, toY));
        _play.Hand.Drag(new Vector2(640, 360) + from * 10, new Vector2(640, 360) + to * 10, frames: 30);
        var line = Enumerable.Range(0, _line.PointCount).Select(i => _line.GetPoint(i).XY()).ToArray();
        float length = Vector2.Distance(from, to);
        Assert.Equal(length, Vector2.Distance(line[0], line[^1]), 3f);
        Assert.All(line, point =>
            Assert.InRange(Vector2.Distance(from, point) + Vector2.Distance(point, to), 0, length + 3));
    }

    /// <summary>The path crosses itself at (0, 0).</summary>
    /// <remarks>Another child draws on the right, until the finger is there.</remarks>
    [Theory, InlineData(-8, 8, 8), InlineData(0, -20, 8), InlineData(0, -20, -8)]
    public void Line_begins_where_the_finger_is_when_another_child_stops(float fromX, float fromY, float toY)
    {
        TurnToEasel();
        Vector2[] path = [new(-10, -10), new(10, 10), new(50, 10), new(50, -10), new(10, -10), new(-10, 10)];
        var points = path.Select(static point => new Vector3(point, 0));
        _tracing.PrepareForTracing(points, new LineRendererTracingVisual(_line), _camera);
        Vector2 middle = new(640, 360), from = middle + new Vector2(fromX, fromY) * 10;
        for (int i = 0; i <= 40; i++)
        {
            Input.Devices.Touches[6] = new(1140, 280 + i * 4);
            if (i >= 20) Input.Devices.Touches[0] = Vector2.Lerp(from, middle, (i - 20) / 20f);
            _play.Step();
        }
        Assert.All(GetLine(), static point => Assert.Equal(50, point.X, 0.01f));
        Input.Devices.EndTouch(6);
        _play.Hand.Drag(middle, middle, frames: 12);
        _play.Hand.Drag(middle, middle + new Vector2(80, toY * 10), frames: 30);
        var line = GetLine().Where(static point => point.X < 50).ToArray();
        Assert.All(line, point => Assert.Equal(point.X * toY / 8, point.Y, 0.01f));
        Assert.Equal(0, line.Min(static point => point.X), 1f);
        Assert.Equal(8, line.Max(static point => point.X), 1f);
    }

    private Vector3[] GetLine() =>
        [.. Enumerable.Range(0, _line.PointCount).Select(_line.GetPoint).Where(static point => !float.IsNaN(point.X))];

    [Fact]
    public void Finger_that_has_left_the_path_has_to_come_back_to_the_same_place()
    {
        TurnToEasel();
        var path = Enumerable.Range(0, 101).Select(static i => new Vector3(i * 0.4f - 20, 0, 0));
        _tracing.PrepareForTracing(path, new LineRendererTracingVisual(_line), _camera);
        _play.Hand.Drag(new(440, 360), new(600, 360), frames: 20);
        _play.Hand.Drag(new(600, 480), new(800, 480), frames: 20);
        Input.Devices.Touches[6] = new(1150, 650);             // another child taps beside the path
        _play.Step(2);
        Input.Devices.EndTouch(6);
        _play.StepFor(0.2f);
        _play.Hand.Drag(new(800, 360), new(840, 360), frames: 20);
        Assert.InRange(_line.PointCount, 38, 42);
        _play.Hand.Drag(new(600, 360), new(850, 360), frames: 20);
        Assert.Equal((101, 1), (_line.PointCount, _tracing.FailureCount));
    }

    /// <summary>Children who begin again from the start don't follow the line exactly.</summary>
    [Fact]
    public void Finger_can_take_a_shortcut_over_the_line()
    {
        TurnToEasel();
        Vector3[] path = [new(-3, 20, 0), new(-3, -20, 0), new(3, -20, 0), new(3, 20, 0)];
        _tracing.PrepareForTracing(path, new LineRendererTracingVisual(_line), _camera);
        _play.Hand.Drag(new(610, 560), new(610, 160), frames: 30);
        _play.Hand.Drag(new(610, 160), new(670, 160), frames: 10);
        _play.Hand.Drag(new(670, 160), new(670, 400), frames: 30);
        _play.Hand.Lift();
        _play.StepFor(0.2f);
        _play.Hand.Drag(new(610, 460), new(610, 360), frames: 10);
        _play.Hand.Drag(new(610, 360), new(670, 360), frames: 10);
        _play.Hand.Drag(new(670, 360), new(670, 560), frames: 30);
        Assert.Equal((1, true), (_tracing.FailureCount, _tracing.IsTracingCompleted));
    }

    [Fact]
    public void Next_path_can_begin_as_soon_as_the_line_is_complete()
    {
        _tracing.Advanced += _ =>
        {
            if (_tracing.IsTracingCompleted) Prepare(20);
        };
        Prepare(0);
        _play.Hand.Drag(new(440, 360), new(850, 360), frames: 50);
        Assert.Equal((1, false), (_line.PointCount, _tracing.IsTracingCompleted));

        void Prepare(float y) => _tracing.PrepareForTracing(
            [new(-20, y, 0), new(20, y, 0)], new LineRendererTracingVisual(_line), _camera);
    }

    [Fact]
    public void Single_dot_is_complete_when_it_is_touched_and_not_before()
    {
        int completed = 0;
        _tracing.Completed += _ => completed++;
        _tracing.PrepareForTracing([new(-20, 0, 0)], new LineRendererTracingVisual(_line), _camera);
        _play.Hand.Tap(new(840, 360));
        _play.StepFor(0.2f);
        Assert.Equal(0, completed);
        _play.Hand.Tap(new(440, 360));
        _play.StepFor(0.2f);
        Assert.Equal(1, completed);
    }

    [Fact]
    public void Touch_that_continues_after_a_reset_has_no_effect()
    {
        _tracing.PrepareForTracing([new(-20, 0, 0), new(20, 0, 0)], new LineRendererTracingVisual(_line), _camera);
        _play.Hand.Drag(new(440, 360), new(640, 360), frames: 30);
        _tracing.ResetTracing();
        _play.Hand.Drag(new(640, 360), new(850, 360), frames: 30);
        _play.Hand.Lift();
        _play.StepFor(0.2f);                                  // before that, it may only have skipped
        Assert.False(_tracing.IsTracingCompleted);
    }

    [Fact]
    public void Corner_counts_as_reached_if_the_finger_turns_shortly_before_it()
    {
        // Like the notch of a heart: 20 units down and 20 up again, moving slightly to the right.
        var path = Enumerable.Range(-20, 41).Select(static i => new Vector3(i * 0.6f, Math.Abs(i), 0));
        _tracing.PrepareForTracing(path, new LineRendererTracingVisual(_line), _camera);
        // The corner of the path is at (640, 360).
        _play.Hand.Drag(new(520, 560), new(640, 390), frames: 30);
        Assert.InRange(_line.PointCount, 15, 25);
        _play.Hand.Drag(new(640, 390), new(765, 565), frames: 30);
        Assert.Equal((0, true), (_tracing.FailureCount, _tracing.IsTracingCompleted));
    }

    [Fact]
    public void Traced_path_can_consist_of_corner_points_only()
    {
        Vector3[] path = [new(0, 20, 0), new(0, -20, 0), new(20, -20, 0)];
        _tracing.PrepareForTracing(path, new LineRendererTracingVisual(_line), _camera);
        _play.Hand.Drag(new(640, 560), new(640, 160), frames: 30);
        _play.Hand.Drag(new(640, 160), new(850, 160), frames: 30);
        Assert.Equal((0, true), (_tracing.FailureCount, _tracing.IsTracingCompleted));
    }

    [Theory, InlineData(0), InlineData(30)]
    public void Single_point_path_is_completed_by_a_tap_at_any_camera_angle(float degrees)
    {
        _camera.Transform.Rotation = Quaternion.CreateFromAxisAngle(Vector3.UnitX, degrees * MathF.PI / 180);
        _camera.Transform.Position = Vector3.Transform(new(0, 0, -100), _camera.Transform.Rotation);
        int completed = 0;
        _tracing.Completed += _ =>
        {
            completed++;
            Vector3[] dot = [new(0, 15, 0)];
            if (completed == 1) _tracing.PrepareForTracing(dot, new LineRendererTracingVisual(_line), _camera);
        };
        var path = Enumerable.Range(0, 11).Select(static i => new Vector3(0, -i * 2, 0));
        _tracing.PrepareForTracing(path, new LineRendererTracingVisual(_line), _camera);
        _play.Hand.Drag(new(640, 360), new(640, 155), frames: 30);
        _play.Hand.Lift();
        _play.Hand.Tap(new(640, 370));                        // beside the path
        Assert.Equal((1, 0), (completed, _tracing.FailureCount));
        _play.Hand.Tap(new(640, 500));
        Assert.Equal(2, completed);
    }

    [Fact]
    public void Path_that_crosses_its_end_point_is_completed_only_at_its_end()
    {
        // Two leaves that begin and end at the same stalk. The last point of the path occurs twice.
        Vector2[] leaf = [new(0, 0), new(50, 0), new(100, 30), new(50, 60), new(0, 0)];
        Vector2[] both = [.. leaf, .. leaf[1..].Select(static point => point with { X = -point.X })];
        var path = both.Append(both[^1]).Select(static point => new Vector3(point / 10, 0));
        _tracing.PrepareForTracing(path, new LineRendererTracingVisual(_line), _camera);
        Vector2 middle = new(640, 360);
        for (int i = 1; i < both.Length; i++)
        {
            Assert.False(_tracing.IsTracingCompleted);
            var overshoot = (both[i] - both[i - 1]) * 0.05f;
            _play.Hand.Drag(middle + both[i - 1], middle + both[i] + overshoot, frames: 20);
        }
        Assert.True(_tracing.IsTracingCompleted);
    }
}
