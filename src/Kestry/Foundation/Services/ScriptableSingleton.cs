using System.Reflection;
using Kestry.Attributes;

namespace Kestry.Patterns.Singleton;

public abstract class ScriptableSingleton : SettingsAsset;

/// <summary>Settings of which there is one file, loaded on first use from the path that the type names with <see cref="ResourcePathAttribute"/>.</summary>
public abstract class ScriptableSingleton<T> : ScriptableSingleton where T : ScriptableSingleton<T>
{
    private static T? s_instance;

    static ScriptableSingleton() => Statics.Resetting += static () => s_instance = null;

    /// <summary>Null when there is no such file; the next access looks again.</summary>
    public static T? Instance => IsInstanceNull ? s_instance = GetInstance() : s_instance;

    public static bool IsInstanceNull => s_instance == null;

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        if (ReferenceEquals(s_instance, this)) s_instance = null;
    }

    private static T? GetInstance() => GetResourcePath() is { } path ? Resources.Load<T>(path) : null;
    private static string? GetResourcePath() => typeof(T).GetCustomAttribute<ResourcePathAttribute>(inherit: true)?.Path;
}
