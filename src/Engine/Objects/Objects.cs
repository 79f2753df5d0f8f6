using System.Runtime.CompilerServices;

namespace Engine;

/// <summary>Creates, finds, copies and destroys scene objects.</summary>
public static class Objects
{
    private static readonly List<(EngineObject Object, Deadline End)> s_scheduled = [];

    // ---- Create ----

    /// <summary>Creates an active object, by default at the top level of the active scene.</summary>
    public static SceneObject New(string name, Transform? parent = null, bool layoutRectangle = false)
    {
        var made = new SceneObject(name, layoutRectangle ? new LayoutRect() : new Transform(), isTemplate: false);
        Enter(made, parent, keepWorld: false);
        return made;
    }

    /// <summary>
    /// Creates an object that only serves to be copied: neither the object nor its children ever wake.
    /// </summary>
    public static SceneObject NewTemplate(string name, bool layoutRectangle = false) =>
        new(name, layoutRectangle ? new LayoutRect() : new Transform(), isTemplate: true);

    internal static void Enter(SceneObject made, Transform? parent, bool keepWorld)
    {
        if (parent is null)
        {
            made.MoveTo(Scene.Active);
            // False while the last objects of the scene are being destroyed.
            made.UpdateActiveState(Scene.Active.WakesNewOnes);
        }
        else made.Transform.SetParent(parent, keepWorld);
    }

    // ---- Find ----

    /// <summary>
    /// Returns the first active object with exactly this name, in all loaded scenes and among the objects that are kept
    /// across scenes.
    /// </summary>
    public static SceneObject? Find(string exactName)
    {
        foreach (var root in Roots)
            if (FindBelow(root, exactName) is { } found) return found;
        return null;

        static SceneObject? FindBelow(SceneObject o, string name)
        {
            if (!o.ActiveInHierarchy) return null;
            if (o.Name == name) return o;
            for (int i = 0; i < o.Transform.ChildCount; i++)
                if (FindBelow(o.Transform.Child(i).Object, name) is { } found) return found;
            return null;
        }
    }

    /// <summary>Returns the first component of this type on an active object.</summary>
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

    private static IEnumerable<SceneObject> Roots =>
        Scene.All.Where(static scene => scene.IsLoaded).SelectMany(static scene => scene.RootList);

    // ---- Copy ----

    /// <summary>
    /// Copies a template, an object or an asset. If a component is given, its whole object is copied, and the component
    /// of the copy is returned.
    /// </summary>
    /// <remarks>
    /// Only members with [Authored] are copied. All others have the same values as in a new object. <c>OnWake</c> and
    /// <c>OnEnabled</c> of an active copy are called before this method returns.
    /// </remarks>
    /// <param name="keepWorld">
    /// If true, the local position, rotation and scale of the original are used in world space. If false, they are
    /// relative to the parent.
    /// </param>
    /// <param name="expression">Filled in by the compiler, for the error message if there is nothing to copy.</param>
    public static T Copy<T>(
        T original,
        Transform? parent = null,
        bool keepWorld = false,
        [CallerArgumentExpression(nameof(original))] string expression = "")
        where T : EngineObject =>
        Copier.Copy(original, expression, made => Enter(made, parent, keepWorld));

    /// <summary>Copies an object to a position and rotation in world space, even if it gets a parent.</summary>
    public static T Copy<T>(
        T original,
        Vector3 position,
        Quaternion rotation,
        Transform? parent = null,
        [CallerArgumentExpression(nameof(original))] string expression = "")
        where T : EngineObject =>
        Copier.Copy(original, expression, made =>
        {
            made.Transform.LocalPosition = position;
            made.Transform.LocalRotation = rotation;
            Enter(made, parent, keepWorld: true);
        });

    // ---- Destroy ----

    /// <summary>Destroys an object at the end of the frame, or after a delay in seconds.</summary>
    /// <remarks>Until then it works as before; afterwards it equals null.</remarks>
    public static void Destroy(EngineObject? o, float delay = 0)
    {
        if (EngineObject.IsMissing(o)) return;
        if (o is Transform) throw new ArgumentException($"\"{o.Name}\": destroy the object, not its transform.");
        // An asset belongs to no scene, so its delay is in unscaled time.
        s_scheduled.Add((o, Deadline.In(Math.Max(0, delay), Clock.UsesUnscaledTimeFor(o) ?? true)));
    }

    public static void DestroyNow(EngineObject? o)
    {
        if (EngineObject.IsMissing(o)) return;
        if (o is Transform) throw new ArgumentException($"\"{o.Name}\": destroy the object, not its transform.");
        o.End();
        o.IsGone = true;
        if (o is Component component) component.Object.RemoveComponent(component);
    }

    internal static void DestroyDue()
    {
        // OnDestroyed may schedule other objects for destruction. These are added to the end of the list, so this loop
        // destroys them, too.
        int kept = 0;
        for (int i = 0; i < s_scheduled.Count; i++)
            if (!s_scheduled[i].End.HasPassed) s_scheduled[kept++] = s_scheduled[i];
            else DestroyNow(s_scheduled[i].Object);
        s_scheduled.RemoveRange(kept, s_scheduled.Count - kept);
    }

    internal static void Reset() => s_scheduled.Clear();
}
