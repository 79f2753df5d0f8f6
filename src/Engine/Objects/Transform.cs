namespace Engine;

/// <summary>
/// The position, rotation and scale of an object relative to its parent, and its position in the hierarchy.
/// </summary>
/// <remarks>World values are calculated when they are needed, and cached until the object or a parent moves.</remarks>
public class Transform : Component
{
    private static readonly List<Transform> s_noChildren = [];

    private List<Transform> _children = s_noChildren;       // a shared list, because most transforms have no children
    private Vector3 _position, _scale = Vector3.One;
    private Quaternion _rotation = Quaternion.Identity;
    private Matrix4x4 _toWorld;
    private Inverse? _inverse;
    private Quaternion _worldRotation = Quaternion.Identity;
    private Vector3[]? _visualOffsets;                      // indexed by OffsetKind; null if there are none
    private bool _isStale = true, _isInverseStale = true;

    // ---- Position, rotation and scale ----

    [Authored]
    public Vector3 LocalPosition
    {
        get => GetLocalPosition();
        set
        {
            if (GetLocalPosition() == value && !_isStale) return;
            SetLocalPosition(value);
            MarkMoved();
        }
    }

    public Quaternion LocalRotation
    {
        get => _rotation;
        set
        {
            _rotation = value;
            MarkMoved();
        }
    }

    /// <summary>Rotation relative to the parent, in degrees.</summary>
    /// <remarks><see cref="Maths.FromEuler(Vector3)"/> defines in which order the axes are applied.</remarks>
    [Authored]
    public Vector3 LocalEuler
    {
        get => _rotation.ToEuler();
        set => LocalRotation = Maths.FromEuler(value);
    }

    [Authored]
    public Vector3 LocalScale
    {
        get => _scale;
        set
        {
            _scale = value;
            MarkMoved();
        }
    }

    public Vector3 Position
    {
        get => _visualOffsets is null ? LocalToWorld.Translation : LocalToWorldWithoutOffset.Translation;
        set => LocalPosition = Parent is null ? value : Parent.ToLocal(value);
    }

    public Quaternion Rotation
    {
        get
        {
            if (_visualOffsets is null) return VisualRotation;
            return Parent is null ? _rotation : Parent.VisualRotation * _rotation;
        }
        set => LocalRotation = Parent is null
            ? value
            : Quaternion.Normalize(Quaternion.Inverse(Parent.VisualRotation) * value);
    }

    /// <summary>
    /// Where the object is drawn. Differs from <see cref="Position"/> while the object shakes or hops.
    /// </summary>
    /// <remarks>
    /// Setting it changes only the distance from <see cref="Position"/> at which the object is drawn. This distance
    /// remains when the object moves.
    /// </remarks>
    public Vector3 VisualPosition
    {
        get => LocalToWorld.Translation;
        set
        {
            var offset = value - Position;
            if (Parent is not null) offset = Vector3.TransformNormal(offset, Parent.WorldToLocal);
            SetVisualOffset(OffsetKind.Position, offset);
        }
    }
    public Quaternion VisualRotation
    {
        get
        {
            Refresh();
            return _worldRotation;
        }
    }

    public Vector3 Euler
    {
        get => Rotation.ToEuler();
        set => Rotation = Maths.FromEuler(value);
    }

    internal bool HasVisualOffset => _visualOffsets is not null;
    internal Vector3 GetVisualOffset(OffsetKind kind) => _visualOffsets?[(int)kind] ?? default;

    /// <summary>
    /// Draws the object and its children at an offset from their position. Touches hit them where they are drawn. Code
    /// that reads or writes the position is not affected.
    /// </summary>
    internal void SetVisualOffset(OffsetKind kind, Vector3 offset)
    {
        if (GetVisualOffset(kind) == offset) return;
        _visualOffsets ??= new Vector3[3];
        _visualOffsets[(int)kind] = offset;
        bool isCentered = offset == default && Array.TrueForAll(_visualOffsets, static value => value == default);
        if (isCentered) _visualOffsets = null;
        MarkMoved();
    }

