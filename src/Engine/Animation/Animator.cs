namespace Engine;

/// <summary>
/// Moves the object and what hangs below it by the clips of a <see cref="Engine.Controller"/>. Code says what happens by setting parameters; the
/// controller knows which movement follows from it. What is asked for begins with the next evaluation, after the updates of a frame.
/// </summary>
public sealed class Animator : Component
{
    private static readonly CallList<Animator> all = new(static animator => animator.Evaluate());
    private static readonly List<ClipEvent> due = [];
    private static int lastVersion;

    private readonly List<ClipInfo> clips = [];
    private readonly Dictionary<Clip, BoundClip> bound = [];
    private readonly List<int> taken = [];                  // triggers that a transition has taken in this evaluation
    private ControllerPlan? plan;
    private LayerPlayer[] layers = [];
    private Pose? pose;
    private int controllerVersion;
    private bool isStopped, isStepping, mustFollow, mustRestart, mustPose;
    private Vector3? lastPlace;

    static Animator() => Statics.Resetting += all.Clear;

    /// <summary>The number by which a name goes. Content stores it: it is the same for ever.</summary>
    public static int Hash(string? name)
    {
        uint hash = 2166136261;
        foreach (char letter in name ?? "") hash = (hash ^ letter) * 16777619;
        return (int)hash;
    }

    // ---- Settings ----

    [Authored] public Controller? Controller
    {
        get;
        set
        {
            field = value;
            mustFollow = true;
        }
    }

    /// <summary>Otherwise it begins anew each time that its object is activated.</summary>
    [Authored] public bool KeepStateOnDisable { get; set; }

    // ---- Parameters; names that the controller does not know are passed over ----

    public Parameter[] Parameters => Prepared?.Parameters ?? [];

    public void SetFloat(int hash, float value) => Set(hash, value);
    public void SetFloat(string name, float value) => Set(Find(name), value);
    public void SetInt(int hash, int value) => Set(hash, value);
    public void SetInt(string name, int value) => Set(Find(name), value);
    public void SetBool(int hash, bool value) => Set(hash, value ? 1 : 0);
    public void SetBool(string name, bool value) => Set(Find(name), value ? 1 : 0);
    public float GetFloat(int hash) => Prepared?.Find(hash) is >= 0 and var place ? Values[place] : 0;
    public float GetFloat(string name) => GetFloat(Find(name));

    /// <summary>Stays set until a transition takes it.</summary>
    public void SetTrigger(int hash)
    {
        if (Set(hash, 1)) isStopped = false;
    }
    public void SetTrigger(string name) => SetTrigger(Find(name));
    public void ResetTrigger(int hash) => Set(hash, 0);
    public void ResetTrigger(string name) => Set(Find(name), 0);

    /// <summary>Who writes a name out means one that is there.</summary>
    private int Find(string name)
    {
        int hash = Hash(name);
        if (name.Length > 0 && Prepared?.IsNewlyMissed(hash) == true) Log.WarnOnce($"\"{Name}\" has no parameter \"{name}\"{Spelling.Hint(name, Parameters.Select(static known => known.Name))}; it goes on as it is");
        return hash;
    }

    private bool Set(int hash, float value)
    {
        if (Prepared?.Find(hash) is not (>= 0 and var place)) return false;
        Values[place] = value;
        taken.Remove(place);
        return true;
    }

    // ---- States ----

    public int LayerCount => Prepared?.Layers.Length ?? 0;
    public void SetWeight(int layer, float weight)
    {
        if (Layer(layer) is not { } found) return;
        found.Weight = Math.Clamp(weight, 0, 1);
        mustPose = true;
    }

    /// <summary>While one state leads to the next, the old one.</summary>
    public StateInfo Current(int layer) => Layer(layer)?.Current ?? default;
    public StateInfo Next(int layer) => Layer(layer)?.Next ?? default;
    public bool InTransition(int layer) => Layer(layer) is { IsInTransition: true };

    public ClipInfo[] CurrentClips(int layer)
    {
        clips.Clear();
        Layer(layer)?.Clips(clips);
        return [.. clips];
    }

    public bool HasState(int layer, string name) => Layer(layer)?.Plan.Find(Hash(name)) is not null;

    /// <summary>At once and without a blend, by the state's name or path.</summary>
    /// <param name="layer">-1 for the first one that has the state.</param>
    public void Play(string name, int layer = -1, float normalizedTime = 0) => Ask(name, Hash(name), layer, normalizedTime, 0);
    public void Play(int pathHash, int layer = -1, float normalizedTime = 0) => Ask(null, pathHash, layer, normalizedTime, 0);

    public void CrossFade(string name, float seconds, int layer = -1) => Ask(name, Hash(name), layer, 0, seconds);

    private void Ask(string? name, int hash, int layer, float at, float over)
    {
        int count = LayerCount;
        for (int i = Math.Max(0, layer); i < count && (layer < 0 || i == layer); i++)
            if (layers[i].Plan.Find(hash) is { } state)
            {
                layers[i].Ask(new(state, at, over));
                isStopped = false;
                return;
            }
        if (name is null or { Length: > 0 }) Log.WarnOnce($"\"{Name}\" has no state \"{name ?? hash.ToString(System.Globalization.CultureInfo.InvariantCulture)}\" to play; it goes on as it is");
    }

    /// <summary>It stays as it stands, until the next trigger or <see cref="Play(string, int, float)"/>.</summary>
    public void Stop() => isStopped = true;

