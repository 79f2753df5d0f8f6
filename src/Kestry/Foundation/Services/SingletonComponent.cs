using Kestry.Patterns.Observer;

namespace Kestry.Patterns.Singleton;

public abstract class SingletonComponent : SubjectObserver
{
    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        Clear();
    }

    protected override void OnWake() => Initialize();

    public abstract void Clear();
    public abstract void Initialize();
}

/// <summary>
/// A component that is accessible through <see cref="Instance"/>. It is created on first access and kept when scenes
/// change. If another instance is loaded later, that one replaces it.
/// </summary>
public abstract class SingletonComponent<T> : SingletonComponent where T : SingletonComponent<T>, new()
{
    private static T? s_instance;

    // True while the app quits. Prevents lifecycle callbacks of other objects from creating a new instance.
    private static bool s_isClosing;

    static SingletonComponent()
    {
        App.Quitting += OnQuitting;
        Statics.Resetting += static () =>
        {
            s_instance = null;
            s_isClosing = false;
            App.Quitting += OnQuitting;
        };
    }

    private static void OnQuitting() => s_isClosing = true;

    /// <summary>Created on first access.</summary>
    /// <remarks>Can only be null while the app quits, because no new instance is created then.</remarks>
    public static T Instance
    {
        get
        {
            CreateInstance();
            return s_instance!;
        }
    }

    public static bool IsInstanceNull => s_instance == null;

    public static void PrewarmInstance() => CreateInstance();

    public override void Initialize() => s_instance = (T)this;

    public override void Clear()
    {
        if (ReferenceEquals(s_instance, this)) s_instance = null;
    }

    private static void CreateInstance()
    {
        if (!IsInstanceNull || s_isClosing) return;
        var found = Objects.FindFirst<T>();
        s_instance = found ?? (Objects.Find(typeof(T).Name) ?? Objects.New(typeof(T).Name)).Add<T>();
        // Keep the object when scenes change, unless it is the root object of a view: such an object has the same name
        // as its scene, and is unloaded with it.
        if (found is null || found.Transform.Parent is null && found.Name != found.Object.Scene?.Name)
            s_instance.Object.KeepAcrossScenes();
    }
}
