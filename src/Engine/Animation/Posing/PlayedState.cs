namespace Engine;

/// <summary>A state being played.</summary>
internal sealed class PlayedState(Animator animator)
{
    private const float Standing = 0.02f, SmallestStep = 0.6f, GaitChange = 0.2f;

    private double before;
    private float rest;                                     // seconds, for clips that do not follow the steps
    private bool hasBegun;
    private float[] weights = [], wanted = [];
    private BoundClip[] clips = [];
    private AnimatorState? clipsOf;
    private int clipsVersion;
    private bool loops;

    public AnimatorState? State { get; set; }
    /// <summary>Loops done, and the part of the one under way.</summary>
    public double Time { get; private set; }
    public bool IsEntered { get; set; }
    /// <summary>Entered in this evaluation.</summary>
    public bool IsNew { get; set; }
    /// <summary>Shows first the very moment that somebody asked for.</summary>
    public bool IsHeld { get; set; }

    public StateInfo Info
    {
        get
        {
            Bind();
            return new(State, (float)Time, clips.Length > 0 ? clips[0].Length : 0, loops);
        }
    }

    /// <summary>Nothing moves any more, until somebody leads on.</summary>
    public bool IsAtEnd => !loops && clips.Length <= 1 && before >= 1 && Time >= 1 && clipsVersion == animator.ClipsVersion;

    public void Begin(AnimatorState? state, float at, bool isEntered)
    {
        State = state;
        Bind();
        Time = before = at;
        rest = at * (clips.Length > 0 ? clips[0].Length : 0);
        IsEntered = isEntered;
        IsNew = true;
        IsHeld = hasBegun = false;
    }

    /// <summary>In this step, for one that loops: it may lead on once in each round.</summary>
    public bool HasPassed(float part)
    {
        if (!loops || part > 1) return Time >= part;
        return Math.Floor(Time - part) > Math.Floor(before - part);
    }

    // ---- Time ----

    public void Advance(float delta, List<ClipEvent>? due)
    {
        if (State is not { } state) return;
        Bind();
        if (IsHeld)
        {
            IsHeld = false;
            delta = 0;
        }
        if (clips.Length == 0)
        {
            // A rest is over at once: whoever waits for its end must not wait for ever.
            before = Time;
            Time = Math.Max(1, Time + delta);
            return;
        }
        Weigh(delta);
        int main = 0;
        for (int i = 1; i < weights.Length; i++)
            if (weights[i] > weights[main]) main = i;
        float speed = state.Speed * (state.SpeedBy < 0 ? 1 : animator.Values[state.SpeedBy]);
        rest += delta * speed;
        double from = Time, to;
        if (loops) to = from + delta * speed * Rate(animator.GroundSpeed, main);
        else
        {
            if (speed < 0) from = Math.Min(from, 1);        // back from its last picture, however long it has stood there
            to = Math.Max(Math.Min(from, 0), from + delta * speed * Rate(animator.GroundSpeed, main));
        }
        before = from;
        Time = to;
        if (delta == 0) return;
        if (due is not null) clips[main].Clip.CallsBetween(from, to, loops, !hasBegun, speed < 0, due);
        hasBegun = true;
    }

    /// <summary>How much of each clip there is.</summary>
    private void Weigh(float delta)
    {
        var motions = State!.Motions;
        float value = State.BlendBy < 0 ? 0 : animator.Values[State.BlendBy];
        bool isFirst = weights.Length != motions.Length || !hasBegun;
        if (weights.Length != motions.Length) (weights, wanted) = (new float[motions.Length], new float[motions.Length]);
        Array.Clear(wanted);
        if (State.FollowsGround && value > 0.01f && animator.GroundSpeed > Standing) ChooseGait(motions, animator.GroundSpeed);
        else Divide(motions, value);

        if (!State.FollowsGround || isFirst)
        {
            wanted.CopyTo(weights, 0);
            return;
        }
        // Legs need a moment to fall into another step.
        float sum = 0;
        for (int i = 0; i < weights.Length; i++) sum += weights[i] = Maths.MoveTowards(weights[i], wanted[i], delta / GaitChange);
        for (int i = 0; i < weights.Length; i++) weights[i] /= sum;
    }

