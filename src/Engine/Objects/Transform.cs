namespace Engine;

/// <summary>
/// Place, turn and size of an object in its parent, and its place in the tree. World values are worked out when somebody asks, and kept
/// until something above changes.
/// </summary>
public class Transform : Component
{
    private static readonly List<Transform> none = [];

    private List<Transform> children = none;                // most have none, and there are many
    private Vector3 position, scale = Vector3.One;
    private Quaternion rotation = Quaternion.Identity;
    private Matrix4x4 toWorld;
    private Inverse? inverse;
    private Quaternion worldRotation = Quaternion.Identity;
    private Vector3[]? away;                                // visual offsets, indexed by OffsetKind; null if there are none
    private bool isStale = true, isInverseStale = true;

    // ---- Place ----

    [Authored] public Vector3 LocalPosition
    {
        get => GetLocalPosition();
        set
        {
            if (GetLocalPosition() == value && !isStale) return;
            SetLocalPosition(value);
            MarkMoved();
        }
    }

    public Quaternion LocalRotation
    {
        get => rotation;
        set
        {
            rotation = value;
            MarkMoved();
        }
    }

    /// <summary>Degrees; see <see cref="Maths.FromEuler(Vector3)"/>.</summary>
    [Authored] public Vector3 LocalEuler
    {
        get => rotation.ToEuler();
        set => LocalRotation = Maths.FromEuler(value);
    }

    [Authored] public Vector3 LocalScale
    {
        get => scale;
        set
        {
            scale = value;
            MarkMoved();
        }
    }

    public Vector3 Position
    {
        get => away is null ? LocalToWorld.Translation : LocalToWorldWithoutOffset.Translation;
        set => LocalPosition = Parent is null ? value : Parent.ToLocal(value);
    }

    public Quaternion Rotation
    {
        get => away is null ? VisualRotation : Parent is null ? rotation : Parent.VisualRotation * rotation;
        set => LocalRotation = Parent is null ? value : Quaternion.Normalize(Quaternion.Inverse(Parent.VisualRotation) * value);
    }

    /// <summary>Where it is drawn: while it swings, away from where it rests.</summary>
    public Vector3 VisualPosition => LocalToWorld.Translation;
    public Quaternion VisualRotation
    {
        get
        {
            Refresh();
            return worldRotation;
        }
    }

    public Vector3 Euler
    {
        get => Rotation.ToEuler();
        set => Rotation = Maths.FromEuler(value);
    }

    internal bool HasVisualOffset => away is not null;
    internal Vector3 GetVisualOffset(OffsetKind what) => away?[(int)what] ?? default;

    /// <summary>
    /// Sets how far from its position the object is drawn and touched, together with its children. Code that reads or writes the position is not affected.
    /// </summary>
    internal void SetVisualOffset(OffsetKind what, Vector3 by)
    {
        if (GetVisualOffset(what) == by) return;
        (away ??= new Vector3[3])[(int)what] = by;
        if (by == default && Array.TrueForAll(away, static part => part == default)) away = null;
        MarkMoved();
    }

    /// <summary>The sizes along its own axes, as far as turned parents of uneven size have one.</summary>
    public Vector3 WorldScale
    {
        get
        {
            var m = LocalToWorld;
            var turnedBack = m * Matrix4x4.CreateFromQuaternion(Quaternion.Conjugate(worldRotation));
            return new Vector3(turnedBack.M11, turnedBack.M22, turnedBack.M33);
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
            return ref toWorld;
        }
    }

    public ref readonly Matrix4x4 WorldToLocal
    {
        get
        {
            Refresh();
            inverse ??= new();
            if (isInverseStale && !Matrix4x4.Invert(toWorld, out inverse.ToLocal)) inverse.ToLocal = default;      // flattened to nothing: everything lies at its origin
            isInverseStale = false;
            return ref inverse.ToLocal;
        }
    }

