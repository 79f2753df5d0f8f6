namespace Kestry.Patterns.Observer;

public interface ISubject
{
    void RegisterObserver(IObserver observer);
    void UnregisterObserver(IObserver observer);
    void NotifyObservers(object? args);
}

public interface IObserver
{
    void OnNotify(ISubject subject, object? args);
}

/// <summary>What an observer may be told: a key and what belongs to it.</summary>
public readonly record struct Notification(string Key, object[] Args);