    /// <summary>The scale in the world, along the axes of the object.</summary>
    /// <remarks>Not exact if a parent is rotated and has a different scale on each axis.</remarks>
    public Vector3 WorldScale
    {
        get
        {
            var m = LocalToWorld;
            var unrotated = m * Matrix4x4.CreateFromQuaternion(Quaternion.Conjugate(_worldRotation));
            return new Vector3(unrotated.M11, unrotated.M22, unrotated.M33);
        }
    }

    public Vector3 Forward
    {
        get => Vector3.Transform(Vector3.UnitZ, Rotation);
        set => Rotation = Maths.Look(value);
    }
    public Vector3 Up
    {
        get => Vector3.Transform(Vector3.UnitY, Rotation);
        set => Rotation = Maths.FromTo(Vector3.UnitY, value);
    }
    public Vector3 Right
    {
        get => Vector3.Transform(Vector3.UnitX, Rotation);
        set => Rotation = Maths.FromTo(Vector3.UnitX, value);
    }

    public ref readonly Matrix4x4 LocalToWorld
    {
        get
        {
            Refresh();
            return ref _toWorld;
        }
    }

    public ref readonly Matrix4x4 WorldToLocal
    {
        get
        {
            Refresh();
            _inverse ??= new();
            // A scale of 0 has no inverse, so every point is mapped to the origin.
            if (_isInverseStale && !Matrix4x4.Invert(_toWorld, out _inverse.ToLocal)) _inverse.ToLocal = default;
            _isInverseStale = false;
            return ref _inverse.ToLocal;
        }
    }

    /// <summary>Like <see cref="LocalToWorld"/>, but without the visual offset of this object.</summary>
    internal Matrix4x4 LocalToWorldWithoutOffset
    {
        get
        {
            if (_visualOffsets is null) return LocalToWorld;
            CalculateMatrix(GetLocalPosition(), _rotation, _scale, out var matrix);
            return matrix;
        }
    }

    /// <summary>Set to true by each change of the position, rotation or scale in the world.</summary>
    /// <remarks>Code that watches this property resets it.</remarks>
    public bool HasChanged { get; set; } = true;

    /// <summary>
    /// Counts the changes of the position, rotation or scale in the world, for code that must not reset
    /// <see cref="HasChanged"/>.
    /// </summary>
    public int Version { get; private set; }

    /// <summary>
    /// Raised within each call that changes the position, rotation or scale in the world, for code that keeps a list of
    /// moved objects.
    /// </summary>
    internal event Action? Moved;

    public Vector3 ToWorld(Vector3 point) => Vector3.Transform(point, LocalToWorld);
    public Vector3 ToLocal(Vector3 point) => Vector3.Transform(point, WorldToLocal);
    /// <summary>Only rotates the direction.</summary>
    /// <remarks>Unlike <see cref="ToWorld"/>, this method ignores the scale, so the length stays the same.</remarks>
    public Vector3 DirectionToWorld(Vector3 direction) => Vector3.Transform(direction, VisualRotation);
    public Vector3 DirectionToLocal(Vector3 direction) =>
        Vector3.Transform(direction, Quaternion.Conjugate(VisualRotation));

    public void Place(Vector3 worldPosition, Quaternion worldRotation)
    {
        Position = worldPosition;
        Rotation = worldRotation;
    }

    public void LookAt(Vector3 point) => LookAlong(point - Position);

    public void LookAlong(Vector3 direction, Vector3? up = null)
    {
        if (direction.Normalized() != Vector3.Zero) Rotation = Maths.Look(direction, up);
    }

    /// <summary>
    /// Rotates about an axis of the object or, if <paramref name="own"/> is false, about an axis of the world.
    /// </summary>
    public void Rotate(Vector3 axis, float degrees, bool own = true)
    {
        if (own) LocalRotation = Quaternion.Normalize(_rotation * Maths.Rotation(degrees, axis));
        else Rotation = Quaternion.Normalize(Maths.Rotation(degrees, axis) * Rotation);
    }

