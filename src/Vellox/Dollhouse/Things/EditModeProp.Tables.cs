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
        if (!_canPlaceOnStackingSurfaces || (IsTable(surface) ? surface : Wall) is not { } table || !IsTable(table)) return surface;
        var bounds = table.Collider.Bounds;
        if (table.Point.Y < bounds.Min.Y + TableFootFraction * bounds.Size.Y) return surface;
        return FindFreePositionOn(table.Collider, ray) ?? FindFloorInFrontOf(table) ?? surface;

        static bool IsTable(Hit? hit) => hit is { } found && StackableNavMeshProp.IsOverStackingSurface(found);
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
    private Hit? FindFloorInFrontOf(Hit table)
    {
        if (DraggableComponent.AssignedCamera is not { } camera) return null;
        var target = table.Point with { Y = table.Collider.Bounds.Center.Y };
        var start = camera.Transform.Position with { Y = target.Y };
        bool isFound = Physics.Raycast(table.Collider, new(start, target - start), out var side, MaxCastDistance);
        return isFound ? FindGroundInFrontOf(side) : null;
    }

    /// <summary>Ignores what stands on a table.</summary>
    /// <remarks>So a small prop that is held over a fruit bowl moves aside on the table.</remarks>
    protected override bool CanSupport(Collider collider)
    {
        if (!base.CanSupport(collider)) return false;
        return !_canPlaceOnStackingSurfaces || collider.Object.InParents<EditModeProp>() is not { IsOnTable: true };
    }
}
