namespace Kestry.Patterns.Singleton;

/// <summary>A singleton that is not a component. It is created on first access.</summary>
public abstract class Singleton<T> where T : Singleton<T>, new()
{
    private static T? s_instance;

    static Singleton() => Statics.Resetting += static () => s_instance = null;

    public static T Instance
    {
        get
        {
            PrewarmInstance();
            return s_instance!;
        }
    }

    public static bool IsInstanceNull => s_instance is null;

    public static void PrewarmInstance()
    {
        if (s_instance is not null) return;
        s_instance = new T();
        s_instance.Initialize();
    }

    /// <summary>Releases the instance. The next access creates a new one.</summary>
    public virtual void Clear() => s_instance = null;

    /// <summary>Called once, right after the instance was created. <see cref="Instance"/> already returns it.</summary>
    public virtual void Initialize() { }
}