    // ---- Tree ----

    public Transform? Parent { get; private set; }
    public int ChildCount => _children.Count;
    public Transform Child(int index) => _children[index];
    public Transform Root => Parent?.Root ?? this;

    /// <summary>The current children. Copy the list before a loop that adds or removes children.</summary>
    public IReadOnlyList<Transform> Children => _children;

    /// <summary>Null moves the object to the top level of its scene.</summary>
    /// <param name="keepWorld">
    /// If true, the object stays where it is in world space. If false, it keeps its local position, rotation and scale.
    /// </param>
    public void SetParent(Transform? parent, bool keepWorld = true)
    {
        ThrowIfGone();
        parent?.ThrowIfGone();
        if (ReferenceEquals(parent, Parent)) return;
        if (parent is not null && parent.IsChildOf(this))
        {
            throw new InvalidOperationException(
                $"\"{Name}\" cannot become a child of itself or of one of its children.");
        }
        // Remove the offsets until the end of this method, so that they don't become part of the position.
        var offsets = _visualOffsets;
        if (offsets is not null)
        {
            _visualOffsets = null;
            MarkMoved();
        }
        var (worldPosition, worldRotation, worldScale) = keepWorld ? (Position, Rotation, WorldScale) : default;
        var newScene = parent is null ? Object.Scene : parent.Object.Scene;

        if (Parent is null) Object.Scene?.RemoveRoot(Object);
        else LeaveParent();
        Parent = parent;
        if (parent is null) newScene?.RootList.Add(Object);
        else parent.AddChild(this);
        if (newScene != Object.Scene) Object.SetScene(newScene);
        if (parent is not null) Object.SetIsTemplate(parent.Object.IsTemplate);

        if (keepWorld)
        {
            var parentScale = parent?.WorldScale ?? Vector3.One;
            _scale = new Vector3(
                Divide(worldScale.X, parentScale.X),
                Divide(worldScale.Y, parentScale.Y),
                Divide(worldScale.Z, parentScale.Z));
            Position = worldPosition;
            Rotation = worldRotation;
        }
        _visualOffsets = offsets;
        MarkMoved();
        parent?.OnChildrenChanged();
        OnParentChanged();
        Object.InvalidateIsInUI();
        Object.UpdateActiveState(parent?.Object.ActiveInHierarchy ?? !Object.IsTemplate);

        static float Divide(float value, float divisor) => divisor == 0 ? value : value / divisor;
    }

    /// <summary>Returns whether this is the other transform itself, or anywhere below it in the hierarchy.</summary>
    public bool IsChildOf(Transform other)
    {
        for (var t = this; t is not null; t = t.Parent)
            if (ReferenceEquals(t, other)) return true;
        return false;
    }

    /// <summary>Returns whether this object is later in the hierarchy.</summary>
    /// <remarks>Of two widgets, the later one is drawn on top.</remarks>
    internal bool ComesAfter(Transform other)
    {
        for (var mine = this; mine.Parent is { } shared; mine = shared)
            for (var its = other; its is not null; its = its.Parent)
                if (ReferenceEquals(its.Parent, shared)) return mine.SiblingIndex > its.SiblingIndex;
        return false;
    }

    public int SiblingIndex
    {
        get => Parent is not null ? Parent._children.IndexOf(this) : Object.Scene?.RootList.IndexOf(Object) ?? 0;
        set
        {
            if (Parent is not null) Reorder(Parent._children, this, value);
            else if (Object.Scene is { } scene) Reorder(scene.RootList, Object, value);
            Parent?.OnChildrenChanged();

            static void Reorder<T>(List<T> siblings, T moved, int to)
            {
                siblings.Remove(moved);
                siblings.Insert(Math.Clamp(to, 0, siblings.Count), moved);
            }
        }
    }

