using Kestry.Proxies;

namespace Kestry.Vellox.Tests;

/// <summary>What stands in a place on some days only, all at once.</summary>
internal static class Layouts
{
    public static List<SceneObject> SetOut(Play play, string place)
    {
        var days = Files.Below("Scenes").Where(file => file.Path["Scenes/".Length..].StartsWith(place.Replace("Nimbrel", ""), StringComparison.Ordinal) && !file.Path.EndsWith("Scenery", StringComparison.Ordinal) && !file.Path.EndsWith("Stage", StringComparison.Ordinal));
        var there = days.SelectMany(day => play.Load(day.Path["Scenes/".Length..], LoadMode.Additive).Roots).SelectMany(static root => root.AllInChildren<ObjectProxy>())
            .Select(static proxy => proxy.AssetReference!.Instantiate(proxy.Transform)).ToList();
        play.StepUntil(() => there.TrueForAll(static thing => thing.IsDone));
        foreach (var thing in there) thing.Result!.SetActive(true);
        play.Step();
        return [.. there.Select(static thing => thing.Result!)];
    }

    /// <summary>What comes when somebody is near comes now.</summary>
    public static void ShowEverything(Play play)
    {
        var things = Objects.FindActive<ObjectProxy>();
        foreach (var thing in things)
        {
            thing.IsProbeExempt = true;
            thing.LoadAssets();
            thing.Activate();
        }
        play.StepUntil(() => Array.TrueForAll(things, static thing => thing == null || thing.IsActive), seconds: 30);
    }
}