    private void Divide(AnimatorState.Motion[] motions, float value)
    {
        int above = 0;
        while (above < motions.Length && motions[above].At < value) above++;
        if (above == 0 || motions.Length == 1) wanted[0] = 1;
        else if (above == motions.Length) wanted[^1] = 1;
        else
        {
            wanted[above] = (value - motions[above - 1].At) / (motions[above].At - motions[above - 1].At);
            wanted[above - 1] = 1 - wanted[above];
        }
    }

    /// <summary>
    /// The one that is made for nearly this speed, alone: half a walk and half a gallop is neither. Only towards standing still steps become smaller.
    /// </summary>
    private void ChooseGait(AnimatorState.Motion[] motions, float speed)
    {
        int best = -1;
        float least = float.MaxValue;
        for (int i = 0; i < motions.Length; i++)
        {
            if (motions[i].GaitSpeed <= 0) continue;
            float away = Math.Abs(MathF.Log(speed / motions[i].GaitSpeed));
            if (weights[i] > 0.5f) away -= 0.1f;            // who runs goes on running at a speed between two gaits
            if (away >= least) continue;
            (best, least) = (i, away);
        }
        float part = best > 0 && motions[best - 1].GaitSpeed <= 0 ? Math.Min(1, speed / motions[best].GaitSpeed / SmallestStep) : 1;
        wanted[best] = part;
        if (part < 1) wanted[best - 1] = 1 - part;
    }

    /// <summary>Loops a second.</summary>
    private double Rate(float groundSpeed, int main)
    {
        var motions = State!.Motions;
        if (!State.FollowsGround) return motions.Length == 1 ? 1 / Seconds(0) : 1 / Mixed();
        float stride = 0, usual = 0, steps = 0;
        for (int i = 0; i < motions.Length; i++)
        {
            if (motions[i].GaitSpeed <= 0) continue;
            stride += weights[i] * motions[i].GaitSpeed * Seconds(i);
            usual += weights[i] / Seconds(i);
            steps += weights[i];
        }
        if (steps < 0.01f) return 1 / Seconds(main);
        usual /= steps;
        // One that runs on the spot, in a picture or on a wheel, runs as the clip was made. Short tugs must not make legs whirl.
        return groundSpeed < Standing ? usual : Math.Clamp(groundSpeed / stride, usual * 0.4f, usual * 2.5f);

        float Seconds(int motion) => Math.Max(1e-3f, clips[motion].Length);
        float Mixed()
        {
            float seconds = 0;
            for (int i = 0; i < motions.Length; i++) seconds += weights[i] * Seconds(i);
            return seconds;
        }
    }

    // ---- Pose ----

    /// <summary>Looks up its clips, when they were not played before or others took their place.</summary>
    private void Bind()
    {
        if (State is null || ReferenceEquals(State, clipsOf) && clipsVersion == animator.ClipsVersion) return;
        clipsOf = State;
        clipsVersion = animator.ClipsVersion;
        if (clips.Length != State.Motions.Length) clips = new BoundClip[State.Motions.Length];
        for (int i = 0; i < clips.Length; i++) clips[i] = animator.Bound(State.Motions[i].Clip);
        loops = State.Loops ?? (clips.Length > 1 || clips.Length == 1 && clips[0].Clip.Loops);
    }

    public void AddTo(Mix mix, Pose pose, float weight)
    {
        for (int i = 0; i < clips.Length && i < weights.Length; i++)
        {
            if (weights[i] <= 0) continue;
            double time = !State!.FollowsGround || State.Motions[i].GaitSpeed > 0 ? Time : rest / Math.Max(1e-3f, clips[i].Length);
            double part = loops ? time - Math.Floor(time) : Math.Clamp(time, 0, 1);
            pose.Add(mix, clips[i], (float)part * clips[i].Length, weight * weights[i]);
        }
    }

    public void AddFirst(Mix mix, Pose pose)
    {
        foreach (var clip in clips) pose.Add(mix, clip, 0, 1);
    }

    public void Clips(List<ClipInfo> into, float weight)
    {
        for (int i = 0; i < clips.Length && i < weights.Length; i++)
            if (weights[i] * weight > 0) into.Add(new(clips[i].Clip, weights[i] * weight));
    }
}
