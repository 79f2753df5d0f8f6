using System.Globalization;

namespace Engine;

/// <summary>A controller whose names have been resolved to clips, states and parameter indices.</summary>
/// <remarks>Shared by all animators that use the controller.</remarks>
internal sealed class ControllerPlan
{
    private const float PlayByNameFade = 0.1f;              // seconds

    private readonly Controller _controller;
    private readonly Dictionary<int, int> _parameterIndices = [];
    private readonly HashSet<int> _reportedHashes = [];

    public ControllerPlan(Controller from, Clip[] own)
    {
        _controller = from;
        var clips = new List<Clip>();
        foreach (var clip in from.Model?.Clips ?? [])
        {
            var prepared = WithEvents(clip);
            clips.Add(prepared);
            OfModel.Add(prepared);
        }
        clips.AddRange(own.Select(WithEvents));
        for (int i = 0; i < from.Placeholders; i++)
            clips.Add(WithEvents(new Clip { Name = $"Custom{i:D3}", Length = 1 }));
        Clips = [.. clips];

        var parameters = new List<Parameter>();
        foreach (var (name, value) in from.Floats) parameters.Add(new(name, ParameterKind.Float, value));
        foreach (var (name, value) in from.Ints) parameters.Add(new(name, ParameterKind.Int, value));
        foreach (var (name, value) in from.Bools) parameters.Add(new(name, ParameterKind.Bool, value ? 1 : 0));
        foreach (var name in from.Triggers) parameters.Add(new(name, ParameterKind.Trigger, 0));
        var layers = from.Layers.ToList();
        if (from.PlaysByName) AddStatesByName(parameters, layers);
        Parameters = [.. parameters];
        for (int i = 0; i < Parameters.Length; i++)
        {
            string name = Parameters[i].Name;
            if (!_parameterIndices.TryAdd(Animator.Hash(name), i)) Report($"two parameters are called \"{name}\"");
        }

        Layers = [.. layers.Select((layer, index) => new LayerPlan(this, layer, index))];
    }

    public Clip[] Clips { get; }
    /// <summary>
    /// Clips that come from the model file of the controller. If the animated object has a clip with the same name, its
    /// own clip is played instead.
    /// </summary>
    public HashSet<Clip> OfModel { get; } = [];
    public Parameter[] Parameters { get; }
    public LayerPlan[] Layers { get; }

    /// <summary>Returns the index of a parameter, or -1 if there is none with this hash.</summary>
    public int Find(int hash) => _parameterIndices.GetValueOrDefault(hash, -1);

    /// <summary>
    /// Returns true only for the first request for a missing parameter, so that a message about it is logged once and
    /// not in every frame.
    /// </summary>
    public bool IsFirstRequestForMissing(int hash) => !_parameterIndices.ContainsKey(hash) && _reportedHashes.Add(hash);

    public int Find(string name, string referrer)
    {
        if (name.Length == 0) return -1;
        int index = Find(Animator.Hash(name));
        if (index < 0) Report($"{referrer} uses a parameter \"{name}\", which does not exist");
        return index;
    }

    public Clip? FindClip(string name, string referrer)
    {
        var found = Array.Find(Clips, clip => clip.Name == name);
        if (found is null) Report($"{referrer} has no clip \"{name}\", so it moves nothing");
        return found;
    }

    public void Report(string problem) => Log.Error($"Controller \"{_controller.Name}\": {problem}");

    /// <summary>Adds the events that this controller defines to a copy of a clip.</summary>
    /// <remarks>The clip itself is shared with other controllers.</remarks>
    private Clip WithEvents(Clip clip)
    {
        var events = _controller.Events.GetValueOrDefault(clip.Name);
        if (events is null && !_controller.PlaysByName) return clip;
        var copy = (Clip)clip.MakeCopy();
        foreach (var e in events ?? []) copy.AddEvent(e.Method, e.Time, e.Argument);
        if (_controller.PlaysByName) copy.AddStartAndEndEvents();
        return copy;
    }

