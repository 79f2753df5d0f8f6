namespace Engine;

/// <summary>Plays another controller with some of its clips replaced.</summary>
/// <remarks>The clip to replace is given as an object or by its name.</remarks>
public sealed class OverrideController : Controller
{
    private static readonly ControllerPlan s_emptyPlan = new(new Controller(), []);
    private readonly Dictionary<Clip, Clip> _replacements = [];
    private int _version;

    [Authored]
    public Controller? Base
    {
        get;
        set
        {
            if (value is OverrideController other && other.IsBasedOn(this))
                throw new ArgumentException($"The override controller \"{Name}\" cannot be its own base.");
            field = value;
            _replacements.Clear();
            foreach (var (clip, replacement) in overrides) this[clip] = replacement;
            _version++;
        }
    }

    [Authored]
    private Dictionary<string, Clip> overrides
    {
        get;
        set
        {
            field = value;
            foreach (var (clip, replacement) in value) this[clip] = replacement;
        }
    } = [];

    /// <summary>Number of clips in the base controller. Each of them can be replaced.</summary>
    public int Count => Base?.Clips.Length ?? 0;

    /// <summary>
    /// The clips of the base controller and their replacements, so that all of them can be found by name.
    /// </summary>
    public override Clip[] Clips
    {
        get
        {
            var clips = Base?.Clips ?? [];
            return _replacements.Count == 0 ? clips : [.. clips, .. _replacements.Values.Distinct()];
        }
        set => throw new NotSupportedException("An override controller has the clips of its base. Replace them one by one instead.");
    }

    /// <summary>The clip that is played instead of <paramref name="clip"/>, or null if it was not replaced.</summary>
    /// <remarks>Setting null ends the replacement.</remarks>
    public Clip? this[Clip clip]
    {
        get => _replacements.GetValueOrDefault(clip);
        set
        {
            if (IsMissing(value)) _replacements.Remove(clip);
            else _replacements[clip] = value;
            _version++;
        }
    }

    /// <summary>The replacement of the clip that has this name in the <see cref="Base"/> controller.</summary>
    /// <remarks>Unknown names are ignored.</remarks>
    public Clip? this[string baseClip]
    {
        get => Find(baseClip) is { } clip ? this[clip] : null;
        set
        {
            if (Find(baseClip) is { } clip) this[clip] = value;
        }
    }

    /// <summary>Returns all clips of <see cref="Base"/>, each with the clip that replaces it, or null.</summary>
    public List<(Clip Base, Clip? Override)> GetAll() => [.. (Base?.Clips ?? []).Select(clip => (clip, this[clip]))];

    public void Apply(List<(Clip Base, Clip? Override)> pairs)
    {
        foreach (var (clip, replacement) in pairs) this[clip] = replacement;
    }

    public OverrideController Copy() => (OverrideController)MakeCopy();

    protected internal override Asset MakeCopy()
    {
        var copy = new OverrideController { Name = Name, Base = Base };
        copy.Apply(GetAll());
        return copy;
    }

    internal override ControllerPlan Plan => Base?.Plan ?? s_emptyPlan;
    internal override int Version => _version + (Base?.Version ?? 0);

    internal override Clip Resolve(Clip planned)
    {
        if (_replacements.TryGetValue(planned, out var replacement)) return replacement;
        if (Base?.Resolve(planned) is not { } below || ReferenceEquals(below, planned)) return planned;
        return _replacements.GetValueOrDefault(below, below);
    }

    private Clip? Find(string name) => Array.Find(Base?.Clips ?? [], clip => clip.Name == name);
    private bool IsBasedOn(Controller other) =>
        ReferenceEquals(this, other) || Base is OverrideController below && below.IsBasedOn(other);
}
