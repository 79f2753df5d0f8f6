using Kestry.Splines.Extensions;
using Kestry.TouchInput;
using Kestry.Tracing;
using Kestry.Vellox.Minigames.FlightShow;

namespace Kestry.Vellox.Tests;

/// <summary>Draws all figures of the flight show as children do.</summary>
public sealed class FigureTests : IDisposable
{
    private const float ScreenHeight = 7.5f;                // in the plane of the figures

    private readonly Play _play = new();
    private readonly Camera _camera = Objects.New("Camera").Add<Camera>();
    private readonly TracingHandler _tracing;

    public FigureTests()
    {
        _camera.Transform.Position = new(0, 0, -14);            // as in the theatre
        _camera.IsMain = true;
        _ = TouchManager.Instance;
        var sheet = Resources.Load<SceneObject>("FlightShow/Sheet")!;
        _tracing = Objects.Copy(sheet, Vector3.Zero, Quaternion.Identity).Need<TracingHandler>();
    }

    public void Dispose() => _play.Dispose();

    /// <summary>Draws each figure in one or two strokes, from one fraction of its length to another.</summary>
    /// <remarks>Some figures cross themselves or lead back beside themselves. This must not complete them.</remarks>
    [Theory]
    [InlineData(true, 0, 1)]
    [InlineData(true, 1, 0)]
    [InlineData(true, 0, 0.93f)]                              // stops a centimetre early
    [InlineData(true, 0.5f, 1, 0.5f, 0)]
    [InlineData(true, 0.5f, 1, 0, 0.5f)]
    [InlineData(false, 0, 0.75f)]
    [InlineData(false, 1, 0.25f)]
    [InlineData(false, 0, 0.6f, 0.6f, 0)]
    public void Figure_counts_if_nine_tenths_are_drawn(
        bool isCompleted, float from, float to, float secondFrom = 0, float secondTo = 0)
    {
        Assert.All(Moves, move =>
        {
            var points = Prepare(move);
            Draw(points, from, to);
            if (secondFrom != secondTo) Draw(points, secondFrom, secondTo);
            Assert.Equal(isCompleted, _tracing.IsTracingCompleted);
        });
    }

    /// <summary>Draws each figure up to four times, as small children do.</summary>
    /// <param name="atOnce">How many of the 16 figures have to count at the first attempt.</param>
    /// <param name="sway">How far the hand sways, as a fraction of the screen's height.</param>
    /// <param name="beside">How far beside the figure the child draws, as a fraction of the screen's height.</param>
    /// <param name="slide">How far beside the figure the finger lands, as a fraction of the screen's height.</param>
    [Theory]
    [InlineData(15, 0.06f)]
    [InlineData(13, 0.09f)]
    [InlineData(10, 0.12f)]
    [InlineData(9, 0, 0.12f)]
    [InlineData(15, 0, 0, 0.85f)]
    [InlineData(15, 0, 0, 1.15f)]
    [InlineData(12, 0.06f, 0.06f)]
    [InlineData(12, 0.06f, 0.03f, 1.15f)]
    [InlineData(11, 0, 0, 1, 0.25f)]
    [InlineData(10, 0.06f, 0, 1, 0.25f)]
    public void Unsteady_drawing_counts(int atOnce, float sway, float beside = 0, float scale = 1, float slide = 0)
    {
        int[] attempts = [.. Moves.Select(move => CountAttempts(Prepare(move), sway, beside, scale, slide))];
        Assert.InRange(attempts.Count(static attempt => attempt == 1), atOnce, 16);
        Assert.InRange(attempts.Count(static attempt => attempt <= 4), 15, 16);
    }

    private int CountAttempts(Vector3[] points, float sway, float beside, float scale, float slide)
    {
        for (int attempt = 1; attempt <= 4; attempt++)
        {
            var direction = Circle(attempt / 3f) * ScreenHeight;
            var scaled = points.Select(point => Middle + (point - Middle) * scale + direction * beside);
            var drawing = Sway([.. scaled], sway, attempt);
            if (slide > 0) Slide(drawing[0] + direction * slide, drawing[0]);
            Draw(drawing, 0, 1);
            if (_tracing.IsTracingCompleted) return attempt;
        }
        return int.MaxValue;
    }

    /// <summary>This is how children understand the game.</summary>
    /// <param name="sway">How far the hand sways, as a fraction of the screen's height.</param>
    /// <param name="tolerance">How many of the 200 points the line may be longer or shorter than the drawing.</param>
    [Theory, InlineData(0, 3), InlineData(0.06f, 40)]
    public void Coloured_line_follows_the_finger(float sway, int tolerance)
    {
        var line = _tracing.Object.InChildren<LineRenderer>(inactive: true)!;
        var star = _tracing.Object.InChildren<SpriteRenderer>(inactive: true)!.Transform;
        Assert.All(Moves, move =>
        {
            var drawing = Sway(Prepare(move), sway);
            for (int i = 0; i < drawing.Length && !_tracing.IsTracingCompleted; i++)
            {
                Move(drawing[i]);
                if (i < 10) continue;                       // until then, the finger may only have tapped
                Assert.InRange(Vector2.Distance(drawing[i].XY(), star.Position.XY()), 0, 0.15f * ScreenHeight);
                Assert.InRange(line.PointCount, i - tolerance, i + tolerance);
            }
            Lift();
        });
    }

