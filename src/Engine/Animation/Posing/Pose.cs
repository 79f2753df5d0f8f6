namespace Engine;

/// <summary>
/// All values that clips change on one animated object. They are blended layer by layer, and the result is written
/// once.
/// </summary>
/// <remarks>
/// A value that is no longer animated by any clip is reset to its initial value once, and is not written after that.
/// </remarks>
internal sealed class Pose(Transform root)
{
    private readonly Dictionary<(string Path, string Property), int> _channelIndices = [];
    private readonly List<Channel?> _channels = [];
    private readonly List<Vector4> _initialValues = [];
    private readonly Mix _result = new();
    private bool[] _wasMoved = [];

    public int Count => _channels.Count;

    /// <summary>
    /// Lets the next call of <see cref="Bind"/> search for all animated objects that were missing so far or have been
    /// destroyed. Necessary after the body of the character was replaced.
    /// </summary>
    public void Refresh()
    {
        foreach (var (key, index) in _channelIndices.ToArray())
            if (_channels[index] is null or { IsGone: true }) _channelIndices.Remove(key);
    }

    /// <param name="tracks">
    /// Tracks to play instead of the clip's own. The length and the events are still those of the clip.
    /// </param>
    public BoundClip Bind(Clip clip, ClipTrack[]? tracks = null)
    {
        tracks ??= clip.Tracks;
        var bound = (ClipTrack[])tracks.Clone();
        var indices = new int[tracks.Length];
        for (int i = 0; i < tracks.Length; i++)
        {
            var key = (tracks[i].Path, tracks[i].Property);
            if (!_channelIndices.TryGetValue(key, out indices[i]))
            {
                var channel = Channel.Find(root, tracks[i]);
                _channelIndices[key] = indices[i] = _channels.Count;
                _channels.Add(channel);
                _initialValues.Add(channel?.Value ?? default);
            }
            if (_channels[indices[i]] is Channel.SpriteChannel sprites) bound[i] = sprites.AddSprites(tracks[i]);
        }
        return new(clip, bound, indices);
    }

    // ---- Mix ----

    public void Begin() => _result.Clear(_channels.Count);

    public void Add(Mix to, BoundClip clip, float time, float weight)
    {
        if (weight <= 0) return;
        for (int i = 0; i < clip.Tracks.Length; i++)
        {
            int index = clip.ChannelIndices[i];
            if (_channels[index] is { } channel) to.Add(index, clip.Tracks[i].At(time), weight, channel.Kind);
        }
    }

    /// <summary>Adds the blended values of another mix, as if that mix were a single clip.</summary>
    public void Add(Mix to, Mix other, float weight)
    {
        if (weight <= 0) return;
        for (int i = 0; i < other.Count; i++)
            if (other.Weights[i] > 0 && _channels[i] is { } channel)
                to.Add(i, other.Value(i, channel.Kind), weight * Math.Min(1, other.Weights[i]), channel.Kind);
    }

    /// <summary>Applies the mix of a layer on top of the result of the previous layers.</summary>
    /// <param name="mask">True for each channel that the layer may change. Null for all channels.</param>
    /// <param name="additiveTo">
    /// The reference pose of an additive layer: the layer only adds what differs from this pose. Null for other layers.
    /// </param>
    public void Apply(Mix layer, float weight, bool[]? mask = null, Mix? additiveTo = null)
    {
        if (weight <= 0) return;
        for (int i = 0; i < layer.Count; i++)
        {
            if (layer.Weights[i] <= 0 || _channels[i] is not { } channel || mask is not null && !mask[i]) continue;
            float effectiveWeight = Math.Min(1, layer.Weights[i]) * weight;
            var value = layer.Value(i, channel.Kind);
            var below = _result.Weights[i] > 0 ? _result.Sums[i] : _initialValues[i];
            if (channel.Kind == ChannelKind.Switch) value = effectiveWeight >= 0.5f ? value : below;
            else if (additiveTo is { } reference)
                value = AddDifference(below, reference.Value(i, channel.Kind), value, effectiveWeight, channel.Kind);
            else if (effectiveWeight < 0.9999f) value = Between(below, value, effectiveWeight, channel.Kind);
            _result.Sums[i] = value;
            _result.Weights[i] = 1;
        }
    }

    public void Write()
    {
        if (_wasMoved.Length < _channels.Count) Array.Resize(ref _wasMoved, _channels.Count);
        for (int i = 0; i < _channels.Count; i++)
        {
            bool isMoved = _result.Weights[i] > 0;
            if (!isMoved && !_wasMoved[i] || _channels[i] is not { IsGone: false } channel) continue;
            _wasMoved[i] = isMoved;
            channel.Value = isMoved ? _result.Sums[i] : _initialValues[i];
        }
    }

    /// <summary>
    /// Returns for each animated property whether its object is at one of the paths, or is a descendant of an object at
    /// one of them.
    /// </summary>
    public bool[] Mask(string[] paths)
    {
        var mask = new bool[_channels.Count];
        foreach (var ((path, _), index) in _channelIndices)
            mask[index] = paths.Any(maskPath => IsWithin(path, maskPath));
        return mask;
    }

    private static bool IsWithin(string path, string parent) =>
        path == parent || path.StartsWith(parent + "/", StringComparison.Ordinal);

    /// <summary>Adds the difference between two values to the result of the previous layers.</summary>
    private static Vector4 AddDifference(Vector4 below, Vector4 from, Vector4 to, float weight, ChannelKind kind)
    {
        if (kind != ChannelKind.Rotation) return below + (to - from) * weight;
        var turn = Quaternion.Conjugate(from.AsQuaternion()) * to.AsQuaternion();
        return (below.AsQuaternion() * Quaternion.Slerp(Quaternion.Identity, turn, weight)).AsVector4();
    }

    private static Vector4 Between(Vector4 a, Vector4 b, float fraction, ChannelKind kind)
    {
        if (kind != ChannelKind.Rotation) return a + (b - a) * fraction;
        return Quaternion.Slerp(a.AsQuaternion(), b.AsQuaternion(), fraction).AsVector4();
    }
}

/// <summary>
/// An animation clip. Each of its tracks animates one property, whose index in the pose is in
/// <paramref name="ChannelIndices"/>.
/// </summary>
internal sealed record BoundClip(Clip Clip, ClipTrack[] Tracks, int[] ChannelIndices)
{
    public float Length { get; } = Clip.Length;
}

/// <summary>Values of a pose while they are being blended: weighted sums, and the sums of the weights.</summary>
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

    public void Add(int index, Vector4 value, float weight, ChannelKind kind)
    {
        if (kind == ChannelKind.Switch)
        {
            if (weight < Weights[index]) return;
            Sums[index] = value;
            Weights[index] = weight;
            return;
        }
        Weights[index] += weight;
        // The quaternions q and -q are the same rotation, but would cancel each other out in the sum.
        if (kind == ChannelKind.Rotation && Vector4.Dot(Sums[index], value) < 0) weight = -weight;
        Sums[index] += value * weight;
    }

    public Vector4 Value(int index, ChannelKind kind) => kind switch
    {
        ChannelKind.Switch => Sums[index],
        ChannelKind.Rotation => Vector4.Normalize(Sums[index]),
        _ => Sums[index] / Weights[index]
    };
}
