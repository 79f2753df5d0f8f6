namespace Kestry.Patterns.Observer;

/// <summary>The list of those who want to be told, for a subject that is no component, or behind one that is.</summary>
public class BaseSubject : ISubject
{
    private int _next;                                       // the place of the observer to be told next, while some are

    public ISubject Subject { get; }
    public List<IObserver> ObserverList { get; } = [];

    public BaseSubject() => Subject = this;
    public BaseSubject(ISubject subject) => Subject = subject;

    public virtual void RegisterObserver(IObserver observer)
    {
        if (!ObserverList.Contains(observer)) ObserverList.Add(observer);
    }

    public virtual void UnregisterObserver(IObserver observer)
    {
        int place = ObserverList.IndexOf(observer);
        if (place < 0) return;
        ObserverList.RemoveAt(place);
        if (place < _next) _next--;                         // or the one behind it would be passed over
    }

    /// <summary>In the order of registration; who registers meanwhile is told, too.</summary>
    public virtual void NotifyObservers(object? args)
    {
        int outer = _next;
        for (_next = 0; _next < ObserverList.Count;) ObserverList[_next++].OnNotify(Subject, args);
        _next = Math.Min(outer, ObserverList.Count);
    }
}
