using Kestry.Analytics.Events;

namespace Kestry.Analytics.Events
{
    /// <summary>An analytics event that is represented by its own class.</summary>
    /// <remarks>Other events are only identified by their name.</remarks>
    public interface IEvent
    {
        TelemetryEvent? TelemetryEvent { get; }
        void Create();
        void AddProperty(string key, string value);
    }

    public abstract class Event : IEvent
    {
        public virtual string? EventName => null;
        public TelemetryEvent? TelemetryEvent { get; private set; }

        public void Create()
        {
            if (EventName is not { Length: > 0 } name)
                throw new InvalidOperationException("EventName cannot be null or empty");
            TelemetryEvent ??= new TelemetryEvent(name);
        }

        public void AddProperty(string key, string value) => TelemetryEvent?.AddParameter(key, value);
    }
}

namespace Kestry.Analytics.Services
{
    /// <summary>Creates and logs events that have their own class.</summary>
    /// <remarks>
    /// <see cref="Create{T}"/> and <see cref="Get{T}"/> return the same object until the event is logged, so that
    /// several callers can add properties to it.
    /// </remarks>
    public interface IEventService
    {
        T Create<T>() where T : IEvent, new();
        T Get<T>() where T : IEvent, new();
        void LogEvent<T>() where T : IEvent, new();
    }

    public sealed class EventService : IEventService
    {
        private static readonly Dictionary<Type, IEvent> s_events = [];

        static EventService() => Statics.Resetting += s_events.Clear;

        public T Create<T>() where T : IEvent, new()
        {
            if (s_events.TryGetValue(typeof(T), out var existing)) return (T)existing;
            var created = new T();
            created.Create();
            s_events[typeof(T)] = created;
            return created;
        }

        public T Get<T>() where T : IEvent, new() => Create<T>();

        public void LogEvent<T>() where T : IEvent, new()
        {
            if (s_events.Remove(typeof(T), out var existing)) KestryTelemetry.LogEvent(existing.TelemetryEvent!, false);
        }
    }
}
