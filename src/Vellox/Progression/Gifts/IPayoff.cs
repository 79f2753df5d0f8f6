using Kestry.Events;

namespace Kestry.Vellox.Progression;

/// <summary>The presentation of gifts that the player has earned.</summary>
public interface IPayoff;

/// <summary>One gift of a payoff.</summary>
public interface IPayoffPrize
{
    event Action<IPayoffPrize>? Collected;
    event Action<IPayoffPrize>? Presented;
    /// <summary>What the player has to do to open the gift. Null if it opens by itself.</summary>
    IPayoffInteraction? Interaction { get; }
    void Collect();
    void Present();
}

public interface IPayoffInteraction
{
    event Action<IPayoffInteraction>? Completed;
    bool IsEnabled { set; }
}

public sealed class PayoffEvent : ScriptableEvent<IPayoff>;
public sealed class PayoffEventHandler : ScriptableEventHandler<IPayoff>;
