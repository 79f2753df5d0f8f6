using System.Reflection;

namespace Engine;

/// <summary>A thing in a scene: a name, a place in the tree, and components that make it what it is.</summary>
public sealed class SceneObject : EngineObject
{
    private readonly List<Component> components = new(2);
    private Scene? scene;
    private bool isEnding;
    private bool? isOnScreen;                               // unknown until somebody asks

    public Transform Transform { get; }
    public bool ActiveSelf { get; private set; } = true;
    public bool ActiveInHierarchy { get; private set; }
    public bool IsStatic { get; set; }
    public int Layer
    {
        get;
        set
        {
            field = value is >= 0 and < 32 ? value : throw new ArgumentOutOfRangeException(nameof(value), $"there is no layer {value}, but 0 to 31; a name that {nameof(Layers)} does not know has -1");
            InvalidateIsOnScreen();
        }
    }

    /// <summary>The scene it stands in, which for what is kept across scenes is one of its own; none for a template.</summary>
    public Scene? Scene => scene;
    /// <summary>Made by the loader or kept for copying: never wakes.</summary>
    public bool IsTemplate { get; private set; }

    internal IReadOnlyList<Component> Components => components;
    internal bool IsKeptOutOfCopies { get; private set; }
    /// <summary>Some component has a step that tells of contacts or triggers. The physics spares itself the search for all others.</summary>
    internal bool HandlesContacts { get; private set; }

    internal SceneObject(string name, Transform transform, bool isTemplate)
    {
        Name = name;
        IsTemplate = isTemplate;
        Transform = transform;
        transform.Join(this);
        components.Add(transform);
    }

    // ---- Whose time it lives on ----

    /// <summary>It goes on while the world stands still.</summary>
    internal bool UsesUnscaledTime => IsAlwaysUnscaled || IsOnScreen;

    /// <summary>It does so wherever it stands. What hangs below it goes by itself: see <see cref="UnscaledTimeAttribute"/>.</summary>
    public bool IsAlwaysUnscaled { get; set; }

    private bool IsOnScreen => isOnScreen ??= Transform.Parent is { Object.IsOnScreen: true } || LiesOnScreen();

    /// <summary>What lies on a canvas is where that is shown: with the screens, in the world, or below the screens as a game that is played on it.</summary>
    private bool LiesOnScreen()
    {
        var sheet = Transform is LayoutRect ? InParents<Canvas>()?.Root : null;
        int layer = (sheet?.Object ?? this).Layer;
        return sheet?.Mode switch
        {
            RenderMode.ScreenOverlay => true,
            RenderMode.ScreenCamera => layer != Layers.Default,
            _ => Layers.UIMask.Has(layer)
        };
    }

    /// <summary>It has come to lie elsewhere, and all below it.</summary>
    internal void InvalidateIsOnScreen()
    {
        if (isOnScreen is null) return;                     // then nobody has asked those below it, either
        isOnScreen = null;
        for (int i = 0; i < Transform.ChildCount; i++) Transform.Child(i).Object.InvalidateIsOnScreen();
    }

    // ---- Components ----

    public T Add<T>() where T : Component, new() => (T)Add(new T());

    /// <summary>By the name under which content knows the type.</summary>
    public Component Add(string registeredType) => Add((Component)KnownTypes.Create(registeredType, typeof(Component)));

    public Component Add(Type type) => Add((Component)Activator.CreateInstance(type)!);

    private Component Add(Component component)
    {
        Attach(component);
        Guard.Run(component.OnFieldsRestored, component);
        if (ActiveInHierarchy) component.Wake();
        return component;
    }

    /// <summary>Adds without waking: the loader and the copier fill the fields first.</summary>
    internal void Attach(Component component)
    {
        ThrowIfGone();
        component.Join(this);
        components.Add(component);
        HandlesContacts |= component.Kind.HandlesContacts;
        IsAlwaysUnscaled |= component.Kind.IsAlwaysUnscaled;
    }

    /// <summary>For what cannot go on without it.</summary>
    public T Need<T>() where T : class => Get<T>() ?? throw new MissingComponentException(this, typeof(T));

    public T? Get<T>() where T : class
    {
        for (int i = 0; i < components.Count; i++)
            if (components[i] is T found && !components[i].IsGone) return found;
        return null;
    }

    public Component? Get(Type type)
    {
        for (int i = 0; i < components.Count; i++)
            if (type.IsInstanceOfType(components[i]) && !components[i].IsGone) return components[i];
        return null;
    }

    public bool TryGet<T>([System.Diagnostics.CodeAnalysis.NotNullWhen(true)] out T? found) where T : class => (found = Get<T>()) is not null;

    public T[] GetAll<T>() where T : class
    {
        var all = new List<T>();
        GetAll(all);
        return [.. all];
    }

    /// <summary>Appends to a list that the caller keeps.</summary>
    public void GetAll<T>(List<T> into) where T : class
    {
        for (int i = 0; i < components.Count; i++)
            if (components[i] is T found && !components[i].IsGone) into.Add(found);
    }

    /// <summary>Itself first, then its children in order, each with all below it before the next.</summary>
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

    /// <summary>Itself first, then upwards.</summary>
    public T? InParents<T>() where T : class
    {
        for (var t = Transform; t is not null; t = t.Parent)
            if (t.Object.Get<T>() is { } found) return found;
        return null;
    }