    /// <summary>As <see cref="LocalToWorld"/>, without a swing of its own.</summary>
    internal Matrix4x4 LocalToWorldWithoutOffset
    {
        get
        {
            if (away is null) return LocalToWorld;
            LayInWorld(GetLocalPosition(), rotation, scale, out var place);
            return place;
        }
    }

    /// <summary>Set by every change of its place in the world; whoever watches it clears it.</summary>
    public bool HasChanged { get; set; } = true;

    /// <summary>Counts the changes of its place in the world: for watchers that must not clear the shared flag.</summary>
    public int Version { get; private set; }

    /// <summary>Raised within each call that changes its place in the world: for those who keep a list of what has moved.</summary>
    internal event Action? Moved;

    public Vector3 ToWorld(Vector3 point) => Vector3.Transform(point, LocalToWorld);
    public Vector3 ToLocal(Vector3 point) => Vector3.Transform(point, WorldToLocal);
    public Vector3 DirectionToWorld(Vector3 direction) => Vector3.Transform(direction, VisualRotation);
    public Vector3 DirectionToLocal(Vector3 direction) => Vector3.Transform(direction, Quaternion.Conjugate(VisualRotation));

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

    /// <summary>Turns about an own axis, or about one of the world.</summary>
    public void Rotate(Vector3 axis, float degrees, bool own = true)
    {
        if (own) LocalRotation = Quaternion.Normalize(rotation * Maths.Rotation(degrees, axis));
        else Rotation = Quaternion.Normalize(Maths.Rotation(degrees, axis) * Rotation);
    }

    // ---- Tree ----

    public Transform? Parent { get; private set; }
    public int ChildCount => children.Count;
    public Transform Child(int index) => children[index];
    public Transform Root => Parent?.Root ?? this;

    /// <summary>The children now: to walk over while they change, take a copy of the list.</summary>
    public IReadOnlyList<Transform> Children => children;

    /// <summary>Without a parent it stands at the top level of its own scene.</summary>
    public void SetParent(Transform? parent, bool keepWorld = true)
    {
        ThrowIfGone();
        parent?.ThrowIfGone();
        if (ReferenceEquals(parent, Parent)) return;
        if (parent is not null && parent.IsChildOf(this)) throw new InvalidOperationException($"\"{Name}\" cannot hang below itself");
        var swinging = away;
        if (swinging is not null)
        {
            away = null;                                    // it comes to rest where it would have
            MarkMoved();
        }
        var (place, turn, size) = keepWorld ? (Position, Rotation, WorldScale) : default;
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
            var inParent = parent?.WorldScale ?? Vector3.One;
            scale = new Vector3(Part(size.X, inParent.X), Part(size.Y, inParent.Y), Part(size.Z, inParent.Z));
            Position = place;
            Rotation = turn;
        }
        away = swinging;
        MarkMoved();
        parent?.OnChildrenChanged();
        OnParentChanged();
        Object.InvalidateIsOnScreen();
        Object.UpdateActiveState(parent?.Object.ActiveInHierarchy ?? !Object.IsTemplate);

