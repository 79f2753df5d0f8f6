namespace Engine;

/// <summary>
/// An animation, from a model file or from a settings file. All objects that play the clip share its tracks.
/// </summary>
public sealed class Clip : Asset
{
    private float _length;

    /// <summary>Seconds. By default the time of the last key.</summary>
    [Authored] public float Length { get => _length > 0 ? _length : _length = Tracks.Select(static track => track.Times[^1]).DefaultIfEmpty().Max(); set => _length = value; }
    /// <summary>Has no effect on playback, because the times of the keys are in seconds.</summary>
    [Authored] public float FrameRate { get; set; } = 20;
    [Authored] public bool Loops { get; set; }
    [Authored] public ClipTrack[] Tracks { get; set; } = [];
    /// <summary>Sorted by time.</summary>
    [Authored] public ClipEvent[] Events { get; set => field = [.. value.OrderBy(static e => e.Time)]; } = [];

    /// <summary>Adds a method call to the clip.</summary>
    /// <remarks>Objects that are already playing the clip call the method, too.</remarks>
    public void AddEvent(string method, float time, object? argument = null) =>
        Events = [.. Events, new ClipEvent { Method = method, Time = time, Argument = argument }];

    /// <summary>Adds events that report the start and the end of the clip, unless it has them already.</summary>
    public void AddStartAndEndEvents()
    {
        if (!Array.Exists(Events, static e => e.Method == "OnAnimationClipStart")) AddEvent("OnAnimationClipStart", 0);
        if (!Array.Exists(Events, static e => e.Method == "OnAnimationClipEnd")) AddEvent("OnAnimationClipEnd", Length);
    }

    /// <summary>
    /// Adds the events between two playback times to the list <paramref name="due"/>, in playback order.
    /// </summary>
    /// <remarks>
    /// Times are measured in clip lengths: 1.5 is the middle of the second loop. The events of a looping clip are added
    /// once for each loop.
    /// </remarks>
    /// <param name="isBegin">
    /// Playback has just started, so an event exactly at <paramref name="from"/> is included.
    /// </param>
    internal void CollectEvents(double from, double to, bool loops, bool isBegin, bool isBackward, List<ClipEvent> due)
    {
        if (Events.Length == 0) return;
        float length = Math.Max(1e-3f, Length);
        int step = isBackward ? -1 : 1, last = loops ? (int)Math.Floor(to) : 0;
        for (int loop = loops ? (int)Math.Floor(from) : 0; isBackward ? loop >= last : loop <= last; loop += step)
            for (int i = isBackward ? Events.Length - 1 : 0; i >= 0 && i < Events.Length; i += step)
            {
                double time = loop + Math.Clamp(Events[i].Time / length, 0, 1);
                bool isAfterStart = isBackward ? time < from : time > from;
                bool isBeforeEnd = isBackward ? time >= to : time <= to;
                if (isBeforeEnd && (isAfterStart || isBegin && time == from)) due.Add(Events[i]);
            }
    }

    /// <summary>
    /// The copy shares its tracks with the original, but events that are added to one of them do not affect the other.
    /// </summary>
    protected internal override Asset MakeCopy() => new Clip
    {
        Name = Name,
        Length = Length,
        FrameRate = FrameRate,
        Loops = Loops,
        Tracks = Tracks,
        Events = Events
    };

    /// <summary>Finds a clip by its file, or by a model and the name of a clip in it: "Models/Tansy:Walk".</summary>
    internal static Clip Find(string path, ContentResolver home)
    {
        int colon = path.IndexOf(':');
        var found = colon < 0
            ? home.Load<Clip>(path)
            : home.Load<Model>(path[..colon])?.Clips.FirstOrDefault(clip => clip.Name == path[(colon + 1)..]);
        return found ?? throw new FormatException($"there is no clip \"{path}\"");
    }
}

/// <summary>A method call at a certain time of a clip.</summary>
/// <remarks>The method is looked up by name: on the animated object first, then on its parents.</remarks>
public sealed class ClipEvent
{
    [Authored] public string Method { get; set; } = "";
    /// <summary>Seconds.</summary>
    [Authored] public float Time { get; set; }
    /// <summary>Null, a number or a string.</summary>
    [Authored] public object? Argument { get; set; }
}

/// <summary>Animates one property of one object with keyframes.</summary>
public sealed class ClipTrack
{
    private float[]? _times;
    private Vector4[]? _values;

    public ClipTrack() { }
    public ClipTrack(string path, string property, float[] times, Vector4[] values, bool isStepped = false) =>
        (Path, Property, _times, _values, IsStepped) = (path, property, times, values, isStepped);

    /// <summary>Path of the object below the animated one. Empty for the animated object itself.</summary>
    [Authored] public string Path { get; private set; } = "";

