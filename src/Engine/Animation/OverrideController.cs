namespace Engine;

/// <summary>Plays other clips in place of some of another controller's. Each clip is bound by the one whose place it takes, or by its name.</summary>
public sealed class OverrideController : Controller
{
    private readonly Dictionary<Clip, Clip> bound = [];
    private int version;

    [Authored] public Controller? Base
    {
        get;
        set
        {
            if (value is OverrideController other && other.IsAbove(this)) throw new ArgumentException($"\"{Name}\" cannot stand for itself");
            field = value;
            bound.Clear();
            foreach (var (clip, own) in overrides) this[clip] = own;
            version++;
        }
    }

    [Authored] private Dictionary<string, Clip> overrides
    {
        get;
        set
        {
            field = value;
            foreach (var (clip, own) in value) this[clip] = own;
        }
    } = [];

    /// <summary>The clips of its base: so many can be replaced.</summary>
    public int Count => Base?.Clips.Length ?? 0;

    /// <summary>The base's clips and those that take their place, so that each can be found by both names.</summary>
    public override Clip[] Clips
    {
        get => bound.Count == 0 ? Base?.Clips ?? [] : [.. Base?.Clips ?? [], .. bound.Values.Distinct()];
        set => throw new NotSupportedException("the clips are those of its base");
    }

    /// <summary>Null for a clip that nothing replaces; setting null gives the base's own one its place back.</summary>
    public Clip? this[Clip clip]
    {
        get => bound.GetValueOrDefault(clip);
        set
        {
            if (IsMissing(value)) bound.Remove(clip);
            else bound[clip] = value;
            version++;
        }
    }

    /// <summary>A name that the base does not have is passed over.</summary>
    public Clip? this[string baseClip]
    {
        get => Find(baseClip) is { } clip ? this[clip] : null;
        set
        {
            if (Find(baseClip) is { } clip) this[clip] = value;
        }
    }

    /// <summary>Every clip of the base with what takes its place.</summary>
    public List<(Clip Base, Clip? Override)> GetAll() => [.. (Base?.Clips ?? []).Select(clip => (clip, this[clip]))];

    public void Apply(List<(Clip Base, Clip? Override)> pairs)
    {
        foreach (var (clip, own) in pairs) this[clip] = own;
    }

    public OverrideController Copy() => (OverrideController)MakeCopy();

    protected internal override Asset MakeCopy()
    {
        var copy = new OverrideController { Name = Name, Base = Base };
        copy.Apply(GetAll());
        return copy;
    }

    internal override ControllerPlan Plan => Base?.Plan ?? nothing;
    internal override int Version => version + (Base?.Version ?? 0);
    internal override Clip Resolve(Clip planned) =>
        bound.TryGetValue(planned, out var own) ? own : Base?.Resolve(planned) is { } below && !ReferenceEquals(below, planned) ? bound.GetValueOrDefault(below, below) : planned;

    private static readonly ControllerPlan nothing = new(new Controller(), []);

    private Clip? Find(string name) => Array.Find(Base?.Clips ?? [], clip => clip.Name == name);
    private bool IsAbove(Controller other) => ReferenceEquals(this, other) || Base is OverrideController below && below.IsAbove(other);
}
