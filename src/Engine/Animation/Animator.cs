namespace Engine;

/// <summary>Animates the object and its children with the clips of a <see cref="Engine.Controller"/>.</summary>
/// <remarks>
/// The controller chooses the clips by its parameters, which code can set. A change of a parameter takes effect when
/// the animators are evaluated: once per frame, after the Update callbacks.
/// </remarks>
public sealed class Animator : Component
{
    private static readonly CallList<Animator> s_all = new(static animator => animator.Evaluate());
    private static readonly List<ClipEvent> s_due = [];
    private static int s_lastVersion;

    private readonly List<ClipInfo> _clips = [];
    private readonly Dictionary<Clip, BoundClip> _bound = [];
    private readonly List<int> _consumedTriggers = [];      // indices; they are reset at the end of the evaluation
    private ControllerPlan? _plan;
    private LayerPlayer[] _layers = [];
    private Pose? _pose;
    private int _controllerVersion;
    private bool _isStopped, _isEvaluating, _mustApplyController, _mustRestart, _mustWritePose;
    private Vector3? _lastPosition;

    static Animator() => Statics.Resetting += s_all.Clear;

    /// <summary>Returns the hash of a state or parameter name.</summary>
    /// <remarks>Content stores hashes, so the algorithm must never change.</remarks>
    public static int Hash(string? name)
    {
        uint hash = 2166136261;
        foreach (char letter in name ?? "") hash = (hash ^ letter) * 16777619;
        return (int)hash;
    }

    // ---- Settings ----

    [Authored]
    public Controller? Controller
    {
        get;
        set
        {
            field = value;
            _mustApplyController = true;
        }
    }

    /// <summary>Keeps the current state while the object is inactive.</summary>
    /// <remarks>Otherwise the controller restarts each time the object is activated.</remarks>
    [Authored] public bool KeepStateOnDisable { get; set; }

    /// <summary>Multiplies the speed of all animations and transitions.</summary>
    [Authored] public float Speed { get; set; } = 1;

    // ---- Parameters; unknown names are ignored ----

    public Parameter[] Parameters => CurrentPlan?.Parameters ?? [];

    public void SetFloat(int hash, float value) => Set(hash, value);
    public void SetFloat(string name, float value) => Set(Find(name), value);
    public void SetInt(int hash, int value) => Set(hash, value);
    public void SetInt(string name, int value) => Set(Find(name), value);
    public void SetBool(int hash, bool value) => Set(hash, value ? 1 : 0);
    public void SetBool(string name, bool value) => Set(Find(name), value ? 1 : 0);
    public float GetFloat(int hash) => CurrentPlan?.Find(hash) is >= 0 and var index ? Values[index] : 0;
    public float GetFloat(string name) => GetFloat(Find(name));

    /// <summary>Sets a trigger, which stays set until a transition consumes it.</summary>
    /// <remarks>Also resumes the animator after <see cref="Stop"/>.</remarks>
    public void SetTrigger(int hash)
    {
        if (Set(hash, 1)) _isStopped = false;
    }
    public void SetTrigger(string name) => SetTrigger(Find(name));
    public void ResetTrigger(int hash) => Set(hash, 0);
    public void ResetTrigger(string name) => Set(Find(name), 0);

    /// <summary>
    /// Returns the hash of a parameter name. If there is no such parameter, logs a warning once, because the methods
    /// that take a hash ignore unknown hashes silently.
    /// </summary>
    private int Find(string name)
    {
        int hash = Hash(name);
        if (name.Length > 0 && CurrentPlan?.IsFirstRequestForMissing(hash) == true)
        {
            string hint = Spelling.Hint(name, Parameters.Select(static parameter => parameter.Name));
            Log.WarnOnce($"Animator \"{Name}\" has no parameter \"{name}\"{hint}; the call has no effect");
        }
        return hash;
    }

    private bool Set(int hash, float value)
    {
        if (CurrentPlan?.Find(hash) is not (>= 0 and var index)) return false;
        Values[index] = value;
        _consumedTriggers.Remove(index);
        return true;
    }

    // ---- States ----

    public int LayerCount => CurrentPlan?.Layers.Length ?? 0;
    public void SetWeight(int layer, float weight)
    {
        if (Layer(layer) is not { } found) return;
        found.Weight = Math.Clamp(weight, 0, 1);
        _mustWritePose = true;
    }

