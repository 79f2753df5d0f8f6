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
}

/// <summary>Is completed when all that is in it is.</summary>
public sealed class ErrandSet : ErrandCollection
{
    protected override void OnActivated()
    {
        base.OnActivated();
        foreach (var errand in Errands.ToArray()) errand.Activate();
    }

    protected override void OnDeactivated()
    {
        base.OnDeactivated();
        foreach (var errand in Errands.ToArray()) errand.Deactivate();
    }

    protected override void OnErrandCompleted(IErrand errand)
    {
        if (Errands.All(static one => one.IsCompleted)) Complete();
    }
}
