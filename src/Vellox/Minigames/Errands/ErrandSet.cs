namespace Kestry.Vellox.Errands;

/// <summary>Several errands that count as one.</summary>
public abstract class ErrandCollection : Errand
{
    private readonly List<IErrand> _errands = [];

    public IReadOnlyList<IErrand> Errands => _errands;
    public int Count => _errands.Count;

    /// <summary>Each of them once.</summary>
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

    // One that is completed may add or take away others, and be gone when all are asked for again.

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

/// <summary>Is completed when all that is in it is.</summary>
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
