namespace Engine;

/// <summary>
/// Plays one clip at a time, without a controller. Looping ones go on until they are stopped; others leave their last pose. Switched off it stands
/// still, and goes on from there.
/// </summary>
public sealed class ClipPlayer : Component
{
    private static readonly CallList<ClipPlayer> all = new(static player => player.Evaluate());
    private static readonly List<ClipEvent> due = [];

    private readonly Dictionary<string, PlayState> states = [];
    private readonly Mix mix = new();
    private Pose? pose;
    private PlayState? playing;

    static ClipPlayer() => Statics.Resetting += all.Clear;

    /// <summary>Otherwise those of the model on this object or below.</summary>
    [Authored] private Clip[] clips { get; set; } = [];

    /// <summary>Begins by itself when the object is activated.</summary>
    [Authored] public string Automatic { get; set; } = "";

    /// <summary>Seconds into the automatic clip, so that equal things side by side are out of step.</summary>
    [Authored] public float AutomaticTime { get; set; }

    public Clip? this[string name] => State(name)?.Clip;

    public bool IsPlaying => playing is not null;

    /// <summary>From its start.</summary>
    public void Play(string name)
    {
        if (State(name) is not { } state)
        {
            if (name.Length > 0) Log.WarnOnce($"\"{Name}\" has no clip \"{name}\" to play{Spelling.Hint(name, Known.Select(static clip => clip.Name))}; it goes on as it is");
            return;
        }
        playing = state;
        state.Begin();
    }

    /// <summary>What it plays while nobody asks for anything else.</summary>
    public void PlayAutomatic() => Play(Automatic);

    public void Stop() => playing = null;

    /// <summary>How a clip is played, or will be. Null if there is none of that name.</summary>
    public PlayState? State(string name)
    {
        if (states.TryGetValue(name, out var known)) return known;
        return Array.Find(Known, clip => clip.Name == name) is { } clip ? states[name] = new(clip) : null;
    }

    private Clip[] Known => clips.Length > 0 ? clips : Object.AllInChildren<Model>(inactive: true).FirstOrDefault(static model => model.Clips.Length > 0)?.Clips ?? [];

    protected internal override void OnEnabled()
    {
        all.Add(this);
        if (IsPlaying || Automatic.Length == 0) return;
        Play(Automatic);
        if (playing is not null) playing.Time = AutomaticTime;
    }

    protected internal override void OnDisabled() => all.Remove(this);

    internal static void EvaluateAll() => all.Run();

    private void Evaluate()
    {
        if (playing is not { } state) return;
        state.Bound ??= Bind(state.Clip);
        bool goesOn = state.Advance(Clock.Delta, due);
        mix.Clear(pose!.Count);
        pose.Begin();
        pose.Add(mix, state.Bound, state.ClipTime, 1);
        pose.Lay(mix, 1);
        pose.Write();
        if (!goesOn) playing = null;
        NamedCall.RunAll(Transform, due);
    }

    private BoundClip Bind(Clip clip)
    {
        foreach (var track in clip.Tracks)
            if (Channel.Find(Transform, track.Path) is null)
                Log.WarnOnce($"the clip \"{clip.Name}\" moves \"{track.Path}\", which is not below \"{Name}\"{Spelling.Hint(track.Path, Transform.PathsBelow())}; nothing moves there");
        return (pose ??= new(Transform)).Bind(clip);
    }
}

/// <summary>One clip of a <see cref="ClipPlayer"/>.</summary>
public sealed class PlayState(Clip clip)
{
    private bool hasBegun;

    public Clip Clip => clip;
    /// <summary>Below zero it plays backwards.</summary>
    public float Speed { get; set; } = 1;
    /// <summary>Seconds, at the speed of 1.</summary>
    public float Length => clip.Length;
    /// <summary>Seconds since its start, over all loops.</summary>
    public float Time { get; set; }

    internal BoundClip? Bound { get; set; }
    internal float ClipTime => clip.Loops && Length > 0 ? Maths.Repeat(Time, Length) : Math.Clamp(Time, 0, Length);

    internal void Begin()
    {
        Time = Speed < 0 ? Length : 0;
        hasBegun = false;
    }

    /// <summary>False when it has come to its end.</summary>
    internal bool Advance(float delta, List<ClipEvent> due)
    {
        float before = Time;
        Time += delta * Speed;
        if (!clip.Loops) Time = Math.Clamp(Time, 0, Length);
        float length = Math.Max(1e-3f, Length);
        clip.CallsBetween(before / length, Time / length, clip.Loops, !hasBegun, Speed < 0, due);
        hasBegun = true;
        return clip.Loops || (Speed < 0 ? Time > 0 : Time < Length);
    }
}

/// <summary>What happens at the end of a clip, for those who play clips in their own way.</summary>
public enum WrapMode { Default = 0, Once = 1, Loop = 2, PingPong = 4, ClampForever = 8 }
