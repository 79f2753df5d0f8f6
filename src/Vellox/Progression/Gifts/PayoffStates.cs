using Kestry.States;

namespace Kestry.Vellox.Progression;

/// <summary>
/// A state of a payoff, the sequence in which the player gets a gift. The state ends when <see cref="Complete"/> is
/// called, and the next one begins in the following frame.
/// </summary>
public abstract class PayoffState(string name) : State(name)
{
    private bool _isComplete;

    protected virtual string? Next => null;

    public sealed override void Enter()
    {
        base.Enter();
        _isComplete = false;
        if (!Guard.Run(Begin, this)) Complete();             // an error must not leave the stage dimmed
    }

    protected abstract void Begin();
    protected void Complete() => _isComplete = true;

    public sealed override string? Update()
    {
        base.Update();
        return _isComplete && Next is { } next ? next : Name;
    }
}

public sealed class IdleState(string name) : PayoffState(name)
{
    protected override void Begin() { }
}

public sealed class ActivatingState(string name, bool goToDeactivatingState) : PayoffState(name)
{
    protected override string Next => goToDeactivatingState ? nameof(DeactivatingState) : nameof(PresentingPrizeState);
    protected override void Begin() => Complete();
}

/// <summary>Presents the next prize.</summary>
/// <remarks>If there is none, this state and the following ones complete immediately.</remarks>
public sealed class PresentingPrizeState(string name, Queue<IPayoffPrize> prizes) : PayoffState(name)
{
    private readonly Queue<IPayoffPrize> _prizes = prizes ?? throw new ArgumentNullException(nameof(prizes));

    protected override string Next => nameof(InteractingState);

    protected override void Begin()
    {
        if (!_prizes.TryPeek(out var prize))
        {
            Complete();
            return;
        }
        prize.Presented += OnPresented;
        prize.Present();
    }

    private void OnPresented(IPayoffPrize prize)
    {
        ArgumentNullException.ThrowIfNull(prize);
        prize.Presented -= OnPresented;
        Complete();
    }
}

/// <summary>Waits until the player has opened the gift.</summary>
public sealed class InteractingState(string name, Queue<IPayoffPrize> prizes) : PayoffState(name)
{
    private readonly Queue<IPayoffPrize> _prizes = prizes ?? throw new ArgumentNullException(nameof(prizes));

    protected override string Next => nameof(CollectingPrizeState);

    protected override void Begin()
    {
        if (!_prizes.TryPeek(out var prize) || prize.Interaction is not { } interaction)
        {
            Complete();
            return;
        }
        interaction.Completed += OnCompleted;
        interaction.IsEnabled = true;
    }

    private void OnCompleted(IPayoffInteraction interaction)
    {
        ArgumentNullException.ThrowIfNull(interaction);
        interaction.Completed -= OnCompleted;
        interaction.IsEnabled = false;
        Complete();
    }
}

/// <summary>
/// The items of an opened gift fly to the icon of the feature that they belong to, such as the player's room.
/// </summary>
public sealed class CollectingPrizeState(string name, Queue<IPayoffPrize> prizes) : PayoffState(name)
{
    private readonly Queue<IPayoffPrize> _prizes = prizes ?? throw new ArgumentNullException(nameof(prizes));

    protected override string Next => _prizes.Count > 0 ? nameof(PresentingPrizeState) : nameof(DeactivatingState);

    protected override void Begin()
    {
        if (!_prizes.TryDequeue(out var prize))
        {
            Complete();
            return;
        }
        prize.Collected += OnCollected;
        prize.Collect();
    }

    private void OnCollected(IPayoffPrize prize)
    {
        ArgumentNullException.ThrowIfNull(prize);
        prize.Collected -= OnCollected;
        Complete();
    }
}

public sealed class DeactivatingState(string name) : PayoffState(name)
{
    protected override string Next => nameof(IdleState);
    protected override void Begin() => Complete();
}
