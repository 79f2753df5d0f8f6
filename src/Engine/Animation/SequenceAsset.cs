namespace Engine;

/// <summary>A timeline of animations and method calls.</summary>
/// <remarks>A <see cref="Director"/> binds the stream of each track to an object of its scene.</remarks>
/// <example>
/// A sequence is written as a settings file:
/// <code>
/// {"type": "SequenceAsset", "Length": 4, "Tracks": [
///     {"Stream": "Gull", "Active": [[0.5, 4]], "Clips": [{"Clip": "Models/Gull:Fly"}],
///      "Keys": [{"IsSmooth": true, "keys": [[0, 0, 5, 0], [2, 3, 4, 8], [4, 9, 6, 12]]}]},
///     {"Stream": "Narrator", "Calls": [{"Time": 1, "Method": "Say", "Argument": "hello"}]}]}
/// </code>
/// </example>
public sealed class SequenceAsset : Asset
{
    /// <summary>Seconds. By default the end of the last track.</summary>
    [Authored] public float Length { get => field > 0 ? field : field = Tracks.Select(static track => track.End).DefaultIfEmpty().Max(); set; }
    [Authored] public SequenceTrack[] Tracks { get; set; } = [];
}

public sealed class SequenceTrack
{
    /// <summary>
    /// Name of the track, by which a <see cref="Director"/> finds the object that the track controls.
    /// </summary>
    [Authored] public string Stream { get; private set; } = "";
    /// <summary>
    /// Method calls at certain times, on the component or object that is bound to <see cref="Stream"/>.
    /// </summary>
    /// <remarks>
    /// If an object is bound, or a component without this method, the call goes to the first component of the object
    /// that has the method.
    /// </remarks>
    [Authored] public ClipEvent[] Calls { get; private set; } = [];
    /// <summary>
    /// The periods in which the object is active: start and end in seconds. At other times it is inactive.
    /// </summary>
    /// <remarks>If this list is empty, the sequence neither activates nor deactivates the object.</remarks>
    [Authored] public Vector2[] Active { get; private set; } = [];
    /// <summary>Keyframes for the object or its children.</summary>
    /// <remarks>Their times are measured from the start of the sequence.</remarks>
    [Authored] public ClipTrack[] Keys { get; private set; } = [];
    /// <summary>Clips to play on the object, for example those of a model.</summary>
    /// <remarks>After its end, each clip holds its last pose until the next one starts.</remarks>
    [Authored] public SequenceClip[] Clips { get; private set; } = [];

    internal float End => new[]
    {
        Calls.Select(static call => call.Time).DefaultIfEmpty().Max(), Active.Select(static span => span.Y).DefaultIfEmpty().Max(),
        Keys.Select(static key => key.Times[^1]).DefaultIfEmpty().Max(), Clips.Select(static clip => clip.At + (clip.Clip?.Length ?? 0)).DefaultIfEmpty().Max()
    }.Max();

    /// <summary>Returns one clip that contains the keyframes, and that activates and deactivates the object.</summary>
    internal Clip AsClip(float length)
    {
        var tracks = Keys.ToList();
        if (Active.Length > 0)
        {
            var keys = new List<(float Time, float Value)>();
            foreach (var span in Active.OrderBy(static span => span.X))
            {
                keys.Add((span.X, 1));
                if (span.Y < length) keys.Add((span.Y, 0));
            }
            if (keys[0].Time > 0) keys.Insert(0, (0, 0));
            float[] times = [.. keys.Select(static key => key.Time)];
            Vector4[] values = [.. keys.Select(static key => new Vector4(key.Value))];
            tracks.Add(new("", "active", times, values, isStepped: true));
        }
        return new() { Name = Stream, Length = length, Tracks = [.. tracks] };
    }
}

public sealed class SequenceClip
{
    /// <summary>Seconds from the start of the sequence.</summary>
    [Authored] public float At { get; private set; }
    /// <summary>The clip that starts at the time <see cref="At"/>.</summary>
    /// <remarks>Null ends the previous clip, so that the object's animator takes effect again.</remarks>
    [Authored] public Clip? Clip { get; private set; }
}