    /// <summary>Returns the current state of a layer.</summary>
    /// <remarks>During a transition, that is the old state, and <see cref="Next"/> returns the new one.</remarks>
    public StateInfo Current(int layer) => Layer(layer)?.Current ?? default;
    public StateInfo Next(int layer) => Layer(layer)?.Next ?? default;
    public bool InTransition(int layer) => Layer(layer) is { IsInTransition: true };

    public ClipInfo[] CurrentClips(int layer)
    {
        _clips.Clear();
        Layer(layer)?.Clips(_clips);
        return [.. _clips];
    }

    public bool HasState(int layer, string name) => Layer(layer)?.Plan.Find(Hash(name)) is not null;

    /// <summary>Starts a state without a blend, given its name or its path ("Base/Open").</summary>
    /// <param name="layer">-1 for the first layer that has the state.</param>
    /// <param name="normalizedTime">Where the clip starts: 0 is its beginning, 1 its end.</param>
    public void Play(string name, int layer = -1, float normalizedTime = 0) =>
        RequestState(name, Hash(name), layer, normalizedTime, 0);

    public void Play(int pathHash, int layer = -1, float normalizedTime = 0) =>
        RequestState(null, pathHash, layer, normalizedTime, 0);

    public void CrossFade(string name, float seconds, int layer = -1) =>
        RequestState(name, Hash(name), layer, 0, seconds);

    private void RequestState(string? name, int hash, int layer, float normalizedTime, float blendSeconds)
    {
        int count = LayerCount;
        for (int i = Math.Max(0, layer); i < count && (layer < 0 || i == layer); i++)
            if (_layers[i].Plan.Find(hash) is { } state)
            {
                _layers[i].RequestState(new(state, normalizedTime, blendSeconds));
                _isStopped = false;
                return;
            }
        if (name?.Length == 0) return;
        string stateName = name ?? hash.ToString(System.Globalization.CultureInfo.InvariantCulture);
        Log.WarnOnce($"Animator \"{Name}\" has no state \"{stateName}\" to play; the call has no effect");
    }

    /// <summary>Freezes the pose until a trigger is set or a state is played.</summary>
    public void Stop() => _isStopped = true;

    /// <summary>Restarts with the initial state, and looks up again which objects the clips move.</summary>
    /// <remarks>Parameters keep their values.</remarks>
    public void Rebind()
    {
        ScheduleRestart();
        _bound.Clear();
        ClipsVersion = ++s_lastVersion;
        _pose?.Refresh();
    }

    /// <summary>Schedules a restart and drops the states requested so far.</summary>
    /// <remarks>States requested from now on are played after the restart.</remarks>
    private void ScheduleRestart()
    {
        _mustRestart = true;
        foreach (var layer in _layers) layer.RequestState(null);
    }

    /// <summary>
    /// Returns the behaviours of this type from all states, in the order of the layers and their states.
    /// </summary>
    public T[] Behaviours<T>()
    {
        var found = new List<T>();
        if (CurrentPlan is not null)
            foreach (var layer in _layers) layer.Collect(found);
        return [.. found];
    }

    // ---- For the layers ----

    internal float[] Values { get; private set; } = [];
    /// <summary>A version number.</summary>
    /// <remarks>When it changes, clips may have been replaced, so the layers look up their clips again.</remarks>
    internal int ClipsVersion { get; private set; }
    /// <summary>
    /// Horizontal speed in metres per second, divided by the object's scale: a body of half the size needs twice as
    /// many steps.
    /// </summary>
    internal float GroundSpeed { get; private set; }

    /// <summary>Resets a trigger at the end of this evaluation. Until then the other layers still see it.</summary>
    internal void ConsumeTrigger(int trigger) => _consumedTriggers.Add(trigger);

    internal BoundClip Bound(Clip planned)
    {
        if (_bound.TryGetValue(planned, out var found)) return found;
        var played = Controller!.Resolve(planned);
        bool isOfModel = ReferenceEquals(played, planned) && _plan!.OfModel.Contains(planned);
        var own = isOfModel ? Array.Find(OwnClips, clip => clip.Name == planned.Name) : null;
        _pose ??= new(Transform);
        return _bound[planned] = _pose.Bind(played, own?.Tracks);
    }

