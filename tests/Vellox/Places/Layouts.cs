using Kestry.Proxies;

namespace Kestry.Vellox.Tests;

/// <summary>
/// Loads all layouts of a stage at the same time, so that tests can check all of their objects. In the game, each visit
/// shows only one layout.
/// </summary>
internal static class Layouts
{
    public static List<SceneObject> LoadAll(Play play, string location)
    {
        var layouts = Files.Below("Scenes").Select(static file => file.Path["Scenes/".Length..])
            .Where(name => name.StartsWith(location.Replace("Nimbrel", ""), StringComparison.Ordinal))
            .Where(static name => !name.EndsWith("Scenery", StringComparison.Ordinal))
            .Where(static name => !name.EndsWith("Stage", StringComparison.Ordinal));
        var roots = layouts.SelectMany(layout => play.Load(layout, LoadMode.Additive).Roots);
        var proxies = roots.SelectMany(static root => root.AllInChildren<ObjectProxy>());
        var handles = proxies.Select(static proxy => proxy.AssetReference!.Instantiate(proxy.Transform)).ToList();
        play.StepUntil(() => handles.TrueForAll(static handle => handle.IsDone));
        foreach (var handle in handles) handle.Result!.SetActive(true);
        play.Step();
        return [.. handles.Select(static handle => handle.Result!)];
    }

    /// <summary>
    /// Loads all objects of the stage, including those that are usually loaded only when the player character comes
    /// near.
    /// </summary>
    public static void LoadAllProxies(Play play)
    {
        var proxies = Objects.FindActive<ObjectProxy>();
        foreach (var proxy in proxies)
        {
            proxy.IsProbeExempt = true;
            proxy.LoadAssets();
            proxy.Activate();
        }
        play.StepUntil(() => Array.TrueForAll(proxies, static proxy => proxy == null || proxy.IsActive), seconds: 30);
    }
}