    private void AddStatesByName(List<Parameter> parameters, List<ControllerLayer> layers)
    {
        const string speed = "__Speed__";
        if (!parameters.Exists(static p => p.Name == speed)) parameters.Add(new(speed, ParameterKind.Float, 1));
        var given = layers.Count > 0 ? layers[0] : new ControllerLayer();
        var states = new Dictionary<string, ControllerState>(given.States);
        if (states.Count == 0) states["Rest"] = new();
        var transitions = given.Transitions.ToList();
        foreach (var clip in Clips)
        {
            if (!parameters.Exists(p => p.Name == clip.Name)) parameters.Add(new(clip.Name, ParameterKind.Trigger, 0));
            states.TryAdd(clip.Name, new() { Clip = clip.Name, SpeedBy = speed });
            transitions.Add(new() { To = clip.Name, When = [clip.Name], Over = PlayByNameFade });
        }
        var full = new ControllerLayer
        {
            Name = given.Name,
            Start = given.Start,
            States = states,
            Groups = given.Groups,
            Transitions = [.. transitions]
        };
        if (layers.Count > 0) layers[0] = full;
        else layers.Add(full);
    }
}

internal sealed class LayerPlan
{
    public LayerPlan(ControllerPlan plan, ControllerLayer from, int index)
    {
        Source = from;
        States =
            [.. from.States.Select((state, number) => new AnimatorState(plan, from, state.Key, state.Value, number))];
        Start = from.Start.Length > 0 ? Find(plan, from.Start, "the start of a layer") : States.FirstOrDefault();
        var transitions = new List<PlannedTransition>();
        foreach (var transition in from.Transitions)
        {
            if (Find(plan, transition.To, "a transition") is { } to && HasStart(transition.From))
                transitions.Add(new(plan, transition, to));
        }
        Transitions = [.. transitions];
        if (States.Length == 0) plan.Report($"layer {index} has no states");

        // A transition without a start can begin in any state.
        bool HasStart(string name) =>
            name.Length == 0
            || Array.Exists(States, state => state.Name == name || state.Group == name)
            || Find(plan, name, "a transition") is not null;
    }

    public ControllerLayer Source { get; }
    public AnimatorState[] States { get; }
    public AnimatorState? Start { get; }
    public PlannedTransition[] Transitions { get; }

    /// <summary>Finds a state by the hash of its name or path.</summary>
    public AnimatorState? Find(int hash)
    {
        foreach (var state in States)
            if (state.NameHash == hash || state.PathHash == hash) return state;
        return null;
    }

    /// <summary>Finds a state by its name or path. The name of a group stands for its first state.</summary>
    private AnimatorState? Find(ControllerPlan plan, string name, string referrer)
    {
        var found = Array.Find(States, state => state.Name == name || state.Path == $"{Source.Name}/{name}")
            ?? Array.Find(States, state => state.Group == name);
        if (found is null) plan.Report($"{referrer} refers to the state \"{name}\", which does not exist");
        return found;
    }
}

internal sealed class AnimatorState
{
    /// <summary>A clip that a state plays, either alone or as a part of a blend.</summary>
    public readonly record struct Motion(Clip Clip, float At, float GaitSpeed);

    public AnimatorState(ControllerPlan plan, ControllerLayer layer, string name, ControllerState from, int index)
    {
        Index = index;
        int slash = name.LastIndexOf('/');
        Name = name[(slash + 1)..];
        Group = slash < 0 ? "" : name[..slash];
        PathInLayer = name;
        Path = $"{layer.Name}/{name}";
        NameHash = Animator.Hash(Name);
        PathHash = Animator.Hash(Path);
        GroupHash = Animator.Hash($"{layer.Name}/{Group}");
        var referrer = $"the state \"{name}\"";
        var motions = new List<Motion>();
        foreach (var point in from.Blend.OrderBy(static point => point.At))
            if (plan.FindClip(point.Clip, referrer) is { } clip) motions.Add(new(clip, point.At, point.GaitSpeed));
        if (from.Blend.Length == 0 && from.Clip.Length > 0 && plan.FindClip(from.Clip, referrer) is { } only)
            motions.Add(new(only, 0, 0));
        Motions = [.. motions];
        BlendBy = plan.Find(from.BlendBy, referrer);
        Speed = from.Speed;
        SpeedBy = plan.Find(from.SpeedBy, referrer);
        Loops = from.Loops;
        IsStaggered = from.IsStaggered;
        Behaviours = from.Behaviours;
        FollowsGround = Array.Exists(Motions, static m => m.GaitSpeed > 0);
    }

