namespace Kestry.Vellox.Props;

// This file puts small props on tables.
public partial class EditModeProp
{
    /// <summary>The lowest part of a table's side, as a fraction of the table's height.</summary>
    /// <remarks>
    /// A prop that is held there stays on the floor, so that the player can put it right in front of the table.
    /// </remarks>
    private const float TableFootFraction = 0.25f;
    /// <summary>The fraction of a prop's width and length that may stick out over the edges of a table.</summary>
    private const float MaxOverhang = 0.25f;

    /// <summary>All tables that were in the room when the prop was picked up.</summary>
    private EditModeStackingSurface[] _tables = [];

    /// <summary>True for a prop that could stand on a table, and doesn't stand on the floor.</summary>
    private bool IsOnTable
    {
        get
        {
            if (!_canPlaceOnStackingSurfaces) return false;
            var start = Transform.Position + new Vector3(0, DragHeight, 0);
            return !Physics.Raycast(new(start, -Vector3.UnitY), out _, 2 * DragHeight, _terrainMask, TriggerMode.Ignore);
        }
    }

    /// <summary>Holds a small prop above the table top while the player moves it over a table.</summary>
    /// <remarks>
    /// The prop is held above the nearest free position, so the player sees in advance where it will stand.
    /// If the table is full, this position is on the floor in front of it.
    /// </remarks>
    protected override Hit? FindSurface(Ray ray)
    {
        var surface = base.FindSurface(ray);
        if (!_canPlaceOnStackingSurfaces || (Wall ?? surface) is not { } touched) return surface;
        if (FindTable(surface, touched, ray) is not { } table) return surface;
        return FindFreePositionOn(table, ray) ?? FindFloorInFrontOf(table, touched.Point) ?? surface;
    }

    /// <summary>Returns the table over which the prop is held, or null.</summary>
    /// <param name="touched">The first collider on the line of sight through the base of the prop.</param>
    private Collider? FindTable(Hit? surface, Hit touched, Ray ray)
    {
        if (surface is { } top && StackableNavMeshProp.IsOverStackingSurface(top)) return top.Collider;
        if (StackableNavMeshProp.IsOverStackingSurface(touched))
            return IsHeldOverSideOf(touched, ray) ? touched.Collider : null;
        // The edges of a table stick out of its collider. A prop that is released there must not fall behind the table.
        foreach (var table in _tables)
        {
            if (table == null || table.OwnerProp.IsHeld) continue;
            var sight = new Sightline(ray.Origin, touched.Point);
            if (table.OwnerProp.FindVisiblePoint(sight) is not null) return table.Get<Collider>();
        }
        return null;
    }

    /// <summary>True if the finger or the base of the prop is on a visible part of a table.</summary>
    /// <remarks>False between the legs. The player sees the floor there, and may want to put something on it.</remarks>
    private bool IsHeldOverSideOf(Hit table, Ray ray)
    {
        var bounds = table.Collider.Bounds;
        if (table.Point.Y < bounds.Min.Y + TableFootFraction * bounds.Size.Y) return false;
        if (DraggableComponent.AssignedCamera is not { } camera) return false;
        return IsVisibleAt(ray) || IsVisibleAt(camera.ScreenRay(_finger));

        bool IsVisibleAt(Ray line)
        {
            var sight = new Sightline(line.Origin, line.At(MaxCastDistance));
            return table.Collider.Object.InParents<EditModeProp>()?.FindVisiblePoint(sight) is not null;
        }
    }

    /// <summary>
    /// Returns the free position on a table that is nearest to the line of sight, or null if the table is full.
    /// </summary>
    private Hit? FindFreePositionOn(Collider table, Ray ray)
    {
        var bounds = table.Bounds;
        float top = bounds.Max.Y;
        if (!ray.Intersects(new Plane(Vector3.UnitY, -top), out float distance)) return null;
        var area = bounds with { Size = Vector3.Max(bounds.Size - Body.Size * (1 - 2 * MaxOverhang), Vector3.Zero) };
        var nearest = area.ClosestPoint(ray.At(distance));
        foreach (var spot in spots)
        {
            var offset = new Vector3(spot.X, 0, spot.Y) * FineSearchScale;
            if (offset.LengthSquared() > area.Size.LengthSquared()) return null;
            // Also check the positions right at the edges, which are between two spots.
            var position = area.ClosestPoint(nearest + offset);
            if (Vector3.Distance(position, nearest + offset) > FineSearchScale / SpotsPerMetre) continue;
            position.Y = top;
            var standing = position + new Vector3(0, GetBottomOffset(), 0);
            if (!IsFree(standing) || IsAutoPlaced && !IsWellVisibleAt(standing)) continue;
            var above = position + new Vector3(0, DragHeight, 0);
            if (Physics.Raycast(table, new(above, -Vector3.UnitY), out var hit, MaxCastDistance)) return hit;
        }
        return null;
    }

    /// <summary>Returns the point of the floor on that side of a table at which the camera looks.</summary>
    private Hit? FindFloorInFrontOf(Collider table, Vector3 point)
    {
        if (DraggableComponent.AssignedCamera is not { } camera) return null;
        var target = table.Bounds.ClosestPoint(point) with { Y = table.Bounds.Center.Y };
        var start = camera.Transform.Position with { Y = target.Y };
        bool isFound = Physics.Raycast(table, new(start, target - start), out var side, MaxCastDistance);
        return isFound ? FindGroundInFrontOf(side) : null;
    }

    /// <summary>Ignores what stands on a table. A prop that is held over a fruit bowl doesn't climb onto it.</summary>
    protected override bool CanSupport(Collider collider) =>
        base.CanSupport(collider) && collider.Object.InParents<EditModeProp>() is not { IsOnTable: true };
}
