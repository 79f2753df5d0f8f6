namespace Kestry.Hotspots.Volumes;

/// <summary>The shape and size of an area around an object, such as a <see cref="Hotspot"/>.</summary>
public abstract class BoundingVolume
{
    /// <summary>Distance from the centre of the volume to its farthest point.</summary>
    public abstract float Range { get; set; }

    /// <summary>Returns whether a box around the object's position overlaps the volume.</summary>
    /// <remarks>If the size of the box is zero, only the position counts.</remarks>
    /// <param name="volumePosition">Centre of the volume in world space.</param>
    /// <param name="volumeBoundsOffset">
    /// Enlarges the volume. Added to the radius of a sphere, or to the edge lengths of a box.
    /// </param>
    public abstract bool Refresh(
        Vector3 volumePosition, Transform objectPosition, Vector3 objectBoundsSize, float volumeBoundsOffset);

    /// <summary>Enlarges the outer volume until the inner one fits into it.</summary>
    public static void Encapsulate(BoundingVolume outer, BoundingVolume inner)
    {
        if (outer is BoxBoundingVolume outerBox)
        {
            var innerSize = inner is BoxBoundingVolume innerBox ? innerBox.Size : new Vector3(inner.Range);
            outerBox.Size = Vector3.Max(outerBox.Size, innerSize);
        }
        outer.Range = Math.Max(outer.Range, inner.Range);
    }

    /// <summary>Shrinks the inner volume until it fits into the outer one.</summary>
    public static void Constrain(BoundingVolume inner, BoundingVolume outer)
    {
        if (inner is BoxBoundingVolume innerBox && outer is BoxBoundingVolume outerBox)
        {
            innerBox.Size = Vector3.Clamp(innerBox.Size, Vector3.Zero, outerBox.Size);
            return;
        }
        float limit = outer.Range;
        if (outer is BoxBoundingVolume { Size: var size }) limit = Math.Min(size.X, Math.Min(size.Y, size.Z)) / 2;
        inner.Range = Math.Clamp(inner.Range, 0, limit);
    }
}

[Known]
public sealed class SphereBoundingVolume : BoundingVolume
{
    [Authored] private float _radius = 1;

    public override float Range { get => _radius; set => _radius = value; }

    public override bool Refresh(
        Vector3 volumePosition, Transform objectPosition, Vector3 objectBoundsSize, float volumeBoundsOffset)
    {
        float radius = _radius + volumeBoundsOffset;
        var nearest = new Box(objectPosition.Position, objectBoundsSize).ClosestPoint(volumePosition);
        return Vector3.DistanceSquared(volumePosition, nearest) <= radius * radius;
    }
}

/// <summary>A box whose edges are parallel to the axes of the world, even if its object is rotated.</summary>
[Known]
public sealed class BoxBoundingVolume : BoundingVolume
{
    [Authored] private Box _bounds = new(Vector3.Zero, Vector3.One);

    /// <summary>Centre of the box in world space.</summary>
    /// <remarks><see cref="Refresh"/> updates it if <c>volumeBoundsOffset</c> is 0.</remarks>
    public Vector3 Center { get => _bounds.Center; set => _bounds.Center = value; }
    public Vector3 Size { get => _bounds.Size; set => _bounds.Size = value; }

    /// <remarks>A change keeps the proportions of the box. A box of size zero becomes a cube.</remarks>
    public override float Range
    {
        get => _bounds.Extents.Length();
        set => _bounds.Size = Range > 0 ? Size * (value / Range) : new(value * 2 / MathF.Sqrt(3));
    }

    public override bool Refresh(
        Vector3 volumePosition, Transform objectPosition, Vector3 objectBoundsSize, float volumeBoundsOffset)
    {
        if (volumeBoundsOffset == 0) _bounds.Center = volumePosition;
        var volume = new Box(volumePosition, _bounds.Size + new Vector3(volumeBoundsOffset));
        return volume.Overlaps(new Box(objectPosition.Position, objectBoundsSize));
    }
}
