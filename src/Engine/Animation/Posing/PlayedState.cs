namespace Engine;

/// <summary>A state that is being played, with its progress and the weights of its clips.</summary>
internal sealed class PlayedState(Animator animator)
{
    // StandingSpeed: metres per second. A slower object counts as standing.
    // MinStepScale: a fraction of the speed of the slowest gait. A slower object takes smaller steps.
    // GaitBlendTime: seconds for the change from one gait to another.
    private const float StandingSpeed = 0.02f, MinStepScale = 0.6f, GaitBlendTime = 0.2f;
    private const double GoldenRatio = 0.61803398875;       // its multiples, modulo 1, are spread evenly

    private static int s_staggeredStarts;

    private double _previousTime;
    private double _idleTime;                               // seconds; for clips without a GaitSpeed
    private bool _hasBegun;
    private float[] _weights = [], _targetWeights = [];
    private BoundClip[] _clips = [];
    private AnimatorState? _clipsOf;
    private int _clipsVersion;
    private bool _loops;

    static PlayedState() => Statics.Resetting += static () => s_staggeredStarts = 0;

    public AnimatorState? State { get; set; }
    /// <summary>Number of finished loops plus the fraction of the current one.</summary>
    public double Time { get; private set; }
    public bool IsEntered { get; set; }
    /// <summary>True if the state was entered in this evaluation.</summary>
    public bool IsNew { get; set; }
    /// <summary>True if code has just started the state at a certain position in its clip.</summary>
    /// <remarks>The next evaluation then shows exactly this position.</remarks>
    public bool IsHeld { get; set; }

    public StateInfo Info
    {
        get
        {
            Bind();
            return new(State, (float)Time, _clips.Length > 0 ? _clips[0].Length : 0, _loops);
        }
    }

    /// <summary>True if the clip has ended, so that the pose no longer changes.</summary>
    /// <remarks>Always false for a blend of several clips.</remarks>
    public bool IsAtEnd
    {
        get
        {
            bool isSingleClip = !_loops && _clips.Length <= 1;
            return isSingleClip && _previousTime >= 1 && Time >= 1 && _clipsVersion == animator.ClipsVersion;
        }
    }

    public void Begin(AnimatorState? state, float at, bool isEntered)
    {
        State = state;
        Bind();
        if (at == 0 && state is { IsStaggered: true }) at = (float)(++s_staggeredStarts * GoldenRatio % 1);
        Time = _previousTime = at;
        _idleTime = at * (_clips.Length > 0 ? _clips[0].Length : 0);
        IsEntered = isEntered;
        IsNew = true;
        IsHeld = _hasBegun = false;
    }

    /// <summary>
    /// Returns whether playback has reached this fraction of the clip. For a looping clip, this is true once per loop:
    /// only in the frame in which the fraction is reached.
    /// </summary>
    public bool HasPassed(float fraction)
    {
        if (!_loops || fraction > 1) return Time >= fraction;
        return Math.Floor(Time - fraction) > Math.Floor(_previousTime - fraction);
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
        if (_clips.Length == 0)
        {
            // A state without a clip ends immediately. Otherwise a transition that waits for its end would never be
            // taken.
            _previousTime = Time;
            Time = Math.Max(1, Time + delta);
            return;
        }
        UpdateWeights(delta);
        int main = 0;
        for (int i = 1; i < _weights.Length; i++)
            if (_weights[i] > _weights[main]) main = i;
        float speed = state.Speed * (state.SpeedBy < 0 ? 1 : animator.Values[state.SpeedBy]);
        _idleTime += delta * speed;
        double from = Time, to;
        if (_loops) to = from + delta * speed * Rate(animator.GroundSpeed, main);
        else
        {
            // Time keeps growing after the end of the clip. Playing it backwards has to begin at its last frame.
            if (speed < 0) from = Math.Min(from, 1);
            to = Math.Max(Math.Min(from, 0), from + delta * speed * Rate(animator.GroundSpeed, main));
        }
        _previousTime = from;
        Time = to;
        if (delta == 0) return;
        if (due is not null) _clips[main].Clip.CollectEvents(from, to, _loops, !_hasBegun, speed < 0, due);
        _hasBegun = true;
    }

    /// <summary>Updates how much each clip contributes to the pose.</summary>
    private void UpdateWeights(float delta)
    {
        var motions = State!.Motions;
        float value = State.BlendBy < 0 ? 0 : animator.Values[State.BlendBy];
        bool isFirst = _weights.Length != motions.Length || !_hasBegun;
        if (_weights.Length != motions.Length)
        {
            _weights = new float[motions.Length];
            _targetWeights = new float[motions.Length];
        }
        Array.Clear(_targetWeights);
        bool isWalking = value > 0.01f && animator.GroundSpeed > StandingSpeed;
        if (State.FollowsGround && isWalking) ChooseGait(motions, animator.GroundSpeed);
        else BlendByValue(motions, value);

        if (!State.FollowsGround || isFirst)
        {
            _targetWeights.CopyTo(_weights, 0);
            return;
        }
        // Changes the gait gradually, so that the legs do not jump.
        float sum = 0;
        for (int i = 0; i < _weights.Length; i++)
        {
            _weights[i] = Maths.MoveTowards(_weights[i], _targetWeights[i], delta / GaitBlendTime);
            sum += _weights[i];
        }
        for (int i = 0; i < _weights.Length; i++) _weights[i] /= sum;
    }

