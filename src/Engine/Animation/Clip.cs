namespace Engine;

/// <summary>
/// A movement: of a model's bones, or written as a settings file for whatever should move. Its values are shared by all who play it.
/// </summary>
public sealed class Clip : Asset
{
    private float length;

    /// <summary>Seconds; unless it is given, up to the last key.</summary>
    [Authored] public float Length { get => length > 0 ? length : length = Tracks.Select(static track => track.Times[^1]).DefaultIfEmpty().Max(); set => length = value; }
    [Authored] public float FrameRate { get; set; } = 20;
    [Authored] public bool Loops { get; set; }
    [Authored] public ClipTrack[] Tracks { get; set; } = [];
    /// <summary>By their time.</summary>
    [Authored] public ClipEvent[] Events { get; set => field = [.. value.OrderBy(static e => e.Time)]; } = [];

    /// <summary>From now on whoever plays it is told when it gets there.</summary>
    public void AddEvent(string method, float time, object? argument = null) =>
        Events = [.. Events, new ClipEvent { Method = method, Time = time, Argument = argument }];

    /// <summary>Whoever waits for it hears when it begins and ends.</summary>
    public void AddStartAndEndEvents()
    {
        if (!Array.Exists(Events, static e => e.Method == "OnAnimationClipStart")) AddEvent("OnAnimationClipStart", 0);
        if (!Array.Exists(Events, static e => e.Method == "OnAnimationClipEnd")) AddEvent("OnAnimationClipEnd", Length);
    }

    /// <summary>The calls on the way from one time to another, in their order and those of each loop. Times are parts of the length.</summary>
    /// <param name="isBegin">What lies exactly where it starts is still to come.</param>
    internal void CallsBetween(double from, double to, bool loops, bool isBegin, bool isBackward, List<ClipEvent> due)
    {
        if (Events.Length == 0) return;
        float length = Math.Max(1e-3f, Length);
        int step = isBackward ? -1 : 1, last = loops ? (int)Math.Floor(to) : 0;
        for (int loop = loops ? (int)Math.Floor(from) : 0; isBackward ? loop >= last : loop <= last; loop += step)
            for (int i = isBackward ? Events.Length - 1 : 0; i >= 0 && i < Events.Length; i += step)
            {
                double at = loop + Math.Clamp(Events[i].Time / length, 0, 1);
                if (isBackward ? at >= to && (at < from || isBegin && at == from) : at <= to && (at > from || isBegin && at == from)) due.Add(Events[i]);
            }
    }

    /// <summary>The movement itself is shared; calls can be added to the copy alone.</summary>
    protected internal override Asset MakeCopy() => new Clip { Name = Name, Length = Length, FrameRate = FrameRate, Loops = Loops, Tracks = Tracks, Events = Events };

    /// <summary>Content names a clip by its file, or by a model and one of its movements: "Models/Tansy:Walk".</summary>
    internal static Clip Find(string path, ContentHome home)
    {
        int colon = path.IndexOf(':');
        return (colon < 0 ? home.Load<Clip>(path) : home.Load<Model>(path[..colon])?.Clips.FirstOrDefault(clip => clip.Name == path[(colon + 1)..]))
            ?? throw new FormatException($"there is no clip \"{path}\"");
    }
}

/// <summary>A call within a clip: of a method, by its name, on the animated object or the nearest parent that has it.</summary>
public sealed class ClipEvent
{
    [Authored] public string Method { get; set; } = "";
    /// <summary>Seconds.</summary>
    [Authored] public float Time { get; set; }
    /// <summary>None, a number or a text.</summary>
    [Authored] public object? Argument { get; set; }
}

/// <summary>Values over time for one thing that moves.</summary>
public sealed class ClipTrack
{
    private float[]? times;
    private Vector4[]? values;

    public ClipTrack() { }
    public ClipTrack(string path, string property, float[] times, Vector4[] values, bool isStepped = false) =>
        (Path, Property, this.times, this.values, IsStepped) = (path, property, times, values, isStepped);

