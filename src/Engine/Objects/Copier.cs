namespace Engine;

/// <summary>Copies object trees and assets, with all members that content can set.</summary>
/// <remarks>
/// References to objects within the tree are redirected to their copies. Objects that were marked with
/// <see cref="SceneObject.KeepOutOfCopies"/> are left out, and references to them become null.
/// </remarks>
internal static class Copier
{
    private static readonly Func<object?, object?> s_redirect = Redirect;

    public static T Copy<T>(T original, string expression, Action<SceneObject> enter) where T : EngineObject
    {
        if (EngineObject.IsMissing(original))
            throw new ArgumentNullException(nameof(original), $"Cannot copy {expression.TrimEnd('!')}: it is null or destroyed.");
        if (original is Asset asset) return (T)(EngineObject)asset.MakeCopy();
        var root = original as SceneObject ?? ((Component)(EngineObject)original).Object;

        var copy = CopyTree(root, null);
        copy.Name += "(Clone)";
        CopyFields(root);
        EngineObject result = original is SceneObject ? copy : original.CopyInProgress!;
        ClearCopyReferences(root);
        copy.SetIsTemplate(false);
        Restore(copy);
        enter(copy);
        return (T)result;
    }

    /// <summary>
    /// Returns a copy of a template, for an object tree that is still being built. No callbacks have run on the copy,
    /// so its fields can still be changed.
    /// </summary>
    public static SceneObject CopyAsTemplate(SceneObject template)
    {
        var copy = CopyTree(template, null);
        CopyFields(template);
        ClearCopyReferences(template);
        return copy;
    }

    /// <remarks>
    /// The copy remains a template until all its fields are set. Otherwise a slider, for example, would clamp its value
    /// before its limits are set.
    /// </remarks>
    private static SceneObject CopyTree(SceneObject from, Transform? parent)
    {
        var transform = (Transform)from.Transform.Kind.Make();
        transform.CopyLocalFrom(from.Transform);
        var copy = new SceneObject(from.Name, transform, isTemplate: true)
        {
            Layer = from.Layer,
            IsStatic = from.IsStatic
        };
        if (!from.ActiveSelf) copy.SetActiveFlag(false);
        from.CopyInProgress = copy;
        from.Transform.CopyInProgress = transform;
        if (parent is not null) transform.AttachDuringBuild(parent);

        // Component 0 is the transform, which has been copied already.
        for (int i = 1; i < from.Components.Count; i++)
        {
            var component = from.Components[i];
            if (component.IsGone) continue;
            var newComponent = component.Kind.Make();
            copy.Attach(newComponent);
            if (!component.Enabled) newComponent.Enabled = false;
            component.CopyInProgress = newComponent;
        }
        for (int i = 0; i < from.Transform.ChildCount; i++)
            if (from.Transform.Child(i).Object is var child && child.IsKeptOutOfCopies) LeaveOut(child);
            else CopyTree(child, transform);
        return copy;
    }

    /// <summary>Excludes an object and everything below it from the copy that is being made.</summary>
    private static void LeaveOut(SceneObject o)
    {
        // This marks an object that is not copied: Redirect then replaces references to this object by null.
        o.CopyInProgress = o;
        foreach (var component in o.Components) component.CopyInProgress = component;
        for (int i = 0; i < o.Transform.ChildCount; i++) LeaveOut(o.Transform.Child(i).Object);
    }

    private static void CopyFields(SceneObject from)
    {
        if (ReferenceEquals(from.CopyInProgress, from)) return;
        for (int i = 1; i < from.Components.Count; i++)
            if (from.Components[i] is { CopyInProgress: { } target } component)
                CopyMembers(component.Kind.Members, component, target);
        for (int i = 0; i < from.Transform.ChildCount; i++) CopyFields(from.Transform.Child(i).Object);
    }

    internal static void CopyMembers(object from, object to) => CopyMembers(Members.Of(from.GetType()), from, to);

    private static void CopyMembers(Members members, object from, object to)
    {
        members.CopySimple(from, to);
        foreach (var member in members.Deep) member.Set(to, CopyValue(member.Get(from)));
    }

    private static object? CopyValue(object? value)
    {
        switch (value)
        {
            case null: return null;
            case EngineObject o: return Redirect(o);
            case string: return value;
            case ICopyable copyable: return copyable.MakeCopy(s_redirect);
            case Array array:
                var copy = (Array)array.Clone();
                if (!Members.IsSharedByCopies(array.GetType().GetElementType()!))
                    for (int i = 0; i < copy.Length; i++) copy.SetValue(CopyValue(copy.GetValue(i)), i);
                return copy;
            case IDictionary dictionary:
                var table = (IDictionary)KnownTypes.Create(value.GetType());
                foreach (DictionaryEntry entry in dictionary) table[CopyValue(entry.Key)!] = CopyValue(entry.Value);
                return table;
            case IList list:
                var items = (IList)KnownTypes.Create(value.GetType());
                foreach (var item in list) items.Add(CopyValue(item));
                return items;
        }
        if (Members.IsSharedByCopies(value.GetType())) return value;
        var record = CopyRecord(value, KnownTypes.Create(value.GetType()));
        (record as IAuthoredForm)?.OnAfterDeserialize();
        return record;
    }

    /// <summary>
    /// Copies the members that can be set in content files. The caller still has to call
    /// <see cref="IAuthoredForm.OnAfterDeserialize"/> on the result.
    /// </summary>
    internal static object CopyRecord(object from, object made)
    {
        (from as IAuthoredForm)?.OnBeforeSerialize();
        CopyMembers(from, made);
        return made;
    }

    private static object? Redirect(object? value) => value is EngineObject o ? Redirect(o) : value;

    /// <summary>
    /// Returns the copy of an object, null if the object was left out of the copy, or the object itself if it is
    /// outside of the copied tree.
    /// </summary>
    internal static EngineObject? Redirect(EngineObject? o) =>
        o?.CopyInProgress is not { } copy ? o : ReferenceEquals(copy, o) ? null : copy;

    private static void ClearCopyReferences(SceneObject from)
    {
        from.CopyInProgress = null;
        for (int i = 0; i < from.Components.Count; i++) from.Components[i].CopyInProgress = null;
        for (int i = 0; i < from.Transform.ChildCount; i++) ClearCopyReferences(from.Transform.Child(i).Object);
    }

    private static void Restore(SceneObject copy)
    {
        for (int i = 0; i < copy.Components.Count; i++)
            Guard.Run(copy.Components[i].Kind.HasFieldsRestored, copy.Components[i], static c => c.OnFieldsRestored());
        for (int i = 0; i < copy.Transform.ChildCount; i++) Restore(copy.Transform.Child(i).Object);
    }
}