    /// <summary>Small children don't land exactly where the line ends.</summary>
    [Fact]
    public void Continued_figure_is_complete_before_the_finger_is_lifted()
    {
        bool isCompleted = false;
        _tracing.Completed += _ => isCompleted = true;
        Assert.All(Moves, move =>
        {
            for (int start = 92; start <= 108; start += 4)
            {
                var points = Prepare(move);
                isCompleted = false;
                Draw(points, 0, 0.5f);
                for (int i = start; i < 200; i++)
                {
                    float deviation = Math.Max(0, start + 20 - i) * 0.01f;
                    Move(points[i] + Circle(start / 16f) * deviation);
                }
                Assert.True(isCompleted);
                Lift();
            }
        });
    }

    [Fact]
    public void Finger_can_turn_back_on_the_figure()
    {
        var star = _tracing.Object.InChildren<SpriteRenderer>(inactive: true)!.Transform;
        Assert.All(Moves, move =>
        {
            var points = Prepare(move);
            foreach (var point in points[100..]) Move(point);
            foreach (var point in points.Reverse().Take(10)) Move(point);
            Assert.Equal(0, Vector2.Distance(points[^10].XY(), star.Position.XY()), 0.1f);
            Draw(points, 0.95f, 0);
            Assert.True(_tracing.IsTracingCompleted);
        });
    }

    /// <summary>Many children don't begin a circle where the path does.</summary>
    [Theory, InlineData(0, 1, true), InlineData(1, 0, true), InlineData(0.4f, 0.6f, false)]
    public void Circle_can_be_drawn_in_one_stroke_from_the_opposite_side(float from, float to, bool isCompleted)
    {
        var points = Prepare(Resources.Load<MoveDefinition>("FlightShow/Moves/Circle")!);
        int half = points.Length / 2;
        Draw([.. points[half..], .. points[..half]], from, to);
        Assert.Equal(isCompleted, _tracing.IsTracingCompleted);
    }

    [Fact]
    public void Circle_can_be_drawn_if_the_finger_lands_in_its_middle()
    {
        var points = Prepare(Resources.Load<MoveDefinition>("FlightShow/Moves/Circle")!);
        Slide(Middle, points[0]);
        Draw(points, 0, 1);
        Assert.Equal((true, 0), (_tracing.IsTracingCompleted, _tracing.FailureCount));
    }

    /// <param name="start">Where the finger lands, as a fraction of the figure's length.</param>
    [Theory, InlineData(0), InlineData(0.3f), InlineData(0.6f), InlineData(1)]
    public void Scribbling_over_the_sheet_completes_no_figure(float start)
    {
        Assert.All(Moves, move =>
        {
            var points = Prepare(move);
            Slide(points[(int)(start * 199)], new(-3.2f, -2.2f, 0));
            for (int i = 0; i < 300; i++)
            {
                // From the left to the right edge, while the finger goes up and down every 20 frames.
                float height = Math.Abs(i % 40 - 20) / 20f;
                Move(new(-3.2f + i * 0.024f, -2.2f + height * 5, 0));
            }
            Lift();
            Assert.False(_tracing.IsTracingCompleted);
        });
    }

    /// <summary>Lands on each figure and scribbles wildly over it, without lifting the finger.</summary>
    /// <param name="most">How many of 32 scribbles may complete a figure.</param>
    [Theory, InlineData(3, 0), InlineData(6, 2), InlineData(12, 5)]
    public void Wild_scribble_completes_few_figures(int seconds, int most)
    {
        int counted = 0;
        foreach (var move in Moves)
            for (float start = 0.25f; start < 1; start += 0.5f)
            {
                var points = Prepare(move);
                Slide(points[(int)(start * 199)], Scribble(start));
                for (float time = 0; time < seconds; time += 1 / 60f) Move(Scribble(start + time));
                Lift();
                if (_tracing.IsTracingCompleted) counted++;
            }
        Assert.InRange(counted, 0, most);
    }

    private static Vector3 Scribble(float time) =>
        Middle + new Vector3(3 * Circle(time).X, 2.3f * Circle(time * 1.3f).Y, 0);

    private static IReadOnlyList<MoveDefinition> Moves => Resources.Load<MoveCollection>("FlightShow/Moves")!.Moves;
    private static Vector3 Middle => new(0.35f, 0.3f, 0);

    private static Vector3 Circle(float turns) => new(MathF.Cos(turns * MathF.Tau), MathF.Sin(turns * MathF.Tau), 0);

    private static Vector3[] Sway(Vector3[] points, float sway, int attempt = 1) =>
        [.. points.Select((point, i) => point + Circle(4f * i / points.Length + attempt * 0.3f) * sway * ScreenHeight)];

    private Vector3[] Prepare(MoveDefinition move)
    {
        var spline = move.MoveSplineDefinition.Spline!;
        Vector3[] points = [.. spline.Rasterize(200)!.Select(static point => point.Position)];
        var line = _tracing.Object.InChildren<LineRenderer>(inactive: true)!;
        _tracing.PrepareForTracing(points, new LineRendererTracingVisual(line), _camera);
        _play.Step(2);
        return points;
    }

    private void Draw(Vector3[] points, float from, float to)
    {
        for (float i = 0; i <= 1; i += 0.01f) Move(points[(int)((points.Length - 1) * Maths.Lerp(from, to, i))]);
        Lift();
    }

    private void Slide(Vector3 from, Vector3 to)
    {
        for (float i = 0; i <= 1; i += 0.05f) Move(Vector3.Lerp(from, to, i));
    }

    private void Lift()
    {
        _play.Hand.Lift();
        _play.StepFor(0.2f);                                 // before that, the finger may only have skipped
    }

    private void Move(Vector3 point) => _play.Hand.Move(_camera.WorldToScreen(point).XY());
}
