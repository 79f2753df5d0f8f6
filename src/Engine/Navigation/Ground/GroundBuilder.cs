using NetTopologySuite.Algorithm.Locate;
using NetTopologySuite.Geometries;
using NetTopologySuite.Operation.Buffer;
using NetTopologySuite.Operation.Overlay;
using NetTopologySuite.Operation.OverlayNG;
using NetTopologySuite.Operation.Polygonize;
using NetTopologySuite.Simplify;
using NetTopologySuite.Triangulate.Polygon;

namespace Engine;

/// <summary>Builds the triangles on which the centre of a walker may be.</summary>
internal static class GroundBuilder
{
    /// <summary>Square metres. Smaller islands are removed, so that taps near them select reachable ground.</summary>
    private const double MinPartArea = 1;
    private const double MaxSimplification = 0.03;          // metres by which simplifying may change an outline

    // Corners are rounded to this grid when shapes are cut or merged. Otherwise, the borders of areas might not end
    // exactly on the outlines of the ground.
    private static readonly PrecisionModel s_grid = new(Footprint.Grid);
    private static readonly GeometryFactory s_factory = new();
    // Outlines keep pointed corners when they are grown, because rounded ones have more points and make path searches
    // slower. Very long points are cut off.
    private static readonly BufferParameters s_corners = new(2, EndCapStyle.Flat, JoinStyle.Mitre, 1.15);

    public static Ground Build(
        Vector2[] outline,
        IEnumerable<Vector2[]> obstacles,
        IReadOnlyList<(Vector2[] Outline, int Area)> areas,
        float radius)
    {
        if (Shape(outline) is not { } ground) return new Ground([], []);
        // The centre of a walker stays away from the outline and from permanent obstacles by the radius of the walker.
        var free = BufferOp.Buffer(ground, -radius, s_corners);
        // Grows all obstacles in one operation. Where they are close together, this is far faster than growing each one
        // and merging the results.
        var obstacleParts = obstacles.Select(Shape).OfType<Geometry>().SelectMany(Parts);
        var blocked = BufferOp.Buffer(s_factory.BuildGeometry([.. obstacleParts]), radius, s_corners);
        free = OverlayNG.Overlay(free, blocked, SpatialFunction.Difference, s_grid);
        free = TopologyPreservingSimplifier.Simplify(free, MaxSimplification);
        free = s_factory.BuildGeometry([.. Parts(free).Where(part => part.Area >= MinPartArea)]);
        if (free.IsEmpty) return new Ground([], []);

        var allAreas = areas.Select(static area => (Shape: Shape(area.Outline), area.Area));
        var shapedAreas = allAreas.Where(static area => area.Shape is not null).ToArray();
        var inside = new IndexedPointInAreaLocator(free);
        var points = new List<Vector2>();
        var pointIndices = new Dictionary<(double, double), int>();
        var triangles = new List<Ground.Triangle>();
        var faces = shapedAreas.Length == 0 ? Parts(free) : Faces(free, shapedAreas.Select(static area => area.Shape!));
        foreach (var face in faces)
        {
            var middle = face.InteriorPoint;
            bool isHole = inside.Locate(middle.Coordinate) != NetTopologySuite.Geometries.Location.Interior;
            if (isHole) continue;
            int area = shapedAreas.LastOrDefault(entry => entry.Shape!.Contains(middle)).Area;
            foreach (var triangle in new PolygonTriangulator(face).GetTriangles())
            {
                triangles.Add(new(
                    Point(triangle.GetCoordinate(0)),
                    Point(triangle.GetCoordinate(1)),
                    Point(triangle.GetCoordinate(2)),
                    area));
            }
        }
        DelaunayRefiner.Improve(points, triangles);
        return new Ground([.. points], [.. triangles]);

        int Point(Coordinate at)
        {
            if (pointIndices.TryGetValue((at.X, at.Y), out int index)) return index;
            points.Add(new Vector2((float)at.X, (float)at.Y));
            return pointIndices[(at.X, at.Y)] = points.Count - 1;
        }
    }

    private static IEnumerable<Polygon> Parts(Geometry shape)
    {
        for (int i = 0; i < shape.NumGeometries; i++)
            if (shape.GetGeometryN(i) is Polygon part) yield return part;
    }

    /// <summary>
    /// Splits the ground along the borders of areas. The result also contains a polygon for each hole in the ground,
    /// which the caller has to leave out.
    /// </summary>
    private static IEnumerable<Polygon> Faces(Geometry free, IEnumerable<Geometry> areas)
    {
        var lines = new List<Geometry> { free.Boundary };
        foreach (var area in areas)
            lines.Add(OverlayNG.Overlay(area.Boundary, free, SpatialFunction.Intersection, s_grid));
        var faces = new Polygonizer();
        faces.Add(UnaryUnionNG.Union(lines, s_factory, s_grid));
        return faces.GetPolygons().Cast<Polygon>();
    }

    /// <summary>Converts an outline to a polygon.</summary>
    /// <remarks>An outline that crosses itself is repaired. Returns null for an outline without an area.</remarks>
    private static Geometry? Shape(Vector2[] outline)
    {
        bool isValid = outline.All(static point => float.IsFinite(point.X) && float.IsFinite(point.Y));
        if (outline.Length < 3 || !isValid) return null;
        var closed = outline.Append(outline[0]);
        Geometry shape = s_factory.CreatePolygon([.. closed.Select(static point => new Coordinate(point.X, point.Y))]);
        if (!shape.IsValid) shape = shape.Buffer(0);
        return shape.Area > 0 ? shape : null;
    }
}
