namespace Kestry.Debugging.Dashboard;

/// <summary>The selected performance counters, and the overlay that shows them during the game.</summary>
public static class Statistics
{
    private const string OverlayUri = "com.kestry.debugging.dashboard/OtherResources/Prefabs/Statistics/StatisticsOverlay.prefab";
    private const int DefaultSamplingSize = 500;

    private static readonly List<KestryProfilerRecorder> s_profilers = [];
    private static readonly HashSet<KestryProfilerRecorder> s_stopped = [];
    private static Handle<SceneObject>? s_overlay;
    public static readonly IReadOnlyList<string> DefaultProfilersList =
        [IdOf("Vertices Count"), IdOf("Triangles Count"), IdOf("Total Used Memory")];

    static Statistics() => Statics.Resetting += static () =>
    {
        s_profilers.Clear();
        s_stopped.Clear();
        s_overlay = null;
        SamplingSize = DefaultSamplingSize;
    };

    /// <summary>In the order in which they were selected.</summary>
    public static IReadOnlyList<KestryProfilerRecorder> ActiveProfilers => s_profilers;

    /// <summary>Number of frames from which the average frame rate is computed, plus 1.</summary>
    /// <remarks>Values below 2 are ignored.</remarks>
    public static int SamplingSize { get; set => field = value >= 2 ? value : field; } = DefaultSamplingSize;

    public static bool IsRecorderCurrentlyActive(string id) => s_profilers.Exists(recorder => recorder.Id == id);

    /// <summary>Selects these counters and no others. Unknown IDs are ignored.</summary>
    public static void UpdateProfilerList(IReadOnlyList<string> ids)
    {
        s_profilers.RemoveAll(recorder => !ids.Contains(recorder.Id));
        s_stopped.IntersectWith(s_profilers);
        foreach (var id in ids)
            if (!IsRecorderCurrentlyActive(id) && KestryProfilerRecorder.Find(id) is { } recorder)
                s_profilers.Add(recorder);
        UpdateOverlay();
    }

    public static void EnableDefaultOptions() => UpdateProfilerList(DefaultProfilersList);

    /// <summary>Stops all selected counters: they show 0 until they have been deselected and selected again.</summary>
    public static void StopAllProfilers() => s_stopped.UnionWith(s_profilers);

    internal static double Read(KestryProfilerRecorder recorder) => s_stopped.Contains(recorder) ? 0 : recorder.Value;

    // ---- Data for custom displays ----

    public static IReadOnlyList<string> GetProfilerIds() => [.. s_profilers.Select(static recorder => recorder.Id)];
    public static string GetLabelNameForId(string id) => s_profilers.Find(recorder => recorder.Id == id)?.Key ?? "";

    public static string GetUpdatedDataForId(string id)
    {
        var selected = s_profilers.Find(recorder => recorder.Id == id);
        return selected is null ? "" : Read(selected).ToString(System.Globalization.CultureInfo.InvariantCulture);
    }

    private static string IdOf(string key) => KestryProfilerRecorder.All.First(recorder => recorder.Key == key).Id;

    // ---- The overlay ----

    public static void SetupVisualOverlay() =>
        s_overlay ??= Engine.Content.Instantiate(OverlayUri).WhenLoaded<StatisticsOverlay>(static overlay =>
    {
        overlay.Object.KeepAcrossScenes();
        UpdateOverlay();
    });

    public static void DestoryVisuals()
    {
        s_overlay?.Release();
        s_overlay = null;
    }

    private static void UpdateOverlay() => s_overlay?.Result?.Get<StatisticsOverlay>()?.UpdateVisuals();
}
