namespace Kestry.Vellox.Events;

/// <summary>An event to hand around: who waits for something need not know who does it.</summary>
public sealed class EventWrapper
{
    public event Action? Invoked;

    public void Invoke() => Guard.Raise(Invoked);
}
