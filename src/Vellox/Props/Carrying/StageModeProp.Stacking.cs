namespace Kestry.Vellox.Props;

// This file puts the prop on top of others, such as crates, tables and sofas.
public abstract partial class StageModeProp
{
    /// <summary>From which fraction of its height a side counts as part of the top.</summary>
    private const float MinSideFraction = 0.4f;
    /// <summary>
    /// After so many hidden positions close to the finger, the rest of the top is not searched. Checking what the
    /// player sees takes time, and this happens in each frame of a drag.
    /// </summary>
    private const int MaxHiddenSpots = 6;

    /// <summary>
    /// If the player has pulled the prop off a top, the prop only stands there again when the finger is on this top, or
    /// has been farther away than this, in metres.
    /// </summary>
    /// <remarks>Otherwise, nobody could put a crate right behind another one.</remarks>
    private const float ReturnDistance = 1;

    private static readonly Vector3[] s_corners = [new(-1, 0, -1), new(1, 0, -1), new(-1, 0, 1), new(1, 0, 1)];

    /// <summary>A top on which the prop can be put.</summary>
    /// <param name="Position">Where the prop would stand steadily.</param>
    /// <param name="Miss">How far the finger is from there in metres, or 0 if the finger is on the top.</param>
    /// <param name="Distance">Metres between the camera and the visible part of the top.</param>
    private readonly record struct Target(BoxCollider Top, Vector3 Position, float Miss, float Distance)
    {
        public bool IsBefore(Target other) => (Miss, Distance).CompareTo((other.Miss, other.Distance)) < 0;
    }

    /// <summary>Everything on which props could stand when this one was picked up.</summary>
    private IStackingSurface[] _surfaces = [];
    /// <summary>The collider over which the prop is held, or from whose top the player has pulled it.</summary>
    private Collider? _lastTop;

    /// <summary>True for a prop that can stand on others.</summary>
    protected virtual bool IsStackable => false;
    /// <summary>How far the finger may be from the position on a top where the prop will stand, in metres.</summary>
    /// <remarks>
    /// Almost the width of a finger on a tablet. The top of a crate looks narrower than that, because the camera is
    /// low.
    /// </remarks>
    protected virtual float MaxMiss => 0.42f;
    /// <summary>True if the prop is held above another one, and will stand on it.</summary>
    protected bool IsOverTop => IsStackable && StackableNavMeshProp.IsOverStackingSurface(LastMovedRayHit);
    /// <summary>The fraction of the prop's width and length that must not stick out over the edges of a top.</summary>
    /// <remarks>A tower stays upright even if each of its crates sticks out in the same direction.</remarks>
    protected virtual float SupportedFraction => 0.7f;
    private Vector3 SupportedExtents => Body.Extents * SupportedFraction;

    /// <summary>Returns where the prop will stand if it is released now. It is held right above this point.</summary>
    /// <remarks>
    /// The prop stands on the surface that the player sees under the finger, as close to it as there is space. A top
    /// also counts if the finger is close beside it, because the player may have missed it. The player sees this, and
    /// can pull the prop off.
    /// </remarks>
    protected override Hit? FindSurface(Ray ray)
    {
        if (IsOverTop) _lastTop = LastMovedRayHit.Collider;
        else if (IsMissing(_lastTop) || ray.DistanceTo(MiddleOf(_lastTop!)) > ReturnDistance) _lastTop = null;
        if (FindTop(ray) is { } top) return top;
        if (base.FindSurface(ray) is not { } surface) return null;
        bool isOnOther = IsStackable && surface.Collider?.Object.InChildren<IStackingSurface>() is not null;
        return isOnOther ? FindGroundInFrontOf(surface.Collider!, surface.Point) ?? surface : surface;
    }

    private Hit? FindTop(Ray ray)
    {
        var target = default(Target) with { Miss = -1 };
        while (FindNextTarget(ray, target) is { } next)
        {
            target = next;
            if (FindFreePosition(target.Top, target.Position) is not { } position) continue;
            return new Hit(position, Vector3.UnitY, Vector3.Distance(ray.Origin, position), target.Top);
        }
        return null;
    }

