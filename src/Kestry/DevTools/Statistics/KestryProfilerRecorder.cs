using System.Text.RegularExpressions;

namespace Kestry.Debugging.Dashboard;

/// <summary>One of the engine's performance counters, also called a profiler or a recorder.</summary>
/// <remarks>Amounts of memory are in megabytes.</remarks>
/// <param name="Key">The name of the counter in the engine, such as "Draw Calls Count".</param>
/// <param name="Id">Identifies the counter in saved settings, so it must never change.</param>
/// <param name="Label">The text of the button that selects the counter.</param>
public sealed partial record KestryProfilerRecorder(string Key, string Id, string Label)
{
    private const string IdPrefix = "Kestry.Debugging.Dashboard.Statistics.Profilers.";

    public static readonly IReadOnlyList<KestryProfilerRecorder> All =
    [
        .. new[]
        {
            "Audio Reserved Memory", "Audio Used Memory", "Draw Calls Count", "GC Reserved Memory", "GC Used Memory", "Gfx Reserved Memory", "Gfx Used Memory",
            "Index Buffer Upload In Frame Bytes", "Index Buffer Upload In Frame Count", "Profiler Reserved Memory", "Profiler Used Memory", "Render Textures Bytes",
            "Render Textures Changes Count", "Render Textures Count", "SetPass Calls Count", "Shadow Casters Count", "System Used Memory", "Total Batches Count",
            "Total Reserved Memory", "Total Used Memory", "Triangles Count", "Used Buffers Bytes", "Used Buffers Count", "Used Textures Bytes", "Used Textures Count",
            "Vertex Buffer Upload In Frame Bytes", "Vertex Buffer Upload In Frame Count", "Vertices Count", "Video Reserved Memory", "Video Used Memory"
        }.Select(static key => Create(key))
    ];

    private bool IsMemory => Key.EndsWith("Memory", StringComparison.Ordinal);

    public double Value => IsMemory ? Math.Round(Counters.Read(Key) / 1024.0 / 1024.0, 2) : Counters.Read(Key);

    public static KestryProfilerRecorder? Find(string id) => All.FirstOrDefault(recorder => recorder.Id == id);

    private static KestryProfilerRecorder Create(string key)
    {
        var name = key.Replace("GC ", "Gc").Replace(" ", "") + "Recorder";
        return new(key, IdPrefix + name, WordEnd().Replace(name, "$1 $2"));
    }

    [GeneratedRegex("([a-z])([A-Z])")]
    private static partial Regex WordEnd();
}
