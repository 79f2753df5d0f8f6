namespace Engine;

/// <summary>Plays a <see cref="SequenceAsset"/> on objects of a scene.</summary>
/// <remarks>Runs after the animators, so its values override theirs.</remarks>
public sealed class Director : Component
{
    private static readonly CallList<Director> all = new(static director => director.Evaluate());

    private readonly Dictionary<SequenceTrack, object?> bound = [];
    private readonly List<TrackPlayer> players = [];
    private readonly List<(ClipEvent Call, SequenceTrack Track)> calls = [];
    private SequenceAsset? played;
    private float time;
    private int nextCall;

    static Director() => Statics.Resetting += all.Clear;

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
        if (source is SequenceTrack track) bound[track] = target;
    }

    /// <summary>Plays the sequence from its beginning, starting with the next evaluation.</summary>
    public void Play()
    {
        IsPlaying = true;
        time = 0;
        nextCall = 0;
        played = null;
    }

    public void Stop()
    {
        if (!IsPlaying) return;
        IsPlaying = false;
        Guard.Raise(Stopped, this);
    }

    protected internal override void OnEnabled() => all.Add(this);

    protected internal override void OnDisabled()
    {
        all.Remove(this);
        if (!Object.ActiveInHierarchy) Stop();
    }

    internal static void EvaluateAll() => all.Run();

    private void Evaluate()
    {
        if (!IsPlaying) return;
        if (IsMissing(Asset))
        {
            Stop();
            return;
        }
        if (ReferenceEquals(played, Asset)) time += Clock.Delta;
        else Prepare(Asset);
        float length = Asset.Length;
        foreach (var player in players) player.Apply(Math.Min(time, length));

        // Each call may stop or restart the sequence, or destroy this component. The loop condition checks this before
        // the next call.
        for (var sequence = played; IsPlaying && ReferenceEquals(sequence, played) && nextCall < calls.Count && calls[nextCall].Call.Time <= time;)
        {
            var (call, track) = calls[nextCall++];
            if (Target(track) is not { } target || EngineObject.IsMissing(target)) continue;
            if (target is Component component && NamedCall.Run(component, call.Method, call.Argument)) continue;
            if (ObjectOf(target) is { } called && !NamedCall.Run(called, call.Method, call.Argument))
                Log.WarnOnce($"Sequence \"{sequence?.Name}\" calls \"{call.Method}\", but \"{called.Name}\" has no such method, or it takes another argument; the call is skipped");
        }
        if (IsPlaying && played is not null && time >= length) Stop();
    }

    private object? Target(SequenceTrack track) =>
        bound.TryGetValue(track, out var target) ? target : bindings.GetValueOrDefault(track.Stream);

    private static SceneObject? ObjectOf(object? target) => target as SceneObject ?? (target as Component)?.Object;

    private void Prepare(SequenceAsset asset)
    {
        played = asset;
        players.Clear();
        calls.Clear();
        foreach (var track in asset.Tracks)
        {
            foreach (var call in track.Calls) calls.Add((call, track));
            var target = Target(track);
            if (!bound.ContainsKey(track) && !bindings.ContainsKey(track.Stream))
                Log.WarnOnce($"Director \"{Name}\" has no object for the stream \"{track.Stream}\" of \"{asset.Name}\"{Spelling.Hint(track.Stream, bindings.Keys)}; the stream is skipped");
            if (!IsMissing(target) && ObjectOf(target) is { } controlled)
                players.Add(new(controlled, track, asset.Length));
        }
        var ordered = calls.OrderBy(static entry => entry.Call.Time).ToArray();
        calls.Clear();
        calls.AddRange(ordered);
    }

    private sealed class TrackPlayer
    {
        private readonly SceneObject target;
        private readonly Pose pose;
        private readonly Mix mix = new();
        private readonly BoundClip keys;
        private readonly (float At, BoundClip? Clip)[] clips;

        public TrackPlayer(SceneObject target, SequenceTrack track, float length)
        {
            this.target = target;
            pose = new(target.Transform);
            keys = pose.Bind(track.AsClip(length));
            clips = [.. track.Clips.OrderBy(static clip => clip.At).Select(clip => (clip.At, clip.Clip is null ? null : pose.Bind(clip.Clip)))];
        }

        public void Apply(float time)
        {
            if (target.IsGone) return;
            mix.Clear(pose.Count);
            pose.Begin();
            int last = clips.Length - 1;
            while (last >= 0 && clips[last].At > time) last--;
            if (last >= 0 && clips[last].Clip is { } clip) pose.Add(mix, clip, clip.Clip.Loops ? Maths.Repeat(time - clips[last].At, Math.Max(1e-3f, clip.Length)) : time - clips[last].At, 1);
            pose.Apply(mix, 1);
            mix.Clear(pose.Count);
            pose.Add(mix, keys, time, 1);
            pose.Apply(mix, 1);
            pose.Write();
        }
    }
}
