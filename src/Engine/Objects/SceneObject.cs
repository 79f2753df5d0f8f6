using System.Reflection;

namespace Engine;

/// <summary>
/// An object in a scene: a name, a position in the hierarchy, and components that define what the object does.
/// </summary>
public sealed class SceneObject : EngineObject
{
    private readonly List<Component> _components = new(2);  // the first one is the transform
    private Scene? _scene;
    private bool _isEnding;
    private bool? _isInUI;                                  // cached value; null if it has to be determined again

    internal SceneObject(string name, Transform transform, bool isTemplate)
    {
        Name = name;
        IsTemplate = isTemplate;
        Transform = transform;
        transform.Join(this);
        _components.Add(transform);
    }

    public Transform Transform { get; }
    public bool ActiveSelf { get; private set; } = true;
    public bool ActiveInHierarchy { get; private set; }
    /// <summary>The unscaled time at which <see cref="ActiveInHierarchy"/> last became true.</summary>
    internal double ActivationTime { get; private set; }
    /// <summary>True if the object and its children never move, so that their shadows are drawn only once.</summary>
    public bool IsStatic { get; set; }
    public int Layer
    {
        get;
        set
        {
            if (value is < 0 or >= 32)
            {
                throw new ArgumentOutOfRangeException(
                    nameof(value),
                    $"Layer {value} is not between 0 and 31. {nameof(Layers)} returns -1 for an unknown name.");
            }
            field = value;
            InvalidateIsInUI();
        }
    }

    /// <summary>The scene that contains this object.</summary>
    /// <remarks>Null for templates. All objects that are kept across scenes belong to one separate scene.</remarks>
    public Scene? Scene => _scene;
    /// <summary>True for objects that only serve to be copied, and while the loader creates an object.</summary>
    /// <remarks>Templates never wake.</remarks>
    public bool IsTemplate { get; private set; }

    internal IReadOnlyList<Component> Components => _components;
    internal bool IsKeptOutOfCopies { get; private set; }
    /// <summary>
    /// True if a component of this object has a callback for contacts or triggers. Physics ignores contacts between two
    /// objects without such a callback.
    /// </summary>
    internal bool HandlesContacts { get; private set; }
    /// <summary>True if a component of this object overrides <c>OnTriggerStayed</c>.</summary>
    internal bool HandlesStays { get; private set; }
    /// <summary>False if this object has never had a <see cref="Rigidbody"/>.</summary>
    /// <remarks>Colliders search all of their parents for one each time they move.</remarks>
    internal bool MayHaveRigidbody { get; private set; }

    // ---- Time ----

    /// <summary>True if the object keeps running while the game is paused.</summary>
    internal bool UsesUnscaledTime => IsAlwaysUnscaled || IsInUI && _scene is not { PausesUI: true };

    /// <summary>
    /// Makes the object use unscaled time even if it is not part of the UI. Its children are not affected: see
    /// <see cref="UnscaledTimeAttribute"/>.
    /// </summary>
    public bool IsAlwaysUnscaled { get; set; }

    internal bool IsInUI => _isInUI ??= Transform.Parent is { Object.IsInUI: true } || IsPartOfUI();

    /// <summary>
    /// Returns whether the canvas of this object is part of the UI. Without a canvas, the layer of the object decides.
    /// </summary>
    /// <remarks>
    /// Not every canvas is part of the UI: some are in the world, or contain a minigame that the UI covers.
    /// </remarks>
    private bool IsPartOfUI()
    {
        var canvas = Transform is LayoutRect ? InParents<Canvas>()?.Root : null;
        int layer = (canvas?.Object ?? this).Layer;
        return canvas?.Mode switch
        {
            RenderMode.ScreenOverlay => true,
            RenderMode.ScreenCamera => layer != Layers.Default,
            _ => Layers.UIMask.Has(layer)
        };
    }

    /// <summary>Called when the parent, the layer or the canvas of this object has changed.</summary>
    /// <remarks>Also invalidates the cached values of the children.</remarks>
    internal void InvalidateIsInUI()
    {
        // If this value is already invalid, those of the children are, too, because they depend on it.
        if (_isInUI is null) return;
        _isInUI = null;
        for (int i = 0; i < Transform.ChildCount; i++) Transform.Child(i).Object.InvalidateIsInUI();
    }

    // ---- Components ----

    public T Add<T>() where T : Component, new() => (T)Add(new T());

    /// <summary>Adds a component by the name that its type has in content files.</summary>
    public Component Add(string registeredType) => Add((Component)KnownTypes.Create(registeredType, typeof(Component)));

    public Component Add(Type type) => Add((Component)Activator.CreateInstance(type)!);

