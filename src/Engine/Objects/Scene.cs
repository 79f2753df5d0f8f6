namespace Engine;

public enum LoadMode { Single, Additive }

/// <summary>
/// A loaded place with its objects. Where code stores which scene it means, null is any scene. Two scenes of one name can be loaded at
/// once; each is unloaded by itself.
/// </summary>
public sealed class Scene
{
    private static readonly List<Scene> all = [];
    private static bool hasStarted;

    internal readonly List<SceneObject> RootList = [];

    public string Name { get; }
    /// <summary>Its place in the list of scenes that the program is built with; -1 for any other.</summary>
    public int BuildIndex { get; }
    public bool IsLoaded { get; internal set; }
    /// <summary>But not while the last ones go.</summary>
    internal bool WakesNewOnes { get; private set; } = true;
    /// <summary>When it came, on the unscaled clock.</summary>
    internal double Began { get; } = Clock.UnscaledTime;
    public IReadOnlyList<SceneObject> Roots => RootList;

    private Scene(string name, int buildIndex) => (Name, BuildIndex) = (name, buildIndex);

    static Scene() => Reset();

    // ---- All of them ----

    /// <summary>Holds what stays when scenes go.</summary>
    internal static Scene Persistent { get; private set; } = null!;

    /// <summary>New objects join it.</summary>
    public static Scene Active { get; set => field = value.IsLoaded ? value : throw new InvalidOperationException($"scene \"{value.Name}\" is not loaded"); } = null!;

    /// <summary>The loaded ones, and the one of what was kept.</summary>
    internal static IReadOnlyList<Scene> All => all;
    public static IEnumerable<Scene> Loaded => all.Where(scene => scene != Persistent && scene.IsLoaded);

    /// <summary>Raised when its objects have woken.</summary>
    public static event Action<Scene>? WasLoaded;

    public static Scene Create(string name)
    {
        var made = new Scene(name, -1) { IsLoaded = true };
        all.Add(made);
        return made;
    }

    public static Scene? ByName(string name) => Loaded.FirstOrDefault(scene => scene.Name == name);

    /// <summary>Stands with the start of the next frame; in single mode all other scenes go first.</summary>
    public static SceneLoad LoadNow(string nameOrIndex, LoadMode mode = LoadMode.Single) => new(ContentHome.App, nameOrIndex, mode, activate: true, isReadNow: true);

    /// <summary>Reads the file elsewhere and makes its objects at the start of a later frame. A number names a scene by its build index.</summary>
    public static SceneLoad LoadAsync(string nameOrIndex, LoadMode mode = LoadMode.Single, bool activate = true) => new(ContentHome.App, nameOrIndex, mode, activate);

    /// <summary>Begins to read its files, for whoever loads it next.</summary>
    public static void Preload(string nameOrIndex)
    {
        if (Scenes.Find(ContentHome.App, nameOrIndex) is { } file) Resources.ReadAhead(file);
    }

    /// <summary>At the end of this frame. Its objects count as not loaded from now on.</summary>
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

    internal static Scene Enter(string name, int buildIndex, IReadOnlyList<SceneObject> roots, LoadMode mode, bool becomesActive)
    {
        var scene = new Scene(name, buildIndex) { IsLoaded = true };
        var old = mode == LoadMode.Single ? Loaded.ToArray() : [];
        all.Add(scene);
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
        if (hasStarted) Wake();
        else
        {
            hasStarted = true;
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

    /// <summary>A root goes. The last ones are looked at first, as a scene that ends takes them from there.</summary>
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
        all.Remove(this);
        if (Active == this) Active = all.LastOrDefault(scene => scene.IsLoaded && scene != Persistent) ?? Create("Untitled");
    }

    /// <summary>The program is over: all objects have their last steps, those kept across scenes last.</summary>
    internal static void EndAll()
    {
        foreach (var scene in Loaded.ToArray())
        {
            scene.IsLoaded = false;
            scene.EndRoots();
        }
        Persistent.EndRoots();
    }

    /// <summary>A balloon may leave the next one behind in its last step. That one goes, too, and has no further one wake: they would never let the scene end.</summary>
    private void EndRoots()
    {
        SceneObject[] there = [.. RootList];
        for (int i = there.Length - 1; i >= 0; i--)
            if (there[i].Scene == this) Objects.DestroyNow(there[i]);          // another one's last step may have it kept
        WakesNewOnes = false;
        while (RootList.Count > 0) Objects.DestroyNow(RootList[^1]);
        WakesNewOnes = true;
    }

    internal static void Reset()
    {
        foreach (var root in all.SelectMany(static scene => scene.RootList)) root.ReleaseParts();
        all.Clear();
        hasStarted = false;
        WasLoaded = null;
        Persistent = Create("Kept");
        Active = Create("Untitled");
    }
}
