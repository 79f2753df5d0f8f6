using System.Reflection;

namespace Engine;

/// <summary>A thing in a scene: a name, a place in the tree, and components that make it what it is.</summary>
public sealed class SceneObject : EngineObject
{
    private readonly List<Component> components = [];
    private Scene? scene;

    public Transform Transform { get; }
    public bool ActiveSelf { get; private set; } = true;
    public bool ActiveInHierarchy { get; private set; }
    public bool IsStatic { get; set; }
    public int Layer { get; set; }

    /// <summary>The scene it stands in; none for a template and for what was kept across scenes.</summary>
    public Scene? Scene => scene;
    /// <summary>Made by the loader or kept for copying: never wakes.</summary>
    public bool IsTemplate { get; private set; }

    internal IReadOnlyList<Component> Components => components;
    /// <summary>Some component has a step that tells of contacts or triggers. The physics spares itself the search for all others.</summary>
    internal bool HearsMeetings { get; private set; }

    internal SceneObject(string name, Transform transform, bool isTemplate)
    {
        Name = name;
        IsTemplate = isTemplate;
        Transform = transform;
        transform.Join(this);
        components.Add(transform);
    }

    // ---- Components ----

    public T Add<T>() where T : Component, new() => (T)Add(new T());

    /// <summary>By the name under which content knows the type.</summary>
    public Component Add(string registeredType) => Add((Component)KnownTypes.Create(registeredType, typeof(Component)));

    public Component Add(Type type) => Add((Component)Activator.CreateInstance(type)!);

    private Component Add(Component component)
    {
        Attach(component);
        component.OnFieldsRestored();
        if (ActiveInHierarchy) component.Wake();
        return component;
    }

    /// <summary>Adds without waking: the loader and the copier fill the fields first.</summary>
    internal void Attach(Component component)
    {
        ThrowIfGone();
        component.Join(this);
        components.Add(component);
        HearsMeetings |= component.Kind.HasMeetings;
    }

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
        foreach (var component in components.ToArray())
        {
            var found = component.GetType().GetMethods(BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic)
                .FirstOrDefault(m => m.Name == method && m.DeclaringType!.IsSubclassOf(typeof(Component)) && TakesText(m.GetParameters()));
            if (found is null) continue;
            Guard.Run(() => found.Invoke(component, found.GetParameters().Length == 0 ? null : [argument]), component);
            return;
        }

        static bool TakesText(ParameterInfo[] parameters) => parameters.Length == 0 || parameters is [{ ParameterType: var type }] && type == typeof(string);
    }

    // ---- Life ----

    public void SetActive(bool on)
    {
        ThrowIfGone();
        if (ActiveSelf == on) return;
        ActiveSelf = on;
        if (!IsTemplate) Follow(Transform.Parent?.Object.ActiveInHierarchy ?? true);
    }

    /// <summary>Lifts it out of its scene and its parent: it stays when the scene goes.</summary>
    public void KeepAcrossScenes()
    {
        Transform.SetParent(null, true);
        MoveTo(Scene.Kept);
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
    internal void Follow(bool parentIsActive)
    {
        bool active = parentIsActive && ActiveSelf && !IsGone;
        if (active == ActiveInHierarchy) return;
        ActiveInHierarchy = active;
        // Steps may add, deactivate and destroy: walk by index, and stop when somebody has decided otherwise.
        if (active)
        {
            for (int i = 0; i < components.Count && ActiveInHierarchy; i++) components[i].Wake();
            for (int i = 0; i < Transform.ChildCount && ActiveInHierarchy; i++) Transform.Child(i).Object.Follow(true);
        }
        else
        {
            for (int i = 0; i < components.Count && !ActiveInHierarchy; i++)
            {
                components[i].StopAllTasks();
                components[i].TurnOff();
            }
            for (int i = 0; i < Transform.ChildCount && !ActiveInHierarchy; i++) Transform.Child(i).Object.Follow(false);
        }
    }

    /// <summary>For objects that are being built: nothing follows from it yet.</summary>
    internal void SetActiveFlag(bool on) => ActiveSelf = on;

    internal void MakeReal()
    {
        IsTemplate = false;
        for (int i = 0; i < Transform.ChildCount; i++) Transform.Child(i).Object.MakeReal();
    }

    internal override void End()
    {
        if (IsGone) return;
        // Disabled steps of the whole tree come before the destroyed ones, so that neighbours can still be told.
        Follow(false);
        EndTree();
        Transform.LeaveParent();
        scene?.RootList.Remove(this);
    }

    private void EndTree()
    {
        for (int i = 0; i < components.Count; i++)
            if (components[i] != Transform) components[i].End();
        for (int i = 0; i < Transform.ChildCount; i++) Transform.Child(i).Object.EndTree();
        Transform.End();
        IsGone = true;
    }

    internal void Drop(Component component) => components.Remove(component);
}
