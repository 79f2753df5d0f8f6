namespace Kestry.Tracing;

/// <summary>Shows the part of a path that has been traced.</summary>
public interface ITracingVisual
{
    /// <param name="points">The points reached so far, in order.</param>
    void SetTracingPoints(List<Vector3> points);
    void ResetTracingVisual();
}

/// <summary>Draws the traced part of a path as a line. Points that have already been drawn are not updated.</summary>
public sealed class LineRendererTracingVisual(LineRenderer lineRenderer) : ITracingVisual, IDisposable
{
    private LineRenderer? _lineRenderer = lineRenderer;
    private int _nextIndexToDraw;

    public void SetTracingPoints(List<Vector3> points)
    {
        if (_lineRenderer == null) return;
        _lineRenderer.PointCount = points.Count;
        for (; _nextIndexToDraw < points.Count; _nextIndexToDraw++)
            _lineRenderer.SetPoint(_nextIndexToDraw, points[_nextIndexToDraw]);
        _nextIndexToDraw = points.Count;
    }

    public void ResetTracingVisual()
    {
        _nextIndexToDraw = 0;
        if (_lineRenderer != null) _lineRenderer.PointCount = 0;
    }

    public void Dispose() => _lineRenderer = null;
}