    /// <summary>Returns the best visible top that comes after another one.</summary>
    private Target? FindNextTarget(Ray ray, Target previous)
    {
        Target? best = null;
        foreach (var surface in _surfaces)
        {
            if (IsMissing(surface) || surface.Owner is { IsHeld: true }) continue;
            if (surface.Top is not { IsActiveAndEnabled: true } top) continue;
            if (!ray.Intersects(new Plane(Vector3.UnitY, -top.Bounds.Max.Y), out float distance)) continue;
            var aim = ray.At(distance);
            var seen = FindUpperPart(surface, top, ray) ?? MoveOnto(top, aim, Vector3.Zero);
            var position = FindSteadyPosition(top, aim);
            float miss = ray.DistanceTo(seen) < Tolerance ? 0 : ray.DistanceTo(position);
            bool wasPulledOff = top == _lastTop && !IsOverTop;
            if (miss > (wasPulledOff ? 0 : MaxMiss)) continue;
            var target = new Target(top, position, miss, Vector3.Distance(ray.Origin, seen));
            if (!previous.IsBefore(target) || best?.IsBefore(target) == true) continue;
            if (IsVisibleAt(seen, surface, ray.Origin)) best = target;
        }
        return best;
    }

    private static Vector3 MiddleOf(Collider top) => top.Bounds.Center with { Y = top.Bounds.Max.Y };

    /// <summary>
    /// Returns the point under the finger if it is on the upper part of a side, or above the top, such as on the back
    /// of a sofa.
    /// </summary>
    private static Vector3? FindUpperPart(IStackingSurface surface, BoxCollider top, Ray ray)
    {
        if (surface.Owner?.Get<Collider>() is not { } all || !Physics.Raycast(all, ray, out var hit)) return null;
        return hit.Point.Y > Maths.Lerp(all.Bounds.Min.Y, top.Bounds.Max.Y, MinSideFraction) ? hit.Point : null;
    }

    /// <summary>Returns whether the player sees a point of a surface, and nothing else in front of it.</summary>
    private bool IsVisibleAt(Vector3 point, IStackingSurface surface, Vector3 cameraPosition)
    {
        if (Nearest(new(cameraPosition, point - cameraPosition)) is not { Collider: { } seen } hit) return true;
        if (hit.Distance > Vector3.Distance(cameraPosition, point) - DragHeight || seen == surface.Top) return true;
        return surface.Owner is { } owner && seen.Transform.IsChildOf(owner.Transform);
    }

    /// <summary>Returns the nearest position from which the prop doesn't fall.</summary>
    private Vector3 FindSteadyPosition(BoxCollider top, Vector3 position)
    {
        var onTop = MoveOnto(top, position, SupportedExtents);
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

    /// <summary>Returns the nearest position on a top, at a certain distance from its edges.</summary>
    private static Vector3 MoveOnto(BoxCollider top, Vector3 position, Vector3 margin)
    {
        var center = MiddleOf(top);
        var (right, forward) = (top.Transform.Right, top.Transform.Forward);
        var offset = right * Limit(right, top.Size.X) + forward * Limit(forward, top.Size.Z);
        return center + offset.WithY(0);

        float Limit(Vector3 direction, float size)
        {
            float max = size / 2 - Vector3.Dot(Vector3.Abs(direction), margin);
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
        int hidden = 0;
        foreach (var spot in Spots)
        {
            var position = wanted + spot * FineSearchScale;
            if (Vector3.Distance(position, wanted) > maxDistance || hidden > MaxHiddenSpots) return null;
            var onTop = MoveOnto(top, position, SupportedExtents);
            // Beyond the edge. Another spot is nearer to this position.
            if (Vector3.Distance(position, onTop) > FineSearchScale / SpotsPerMetre) continue;
            if (!HasSpaceOnTopAt(onTop + bottom)) continue;
            if (IsInSight(onTop + bottom)) return onTop;
            hidden++;
        }
        return null;
    }

    /// <summary>True if there is space at this position on top of another prop, and the player can see it.</summary>
    protected bool CanStandOnTopAt(Vector3 position) => HasSpaceOnTopAt(position) && IsInSight(position);

    protected virtual bool HasSpaceOnTopAt(Vector3 position) => IsFree(position, Quaternion.Identity);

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
