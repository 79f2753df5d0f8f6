using System.Reflection;
using Kestry.Attributes;

namespace Kestry.Patterns.Singleton;

public abstract class ScriptableSingleton : SettingsAsset;

/// <summary>
/// Base class for settings of which only one file exists. It is loaded on first access from the path in the type's
/// <see cref="ResourcePathAttribute"/>.
/// </summary>
public abstract class ScriptableSingleton<T> : ScriptableSingleton where T : ScriptableSingleton<T>
{
    private static T? s_instance;

    static ScriptableSingleton() => Statics.Resetting += static () => s_instance = null;

    /// <summary>Null if the file does not exist. The next access tries to load it again.</summary>
    public static T? Instance => IsInstanceNull ? s_instance = GetInstance() : s_instance;

    public static bool IsInstanceNull => s_instance == null;

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        if (ReferenceEquals(s_instance, this)) s_instance = null;
    }

    private static T? GetInstance() => GetResourcePath() is { } path ? Resources.Load<T>(path) : null;
    private static string? GetResourcePath() =>
        typeof(T).GetCustomAttribute<ResourcePathAttribute>(inherit: true)?.Path;
}
