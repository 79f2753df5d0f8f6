namespace Engine;

/// <summary>Plays a <see cref="SequenceAsset"/> with the things of a scene. What it sets counts over what animators do.</summary>
public sealed class Director : Component
{
    private static readonly CallList<Director> all = new(static director => director.Evaluate());

    private readonly Dictionary<SequenceTrack, object?> bound = [];
    private readonly List<Part> parts = [];
    private readonly List<(ClipEvent Call, SequenceTrack Track)> calls = [];
    private SequenceAsset? played;
    private float time;
    private int nextCall;

    static Director() => Statics.Resetting += all.Clear;

    [Authored] public SequenceAsset? Asset { get; set; }
    /// <summary>Who plays each stream.</summary>
    [Authored] private Dictionary<string, EngineObject> bindings { get; set; } = [];

    public bool IsPlaying { get; private set; }

    /// <summary>Once for each play: at its end, when it is stopped, and when its object is deactivated.</summary>
    public event Action<Director>? Stopped;

    /// <summary>The streams, each with what <see cref="Bind"/> wants to know it by.</summary>
    public IEnumerable<(string Stream, object Source)> Outputs => (Asset?.Tracks ?? []).Select(static track => (track.Stream, (object)track));

    /// <param name="target">An object or a component of it; null for nobody.</param>
    public void Bind(object source, object? target)
    {
        if (source is SequenceTrack track) bound[track] = target;
    }

    /// <summary>From the start, at the next evaluation.</summary>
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
        foreach (var part in parts) part.Show(Math.Min(time, length));

        // Any call may end, stop or begin it anew.
        for (var now = played; IsPlaying && ReferenceEquals(now, played) && nextCall < calls.Count && calls[nextCall].Call.Time <= time;)
        {
            var (call, track) = calls[nextCall++];
            if (Target(track) is not { } target || EngineObject.IsMissing(target)) continue;
            if (target is Component component && NamedCall.Run(component, call.Method, call.Argument)) continue;
            if (ObjectOf(target) is { } called && !NamedCall.Run(called, call.Method, call.Argument))
                Log.WarnOnce($"the sequence \"{now?.Name}\" calls \"{call.Method}\", which \"{called.Name}\" does not have, or not with such an argument");
        }
        if (IsPlaying && played is not null && time >= length) Stop();
    }

    private object? Target(SequenceTrack track) => bound.TryGetValue(track, out var target) ? target : bindings.GetValueOrDefault(track.Stream);

    private static SceneObject? ObjectOf(object? target) => target as SceneObject ?? (target as Component)?.Object;

    private void Prepare(SequenceAsset asset)
    {
        played = asset;
        parts.Clear();
        calls.Clear();
        foreach (var track in asset.Tracks)
        {
            foreach (var call in track.Calls) calls.Add((call, track));
            var target = Target(track);
            if (!bound.ContainsKey(track) && !bindings.ContainsKey(track.Stream)) Log.WarnOnce($"\"{Name}\" names nobody who plays \"{track.Stream}\" in \"{asset.Name}\"{Spelling.Hint(track.Stream, bindings.Keys)}");
            if (!IsMissing(target) && ObjectOf(target) is { } moved) parts.Add(new(moved, track, asset.Length));
        }
        var ordered = calls.OrderBy(static entry => entry.Call.Time).ToArray();
        calls.Clear();
        calls.AddRange(ordered);
    }

    /// <summary>One track with the object that it moves.</summary>
    private sealed class Part
    {
        private readonly SceneObject moved;
        private readonly Pose pose;
        private readonly Mix mix = new();
        private readonly BoundClip values;
        private readonly (float At, BoundClip? Clip)[] clips;

        public Part(SceneObject moved, SequenceTrack track, float length)
        {
            this.moved = moved;
            pose = new(moved.Transform);
            values = pose.Bind(track.AsClip(length));
            clips = [.. track.Clips.OrderBy(static clip => clip.At).Select(clip => (clip.At, clip.Clip is null ? null : pose.Bind(clip.Clip)))];
        }

        public void Show(float time)
        {
            if (moved.IsGone) return;
            mix.Clear(pose.Count);
            pose.Begin();
            int last = clips.Length - 1;
            while (last >= 0 && clips[last].At > time) last--;
            if (last >= 0 && clips[last].Clip is { } clip) pose.Add(mix, clip, clip.Clip.Loops ? Maths.Repeat(time - clips[last].At, Math.Max(1e-3f, clip.Length)) : time - clips[last].At, 1);
            pose.Lay(mix, 1);
            mix.Clear(pose.Count);
            pose.Add(mix, values, time, 1);
            pose.Lay(mix, 1);
            pose.Write();
        }
    }
}
