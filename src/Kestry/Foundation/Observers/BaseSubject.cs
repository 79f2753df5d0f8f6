namespace Kestry.Patterns.Observer;

/// <summary>The list of those who want to be told, for a subject that is no component, or behind one that is.</summary>
public class BaseSubject : ISubject
{
    private readonly List<int> _walks = [];                  // how far each notification under way has come: one may lead to another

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
        for (int i = 0; i < _walks.Count; i++)
            if (place < _walks[i]) _walks[i]--;             // or the one behind it would be passed over
    }

    /// <summary>In the order of registration; who registers meanwhile is told, too.</summary>
    public virtual void NotifyObservers(object? args)
    {
        int walk = _walks.Count;
        _walks.Add(0);
        while (_walks[walk] < ObserverList.Count)
        {
            var observer = ObserverList[_walks[walk]++];
            if (!EngineObject.IsMissing(observer)) Guard.Run(static told => told.observer.OnNotify(told.Subject, told.args), (observer, Subject, args), observer);
        }
        _walks.RemoveAt(walk);
    }
}
