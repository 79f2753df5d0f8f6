namespace Kestry.Initialization;

public static class InitializerUtility
{
    public static T? CreateResourceInstance<T>(string? path) where T : EngineObject =>
        !string.IsNullOrEmpty(path) && Resources.Load<T>(path) is { } original ? Objects.Copy(original) : null;

    public static T[] Instantiate<T>(IEnumerable<T?>? targets) where T : EngineObject =>
        [.. (targets ?? []).Where(target => target != null).Select(target => Objects.Copy(target!))];

    public static void DontDestroyOnLoad(IEnumerable<SceneObject?>? targets)
    {
        foreach (var target in targets ?? [])
            if (target != null) target.KeepAcrossScenes();
    }
}
