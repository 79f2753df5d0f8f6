using Kestry.Events;

namespace Kestry.Vellox.Progression;

/// <summary>Shows the gifts that the player has earned, one after the other.</summary>
public interface IPayoff;

/// <summary>A gift that the player has earned.</summary>
/// <remarks><see cref="Present"/> shows the closed gift, and <see cref="Collect"/> opens it.</remarks>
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
