using NetTopologySuite.Algorithm.Locate;
using NetTopologySuite.Geometries;
using NetTopologySuite.Operation.Buffer;
using NetTopologySuite.Operation.Overlay;
using NetTopologySuite.Operation.OverlayNG;
using NetTopologySuite.Operation.Polygonize;
using NetTopologySuite.Simplify;
using NetTopologySuite.Triangulate.Polygon;

namespace Engine;

/// <summary>
/// Turns the outlines of a place into triangles on which the middle of a walker may be: the ground drawn in by a walker's radius, without what
/// stands on it, cut where areas begin.
/// </summary>
internal static class GroundBuilder
{
    private const double SmallestPart = 1;                  // square metres; smaller islands between obstacles would only catch taps
    private const double Roughness = 0.03;                  // metres by which a line may be straightened

    // Only so do the borders of areas meet the other lines exactly.
    private static readonly PrecisionModel grid = new(Footprint.Grid);
    private static readonly GeometryFactory factory = new();
    // A corner is cut off where it would reach out farther than a walker is wide; few points make short ways to find.
    private static readonly BufferParameters corners = new(2, EndCapStyle.Flat, JoinStyle.Mitre, 1.15);

    public static Ground Build(Vector2[] outline, IEnumerable<Vector2[]> obstacles, IReadOnlyList<(Vector2[] Outline, int Area)> areas, float radius)
    {
        if (Shape(outline) is not { } ground) return new Ground([], []);
        var free = BufferOp.Buffer(ground, -radius, corners);
        // All at once: where things stand close together, that is far quicker than to draw them out one by one and join them.
        var standing = BufferOp.Buffer(factory.BuildGeometry([.. obstacles.Select(Shape).OfType<Geometry>().SelectMany(Parts)]), radius, corners);
        free = OverlayNG.Overlay(free, standing, SpatialFunction.Difference, grid);
        free = TopologyPreservingSimplifier.Simplify(free, Roughness);
        free = factory.BuildGeometry([.. Parts(free).Where(part => part.Area >= SmallestPart)]);
        if (free.IsEmpty) return new Ground([], []);

        var named = areas.Select(area => (Shape: Shape(area.Outline), area.Area)).Where(area => area.Shape is not null).ToArray();
        var inside = new IndexedPointInAreaLocator(free);
        var points = new List<Vector2>();
        var known = new Dictionary<(double, double), int>();
        var triangles = new List<Ground.Triangle>();
        foreach (var face in named.Length == 0 ? Parts(free) : Faces(free, named.Select(area => area.Shape!)))
        {
            var middle = face.InteriorPoint;
            if (inside.Locate(middle.Coordinate) != NetTopologySuite.Geometries.Location.Interior) continue;        // a hole
            int area = named.LastOrDefault(one => one.Shape!.Contains(middle)).Area;
            foreach (var triangle in new PolygonTriangulator(face).GetTriangles())
                triangles.Add(new(Point(triangle.GetCoordinate(0)), Point(triangle.GetCoordinate(1)), Point(triangle.GetCoordinate(2)), area));
        }
        DelaunayRefiner.Improve(points, triangles);
        return new Ground([.. points], [.. triangles]);

        int Point(Coordinate at)
        {
            if (known.TryGetValue((at.X, at.Y), out int index)) return index;
            points.Add(new Vector2((float)at.X, (float)at.Y));
            return known[(at.X, at.Y)] = points.Count - 1;
        }
    }

    private static IEnumerable<Polygon> Parts(Geometry shape)
    {
        for (int i = 0; i < shape.NumGeometries; i++)
            if (shape.GetGeometryN(i) is Polygon part) yield return part;
    }

    /// <summary>What the borders of areas make of the ground, and of its holes.</summary>
    private static IEnumerable<Polygon> Faces(Geometry free, IEnumerable<Geometry> areas)
    {
        var lines = new List<Geometry> { free.Boundary };
        lines.AddRange(areas.Select(area => OverlayNG.Overlay(area.Boundary, free, SpatialFunction.Intersection, grid)));
        var faces = new Polygonizer();
        faces.Add(UnaryUnionNG.Union(lines, factory, grid));
        return faces.GetPolygons().Cast<Polygon>();
    }

    /// <summary>An outline that crosses itself is untangled; one without an area is none.</summary>
    private static Geometry? Shape(Vector2[] outline)
    {
        if (outline.Length < 3 || outline.Any(point => !float.IsFinite(point.X) || !float.IsFinite(point.Y))) return null;
        Geometry shape = factory.CreatePolygon([.. outline.Append(outline[0]).Select(point => new Coordinate(point.X, point.Y))]);
        if (!shape.IsValid) shape = shape.Buffer(0);
        return shape.Area > 0 ? shape : null;
    }
}
