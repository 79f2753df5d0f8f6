using Kestry.Core;
using Kestry.Ratings;
using Kestry.States;
using Kestry.UI;
using Kestry.UI.Components;
using Kestry.Vellox.Characters.UI;
using Kestry.Vellox.WorldMap;

namespace Kestry.Vellox.Progression;

/// <summary>Presents one gift after the other. The controls of the stage are hidden in the meantime.</summary>
public sealed class ShimmerPayoff : IPayoff
{
    private static readonly string[] s_controls = [ShimmerMeter.ElementID, "WorldMapPanel", CharacterSelector.ElementID];

    private readonly StateMachine _stateMachine = new() { Name = nameof(ShimmerPayoff) };
    private readonly List<IUIElement> _hiddenControls = [];
    private readonly bool _rewardIsCupcake;
    private bool _hasEnded;

    public ShimmerPayoff(IList<IPayoffPrize?> prizes)
    {
        ArgumentNullException.ThrowIfNull(prizes);
        var queue = new Queue<IPayoffPrize>(prizes.OfType<IPayoffPrize>());
        _rewardIsCupcake = queue
            .OfType<ShimmerPrize>()
            .Any(static prize => prize.Rewards.Exists(static item => item.ID == ShimmerPrize.CupcakeName));
        var deactivating = new DeactivatingState(nameof(DeactivatingState));
        deactivating.Exited += OnDeactivated;
        foreach (var state in (IState[])
        [
            new IdleState(nameof(IdleState)),
            new ActivatingState(nameof(ActivatingState), goToDeactivatingState: false),
            new CollectingPrizeState(nameof(CollectingPrizeState), queue),
            deactivating,
            new InteractingState(nameof(InteractingState), queue),
            new PresentingPrizeState(nameof(PresentingPrizeState), queue)
        ]) _stateMachine.Add(state);
        _stateMachine.SetAutoUpdateEnabled(true);
        _stateMachine.SetState(nameof(IdleState));
    }

    public event Action<IPayoff>? Ended;
    public event Action<IPayoff>? Started;

    public void Activate()
    {
        Guard.Raise(Started, this);
        _stateMachine.SetState(nameof(ActivatingState));
        if (CoreServices.Get<IUIService>() is not { } elements) return;
        foreach (var id in s_controls)
            if (elements.Get(id) is { } control && IsShown(control))
            {
                _hiddenControls.Add(control);
                control.Hide();
            }
    }

    private static bool IsShown(IUIElement control) => control switch
    {
        ShimmerMeter meter => !meter.IsHidden,
        CharacterSelector selector => !selector.IsHidden,
        UIPanel panel => !panel.IsHidden,
        _ => false
    };

    /// <summary>Ends the presentation of the gift early, whatever state it is in.</summary>
    /// <remarks><see cref="Ended"/> is raised in the next frame.</remarks>
    public void Complete()
    {
        if (!_hasEnded && _stateMachine.State is not DeactivatingState)
            _stateMachine.SetState(nameof(DeactivatingState));
    }

    private void OnDeactivated(IState state)
    {
        ArgumentNullException.ThrowIfNull(state);
        _hasEnded = true;
        Guard.Raise(Ended, this);
        if (!WorldMapPanel.IsMapOpen)
            foreach (var control in _hiddenControls)
                if (!EngineObject.IsMissing(control)) control.Show();
        if (_rewardIsCupcake) CoreServices.Get<ICupcakeService>()?.CreateCupcake();
        else RateThisAppManager.Instance.TriggerPopup();
        Stop();
    }

    /// <summary>
    /// Stops presenting the gift without raising <see cref="Ended"/>, for example because the stage has been unloaded.
    /// </summary>
    public void Stop() => _stateMachine.SetAutoUpdateEnabled(false);
}
