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

/// <summary>
/// A key with several values. Can be sent as the argument of <see cref="ISubject.NotifyObservers"/>, which also accepts
/// any other object.
/// </summary>
public readonly record struct Notification(string Key, object[] Args);
