namespace Kestry.Vellox.Events;

/// <summary>An event as an object, which can be passed to other classes. They can subscribe without a reference to the class that raises the event.</summary>
public sealed class EventWrapper
{
    public event Action? Invoked;

    public void Invoke() => Guard.Raise(Invoked);
}
