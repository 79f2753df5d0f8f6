namespace Kestry.Vellox.Events;

/// <summary>An event as an object, which can be passed to other classes: a subscriber does not have to know the class that raises it.</summary>
public sealed class EventWrapper
{
    public event Action? Invoked;

    public void Invoke() => Guard.Raise(Invoked);
}
