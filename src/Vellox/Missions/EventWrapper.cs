namespace Kestry.Vellox.Events;

/// <summary>An event that can be passed on as an object.</summary>
/// <remarks>Other classes can subscribe to it without a reference to the class that raises it.</remarks>
public sealed class EventWrapper
{
    public event Action? Invoked;

    public void Invoke() => Guard.Raise(Invoked);
}
