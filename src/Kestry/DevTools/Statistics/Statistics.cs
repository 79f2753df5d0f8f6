namespace Kestry.Debugging.Dashboard;

/// <summary>The counters that are watched now. They are shown over the game until others are chosen.</summary>
public static class Statistics
{
    private const string OverlayUri = "com.kestry.debugging.dashboard/OtherResources/Prefabs/Statistics/StatisticsOverlay.prefab";
    private const int DefaultSamplingSize = 500;

    private static readonly List<KestryProfilerRecorder> s_profilers = [];
    private static readonly HashSet<KestryProfilerRecorder> s_stopped = [];
    private static Handle<SceneObject>? s_overlay;

    static Statistics() => Statics.Resetting += static () =>
    {
        s_profilers.Clear();
        s_stopped.Clear();
        s_overlay = null;
        SamplingSize = DefaultSamplingSize;
    };

    public static readonly IReadOnlyList<string> DefaultProfilersList = [.. new[] { "Vertices Count", "Triangles Count", "Total Used Memory" }.Select(static key => KestryProfilerRecorder.All.First(recorder => recorder.Key == key).Id)];

    /// <summary>In the order in which they were chosen.</summary>
    public static IReadOnlyList<KestryProfilerRecorder> ActiveProfilers => s_profilers;

    /// <summary>So many frames make the average frame rate. Fewer than two make none: then it stays as it is.</summary>
    public static int SamplingSize { get; set => field = value >= 2 ? value : field; } = DefaultSamplingSize;

    public static bool IsRecorderCurrentlyActive(string id) => s_profilers.Exists(recorder => recorder.Id == id);

    /// <summary>These and no others. What nobody knows is passed over.</summary>
    public static void UpdateProfilerList(IReadOnlyList<string> ids)
    {
        s_profilers.RemoveAll(recorder => !ids.Contains(recorder.Id));
        s_stopped.IntersectWith(s_profilers);
        foreach (var id in ids)
            if (!IsRecorderCurrentlyActive(id) && KestryProfilerRecorder.Find(id) is { } recorder) s_profilers.Add(recorder);
        ShowProfilers();
    }

    public static void EnableDefaultOptions() => UpdateProfilerList(DefaultProfilersList);

    /// <summary>They keep their rows, and read 0 until they are chosen anew.</summary>
    public static void StopAllProfilers() => s_stopped.UnionWith(s_profilers);

    internal static double Read(KestryProfilerRecorder recorder) => s_stopped.Contains(recorder) ? 0 : recorder.Value;

    // ---- For a display of one's own ----

    public static IReadOnlyList<string> GetProfilerIds() => [.. s_profilers.Select(static recorder => recorder.Id)];
    public static string GetLabelNameForId(string id) => s_profilers.Find(recorder => recorder.Id == id)?.Key ?? "";
    public static string GetUpdatedDataForId(string id) => s_profilers.Find(recorder => recorder.Id == id) is { } watched ? Read(watched).ToString(System.Globalization.CultureInfo.InvariantCulture) : "";

    // ---- The overlay ----

    public static void SetupVisualOverlay() => s_overlay ??= Engine.Content.Instantiate(OverlayUri).WhenLoaded<StatisticsOverlay>(static overlay =>
    {
        overlay.Object.KeepAcrossScenes();
        ShowProfilers();
    });

    public static void DestoryVisuals()
    {
        s_overlay?.Release();
        s_overlay = null;
    }

    private static void ShowProfilers() => s_overlay?.Result?.Get<StatisticsOverlay>()?.UpdateVisuals();
}
