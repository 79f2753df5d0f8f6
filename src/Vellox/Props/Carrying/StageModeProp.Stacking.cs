namespace Kestry.Vellox.Props;

// This file puts the prop on top of others, such as crates, tables and sofas.
public abstract partial class StageModeProp
{
    private static readonly Vector3[] s_corners = [new(-1, 0, -1), new(1, 0, -1), new(-1, 0, 1), new(1, 0, 1)];

    /// <summary>Everything on which props could stand when this one was picked up.</summary>
    private IStackingSurface[] _surfaces = [];

    /// <summary>True for a prop that can stand on others.</summary>
    protected virtual bool IsStackable => false;
    /// <summary>How far the player may miss the top of another prop, in metres.</summary>
    /// <remarks>
    /// About the width of a finger on a tablet. The top of a crate looks narrower than that, because the camera is low.
    /// </remarks>
    protected virtual float MaxMiss => 0.45f;
    /// <summary>From which fraction of its height a side counts as part of the top.</summary>
    protected virtual float MinSideFraction => 1;
    /// <summary>True if the prop is held above another one, and will stand on it.</summary>
    protected bool IsOverTop => IsStackable && StackableNavMeshProp.IsOverStackingSurface(LastMovedRayHit);
    /// <summary>The fraction of the prop's width and length that must not stick out over the edges of a top.</summary>
    /// <remarks>A tower stays upright even if each of its crates sticks out in the same direction.</remarks>
    protected virtual float SupportedFraction => 0.7f;
    private Vector3 SupportedExtents => Body.Extents * SupportedFraction;

    /// <summary>Returns where the prop will stand if it is released now. It is held right above this point.</summary>
    /// <remarks>
    /// The prop stands on the top that is nearest on the screen, if the player misses it by less than
    /// <see cref="MaxMiss"/>. Otherwise, it stands on the ground, but not behind another prop over which it is held.
    /// </remarks>
    protected override Hit? FindSurface(Ray ray)
    {
        if (FindTop(ray) is { } top) return top;
        if (base.FindSurface(ray) is not { } surface) return null;
        bool isOnOther = IsStackable && surface.Collider?.Object.InChildren<IStackingSurface>() is not null;
        return isOnOther ? FindGroundInFrontOf(surface.Collider!, surface.Point) ?? surface : surface;
    }

    private Hit? FindTop(Ray ray)
    {
        Hit? nearest = null;
        float minMiss = MaxMiss;
        foreach (var surface in _surfaces)
        {
            if (IsMissing(surface) || surface.Owner is { IsHeld: true }) continue;
            if (surface.Top is not { IsActiveAndEnabled: true } top) continue;
            if (!ray.Intersects(new Plane(Vector3.UnitY, -top.Bounds.Max.Y), out float distance)) continue;
            var wanted = FindSteadyPosition(top, ray.At(distance));
            float miss = IsOverUpperPart(surface, top, ray) ? 0 : Vector3.Cross(wanted - ray.Origin, ray.Direction).Length();
            if (miss >= minMiss || FindFreePosition(top, wanted) is not { } position) continue;
            nearest = new Hit(position, Vector3.UnitY, Vector3.Distance(ray.Origin, position), top);
            minMiss = miss;
        }
        return nearest;
    }

    /// <summary>True over the back of a sofa, for example, or over the upper part of a side.</summary>
    private bool IsOverUpperPart(IStackingSurface surface, Collider top, Ray ray)
    {
        if (surface.Owner?.Get<Collider>() is not { } all || !Physics.Raycast(all, ray, out var hit)) return false;
        return hit.Point.Y > Maths.Lerp(all.Bounds.Min.Y, top.Bounds.Max.Y, MinSideFraction) + Tolerance;
    }

    /// <summary>Returns the nearest position from which the prop doesn't fall.</summary>
    private Vector3 FindSteadyPosition(BoxCollider top, Vector3 position)
    {
        var onTop = MoveOnto(top, position);
        var offset = position - onTop;
        if (offset.Length() > Body.Extents.WithY(0).Length()) return onTop;
        // Two crates that stand side by side also support a prop between them.
        var (right, forward) = (top.Transform.Right, top.Transform.Forward);
        var alongRight = onTop + right * Vector3.Dot(offset, right);
        var alongForward = onTop + forward * Vector3.Dot(offset, forward);
        foreach (var between in (ReadOnlySpan<Vector3>)[position, alongRight, alongForward])
            if (IsSupportedAt(between)) return between;
        return onTop;
    }

    /// <summary>Returns the nearest position at which a single top supports the prop.</summary>
    private Vector3 MoveOnto(BoxCollider top, Vector3 position)
    {
        var center = top.Bounds.Center with { Y = top.Bounds.Max.Y };
        var (right, forward) = (top.Transform.Right, top.Transform.Forward);
        var offset = right * Limit(right, top.Size.X) + forward * Limit(forward, top.Size.Z);
        return center + offset.WithY(0);

        float Limit(Vector3 direction, float size)
        {
            float max = size / 2 - Vector3.Dot(Vector3.Abs(direction), SupportedExtents);
            return max > 0 ? Math.Clamp(Vector3.Dot(position - center, direction), -max, max) : 0;
        }
    }

    /// <summary>True if something supports the prop on all sides.</summary>
    private bool IsSupportedAt(Vector3 position)
    {
        var extents = SupportedExtents - new Vector3(Tolerance);
        foreach (var corner in s_corners)
        {
            var above = position + corner * extents + new Vector3(0, DragHeight, 0);
            bool isSupported = Physics.Raycast(
                new(above, -Vector3.UnitY), out _, 2 * DragHeight, RaycastLayerMask, TriggerMode.Ignore);
            if (!isSupported) return false;
        }
        return true;
    }

    /// <summary>Returns the free position on a top that is nearest to the wanted one, or null.</summary>
    protected Vector3? FindFreePosition(BoxCollider top, Vector3 wanted)
    {
        var bottom = new Vector3(0, GetBottomOffset(), 0);
        if (CanStandOnTopAt(wanted + bottom)) return wanted;
        float maxDistance = top.Bounds.Size.Length();
        foreach (var spot in Spots)
        {
            var position = wanted + spot * FineSearchScale;
            if (Vector3.Distance(position, wanted) > maxDistance) return null;
            var onTop = MoveOnto(top, position);
            // Beyond the edge. Another spot is nearer to this position.
            if (Vector3.Distance(position, onTop) > FineSearchScale / SpotsPerMetre) continue;
            if (CanStandOnTopAt(onTop + bottom)) return onTop;
        }
        return null;
    }

    /// <summary>True if there is space at this position on top of another prop, and the player can see it.</summary>
    protected virtual bool CanStandOnTopAt(Vector3 position) =>
        IsFree(position, Quaternion.Identity) && IsInSight(position);

    /// <summary>Returns the ground on that side of an object at which the camera looks.</summary>
    private Hit? FindGroundInFrontOf(Collider other, Vector3 point)
    {
        if (DraggableComponent.AssignedCamera is not { } camera) return null;
        var target = other.Bounds.ClosestPoint(point) with { Y = other.Bounds.Center.Y };
        var start = camera.Transform.Position with { Y = target.Y };
        bool isFound = Physics.Raycast(other, new(start, target - start), out var side, MaxCastDistance);
        return isFound ? FindGroundInFrontOf(side) : null;
    }
}