        static float Part(float whole, float of) => of == 0 ? whole : whole / of;
    }

    public bool IsChildOf(Transform other)
    {
        for (var t = this; t is not null; t = t.Parent)
            if (ReferenceEquals(t, other)) return true;
        return false;
    }

    /// <summary>In the order of the tree, in which widgets lie over each other.</summary>
    internal bool ComesAfter(Transform other)
    {
        for (var mine = this; mine.Parent is { } shared; mine = shared)
            for (var its = other; its is not null; its = its.Parent)
                if (ReferenceEquals(its.Parent, shared)) return mine.SiblingIndex > its.SiblingIndex;
        return false;
    }

    public int SiblingIndex
    {
        get => Parent is not null ? Parent.children.IndexOf(this) : Object.Scene?.RootList.IndexOf(Object) ?? 0;
        set
        {
            if (Parent is not null) Reorder(Parent.children, this, value);
            else if (Object.Scene is { } scene) Reorder(scene.RootList, Object, value);
            Parent?.OnChildrenChanged();

            static void Reorder<T>(List<T> siblings, T moved, int to)
            {
                siblings.Remove(moved);
                siblings.Insert(Math.Clamp(to, 0, siblings.Count), moved);
            }
        }
    }

    /// <summary>A child by its name, or one farther down by a path such as "Shelf/Vase". Inactive ones count, too.</summary>
    public Transform? Find(string nameOrPath)
    {
        int slash = nameOrPath.IndexOf('/');
        var name = slash < 0 ? nameOrPath.AsSpan() : nameOrPath.AsSpan(0, slash);
        foreach (var child in children)
            if (name.SequenceEqual(child.Object.Name) && (slash < 0 ? child : child.Find(nameOrPath[(slash + 1)..])) is { } found) return found;
        return null;
    }

    /// <summary>Each as <see cref="Find"/> takes it.</summary>
    internal IEnumerable<string> PathsBelow() => Children.SelectMany(static child => child.PathsBelow().Select(path => $"{child.Name}/{path}").Prepend(child.Name));

    /// <summary>The first one of that name anywhere below, depth first.</summary>
    public Transform? FindBelow(string name)
    {
        foreach (var child in children)
            if ((child.Object.Name == name ? child : child.FindBelow(name)) is { } found) return found;
        return null;
    }

    /// <summary>Hangs a new object below one that is being built, without any of the steps.</summary>
    internal void AttachDuringBuild(Transform parent)
    {
        Parent = parent;
        parent.AddChild(this);
    }

    private void AddChild(Transform child)
    {
        if (children == none) children = new(2);
        children.Add(child);
    }

    /// <summary>The same place in its parent as another one.</summary>
    internal virtual void CopyLocalFrom(Transform other) => (position, rotation, scale) = (other.position, other.rotation, other.scale);

    internal override void End()
    {
        base.End();
        isStale = isInverseStale = true;                    // the next question for its place meets an error
    }

    internal void LeaveParent()
    {
        Parent?.children.Remove(this);
        Parent?.OnChildrenChanged();
    }

    internal void ForgetChildren() => children = none;

    // ---- For rectangles, whose place follows from their parent's size ----

    protected virtual Vector3 GetLocalPosition() => position;
    protected virtual void SetLocalPosition(Vector3 value) => position = value;
    protected virtual void OnParentChanged() { }
    protected virtual void OnChildrenChanged() { }

    /// <summary>Its place may have changed: everything below works its world values out anew.</summary>
    protected void MarkMoved()
    {
        HasChanged = true;
        Version++;
        isStale = isInverseStale = true;
        Guard.Raise(Moved);
        for (int i = 0; i < children.Count; i++) children[i].MarkMoved();
    }

    /// <summary>Apart, since few are ever asked for it.</summary>
    private sealed class Inverse
    {
        public Matrix4x4 ToLocal;
    }

    private void Refresh()
    {
        if (!isStale) return;
        ThrowIfGone();
        isStale = false;
        var (at, turn, size) = (GetLocalPosition(), rotation, scale);
        if (away is not null) (at, turn, size) = (at + GetVisualOffset(OffsetKind.Position), turn * Maths.FromEuler(GetVisualOffset(OffsetKind.Rotation)), size + GetVisualOffset(OffsetKind.Scale));
        LayInWorld(at, turn, size, out toWorld);
        worldRotation = Parent is null ? turn : Parent.worldRotation * turn;
    }

    private void LayInWorld(Vector3 at, Quaternion turn, Vector3 size, out Matrix4x4 place)
    {
        place = Matrix4x4.CreateFromQuaternion(turn);
        place.M11 *= size.X; place.M12 *= size.X; place.M13 *= size.X;
        place.M21 *= size.Y; place.M22 *= size.Y; place.M23 *= size.Y;
        place.M31 *= size.Z; place.M32 *= size.Z; place.M33 *= size.Z;
        place.Translation = at;
        if (Parent is not null) place *= Parent.LocalToWorld;
    }
}
