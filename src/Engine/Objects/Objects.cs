using System.Runtime.CompilerServices;

namespace Engine;

/// <summary>Makes, finds, copies and ends what stands in the scenes.</summary>
public static class Objects
{
    private static readonly List<(EngineObject Object, Deadline End)> ending = [];

    // ---- Make ----

    /// <summary>A new, active object in the active scene.</summary>
    public static SceneObject New(string name, Transform? parent = null, bool layoutRectangle = false)
    {
        var made = new SceneObject(name, layoutRectangle ? new LayoutRect() : new Transform(), isTemplate: false);
        Enter(made, parent, keepWorld: false);
        return made;
    }

    /// <summary>An object to be copied: neither it nor what is hung below it ever wakes.</summary>
    public static SceneObject NewTemplate(string name, bool layoutRectangle = false) =>
        new(name, layoutRectangle ? new LayoutRect() : new Transform(), isTemplate: true);

    internal static void Enter(SceneObject made, Transform? parent, bool keepWorld)
    {
        if (parent is null)
        {
            made.MoveTo(Scene.Active);
            made.UpdateActiveState(Scene.Active.WakesNewOnes);
        }
        else made.Transform.SetParent(parent, keepWorld);
    }

    // ---- Find ----

    /// <summary>The first active object of exactly this name, in all loaded scenes and among those kept across scenes.</summary>
    public static SceneObject? Find(string exactName)
    {
        foreach (var root in Roots)
            if (Below(root, exactName) is { } found) return found;
        return null;

        static SceneObject? Below(SceneObject o, string name)
        {
            if (!o.ActiveInHierarchy) return null;
            if (o.Name == name) return o;
            for (int i = 0; i < o.Transform.ChildCount; i++)
                if (Below(o.Transform.Child(i).Object, name) is { } found) return found;
            return null;
        }
    }

    public static T? FindFirst<T>() where T : class
    {
        foreach (var root in Roots)
            if (root.InChildren<T>() is { } found) return found;
        return null;
    }

    public static T[] FindActive<T>() where T : class
    {
        var found = new List<T>();
        foreach (var root in Roots) root.AllInChildren(found);
        return [.. found];
    }

    private static IEnumerable<SceneObject> Roots => Scene.All.Where(static scene => scene.IsLoaded).SelectMany(static scene => scene.RootList);

    // ---- Copy ----

    /// <summary>
    /// A copy of a template, a living object or an asset, named "... (Clone)". A component brings its whole object, and its own copy comes
    /// back. What is [Authored] is as it is in the original, all else as in a new one. Wake and enabled of an active copy have run when the call returns.
    /// </summary>
    /// <param name="written">Filled in by the compiler, for the message where there is nothing to copy.</param>
    public static T Copy<T>(T original, Transform? parent = null, bool keepWorld = false, [CallerArgumentExpression(nameof(original))] string written = "") where T : EngineObject =>
        Copier.Copy(original, written, made => Enter(made, parent, keepWorld));

    public static T Copy<T>(T original, Vector3 position, Quaternion rotation, Transform? parent = null, [CallerArgumentExpression(nameof(original))] string written = "") where T : EngineObject =>
        Copier.Copy(original, written, made =>
        {
            made.Transform.LocalPosition = position;
            made.Transform.LocalRotation = rotation;
            Enter(made, parent, keepWorld: true);
        });

    // ---- End ----

    /// <summary>At the end of the frame, or that many seconds later. Until then it works as ever; afterwards it counts as missing.</summary>
    public static void Destroy(EngineObject? o, float delay = 0)
    {
        if (EngineObject.IsMissing(o)) return;
        if (o is Transform) throw new ArgumentException($"\"{o.Name}\": destroy the object, not its transform");
        ending.Add((o, Deadline.In(Math.Max(0, delay), Clock.UsesUnscaledTimeFor(o) ?? true)));
    }

    public static void DestroyNow(EngineObject? o)
    {
        if (EngineObject.IsMissing(o)) return;
        if (o is Transform) throw new ArgumentException($"\"{o.Name}\": destroy the object, not its transform");
        o.End();
        o.IsGone = true;
        if (o is Component component) component.Object.RemoveComponent(component);
    }

    internal static void DestroyDue()
    {
        // What a destroyed step destroys in turn goes in the same sweep.
        int kept = 0;
        for (int i = 0; i < ending.Count; i++)
            if (!ending[i].End.HasPassed) ending[kept++] = ending[i];
            else DestroyNow(ending[i].Object);
        ending.RemoveRange(kept, ending.Count - kept);
    }

    internal static void Reset() => ending.Clear();
}
