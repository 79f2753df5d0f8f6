using System.Reflection;
using Kestry.Types;

namespace Kestry.Patterns.GameEvents;

public delegate void OnEvent(object? sender, params object?[] args);

public class GameEvent : TypeSafeEnum
{
    public static readonly GameEvent OnGameEventExample1 = new();

    public static implicit operator GameEvent(string value) => CastedImplicitOperator<GameEvent>(value);
}

/// <summary>Events by name. A handler object answers each one with its method of the same name.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public static class GameEvents
{
    private static readonly Dictionary<GameEvent, OnEvent?> s_delegates = [];

    static GameEvents() => Statics.Resetting += s_delegates.Clear;

    public static void Register(GameEvent gameEvent, object? handler)
    {
        if (handler is null) return;
        s_delegates.TryAdd(gameEvent, null);
        if (Find(gameEvent, handler) is { } answer) s_delegates[gameEvent] += answer;
    }

    public static void Unregister(GameEvent gameEvent, object? handler)
    {
        if (handler is not null && s_delegates.ContainsKey(gameEvent) && Find(gameEvent, handler) is { } answer) s_delegates[gameEvent] -= answer;
    }

    public static void Fire(GameEvent gameEvent, object? sender, params object?[] args)
    {
        if (s_delegates.TryGetValue(gameEvent, out var answers)) Guard.CallEach(answers, answer => answer(sender, args));
    }

    private static OnEvent? Find(GameEvent gameEvent, object handler)
    {
        var method = handler.GetType().GetMethod(gameEvent.Value, BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic);
        if (method is not null) return method.CreateDelegate<OnEvent>(handler);
        Log.Warning($"Object {handler} doesn't handle the game event {gameEvent.Value}");
        return null;
    }
}