    /// <summary>The object, below the animated one; empty for itself.</summary>
    [Authored] public string Path { get; private set; } = "";

    /// <summary>
    /// What of it: "position", "rotation", "scale", "active", "alpha", "color", "sprite", or a component's number or colour as "Component.Field".
    /// </summary>
    [Authored] public string Property { get; private set; } = "position";

    /// <summary>Each value stays until the next one's time.</summary>
    [Authored] public bool IsStepped { get; private set; }

    /// <summary>Passes its keys in one sweep, as a flying camera does.</summary>
    [Authored] public bool IsSmooth { get; private set; }

    /// <summary>The way from each value to the next.</summary>
    [Authored] public Ease Ease { get; private set; }

    /// <summary>Time and value of each key, as a settings file has them: rotations in degrees, sprites by their number in <see cref="Sprites"/>.</summary>
    [Authored] private float[][] keys { get; set => field = [.. value.OrderBy(static key => key.FirstOrDefault())]; } = [];

    /// <summary>What a "sprite" track shows.</summary>
    [Authored] public Sprite[] Sprites { get; private set; } = [];

    public float[] Times => times ??= keys.Length == 0 ? [0] : Array.ConvertAll(keys, static key => key.FirstOrDefault());

    /// <summary>Rotations as quaternions.</summary>
    public Vector4[] Values => values ??= keys.Length == 0 ? [default] : Array.ConvertAll(keys, Read);

    internal bool IsRotation => Property == "rotation";

    private Vector4 Read(float[] key)
    {
        var value = new Vector4(At(1), At(2), At(3), key.Length > 4 ? key[4] : Property == "color" ? 1 : 0);
        return IsRotation ? Maths.FromEuler(value.X, value.Y, value.Z).AsVector4() : value;

        float At(int index) => index < key.Length ? key[index] : 0;
    }

    public Vector4 At(float time)
    {
        var (at, all) = (Times, Values);
        int last = at.Length - 1;
        if (time <= at[0]) return all[0];
        if (time >= at[last]) return all[last];
        // Most keys lie at even distances: then the first guess is right.
        int key = Math.Min(last - 1, (int)((time - at[0]) / (at[last] - at[0]) * last));
        while (at[key] > time) key--;
        while (at[key + 1] <= time) key++;
        if (IsStepped) return all[key];
        if (IsSmooth) return Sweep(key, time);
        float part = Ease.At((time - at[key]) / (at[key + 1] - at[key]));
        if (!IsRotation) return all[key] + (all[key + 1] - all[key]) * part;
        // Neighbouring keys are near each other, so the straight way is as good as the arc. Keys further apart were written by hand.
        float dot = Vector4.Dot(all[key], all[key + 1]);
        if (dot > 0.95f) return Vector4.Normalize(all[key] + (all[key + 1] - all[key]) * part);
        return Quaternion.Slerp(all[key].AsQuaternion(), all[key + 1].AsQuaternion(), part).AsVector4();
    }

    private Vector4 Sweep(int key, float time)
    {
        var (at, all) = (Times, Values);
        int before = Math.Max(0, key - 1), after = Math.Min(all.Length - 1, key + 2);
        Vector4 a = all[key], b = Near(key + 1), slopeA = (b - Near(before)) / (at[key + 1] - at[before]), slopeB = (Near(after) - a) / (at[after] - at[key]);
        float width = at[key + 1] - at[key], t = (time - at[key]) / width, t2 = t * t, t3 = t2 * t;
        var value = (2 * t3 - 3 * t2 + 1) * a + (t3 - 2 * t2 + t) * width * slopeA + (3 * t2 - 2 * t3) * b + (t3 - t2) * width * slopeB;
        return IsRotation ? Vector4.Normalize(value) : value;

        // Of a turn's two names the one that is nearer.
        Vector4 Near(int index) => IsRotation && Vector4.Dot(all[index], all[key]) < 0 ? -all[index] : all[index];
    }
}