    /// <summary>
    /// What to animate: "position", "rotation", "scale", "active", "alpha", "color", "sprite", or a field of a
    /// component, such as "LineRenderer.StartWidth".
    /// </summary>
    /// <remarks>A field of a component can be animated if it is a number, a bool, a vector or a colour.</remarks>
    [Authored] public string Property { get; private set; } = "position";

    /// <summary>Holds each value until the next key.</summary>
    [Authored] public bool IsStepped { get; private set; }

    /// <summary>Interpolates along a smooth curve through all keys, for example for a camera flight.</summary>
    [Authored] public bool IsSmooth { get; private set; }

    /// <summary>Easing from each key to the next.</summary>
    [Authored] public Ease Ease { get; private set; }

    /// <summary>Each key is a list: its time in seconds, then its value.</summary>
    /// <remarks>Rotations are in degrees, sprites are indices into <see cref="Sprites"/>.</remarks>
    [Authored] private float[][] keys { get; set => field = [.. value.OrderBy(static key => key.FirstOrDefault())]; } = [];

    /// <summary>The sprites to choose from if this track animates the property "sprite".</summary>
    /// <remarks>Each key contains an index into this list.</remarks>
    [Authored] public Sprite[] Sprites { get; private set; } = [];

    public float[] Times =>
        _times ??= keys.Length == 0 ? [0] : Array.ConvertAll(keys, static key => key.FirstOrDefault());

    /// <summary>One value for each key. Rotations are quaternions.</summary>
    public Vector4[] Values => _values ??= keys.Length == 0 ? [default] : Array.ConvertAll(keys, ReadValue);

    internal bool IsRotation => Property == "rotation";

    private Vector4 ReadValue(float[] key)
    {
        var value = new Vector4(At(1), At(2), At(3), key.Length > 4 ? key[4] : Property == "color" ? 1 : 0);
        return IsRotation ? Maths.FromEuler(value.X, value.Y, value.Z).AsVector4() : value;

        float At(int index) => index < key.Length ? key[index] : 0;
    }

    public Vector4 At(float time)
    {
        var (keyTimes, keyValues) = (Times, Values);
        int last = keyTimes.Length - 1;
        if (time <= keyTimes[0]) return keyValues[0];
        if (time >= keyTimes[last]) return keyValues[last];
        // A first guess, which is right for evenly spaced keys. For all other keys, the loops correct it.
        int key = Math.Min(last - 1, (int)((time - keyTimes[0]) / (keyTimes[last] - keyTimes[0]) * last));
        while (keyTimes[key] > time) key--;
        while (keyTimes[key + 1] <= time) key++;
        if (IsStepped) return keyValues[key];
        if (IsSmooth) return Spline(key, time);
        float fraction = Ease.At((time - keyTimes[key]) / (keyTimes[key + 1] - keyTimes[key]));
        if (!IsRotation) return keyValues[key] + (keyValues[key + 1] - keyValues[key]) * fraction;
        // Neighbouring rotations are usually so close that linear interpolation is as good as a slerp. Only keys
        // written by hand are further apart.
        float dot = Vector4.Dot(keyValues[key], keyValues[key + 1]);
        if (dot > 0.95f) return Vector4.Normalize(keyValues[key] + (keyValues[key + 1] - keyValues[key]) * fraction);
        return Quaternion.Slerp(keyValues[key].AsQuaternion(), keyValues[key + 1].AsQuaternion(), fraction).AsVector4();
    }

    private Vector4 Spline(int key, float time)
    {
        var (keyTimes, keyValues) = (Times, Values);
        int before = Math.Max(0, key - 1), after = Math.Min(keyValues.Length - 1, key + 2);
        Vector4 a = keyValues[key], b = Aligned(key + 1);
        var slopeA = (b - Aligned(before)) / (keyTimes[key + 1] - keyTimes[before]);
        var slopeB = (Aligned(after) - a) / (keyTimes[after] - keyTimes[key]);
        float width = keyTimes[key + 1] - keyTimes[key];
        float t = (time - keyTimes[key]) / width, t2 = t * t, t3 = t2 * t;
        var value = (2 * t3 - 3 * t2 + 1) * a
            + (t3 - 2 * t2 + t) * width * slopeA
            + (3 * t2 - 2 * t3) * b
            + (t3 - t2) * width * slopeB;
        return IsRotation ? Vector4.Normalize(value) : value;

        // The quaternions q and -q are the same rotation: returns the one that is closer to the current key.
        Vector4 Aligned(int index)
        {
            bool isOpposite = IsRotation && Vector4.Dot(keyValues[index], keyValues[key]) < 0;
            return isOpposite ? -keyValues[index] : keyValues[index];
        }
    }
}
