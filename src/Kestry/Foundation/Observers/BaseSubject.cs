namespace Kestry.Patterns.Observer;

/// <summary>The observers of a subject.</summary>
/// <remarks>Can be used on its own, or by a component such as <see cref="Patterns.Observer.Subject"/>.</remarks>
public class BaseSubject : ISubject
{
    // For each running notification, the index of the next observer; notifications can be nested.
    private readonly List<int> _nextIndices = [];

    public BaseSubject() => Subject = this;
    public BaseSubject(ISubject subject) => Subject = subject;

    public ISubject Subject { get; }
    public List<IObserver> ObserverList { get; } = [];

    public virtual void RegisterObserver(IObserver observer)
    {
        if (!ObserverList.Contains(observer)) ObserverList.Add(observer);
    }

    public virtual void UnregisterObserver(IObserver observer)
    {
        int index = ObserverList.IndexOf(observer);
        if (index < 0) return;
        ObserverList.RemoveAt(index);
        for (int i = 0; i < _nextIndices.Count; i++)
            // The next observer has moved to a lower index, and must not be skipped.
            if (index < _nextIndices[i]) _nextIndices[i]--;
    }

    /// <summary>
    /// Notifies the observers in the order of registration, including those that register during the notification.
    /// </summary>
    public virtual void NotifyObservers(object? args)
    {
        int depth = _nextIndices.Count;
        _nextIndices.Add(0);
        while (_nextIndices[depth] < ObserverList.Count)
        {
            var observer = ObserverList[_nextIndices[depth]++];
            if (EngineObject.IsMissing(observer)) continue;
            var parameters = (observer, Subject, args);
            Guard.Run(static call => call.observer.OnNotify(call.Subject, call.args), parameters, observer);
        }
        _nextIndices.RemoveAt(depth);
    }
}
