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

/// <summary>A possible argument of a notification: a key, and the values that belong to it.</summary>
public readonly record struct Notification(string Key, object[] Args);
