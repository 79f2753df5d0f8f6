namespace Engine;

public enum LoadMode { Single, Additive }

/// <summary>
/// A loaded scene with its objects. Several scenes with the same name can be loaded at the same time, and each is
/// unloaded separately.
/// </summary>
/// <remarks>If a method has an optional scene parameter, null stands for all scenes.</remarks>
public sealed class Scene
{
    private static readonly List<Scene> s_all = [];
    // True once the first scene was loaded, which starts the app.
    private static bool s_hasStarted;

    internal readonly List<SceneObject> RootList = [];

    private Scene(string name, int buildIndex) => (Name, BuildIndex) = (name, buildIndex);

    static Scene() => Reset();

    public string Name { get; }
    /// <summary>The index in the list of scenes that the program is built with; -1 for any other scene.</summary>
    public int BuildIndex { get; }
    public bool IsLoaded { get; internal set; }
    /// <summary>False while the last objects of the scene are being destroyed.</summary>
    /// <remarks>Objects that are created during that time don't wake.</remarks>
    internal bool WakesNewOnes { get; private set; } = true;
    /// <summary>If true, the UI in this scene pauses with the game, too.</summary>
    /// <remarks>Set this for everything behind a dialog that stops the whole game.</remarks>
    public bool PausesUI { get; set; }
    public IReadOnlyList<SceneObject> Roots => RootList;

    // ---- All scenes ----

    /// <summary>Contains the objects that are kept when other scenes are unloaded.</summary>
    internal static Scene Persistent { get; private set; } = null!;

    /// <summary>The scene to which new objects are added.</summary>
    public static Scene Active
    {
        get;
        set
        {
            if (!value.IsLoaded) throw new InvalidOperationException($"Scene \"{value.Name}\" is not loaded.");
            field = value;
        }
    } = null!;

    /// <summary>All scenes, including <see cref="Persistent"/>.</summary>
    internal static IReadOnlyList<Scene> All => s_all;
    public static IEnumerable<Scene> Loaded => s_all.Where(scene => scene != Persistent && scene.IsLoaded);

    /// <summary>Raised when the objects of a scene have woken.</summary>
    public static event Action<Scene>? WasLoaded;

    public static Scene Create(string name)
    {
        var made = new Scene(name, -1) { IsLoaded = true };
        s_all.Add(made);
        return made;
    }

    public static Scene? ByName(string name) => Loaded.FirstOrDefault(scene => scene.Name == name);

    /// <summary>Reads the file immediately, and creates the objects at the start of the next frame.</summary>
    /// <remarks>Single mode unloads all other scenes first.</remarks>
    public static SceneLoad LoadNow(string nameOrIndex, LoadMode mode = LoadMode.Single) =>
        new(ContentResolver.App, nameOrIndex, mode, activate: true, isReadNow: true);

    /// <summary>
    /// Reads the file on another thread, and creates the objects at the start of a later frame. If
    /// <paramref name="nameOrIndex"/> is a number, it is the build index of the scene.
    /// </summary>
    /// <param name="activate">
    /// If false, the objects are only created when <see cref="SceneLoad.Activate"/> is called.
    /// </param>
    public static SceneLoad LoadAsync(string nameOrIndex, LoadMode mode = LoadMode.Single, bool activate = true) =>
        new(ContentResolver.App, nameOrIndex, mode, activate);

    /// <summary>Starts to read the files of a scene that will be loaded soon.</summary>
    public static void Preload(string nameOrIndex)
    {
        if (Scenes.Find(ContentResolver.App, nameOrIndex) is { } file) Resources.ReadAhead(file);
    }

    /// <summary>Unloads a scene at the end of this frame.</summary>
    /// <remarks>From now on it does not count as loaded, and its objects are not found.</remarks>
    public static Operation Unload(Scene scene)
    {
        var operation = new Operation();
        if (!scene.IsLoaded)
        {
            operation.Finish();
            return operation;
        }
        scene.IsLoaded = false;
        FrameLoop.AtEndOfFrame(() =>
        {
            scene.Clear();
            operation.Finish();
        });
        return operation;
    }

    internal static Scene Enter(
        string name, int buildIndex, IReadOnlyList<SceneObject> roots, LoadMode mode, bool becomesActive)
    {
        var scene = new Scene(name, buildIndex) { IsLoaded = true };
        var old = mode == LoadMode.Single ? Loaded.ToArray() : [];
        s_all.Add(scene);
        foreach (var gone in old)
        {
            gone.IsLoaded = false;
            gone.Clear();
        }
        if (becomesActive) Active = scene;
        foreach (var root in roots)
        {
            root.SetIsTemplate(false);
            root.MoveTo(scene);
        }
        if (s_hasStarted) Wake();
        else
        {
            s_hasStarted = true;
            App.Start(Wake);
        }
        return scene;

        void Wake()
        {
            foreach (var root in roots) root.SetActiveInHierarchy(true);
            foreach (var root in roots)
                if (!root.IsGone) root.Apply();
            Guard.Raise(WasLoaded, scene);
        }
    }

    /// <summary>
    /// Searches the list from its end, because the last object is destroyed first when a scene is unloaded.
    /// </summary>
    internal void RemoveRoot(SceneObject root)
    {
        for (int i = RootList.Count - 1; i >= 0; i--)
            if (ReferenceEquals(RootList[i], root))
            {
                RootList.RemoveAt(i);
                return;
            }
    }

    private void Clear()
    {
        EndRoots();
        s_all.Remove(this);
        if (Active == this)
            Active = s_all.LastOrDefault(scene => scene.IsLoaded && scene != Persistent) ?? Create("Untitled");
    }

    /// <summary>Destroys all objects when the program quits.</summary>
    /// <remarks>Objects that are kept across scenes are destroyed last.</remarks>
    internal static void EndAll()
    {
        foreach (var scene in Loaded.ToArray())
        {
            scene.IsLoaded = false;
            scene.EndRoots();
        }
        Persistent.EndRoots();
    }

    /// <summary>Destroys all objects, including those that are created in the meantime.</summary>
    private void EndRoots()
    {
        SceneObject[] roots = [.. RootList];
        for (int i = roots.Length - 1; i >= 0; i--)
            // OnDestroyed of another object may have moved this one to the persistent scene.
            if (roots[i].Scene == this) Objects.DestroyNow(roots[i]);
        // An object can create another one when it is destroyed, as a balloon creates the next balloon. The loop below
        // destroys these new objects. They don't wake, so they create no others when they are destroyed.
        WakesNewOnes = false;
        while (RootList.Count > 0) Objects.DestroyNow(RootList[^1]);
        WakesNewOnes = true;
    }

    internal static void Reset()
    {
        foreach (var root in s_all.SelectMany(static scene => scene.RootList)) root.ReleaseParts();
        s_all.Clear();
        s_hasStarted = false;
        WasLoaded = null;
        Persistent = Create("Kept");
        Active = Create("Untitled");
    }
}
