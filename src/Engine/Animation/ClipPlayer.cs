namespace Engine;

/// <summary>Plays one clip at a time, without a controller.</summary>
/// <remarks>
/// Looping clips play until they are stopped. Others end in their last pose. Playback is paused while the component is
/// disabled.
/// </remarks>
public sealed class ClipPlayer : Component
{
    private static readonly CallList<ClipPlayer> s_all = new(static player => player.Evaluate());
    private static readonly List<ClipEvent> s_due = [];

    private readonly Dictionary<string, PlayState> _states = [];
    private readonly Mix _mix = new();
    private Pose? _pose;
    private PlayState? _playing;

    static ClipPlayer() => Statics.Resetting += s_all.Clear;

    /// <summary>
    /// The animation clips to play. If empty, this component plays the clips of the model on the same object or on one
    /// of its descendants.
    /// </summary>
    [Authored] private Clip[] clips { get; set; } = [];

    /// <summary>
    /// Name of the clip that starts when the component is enabled, unless another one is still playing. Empty for none.
    /// </summary>
    [Authored] public string Automatic { get; set; } = "";

    /// <summary>
    /// The position in seconds at which the automatically played clip begins. Give identical objects different
    /// positions, so that they do not move in unison.
    /// </summary>
    [Authored] public float AutomaticTime { get; set; }

    public Clip? this[string name] => State(name)?.Clip;

    public bool IsPlaying => _playing is not null;

    /// <summary>Plays a clip from its start, even if it is already playing.</summary>
    public void Play(string name)
    {
        if (State(name) is not { } state)
        {
            if (name.Length > 0)
                Log.WarnOnce($"ClipPlayer \"{Name}\" has no clip \"{name}\" to play{Spelling.Hint(name, AvailableClips.Select(static clip => clip.Name))}; the call has no effect");
            return;
        }
        _playing = state;
        state.Begin();
    }

    /// <summary>
    /// Plays a clip, unless it is already playing. For buttons: if every tap of a child who drums on them started the
    /// clip again, it would flash.
    /// </summary>
    public void PlayToEnd(string name)
    {
        if (_playing is null || !ReferenceEquals(_playing, State(name))) Play(name);
    }

    /// <summary>Plays the <see cref="Automatic"/> clip, for example after another one has ended.</summary>
    public void PlayAutomatic() => Play(Automatic);

    public void Stop() => _playing = null;

    /// <summary>Returns the playback state of a clip, even if the clip has not been played yet.</summary>
    /// <remarks>Null if there is no clip of that name.</remarks>
    public PlayState? State(string name)
    {
        if (_states.TryGetValue(name, out var state)) return state;
        return Array.Find(AvailableClips, clip => clip.Name == name) is { } clip ? _states[name] = new(clip) : null;
    }

    private Clip[] AvailableClips
    {
        get
        {
            if (clips.Length > 0) return clips;
            var models = Object.AllInChildren<Model>(inactive: true);
            return models.FirstOrDefault(static model => model.Clips.Length > 0)?.Clips ?? [];
        }
    }

    protected internal override void OnEnabled()
    {
        s_all.Add(this);
        if (IsPlaying || Automatic.Length == 0) return;
        Play(Automatic);
        if (_playing is not null) _playing.Time = AutomaticTime;
    }

    protected internal override void OnDisabled() => s_all.Remove(this);

    internal static void EvaluateAll() => s_all.Run();

    private void Evaluate()
    {
        if (_playing is not { } state) return;
        state.Bound ??= Bind(state.Clip);
        bool isStillPlaying = state.Advance(Clock.Delta, s_due);
        _mix.Clear(_pose!.Count);
        _pose.Begin();
        _pose.Add(_mix, state.Bound, state.ClipTime, 1);
        _pose.Apply(_mix, 1);
        _pose.Write();
        if (!isStillPlaying) _playing = null;
        NamedCall.RunAll(Transform, s_due);
    }

    private BoundClip Bind(Clip clip)
    {
        foreach (var track in clip.Tracks)
            if (Channel.Find(Transform, track.Path) is null)
                Log.WarnOnce($"Clip \"{clip.Name}\" moves \"{track.Path}\", which is not below \"{Name}\"{Spelling.Hint(track.Path, Transform.PathsBelow())}; the track is ignored");
        return (_pose ??= new(Transform)).Bind(clip);
    }
}

/// <summary>
/// Playback state of one clip of a <see cref="ClipPlayer"/>. Changes of the speed and the time also have an effect
/// while the clip is playing.
/// </summary>
public sealed class PlayState(Clip clip)
{
    private bool _hasBegun;

    public Clip Clip => clip;
    /// <summary>A negative speed plays the clip backwards.</summary>
    public float Speed { get; set; } = 1;
    /// <summary>Seconds that the clip takes at a speed of 1.</summary>
    public float Length => clip.Length;
    /// <summary>Seconds since the start of the clip, finished loops included.</summary>
    public double Time { get; set; }

    internal BoundClip? Bound { get; set; }
    internal float ClipTime =>
        clip.Loops && Length > 0 ? Maths.Repeat((float)(Time % Length), Length) : (float)Math.Clamp(Time, 0, Length);

    internal void Begin()
    {
        Time = Speed < 0 ? Length : 0;
        _hasBegun = false;
    }

    /// <summary>Returns false once the clip has ended.</summary>
    internal bool Advance(float delta, List<ClipEvent> due)
    {
        double previousTime = Time;
        Time += delta * Speed;
        if (!clip.Loops) Time = Math.Clamp(Time, 0, Length);
        float length = Math.Max(1e-3f, Length);
        clip.CollectEvents(previousTime / length, Time / length, clip.Loops, !_hasBegun, Speed < 0, due);
        _hasBegun = true;
        return clip.Loops || (Speed < 0 ? Time > 0 : Time < Length);
    }
}

/// <summary>What happens at the end of a clip.</summary>
/// <remarks>Not used by the engine itself, but by components outside the engine that control an animator.</remarks>
public enum WrapMode { Default = 0, Once = 1, Loop = 2, PingPong = 4, ClampForever = 8 }