    /// <summary>Index among the states of the layer.</summary>
    public int Index { get; }
    public string Name { get; }
    public string Group { get; }
    /// <summary>
    /// The name of the state as written in the controller's file: with its group in front, if it has one.
    /// </summary>
    public string PathInLayer { get; }
    public string Path { get; }
    public int NameHash { get; }
    public int PathHash { get; }
    public int GroupHash { get; }
    public Motion[] Motions { get; }
    // BlendBy and SpeedBy are indices of parameters, or -1.
    public int BlendBy { get; }
    public float Speed { get; }
    public int SpeedBy { get; }
    public bool? Loops { get; }
    public bool IsStaggered { get; }
    public StateBehaviour[] Behaviours { get; }
    /// <summary>True if the playback speed depends on how fast the object moves over the ground.</summary>
    public bool FollowsGround { get; }
}

internal sealed class PlannedTransition
{
    // Test: '>', '<' and '=' compare the parameter with Value; 't' requires a true or set parameter, and '!' a false
    // one.
    private readonly record struct Condition(int Parameter, char Test, float Value, bool IsTrigger);

    private readonly string _from;
    private readonly Condition[] _conditions;

    public PlannedTransition(ControllerPlan plan, ControllerTransition source, AnimatorState to)
    {
        _from = source.From;
        To = to;
        _conditions = [.. source.When.Select(text => ParseCondition(plan, text)).OfType<Condition>()];
        // If one condition is invalid, the transition is never taken.
        if (_conditions.Length < source.When.Length) _conditions = [new(-1, 't', 0, false)];
        HasTrigger = Array.Exists(_conditions, static c => c.IsTrigger);
        After = source.After ?? (source.When.Length == 0 ? 1 : null);
        Over = source.Over;
    }

    public AnimatorState To { get; }
    public float? After { get; }
    public float Over { get; }
    public bool HasTrigger { get; }

    public bool IsFromAny => _from.Length == 0;
    public bool Leaves(AnimatorState state) =>
        IsFromAny || state.Name == _from || state.Group == _from || state.PathInLayer == _from;

    public bool Holds(float[] values)
    {
        foreach (var condition in _conditions)
        {
            if (condition.Parameter < 0) return false;
            float value = values[condition.Parameter];
            bool holds = condition.Test switch
            {
                '>' => value > condition.Value,
                '<' => value < condition.Value,
                '=' => value == condition.Value,
                '!' => value == 0,
                _ => value != 0
            };
            if (!holds) return false;
        }
        return true;
    }

    public void TakeTriggers(Animator from)
    {
        foreach (var c in _conditions)
            if (c.IsTrigger) from.ConsumeTrigger(c.Parameter);
    }

    private static Condition? ParseCondition(ControllerPlan plan, string text)
    {
        var words = text.Split(' ', StringSplitOptions.RemoveEmptyEntries);
        bool compares = words.Length == 3 && words[1] is ">" or "<" or "=";
        float value = 0;
        bool hasNumber = compares
            && float.TryParse(words[2], NumberStyles.Float, CultureInfo.InvariantCulture, out value);
        if (words.Length != 1 && !hasNumber)
        {
            plan.Report($"\"{text}\" is not a valid condition; examples are \"Happy\", \"!Tired\" and \"Wind > 0.5\"");
            return null;
        }
        bool isNot = !compares && words[0][0] == '!';
        int index = plan.Find(isNot ? words[0][1..] : words[0], $"the condition \"{text}\"");
        if (index < 0) return null;
        if (compares) return new(index, words[1][0], value, false);
        if (isNot) return new(index, '!', value, false);
        return new(index, 't', value, plan.Parameters[index].Kind == ParameterKind.Trigger);
    }
}