    /// <summary>
    /// Clips of the animated model itself, which fit its bones. The clips of the controller may come from a model whose
    /// bones have other lengths.
    /// </summary>
    private Clip[] OwnClips
    {
        get
        {
            var models = Object.AllInChildren<Model>(inactive: true);
            return models.FirstOrDefault(static model => model.Clips.Length > 0)?.Clips ?? [];
        }
    }

    private LayerPlayer? Layer(int index) => index >= 0 && index < LayerCount ? _layers[index] : null;

    private ControllerPlan? CurrentPlan
    {
        get
        {
            if (_mustApplyController) ApplyController();
            if (_mustRestart && !_isEvaluating) Restart();
            return _plan;
        }
    }

    /// <summary>
    /// Switches to the layers and states of the current controller. If these are the same as before, for example
    /// because only clips were replaced, playback continues.
    /// </summary>
    private void ApplyController()
    {
        _mustApplyController = false;
        var wanted = IsMissing(Controller) ? null : Controller.Plan;
        _bound.Clear();
        ClipsVersion = ++s_lastVersion;
        _controllerVersion = wanted is null ? 0 : Controller!.Version;
        if (ReferenceEquals(wanted, _plan)) return;
        _consumedTriggers.Clear();
        var (before, values) = (_plan, Values);
        _plan = wanted;
        Values = [.. Parameters.Select(ValueOf)];
        foreach (var layer in _layers) layer.EndBehaviours();
        _layers = [.. (_plan?.Layers ?? []).Select((layer, index) => new LayerPlayer(this, layer, index))];
        _mustRestart = true;

        // Keeps the values of parameters that the previous controller had, too.
        float ValueOf(Parameter parameter)
        {
            int index = before?.Find(Hash(parameter.Name)) ?? -1;
            return index >= 0 ? values[index] : parameter.Default;
        }
    }

    // ---- Lifecycle ----

    internal static void EvaluateAll() => s_all.Run();

    protected internal override void OnEnabled()
    {
        _lastPosition = null;
        s_all.Add(this);
    }

    protected internal override void OnDisabled()
    {
        s_all.Remove(this);
        if (Object.ActiveInHierarchy || KeepStateOnDisable) return;
        ScheduleRestart();
        for (int i = 0; i < Values.Length; i++)
            if (Parameters[i].Kind == ParameterKind.Trigger) Values[i] = 0;
    }

    protected internal override void OnDestroyed()
    {
        foreach (var layer in _layers) layer.EndBehaviours();
    }

    private void Restart()
    {
        _mustRestart = false;
        _mustWritePose = true;
        foreach (var layer in _layers) layer.Restart();
    }

    private void Evaluate()
    {
        if (CurrentPlan is null || _isStopped) return;
        if (Controller!.Version != _controllerVersion) ApplyController();
        var root = Transform;
        MeasureGroundSpeed();

        // State behaviours may destroy this animator or change its controller. IsStillValid detects this, so that the
        // rest of the evaluation is skipped.
        var evaluated = _layers;
        bool moves = _mustWritePose;
        _isEvaluating = true;
        bool IsStillValid() => !IsGone && !_mustApplyController && ReferenceEquals(evaluated, _layers);
        for (int i = 0; i < evaluated.Length && IsStillValid(); i++)
            moves |= evaluated[i].Step(Clock.Delta * Speed, s_due);
        _isEvaluating = false;
        foreach (int trigger in _consumedTriggers) Values[trigger] = 0;
        _consumedTriggers.Clear();
        if (!IsStillValid()) s_due.Clear();
        else if (moves) WritePose();
        for (int i = 0; i < evaluated.Length && IsStillValid(); i++) evaluated[i].EndStep();
        NamedCall.RunAll(root, s_due);
    }

    private void MeasureGroundSpeed()
    {
        var position = Transform.Position;
        if (_lastPosition is { } previous && Clock.Delta > 0)
        {
            float distance = ((position - previous) with { Y = 0 }).Length();
            GroundSpeed = distance / Clock.Delta / Math.Max(1e-3f, Math.Abs(Transform.WorldScale.Y));
        }
        _lastPosition = position;
    }

    private void WritePose()
    {
        _mustWritePose = false;
        if (_pose is null) return;
        _pose.Begin();
        foreach (var layer in _layers)
        {
            layer.MixPose(_pose);
            float weight = layer.Index == 0 ? 1 : layer.Weight;
            _pose.Apply(layer.Mix, weight, layer.Mask(_pose), layer.GetAdditiveReference(_pose));
        }
        _pose.Write();
    }
}