    private void BlendByValue(AnimatorState.Motion[] motions, float value)
    {
        int above = 0;
        while (above < motions.Length && motions[above].At < value) above++;
        if (above == 0 || motions.Length == 1) _targetWeights[0] = 1;
        else if (above == motions.Length) _targetWeights[^1] = 1;
        else
        {
            _targetWeights[above] = (value - motions[above - 1].At) / (motions[above].At - motions[above - 1].At);
            _targetWeights[above - 1] = 1 - _targetWeights[above];
        }
    }

    /// <summary>
    /// Plays the clip with the closest speed alone, because a mix of walk and gallop would look like neither.
    /// </summary>
    private void ChooseGait(AnimatorState.Motion[] motions, float speed)
    {
        int best = -1;
        float smallest = float.MaxValue;
        for (int i = 0; i < motions.Length; i++)
        {
            if (motions[i].GaitSpeed <= 0) continue;
            float difference = Math.Abs(MathF.Log(speed / motions[i].GaitSpeed));
            // Prefer the current gait. Otherwise, a character whose speed is between two gaits would alternate between
            // their animations.
            if (_weights[i] > 0.5f) difference -= 0.1f;
            if (difference >= smallest) continue;
            best = i;
            smallest = difference;
        }
        // If the object is much slower than its slowest gait, mix this gait with the idle clip. This makes the steps
        // smaller.
        bool isSlowest = best > 0 && motions[best - 1].GaitSpeed <= 0;
        float weight = isSlowest ? Math.Min(1, speed / motions[best].GaitSpeed / MinStepScale) : 1;
        _targetWeights[best] = weight;
        if (weight < 1) _targetWeights[best - 1] = 1 - weight;
    }

    /// <summary>Returns the playback speed in loops per second.</summary>
    private double Rate(float groundSpeed, int main)
    {
        var motions = State!.Motions;
        if (!State.FollowsGround) return motions.Length == 1 ? 1 / Seconds(0) : 1 / BlendedSeconds();
        float stride = 0, defaultRate = 0, gaitWeight = 0;
        for (int i = 0; i < motions.Length; i++)
        {
            if (motions[i].GaitSpeed <= 0) continue;
            stride += _weights[i] * motions[i].GaitSpeed * Seconds(i);
            defaultRate += _weights[i] / Seconds(i);
            gaitWeight += _weights[i];
        }
        if (gaitWeight < 0.01f) return 1 / Seconds(main);
        defaultRate /= gaitWeight;
        // A character that walks on the spot, such as on a wheel, makes its steps at normal speed. The limits prevent
        // absurdly fast or slow steps after a push.
        if (groundSpeed < StandingSpeed) return defaultRate;
        return Math.Clamp(groundSpeed / stride, defaultRate * 0.4f, defaultRate * 2.5f);

        float Seconds(int motion) => Math.Max(1e-3f, _clips[motion].Length);
        float BlendedSeconds()
        {
            float seconds = 0;
            for (int i = 0; i < motions.Length; i++) seconds += _weights[i] * Seconds(i);
            return seconds;
        }
    }

    // ---- Pose ----

    /// <summary>
    /// Gets the clips of the current state from the animator, if the state or the animator's clips have changed since
    /// the last call.
    /// </summary>
    private void Bind()
    {
        if (State is null || ReferenceEquals(State, _clipsOf) && _clipsVersion == animator.ClipsVersion) return;
        _clipsOf = State;
        _clipsVersion = animator.ClipsVersion;
        if (_clips.Length != State.Motions.Length) _clips = new BoundClip[State.Motions.Length];
        for (int i = 0; i < _clips.Length; i++) _clips[i] = animator.Bound(State.Motions[i].Clip);
        _loops = State.Loops ?? (_clips.Length > 1 || _clips.Length == 1 && _clips[0].Clip.Loops);
    }

    public void AddTo(Mix mix, Pose pose, float weight)
    {
        for (int i = 0; i < _clips.Length && i < _weights.Length; i++)
        {
            if (_weights[i] <= 0) continue;
            bool isIdle = State!.FollowsGround && State.Motions[i].GaitSpeed <= 0;
            double time = isIdle ? _idleTime / Math.Max(1e-3f, _clips[i].Length) : Time;
            double fraction = _loops ? time - Math.Floor(time) : Math.Clamp(time, 0, 1);
            pose.Add(mix, _clips[i], (float)fraction * _clips[i].Length, weight * _weights[i]);
        }
    }

    public void AddFirst(Mix mix, Pose pose)
    {
        foreach (var clip in _clips) pose.Add(mix, clip, 0, 1);
    }

    public void Clips(List<ClipInfo> into, float weight)
    {
        for (int i = 0; i < _clips.Length && i < _weights.Length; i++)
            if (_weights[i] * weight > 0) into.Add(new(_clips[i].Clip, _weights[i] * weight));
    }
}
