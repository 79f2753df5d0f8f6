namespace Kestry.Hotspots.Volumes;

/// <summary>How much room belongs to something.</summary>
public abstract class BoundingVolume
{
    /// <summary>From the middle to the farthest point.</summary>
    public abstract float Range { get; set; }

    /// <summary>Whether a box around an object's place, or with no size just that place, lies in the volume.</summary>
    /// <param name="volumePosition">Where the volume is put.</param>
    /// <param name="volumeBoundsOffset">By how much it is larger than usual.</param>
    public abstract bool Refresh(Vector3 volumePosition, Transform objectPosition, Vector3 objectBoundsSize, float volumeBoundsOffset);

    /// <summary>Grows the outer one until the inner one fits in.</summary>
    public static void Encapsulate(BoundingVolume outer, BoundingVolume inner)
    {
        if (outer is BoxBoundingVolume outerBox) outerBox.Size = Vector3.Max(outerBox.Size, inner is BoxBoundingVolume innerBox ? innerBox.Size : new Vector3(inner.Range));
        outer.Range = Math.Max(outer.Range, inner.Range);
    }

    /// <summary>Shrinks the inner one until it fits into the outer one.</summary>
    public static void Constrain(BoundingVolume inner, BoundingVolume outer)
    {
        if (inner is BoxBoundingVolume innerBox && outer is BoxBoundingVolume around)
        {
            innerBox.Size = Vector3.Clamp(innerBox.Size, Vector3.Zero, around.Size);
            return;
        }
        float limit = outer is BoxBoundingVolume { Size: var size } ? Math.Min(size.X, Math.Min(size.Y, size.Z)) / 2 : outer.Range;
        inner.Range = Math.Clamp(inner.Range, 0, limit);
    }
}

[Known]
public sealed class SphereBoundingVolume : BoundingVolume
{
    [Authored] private float _radius = 1;

    public override float Range { get => _radius; set => _radius = value; }

    public override bool Refresh(Vector3 volumePosition, Transform objectPosition, Vector3 objectBoundsSize, float volumeBoundsOffset)
    {
        float reach = _radius + volumeBoundsOffset;
        return Vector3.DistanceSquared(volumePosition, new Box(objectPosition.Position, objectBoundsSize).ClosestPoint(volumePosition)) <= reach * reach;
    }
}

/// <summary>A box along the axes of the world.</summary>
[Known]
public sealed class BoxBoundingVolume : BoundingVolume
{
    [Authored] private Box _bounds = new(Vector3.Zero, Vector3.One);

    /// <summary>Where it was put last.</summary>
    public Vector3 Center { get => _bounds.Center; set => _bounds.Center = value; }
    public Vector3 Size { get => _bounds.Size; set => _bounds.Size = value; }
    public override float Range { get => _bounds.Extents.Length(); set => _bounds.Size *= value / Range; }

    public override bool Refresh(Vector3 volumePosition, Transform objectPosition, Vector3 objectBoundsSize, float volumeBoundsOffset)
    {
        if (volumeBoundsOffset == 0) _bounds.Center = volumePosition;
        return new Box(volumePosition, _bounds.Size + new Vector3(volumeBoundsOffset)).Overlaps(new Box(objectPosition.Position, objectBoundsSize));
    }
}