    /// <summary>
    /// Calls a method by its name, as messages from outside and authored clips do: the first component that has one, with the text if
    /// it takes one. Unknown names are ignored.
    /// </summary>
    public void Send(string method, string? argument = null)
    {
        if (!FrameLoop.IsMainThread)
        {
            FrameLoop.Post(() => Send(method, argument));
            return;
        }
        foreach (var component in components.ToArray())
        {
            if (FindMethod(component.GetType(), method) is not { } found) continue;
            Guard.Run(() => found.Invoke(component, found.GetParameters().Length == 0 ? null : [argument]), component);
            return;
        }

        static MethodInfo? FindMethod(Type type, string name)
        {
            for (var t = type; t != typeof(Component); t = t.BaseType!)
                foreach (var method in t.GetMethods(BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly))
                    if (method.Name == name && TakesText(method.GetParameters())) return method;
            return null;
        }

        static bool TakesText(ParameterInfo[] parameters) => parameters.Length == 0 || parameters is [{ ParameterType: var type }] && type == typeof(string);
    }

    // ---- Life ----

    public void SetActive(bool on)
    {
        ThrowIfGone();
        if (ActiveSelf == on) return;
        ActiveSelf = on;
        if (!IsTemplate) UpdateActiveState(Transform.Parent?.Object.ActiveInHierarchy ?? true);
    }

    /// <summary>Lifts it out of its scene and its parent: it stays when the scene goes.</summary>
    public void KeepAcrossScenes()
    {
        Transform.SetParent(null, true);
        MoveTo(Scene.Persistent);
    }

    /// <summary>
    /// For what a component makes for itself, such as a mark or a container. A copy of what it hangs on comes without it: there the copied component
    /// makes its own.
    /// </summary>
    public SceneObject KeepOutOfCopies()
    {
        IsKeptOutOfCopies = true;
        return this;
    }

    internal void MoveTo(Scene? to)
    {
        if (Transform.Parent is null)
        {
            scene?.RootList.Remove(this);
            to?.RootList.Add(this);
        }
        SetScene(to);
    }

    internal void SetScene(Scene? to)
    {
        scene = to;
        for (int i = 0; i < Transform.ChildCount; i++) Transform.Child(i).Object.SetScene(to);
    }

    /// <summary>Takes over what its own flag and its parent's state make of it, and wakes, enables or disables its components.</summary>
    internal void UpdateActiveState(bool parentIsActive)
    {
        if (SetActiveInHierarchy(parentIsActive)) Apply();
    }

    /// <summary>The whole tree knows that it is active before the first of its components wakes and looks around.</summary>
    internal bool SetActiveInHierarchy(bool parentIsActive)
    {
        bool active = parentIsActive && ActiveSelf && !isEnding;
        if (active == ActiveInHierarchy) return false;
        ActiveInHierarchy = active;
        for (int i = 0; i < Transform.ChildCount; i++) Transform.Child(i).Object.SetActiveInHierarchy(active);
        return true;
    }

    /// <remarks>
    /// Steps may add, remove, deactivate and destroy. Who is done already takes no harm from a second call, so the walk goes on only from
    /// somebody who still stands in his place; and it stops when a step has decided otherwise about this object.
    /// </remarks>
    internal void Apply()
    {
        bool active = ActiveInHierarchy;
        for (int i = 0; i < components.Count && ActiveInHierarchy == active;)
        {
            var component = components[i];
            if (active) component.Wake();
            else component.Deactivate();
            if (i < components.Count && ReferenceEquals(components[i], component)) i++;
        }
        for (int i = 0; i < Transform.ChildCount && ActiveInHierarchy == active;)
        {
            var child = Transform.Child(i);
            if (child.Object.ActiveInHierarchy == active) child.Object.Apply();
            if (i < Transform.ChildCount && ReferenceEquals(Transform.Child(i), child)) i++;
        }
    }

    /// <summary>For objects that are being built: nothing follows from it yet.</summary>
    internal void SetActiveFlag(bool on) => ActiveSelf = on;

    internal void SetIsTemplate(bool isTemplate)
    {
        if (IsTemplate == isTemplate) return;
        IsTemplate = isTemplate;
        for (int i = 0; i < Transform.ChildCount; i++) Transform.Child(i).Object.SetIsTemplate(isTemplate);
    }

    internal override void End()
    {
        if (isEnding) return;                               // one of its last steps destroys it once more
        isEnding = true;
        // Disabled steps of the whole tree come before the destroyed ones, so that neighbours can still be told.
        UpdateActiveState(false);
        EndTree();
        Transform.LeaveParent();
        scene?.RemoveRoot(this);
        ReleaseParts();
    }

    /// <summary>Somebody may hold on to one part for long, such as the last thing that a finger touched: it must not keep the whole tree in memory.</summary>
    internal void ReleaseParts()
    {
        for (int i = 0; i < Transform.ChildCount; i++) Transform.Child(i).Object.ReleaseParts();
        Transform.ForgetChildren();
        components.Clear();
    }

    private void EndTree()
    {
        isEnding = true;
        for (int i = 1; i < components.Count;)
        {
            var component = components[i];
            component.End();
            if (i < components.Count && ReferenceEquals(components[i], component)) i++;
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

    internal void RemoveComponent(Component component) => components.Remove(component);
}