    private Component Add(Component component)
    {
        Attach(component);
        Guard.Run(component.OnFieldsRestored, component);
        if (ActiveInHierarchy) component.Wake();
        return component;
    }

    /// <summary>
    /// Adds a component without waking it, so that the loader and the copier can set its fields first.
    /// </summary>
    internal void Attach(Component component)
    {
        ThrowIfGone();
        component.Join(this);
        _components.Add(component);
        HandlesContacts |= component.Kind.HandlesContacts;
        HandlesStays |= component.Kind.HandlesStays;
        MayHaveRigidbody |= component is Rigidbody;
        IsAlwaysUnscaled |= component.Kind.IsAlwaysUnscaled;
    }

    /// <summary>Returns a component of this type. Throws an exception if the object has none.</summary>
    public T Need<T>() where T : class => Get<T>() ?? throw new MissingComponentException(this, typeof(T));

    public T? Get<T>() where T : class
    {
        for (int i = 0; i < _components.Count; i++)
            if (_components[i] is T found && !_components[i].IsGone) return found;
        return null;
    }

    public Component? Get(Type type)
    {
        for (int i = 0; i < _components.Count; i++)
            if (type.IsInstanceOfType(_components[i]) && !_components[i].IsGone) return _components[i];
        return null;
    }

    public bool TryGet<T>([System.Diagnostics.CodeAnalysis.NotNullWhen(true)] out T? found) where T : class =>
        (found = Get<T>()) is not null;

    public T[] GetAll<T>() where T : class
    {
        var all = new List<T>();
        GetAll(all);
        return [.. all];
    }

    /// <summary>Appends all components of the type <typeparamref name="T"/> to a list.</summary>
    /// <remarks>Reuse the list to avoid allocations.</remarks>
    public void GetAll<T>(List<T> into) where T : class
    {
        for (int i = 0; i < _components.Count; i++)
            if (_components[i] is T found && !_components[i].IsGone) into.Add(found);
    }

    /// <summary>Searches this object first, then its children in their order, depth first.</summary>
    public T? InChildren<T>(bool inactive = false) where T : class
    {
        if (!inactive && !ActiveInHierarchy && !IsTemplate) return null;
        if (Get<T>() is { } own) return own;
        for (int i = 0; i < Transform.ChildCount; i++)
        {
            var child = Transform.Child(i).Object;
            if ((inactive || child.ActiveSelf) && child.InChildren<T>(inactive) is { } found) return found;
        }
        return null;
    }

    public T[] AllInChildren<T>(bool inactive = false) where T : class
    {
        var all = new List<T>();
        AllInChildren(all, inactive);
        return [.. all];
    }

    public void AllInChildren<T>(List<T> into, bool inactive = false) where T : class
    {
        if (!inactive && !ActiveInHierarchy && !IsTemplate) return;
        GetAll(into);
        for (int i = 0; i < Transform.ChildCount; i++)
        {
            var child = Transform.Child(i).Object;
            if (inactive || child.ActiveSelf) child.AllInChildren(into, inactive);
        }
    }

    /// <summary>Searches this object first, then its parents.</summary>
    public T? InParents<T>() where T : class
    {
        for (var t = Transform; t is not null; t = t.Parent)
            if (t.Object.Get<T>() is { } found) return found;
        return null;
    }

    /// <summary>
    /// Calls a method by its name, for callbacks from the platform, such as the result of a permission request. Unknown
    /// names are ignored.
    /// </summary>
    /// <remarks>
    /// Calls only the first component that has the method. If the method has a parameter, the argument is passed to it.
    /// </remarks>
    public void Send(string method, string? argument = null)
    {
        if (!FrameLoop.IsMainThread)
        {
            FrameLoop.Post(() => Send(method, argument));
            return;
        }
        foreach (var component in _components.ToArray())
        {
            if (FindMethod(component.GetType(), method) is not { } found) continue;
            Guard.Run(() => found.Invoke(component, found.GetParameters().Length == 0 ? null : [argument]), component);
            return;
        }

        static MethodInfo? FindMethod(Type type, string name)
        {
            for (var t = type; t != typeof(Component); t = t.BaseType!)
                foreach (var method in t.GetMethods(Members.Own))
                    if (method.Name == name && TakesText(method.GetParameters())) return method;
            return null;
        }

        static bool TakesText(ParameterInfo[] parameters) =>
            parameters.Length == 0 || parameters is [{ ParameterType: var type }] && type == typeof(string);
    }

    // ---- Lifecycle ----

    public void SetActive(bool on)
    {
        ThrowIfGone();
        if (ActiveSelf == on) return;
        ActiveSelf = on;
        if (!IsTemplate) UpdateActiveState(Transform.Parent?.Object.ActiveInHierarchy ?? true);
    }

