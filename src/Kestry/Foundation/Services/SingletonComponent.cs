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
/// A component that everybody reaches through <see cref="Instance"/>: made on first use and kept across scenes. One that wakes later takes the
/// place of an earlier one.
/// </summary>
public abstract class SingletonComponent<T> : SingletonComponent where T : SingletonComponent<T>, new()
{
    private static T? s_instance;

    // Last steps of other objects must not bring it back to life while the program closes.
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

    /// <summary>Null only while the program closes and it is gone already.</summary>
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
        // A page, which is called like its scene, goes with all that is a part of it.
        if (found is null || found.Transform.Parent is null && found.Name != found.Object.Scene?.Name) s_instance.Object.KeepAcrossScenes();
    }
}
