namespace Engine;

/// <summary>Plays a <see cref="SequenceAsset"/> on objects of a scene.</summary>
/// <remarks>Runs after the animators, so its values override theirs.</remarks>
public sealed class Director : Component
{
    private static readonly CallList<Director> s_all = new(static director => director.Evaluate());

    private readonly Dictionary<SequenceTrack, object?> _bound = [];
    private readonly List<TrackPlayer> _players = [];
    private readonly List<(ClipEvent Call, SequenceTrack Track)> _calls = [];
    private SequenceAsset? _played;
    private float _time;
    private int _nextCall;

    static Director() => Statics.Resetting += s_all.Clear;

    [Authored] public SequenceAsset? Asset { get; set; }
    /// <summary>The object that each track of the sequence controls.</summary>
    /// <remarks>The keys are the names from <see cref="SequenceTrack.Stream"/>.</remarks>
    [Authored] private Dictionary<string, EngineObject> bindings { get; set; } = [];

    public bool IsPlaying { get; private set; }

    /// <summary>
    /// Raised once for each playback: at its end, when it is stopped, or when the object is deactivated.
    /// </summary>
    public event Action<Director>? Stopped;

    /// <summary>
    /// The tracks of the sequence. Stream is the name of a track, and Source is the track itself, which can be passed
    /// to <see cref="Bind"/>.
    /// </summary>
    public IEnumerable<(string Stream, object Source)> Outputs =>
        (Asset?.Tracks ?? []).Select(static track => (track.Stream, (object)track));

    /// <param name="target">
    /// The object that the track controls, or one of its components. If null, the track has no effect.
    /// </param>
    public void Bind(object source, object? target)
    {
        if (source is SequenceTrack track) _bound[track] = target;
    }

    /// <summary>Plays the sequence from its beginning, starting with the next evaluation.</summary>
    public void Play()
    {
        IsPlaying = true;
        _time = 0;
        _nextCall = 0;
        _played = null;
    }

    public void Stop()
    {
        if (!IsPlaying) return;
        IsPlaying = false;
        Guard.Raise(Stopped, this);
    }

    protected internal override void OnEnabled() => s_all.Add(this);

    protected internal override void OnDisabled()
    {
        s_all.Remove(this);
        if (!Object.ActiveInHierarchy) Stop();
    }

    internal static void EvaluateAll() => s_all.Run();

    private void Evaluate()
    {
        if (!IsPlaying) return;
        if (IsMissing(Asset))
        {
            Stop();
            return;
        }
        if (ReferenceEquals(_played, Asset)) _time += Clock.Delta;
        else Prepare(Asset);
        float length = Asset.Length;
        foreach (var player in _players) player.Apply(Math.Min(_time, length));

        var sequence = _played;
        // Each call may stop or restart the sequence, or destroy this component. The loop condition checks this before
        // the next call.
        while (IsPlaying && ReferenceEquals(sequence, _played) && IsCallDue)
        {
            var (call, track) = _calls[_nextCall++];
            if (Target(track) is not { } target || EngineObject.IsMissing(target)) continue;
            if (target is Component component && NamedCall.Run(component, call.Method, call.Argument)) continue;
            if (ObjectOf(target) is { } called && !NamedCall.Run(called, call.Method, call.Argument))
                Log.WarnOnce($"Sequence \"{sequence?.Name}\" calls \"{call.Method}\", but \"{called.Name}\" has no such method, or it takes another argument; the call is skipped");
        }
        if (IsPlaying && _played is not null && _time >= length) Stop();
    }

    private bool IsCallDue => _nextCall < _calls.Count && _calls[_nextCall].Call.Time <= _time;

    private object? Target(SequenceTrack track) =>
        _bound.TryGetValue(track, out var target) ? target : bindings.GetValueOrDefault(track.Stream);

    private static SceneObject? ObjectOf(object? target) => target as SceneObject ?? (target as Component)?.Object;

    private void Prepare(SequenceAsset asset)
    {
        _played = asset;
        _players.Clear();
        _calls.Clear();
        foreach (var track in asset.Tracks)
        {
            foreach (var call in track.Calls) _calls.Add((call, track));
            var target = Target(track);
            if (!_bound.ContainsKey(track) && !bindings.ContainsKey(track.Stream))
                Log.WarnOnce($"Director \"{Name}\" has no object for the stream \"{track.Stream}\" of \"{asset.Name}\"{Spelling.Hint(track.Stream, bindings.Keys)}; the stream is skipped");
            if (!IsMissing(target) && ObjectOf(target) is { } controlled)
                _players.Add(new(controlled, track, asset.Length));
        }
        var ordered = _calls.OrderBy(static entry => entry.Call.Time).ToArray();
        _calls.Clear();
        _calls.AddRange(ordered);
    }

    private sealed class TrackPlayer
    {
        private readonly SceneObject _target;
        private readonly Pose _pose;
        private readonly Mix _mix = new();
        private readonly BoundClip _keys;
        private readonly (float At, BoundClip? Clip)[] _clips;

        public TrackPlayer(SceneObject target, SequenceTrack track, float length)
        {
            _target = target;
            _pose = new(target.Transform);
            _keys = _pose.Bind(track.AsClip(length));
            var clips = track.Clips.OrderBy(static clip => clip.At);
            _clips = [.. clips.Select(clip => (clip.At, clip.Clip is null ? null : _pose.Bind(clip.Clip)))];
        }

        public void Apply(float time)
        {
            if (_target.IsGone) return;
            _mix.Clear(_pose.Count);
            _pose.Begin();
            int last = _clips.Length - 1;
            while (last >= 0 && _clips[last].At > time) last--;
            if (last >= 0 && _clips[last].Clip is { } clip)
            {
                float clipTime = time - _clips[last].At;
                if (clip.Clip.Loops) clipTime = Maths.Repeat(clipTime, Math.Max(1e-3f, clip.Length));
                _pose.Add(_mix, clip, clipTime, 1);
            }
            _pose.Apply(_mix, 1);
            _mix.Clear(_pose.Count);
            _pose.Add(_mix, _keys, time, 1);
            _pose.Apply(_mix, 1);
            _pose.Write();
        }
    }
}
