namespace Kestry.Vellox.Props;

/// <summary>The top of a table in the room, or the seat of a sofa.</summary>
/// <remarks>Props that stand on it move along while the furniture is dragged or turned.</remarks>
public sealed class EditModeStackingSurface : Component, IStackingSurface
{
    // A prop stands on the table if its position is at most this many metres above or below the table top.
    private const float HeightTolerance = 0.06f;

    private static readonly Hit[] s_hits = new Hit[32];
    private static readonly int s_mask = 1 << Layers.Find("Default");

    private readonly List<(Vector3 Position, Quaternion Rotation)> _offsets = [];
    private readonly List<EditModeProp> _parentedProps = [];
    private EditModeProp? _owner;

    public EditModeProp OwnerProp => _owner ??= Object.InParents<EditModeProp>()!;
    DraggableProp? IStackingSurface.Owner => OwnerProp;
    public BoxCollider? Top => Get<BoxCollider>();
    /// <summary>The props that stand on the surface.</summary>
    /// <remarks>The list is filled only while the furniture is being touched, and is empty at other times.</remarks>
    public IReadOnlyList<EditModeProp> ParentedProps => _parentedProps;

    /// <summary>True if a prop at this position stands on the surface.</summary>
    public bool IsBelow(Vector3 position)
    {
        if (Top is not { } top) return false;
        var offset = position - top.Bounds.ClosestPoint(position);
        // With the full tolerance, a prop on the floor would also stand on a mat, which is only 4 cm high.
        return Math.Abs(position.Y - top.Bounds.Max.Y) <= HeightTolerance / 2 && offset.WithY(0) == Vector3.Zero;
    }

    /// <summary>Moves the props aside that are in the way of a character who has sat down.</summary>
    public void MakeSpace()
    {
        foreach (var prop in Objects.FindActive<EditModeProp>())
        {
            if (prop is not { CanPlaceOnStackingSurfaces: true, IsHeld: false }) continue;
            if (IsBelow(prop.Transform.Position)) prop.MakeSpaceOn(Top!);
        }
    }

    public void OnEditModePropTouchBegin()
    {
        OnEditModeTouchEnd();
        if (Get<Collider>() is not { } top) return;
        var bounds = top.Bounds;
        var table = OwnerProp.Transform;
        int count = Physics.BoxSweepAll(
            bounds.Center with { Y = bounds.Max.Y },
            bounds.Extents with { Y = HeightTolerance },
            Quaternion.Identity,
            default,
            0,
            s_mask,
            s_hits);
        for (int i = 0; i < count; i++)
        {
            var prop = s_hits[i].Collider.Object.Get<EditModeProp>();
            if (prop is not { CanPlaceOnStackingSurfaces: true }) continue;
            if (Math.Abs(prop.Transform.Position.Y - bounds.Max.Y) > HeightTolerance) continue;
            if (_parentedProps.Contains(prop)) continue;
            _parentedProps.Add(prop);
            var offset = table.DirectionToLocal(prop.Transform.Position - table.Position);
            _offsets.Add((offset, Quaternion.Conjugate(table.Rotation) * prop.Transform.Rotation));
            prop.SetFollowingStackingSurface(true);
        }
    }

    public void OnEditModeTouchEnd()
    {
        foreach (var prop in _parentedProps)
            if (prop != null) prop.SetFollowingStackingSurface(false);
        _parentedProps.Clear();
        _offsets.Clear();
    }

    public void CarryAlong()
    {
        var table = OwnerProp.Transform;
        for (int i = _parentedProps.Count - 1; i >= 0; i--)
        {
            var prop = _parentedProps[i];
            if (prop == null || prop.IsHeld)                 // another player has taken the prop off the table
            {
                _parentedProps.RemoveAt(i);
                _offsets.RemoveAt(i);
                continue;
            }
            var (offset, rotation) = _offsets[i];
            prop.Transform.Place(table.Position + table.DirectionToWorld(offset), table.Rotation * rotation);
        }
    }
}