    /// <summary>
    /// Removes the object from its parent and its scene, so that it stays when the scene is unloaded.
    /// </summary>
    public void KeepAcrossScenes()
    {
        Transform.SetParent(null, true);
        MoveTo(Scene.Persistent);
    }

    /// <summary>Leaves this object out when its parent is copied.</summary>
    /// <remarks>
    /// Call this for an object that a component creates for itself, such as a marker. The copy of the component creates
    /// its own.
    /// </remarks>
    public SceneObject KeepOutOfCopies()
    {
        IsKeptOutOfCopies = true;
        return this;
    }

    internal void MoveTo(Scene? to)
    {
        if (Transform.Parent is null)
        {
            _scene?.RootList.Remove(this);
            to?.RootList.Add(this);
        }
        SetScene(to);
    }

    internal void SetScene(Scene? to)
    {
        _scene = to;
        for (int i = 0; i < Transform.ChildCount; i++) Transform.Child(i).Object.SetScene(to);
    }

    /// <summary>
    /// Updates <see cref="ActiveInHierarchy"/> after a change of the object or of its parent, and wakes, enables or
    /// disables the components.
    /// </summary>
    internal void UpdateActiveState(bool parentIsActive)
    {
        if (SetActiveInHierarchy(parentIsActive)) Apply();
    }

    /// <summary>
    /// Updates the whole tree before the first component wakes, since its callbacks may search for active objects.
    /// </summary>
    internal bool SetActiveInHierarchy(bool parentIsActive)
    {
        bool active = parentIsActive && ActiveSelf && !_isEnding;
        if (active == ActiveInHierarchy) return false;
        ActiveInHierarchy = active;
        if (active) ActivationTime = Clock.UnscaledTime;
        for (int i = 0; i < Transform.ChildCount; i++) Transform.Child(i).Object.SetActiveInHierarchy(active);
        return true;
    }

    /// <summary>
    /// Wakes or deactivates the components of this object and of its children. Ends early if a callback activates or
    /// deactivates this object.
    /// </summary>
    internal void Apply()
    {
        bool active = ActiveInHierarchy;
        // Callbacks can add and remove components and children. So the index only increases if the current entry is
        // still in its place. A component may be called twice, which does no harm.
        for (int i = 0; i < _components.Count && ActiveInHierarchy == active;)
        {
            var component = _components[i];
            if (active) component.Wake();
            else component.Deactivate();
            if (i < _components.Count && ReferenceEquals(_components[i], component)) i++;
        }
        for (int i = 0; i < Transform.ChildCount && ActiveInHierarchy == active;)
        {
            var child = Transform.Child(i);
            if (child.Object.ActiveInHierarchy == active) child.Object.Apply();
            if (i < Transform.ChildCount && ReferenceEquals(Transform.Child(i), child)) i++;
        }
    }

    /// <summary>Sets the flag without any callbacks, while the object is being built.</summary>
    internal void SetActiveFlag(bool on) => ActiveSelf = on;

    internal void SetIsTemplate(bool isTemplate)
    {
        if (IsTemplate == isTemplate) return;
        IsTemplate = isTemplate;
        for (int i = 0; i < Transform.ChildCount; i++) Transform.Child(i).Object.SetIsTemplate(isTemplate);
    }

    internal override void End()
    {
        if (_isEnding) return;                              // OnDisabled or OnDestroyed may call this method again
        _isEnding = true;
        // Call OnDisabled of all components before the first component is destroyed, so that these methods can still
        // use the other components.
        UpdateActiveState(false);
        EndTree();
        Transform.LeaveParent();
        _scene?.RemoveRoot(this);
        ReleaseParts();
    }

    /// <summary>
    /// Removes the references from this object, and from all objects below it, to their components and children.
    /// </summary>
    /// <remarks>
    /// Otherwise a single reference to a destroyed object, such as the last object that was touched, would keep the
    /// whole tree in memory.
    /// </remarks>
    internal void ReleaseParts()
    {
        for (int i = 0; i < Transform.ChildCount; i++) Transform.Child(i).Object.ReleaseParts();
        Transform.ForgetChildren();
        _components.Clear();
    }

    private void EndTree()
    {
        _isEnding = true;
        for (int i = 1; i < _components.Count;)
        {
            var component = _components[i];
            component.End();
            if (i < _components.Count && ReferenceEquals(_components[i], component)) i++;
        }
        for (int i = 0; i < Transform.ChildCount;)
        {
            var child = Transform.Child(i);
            child.Object.EndTree();
            if (i < Transform.ChildCount && ReferenceEquals(Transform.Child(i), child)) i++;
        }
        Transform.End();
        IsGone = true;
    }

    internal void RemoveComponent(Component component) => _components.Remove(component);
}
