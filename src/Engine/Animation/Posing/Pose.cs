namespace Engine;

/// <summary>
/// All that one animated object moves. Clips are mixed, layer over layer, and written once. What no clip moves any more goes back to where it
/// was at first, and is then left alone.
/// </summary>
internal sealed class Pose(Transform root)
{
    private readonly Dictionary<(string Path, string Property), int> places = [];
    private readonly List<Channel?> channels = [];
    private readonly List<Vector4> atRest = [];
    private readonly Mix result = new();
    private bool[] isMoved = [];

    public int Count => channels.Count;

    /// <summary>Looks again for what is gone or was not there: a body may have been exchanged.</summary>
    public void Refresh()
    {
        foreach (var (key, place) in places.ToArray())
            if (channels[place] is null or { IsGone: true }) places.Remove(key);
    }

    /// <param name="tracks">Another clip's movement, told in this one's time.</param>
    public BoundClip Bind(Clip clip, ClipTrack[]? tracks = null)
    {
        tracks ??= clip.Tracks;
        var bound = (ClipTrack[])tracks.Clone();
        var at = new int[tracks.Length];
        for (int i = 0; i < tracks.Length; i++)
        {
            var key = (tracks[i].Path, tracks[i].Property);
            if (!places.TryGetValue(key, out at[i]))
            {
                var channel = Channel.Find(root, tracks[i]);
                places[key] = at[i] = channels.Count;
                channels.Add(channel);
                atRest.Add(channel?.Value ?? default);
            }
            if (channels[at[i]] is Channel.SpriteChannel picture) bound[i] = picture.Take(tracks[i]);
        }
        return new(clip, bound, at);
    }

    // ---- Mix ----

    public void Begin() => result.Clear(channels.Count);

    public void Add(Mix to, BoundClip clip, float time, float weight)
    {
        if (weight <= 0) return;
        for (int i = 0; i < clip.Tracks.Length; i++)
        {
            int place = clip.Places[i];
            if (channels[place] is { } channel) to.Add(place, clip.Tracks[i].At(time), weight, channel.Kind);
        }
    }

    /// <summary>What was mixed before, as one more clip.</summary>
    public void Add(Mix to, Mix earlier, float weight)
    {
        if (weight <= 0) return;
        for (int i = 0; i < earlier.Count; i++)
            if (earlier.Weights[i] > 0 && channels[i] is { } channel) to.Add(i, earlier.Value(i, channel.Kind), weight * Math.Min(1, earlier.Weights[i]), channel.Kind);
    }

    /// <summary>Lays a mix over what lies there so far.</summary>
    /// <param name="mask">Which places it may move; null for all.</param>
    /// <param name="additiveTo">For a layer that adds to those below: the pose that stands for no change.</param>
    public void Lay(Mix layer, float weight, bool[]? mask = null, Mix? additiveTo = null)
    {
        if (weight <= 0) return;
        for (int i = 0; i < layer.Count; i++)
        {
            if (layer.Weights[i] <= 0 || channels[i] is not { } channel || mask is not null && !mask[i]) continue;
            float share = Math.Min(1, layer.Weights[i]) * weight;
            var value = layer.Value(i, channel.Kind);
            var below = result.Weights[i] > 0 ? result.Sums[i] : atRest[i];
            if (channel.Kind == ChannelKind.Switch) value = share >= 0.5f ? value : below;
            else if (additiveTo is { } reference)
                value = channel.Kind == ChannelKind.Rotation
                    ? (below.AsQuaternion() * Quaternion.Slerp(Quaternion.Identity, Quaternion.Conjugate(reference.Value(i, channel.Kind).AsQuaternion()) * value.AsQuaternion(), share)).AsVector4()
                    : below + (value - reference.Value(i, channel.Kind)) * share;
            else if (share < 0.9999f) value = Between(below, value, share, channel.Kind);
            result.Sums[i] = value;
            result.Weights[i] = 1;
        }
    }

    public void Write()
    {
        if (isMoved.Length < channels.Count) Array.Resize(ref isMoved, channels.Count);
        for (int i = 0; i < channels.Count; i++)
        {
            bool moves = result.Weights[i] > 0;
            if (!moves && !isMoved[i] || channels[i] is not { IsGone: false } channel) continue;
            isMoved[i] = moves;
            channel.Value = moves ? result.Sums[i] : atRest[i];
        }
    }

    /// <summary>The places that lie in one of the paths.</summary>
    public bool[] Mask(string[] paths)
    {
        var mask = new bool[channels.Count];
        foreach (var ((path, _), place) in places)
            mask[place] = paths.Any(part => path == part || path.StartsWith(part + "/", StringComparison.Ordinal));
        return mask;
    }

    private static Vector4 Between(Vector4 a, Vector4 b, float part, ChannelKind kind) =>
        kind == ChannelKind.Rotation ? Quaternion.Slerp(a.AsQuaternion(), b.AsQuaternion(), part).AsVector4() : a + (b - a) * part;
}

/// <summary>A clip with the places of what it moves.</summary>
internal sealed record BoundClip(Clip Clip, ClipTrack[] Tracks, int[] Places)
{
    public float Length { get; } = Clip.Length;
}

/// <summary>Values of a pose that are being mixed, each with the weight that went into it.</summary>
internal sealed class Mix
{
    public int Count { get; private set; }
    public Vector4[] Sums { get; private set; } = [];
    public float[] Weights { get; private set; } = [];

    public void Clear(int count)
    {
        Count = count;
        if (Sums.Length < count)
        {
            Sums = new Vector4[count];
            Weights = new float[count];
            return;
        }
        Array.Clear(Sums, 0, count);
        Array.Clear(Weights, 0, count);
    }

    public void Add(int place, Vector4 value, float weight, ChannelKind kind)
    {
        if (kind == ChannelKind.Switch)
        {
            if (weight < Weights[place]) return;
            Sums[place] = value;
            Weights[place] = weight;
            return;
        }
        Weights[place] += weight;
        // Each turn has two names; the sum of both would be none.
        if (kind == ChannelKind.Rotation && Vector4.Dot(Sums[place], value) < 0) weight = -weight;
        Sums[place] += value * weight;
    }

    public Vector4 Value(int place, ChannelKind kind) => kind switch
    {
        ChannelKind.Switch => Sums[place],
        ChannelKind.Rotation => Vector4.Normalize(Sums[place]),
        _ => Sums[place] / Weights[place]
    };
}
