namespace Kestry.Vellox.Props;

/// <summary>The top of a table in the room. What stands there rides along while the table is carried or turned.</summary>
public sealed class EditModeStackingSurface : Component, IStackingSurface
{
    private const float Reach = 0.06f;                       // metres above and below the top within which a foot stands on it

    private static readonly Hit[] _met = new Hit[32];
    private static readonly int _mask = 1 << Layers.Find("Default");

    private readonly List<(Vector3 Place, Quaternion Turn)> _places = [];
    private readonly List<EditModeProp> _parentedProps = [];
    private EditModeProp? _owner;

    public EditModeProp OwnerProp => _owner ??= Object.InParents<EditModeProp>()!;
    DraggableProp? IStackingSurface.Owner => OwnerProp;
    /// <summary>From the touch of the table to its end.</summary>
    public IReadOnlyList<EditModeProp> ParentedProps => _parentedProps;

    public void OnEditModePropTouchBegin()
    {
        OnEditModeTouchEnd();
        if (Get<Collider>() is not { } top) return;
        var bounds = top.Bounds;
        int count = Physics.BoxSweepAll(bounds.Center with { Y = bounds.Max.Y }, bounds.Extents with { Y = Reach }, Quaternion.Identity, default, 0, _mask, _met);
        for (int i = 0; i < count; i++)
        {
            if (_met[i].Collider.Object.Get<EditModeProp>() is not { CanPlaceOnStackingSurfaces: true } rider || Math.Abs(rider.Transform.Position.Y - bounds.Max.Y) > Reach || _parentedProps.Contains(rider)) continue;
            _parentedProps.Add(rider);
            _places.Add((OwnerProp.Transform.DirectionToLocal(rider.Transform.Position - OwnerProp.Transform.Position), Quaternion.Conjugate(OwnerProp.Transform.Rotation) * rider.Transform.Rotation));
            rider.SetFollowingStackingSurface(true);
        }
    }

    public void OnEditModeTouchEnd()
    {
        foreach (var rider in _parentedProps)
            if (rider != null) rider.SetFollowingStackingSurface(false);
        _parentedProps.Clear();
        _places.Clear();
    }

    public void CarryAlong()
    {
        var table = OwnerProp.Transform;
        for (int i = 0; i < _parentedProps.Count; i++)
            if (_parentedProps[i] != null) _parentedProps[i].Transform.Place(table.Position + table.DirectionToWorld(_places[i].Place), table.Rotation * _places[i].Turn);
    }
}