    /// <summary>Begins anew with the first state, and looks for what its clips move. Parameters keep their values.</summary>
    public void Rebind()
    {
        BeginAnew();
        bound.Clear();
        ClipsVersion = ++lastVersion;
        pose?.Refresh();
    }

    /// <summary>With the next evaluation; what is asked for meanwhile counts from then on.</summary>
    private void BeginAnew()
    {
        mustRestart = true;
        foreach (var layer in layers) layer.Ask(null);
    }

    /// <summary>Those of all states, in the order of the controller.</summary>
    public T[] Behaviours<T>()
    {
        var found = new List<T>();
        if (Prepared is not null)
            foreach (var layer in layers) layer.Collect(found);
        return [.. found];
    }

    // ---- What its layers need ----

    internal float[] Values { get; private set; } = [];
    /// <summary>Changes when other clips take the place of those that it has looked up.</summary>
    internal int ClipsVersion { get; private set; }
    /// <summary>Metres a second over the ground, as seen by a body of its size.</summary>
    internal float GroundSpeed { get; private set; }

    /// <summary>It counts for all layers of this evaluation, and is gone then.</summary>
    internal void ConsumeTrigger(int trigger) => taken.Add(trigger);

    internal BoundClip Bound(Clip planned)
    {
        if (bound.TryGetValue(planned, out var found)) return found;
        var played = Controller!.Resolve(planned);
        var own = ReferenceEquals(played, planned) && plan!.OfModel.Contains(planned) ? OwnClips.FirstOrDefault(clip => clip.Name == planned.Name) : null;
        return bound[planned] = (pose ??= new(Transform)).Bind(played, own?.Tracks);
    }

    /// <summary>Those of the body that it moves, whose bones may be longer than others'.</summary>
    private Clip[] OwnClips => Object.AllInChildren<Model>(inactive: true).FirstOrDefault(static model => model.Clips.Length > 0)?.Clips ?? [];

    private LayerPlayer? Layer(int index) => index >= 0 && index < LayerCount ? layers[index] : null;

    private ControllerPlan? Prepared
    {
        get
        {
            if (mustFollow) Follow();
            if (mustRestart && !isStepping) Restart();
            return plan;
        }
    }

    /// <summary>Takes over another plan. With the same one in another dress it goes on where it is.</summary>
    private void Follow()
    {
        mustFollow = false;
        var wanted = IsMissing(Controller) ? null : Controller.Plan;
        bound.Clear();
        ClipsVersion = ++lastVersion;
        controllerVersion = wanted is null ? 0 : Controller!.Version;
        if (ReferenceEquals(wanted, plan)) return;
        taken.Clear();
        var (before, values) = (plan, Values);
        plan = wanted;
        Values = [.. Parameters.Select(parameter => before?.Find(Hash(parameter.Name)) is >= 0 and var place ? values[place] : parameter.Default)];
        foreach (var layer in layers) layer.EndBehaviours();
        layers = [.. (plan?.Layers ?? []).Select((layer, index) => new LayerPlayer(this, layer, index))];
        mustRestart = true;
    }

    // ---- Life ----

    internal static void EvaluateAll() => all.Run();

    protected internal override void OnEnabled()
    {
        lastPlace = null;
        all.Add(this);
    }

    protected internal override void OnDisabled()
    {
        all.Remove(this);
        if (Object.ActiveInHierarchy || KeepStateOnDisable) return;
        BeginAnew();
        for (int i = 0; i < Values.Length; i++)
            if (Parameters[i].Kind == ParameterKind.Trigger) Values[i] = 0;
    }

    protected internal override void OnDestroyed()
    {
        foreach (var layer in layers) layer.EndBehaviours();
    }

    private void Restart()
    {
        mustRestart = false;
        mustPose = true;
        foreach (var layer in layers) layer.Restart();
    }

    private void Evaluate()
    {
        if (Prepared is null || isStopped) return;
        if (Controller!.Version != controllerVersion) Follow();
        var root = Transform;
        Measure();

        // State behaviours may end this animator or give it another controller: then the rest of this evaluation is nobody's any more.
        var stepped = layers;
        bool moves = mustPose;
        isStepping = true;
        bool IsStillMine() => !IsGone && !mustFollow && ReferenceEquals(stepped, layers);
        for (int i = 0; i < stepped.Length && IsStillMine(); i++) moves |= stepped[i].Step(Clock.Delta, due);
        isStepping = false;
        foreach (int trigger in taken) Values[trigger] = 0;
        taken.Clear();
        if (!IsStillMine()) due.Clear();
        else if (moves) WritePose();
        for (int i = 0; i < stepped.Length && IsStillMine(); i++) stepped[i].EndStep();
        NamedCall.RunAll(root, due);
    }

    private void Measure()
    {
        var place = Transform.Position;
        if (lastPlace is { } before && Clock.Delta > 0)
            GroundSpeed = ((place - before) with { Y = 0 }).Length() / Clock.Delta / Math.Max(1e-3f, Math.Abs(Transform.WorldScale.Y));
        lastPlace = place;
    }

    private void WritePose()
    {
        mustPose = false;
        if (pose is null) return;
        pose.Begin();
        foreach (var layer in layers)
        {
            layer.MixPose(pose);
            pose.Lay(layer.Mix, layer.Index == 0 ? 1 : layer.Weight, layer.Mask(pose), layer.AddsTo(pose));
        }
        pose.Write();
    }
}
