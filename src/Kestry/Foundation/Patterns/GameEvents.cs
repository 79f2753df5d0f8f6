using System.Reflection;
using Kestry.Types;

namespace Kestry.Patterns.GameEvents;

public delegate void OnEvent(object? sender, params object?[] args);

public class GameEvent : TypeSafeEnum
{
    public static readonly GameEvent OnGameEventExample1 = new();

    public static implicit operator GameEvent(string value) => CastedImplicitOperator<GameEvent>(value);
}

/// <summary>
/// Events that are identified by name. A handler object handles each event in its method of the same name.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public static class GameEvents
{
    private static readonly Dictionary<GameEvent, OnEvent?> s_delegates = [];

    static GameEvents() => Statics.Resetting += s_delegates.Clear;

    public static void Register(GameEvent gameEvent, object? handler)
    {
        if (handler is null) return;
        s_delegates.TryAdd(gameEvent, null);
        if (Find(gameEvent, handler) is { } method) s_delegates[gameEvent] += method;
    }

    public static void Unregister(GameEvent gameEvent, object? handler)
    {
        if (handler is not null && s_delegates.ContainsKey(gameEvent) && Find(gameEvent, handler) is { } method)
            s_delegates[gameEvent] -= method;
    }

    public static void Fire(GameEvent gameEvent, object? sender, params object?[] args)
    {
        if (s_delegates.TryGetValue(gameEvent, out var handlers))
            Guard.CallEach(handlers, handler => handler(sender, args));
    }

    private static OnEvent? Find(GameEvent gameEvent, object handler)
    {
        const BindingFlags instanceMethods = BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic;
        var methodInfo = handler.GetType().GetMethod(gameEvent.Value, instanceMethods);
        if (methodInfo is not null) return methodInfo.CreateDelegate<OnEvent>(handler);
        Log.Warning($"Object {handler} doesn't handle the game event {gameEvent.Value}");
        return null;
    }
}
