namespace Kestry.Vellox.Errands;

/// <summary>Several errands that are handled as a single one.</summary>
public abstract class ErrandCollection : Errand
{
    private readonly List<IErrand> _errands = [];

    public IReadOnlyList<IErrand> Errands => _errands;
    public int Count => _errands.Count;

    /// <summary>Adds an errand, unless the collection already contains it.</summary>
    public void Add(IErrand errand)
    {
        ArgumentNullException.ThrowIfNull(errand);
        if (_errands.Contains(errand)) return;
        errand.Completed += OnErrandCompleted;
        _errands.Add(errand);
    }

    public void Clear()
    {
        foreach (var errand in _errands) errand.Completed -= OnErrandCompleted;
        _errands.Clear();
    }

    protected abstract void OnErrandCompleted(IErrand errand);

    // Activate and Deactivate copy the list first, because a handler may add or remove errands during the loop.

    public static void Activate(IEnumerable<IErrand?> errands)
    {
        ArgumentNullException.ThrowIfNull(errands);
        foreach (var errand in errands.ToArray())
            if (!EngineObject.IsMissing(errand)) errand.Activate();
    }

    public static void Deactivate(IEnumerable<IErrand?> errands)
    {
        ArgumentNullException.ThrowIfNull(errands);
        foreach (var errand in errands.ToArray()) errand?.Deactivate();
    }
}

/// <summary>A collection that is completed as soon as all of its errands are completed.</summary>
public sealed class ErrandSet : ErrandCollection
{
    protected override void OnActivated()
    {
        base.OnActivated();
        Activate(Errands);
    }

    protected override void OnDeactivated()
    {
        base.OnDeactivated();
        Deactivate(Errands);
    }

    protected override void OnErrandCompleted(IErrand errand)
    {
        ArgumentNullException.ThrowIfNull(errand);
        if (AreAllCompleted(Errands)) Complete();
    }

    public static bool AreAllCompleted(IEnumerable<IErrand?> errands)
    {
        ArgumentNullException.ThrowIfNull(errands);
        return errands.All(static errand => EngineObject.IsMissing(errand) || errand.IsCompleted);
    }
}