    /// <summary>Returns a child by its name, or a descendant by its path, such as "Shelf/Vase".</summary>
    /// <remarks>Inactive objects are found, too.</remarks>
    public Transform? Find(string nameOrPath)
    {
        int slash = nameOrPath.IndexOf('/');
        var name = slash < 0 ? nameOrPath.AsSpan() : nameOrPath.AsSpan(0, slash);
        foreach (var child in _children)
        {
            if (!name.SequenceEqual(child.Object.Name)) continue;
            var found = slash < 0 ? child : child.Find(nameOrPath[(slash + 1)..]);
            if (found is not null) return found;
        }
        return null;
    }

    /// <summary>The paths of all descendants, as <see cref="Find"/> accepts them.</summary>
    internal IEnumerable<string> PathsBelow() => Children.SelectMany(static child =>
        child.PathsBelow().Select(path => $"{child.Name}/{path}").Prepend(child.Name));

    /// <summary>Returns the first descendant of that name, depth first.</summary>
    public Transform? FindBelow(string name)
    {
        foreach (var child in _children)
            if ((child.Object.Name == name ? child : child.FindBelow(name)) is { } found) return found;
        return null;
    }

    /// <summary>Sets the parent of an object that is being built, without any callbacks.</summary>
    internal void AttachDuringBuild(Transform parent)
    {
        Parent = parent;
        parent.AddChild(this);
    }

    private void AddChild(Transform child)
    {
        if (_children == s_noChildren) _children = new(2);
        _children.Add(child);
    }

    internal virtual void CopyLocalFrom(Transform other)
    {
        _position = other._position;
        _rotation = other._rotation;
        _scale = other._scale;
    }

    internal override void End()
    {
        base.End();
        _isStale = _isInverseStale = true;                  // using the position throws an exception from now on
    }

    internal void LeaveParent()
    {
        Parent?._children.Remove(this);
        Parent?.OnChildrenChanged();
    }

    internal void ForgetChildren() => _children = s_noChildren;

    // ---- Overridden by rectangles, whose position depends on the size of their parent ----

    protected virtual Vector3 GetLocalPosition() => _position;
    protected virtual void SetLocalPosition(Vector3 value) => _position = value;
    protected virtual void OnParentChanged() { }
    protected virtual void OnChildrenChanged() { }

    /// <summary>Called when the object may have moved.</summary>
    /// <remarks>World values of the object and its children are calculated again when they are needed.</remarks>
    protected void MarkMoved()
    {
        HasChanged = true;
        Version++;
        _isStale = _isInverseStale = true;
        Guard.Raise(Moved);
        for (int i = 0; i < _children.Count; i++) _children[i].MarkMoved();
    }

    /// <summary>Stored in a separate object to save memory, because few transforms need the inverse matrix.</summary>
    private sealed class Inverse
    {
        public Matrix4x4 ToLocal;
    }

    private void Refresh()
    {
        if (!_isStale) return;
        ThrowIfGone();
        _isStale = false;
        var (translation, orientation, size) = (GetLocalPosition(), _rotation, _scale);
        if (_visualOffsets is not null)
        {
            translation += GetVisualOffset(OffsetKind.Position);
            orientation *= Maths.FromEuler(GetVisualOffset(OffsetKind.Rotation));
            size += GetVisualOffset(OffsetKind.Scale);
        }
        CalculateMatrix(translation, orientation, size, out _toWorld);
        _worldRotation = Parent is null ? orientation : Parent._worldRotation * orientation;
    }

    private void CalculateMatrix(Vector3 translation, Quaternion orientation, Vector3 size, out Matrix4x4 matrix)
    {
        matrix = Matrix4x4.CreateFromQuaternion(orientation);
        matrix.M11 *= size.X; matrix.M12 *= size.X; matrix.M13 *= size.X;
        matrix.M21 *= size.Y; matrix.M22 *= size.Y; matrix.M23 *= size.Y;
        matrix.M31 *= size.Z; matrix.M32 *= size.Z; matrix.M33 *= size.Z;
        matrix.Translation = translation;
        if (Parent is not null) matrix *= Parent.LocalToWorld;
    }
}
