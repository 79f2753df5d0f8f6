using Kestry.Splines.Extensions;
using Kestry.TouchInput;
using Kestry.Tracing;
using Kestry.Vellox.Minigames.FlightShow;

namespace Kestry.Vellox.Tests;

/// <summary>Draws all figures of the flight show as children do.</summary>
public sealed class FigureTests : IDisposable
{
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
        Assert.All(Resources.Load<MoveCollection>("FlightShow/Moves")!.Moves, move =>
        {
            var points = Prepare(move);
            Draw(points, from, to);
            if (secondFrom != secondTo) Draw(points, secondFrom, secondTo);
            Assert.Equal(isCompleted, _tracing.IsTracingCompleted);
        });
    }

    [Fact]
    public void Scribbling_over_the_sheet_completes_no_figure()
    {
        Assert.All(Resources.Load<MoveCollection>("FlightShow/Moves")!.Moves, move =>
        {
            Prepare(move);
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

    private void Lift()
    {
        _play.Hand.Lift();
        _play.StepFor(0.2f);                                 // before that, the finger may only have skipped
    }

    private void Move(Vector3 point) => _play.Hand.Move(_camera.WorldToScreen(point).XY());
}
