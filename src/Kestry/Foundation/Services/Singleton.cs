namespace Kestry.Patterns.Singleton;

/// <summary>A plain object, made on first use.</summary>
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

    /// <summary>The next access makes a new one.</summary>
    public virtual void Clear() => s_instance = null;

    /// <summary>Once, right after it was made; <see cref="Instance"/> gives it already.</summary>
    public virtual void Initialize() { }
}
