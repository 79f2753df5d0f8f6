using Kestry.Events;
using Kestry.Extensions;

namespace Kestry.Animations.Behaviours;

/// <summary>Raises a random event from a list. No event is repeated before all others have been raised.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class RandomScriptableEventInvoker : StateEventBehaviour
{
    /// <summary>Can contain null, to raise no event from time to time.</summary>
    [Authored] private List<ScriptableEvent?> _events = [];

    private readonly List<ScriptableEvent?> _discards = [];

    protected override void Run(Animator animator)
    {
        if (_events.Count == 0) return;
        var chosen = _events.GetRandom();
        _events.Remove(chosen);
        _discards.Add(chosen);
        if (_events.Count == 0)
        {
            _events.AddRange(_discards);
            _events.Shuffle(new(Dice.Range(0, int.MaxValue)));
            _discards.Clear();
        }
        if (chosen != null) chosen.Invoke();
    }
}
