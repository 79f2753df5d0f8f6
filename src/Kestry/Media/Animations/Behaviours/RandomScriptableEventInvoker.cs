using Kestry.Events;
using Kestry.Extensions;

namespace Kestry.Animations.Behaviours;

/// <summary>Raises one event of several. Each has its turn before any comes again.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public sealed class RandomScriptableEventInvoker : ChosenStepBehaviour
{
    [Authored] private List<ScriptableEvent> _events = [];

    private readonly List<ScriptableEvent> _discards = [];

    protected override void Run(Animator animator)
    {
        if (_events.GetRandom() is not { } drawn) return;
        _events.Remove(drawn);
        _discards.Add(drawn);
        if (_events.Count == 0)
        {
            _events.AddRange(_discards);
            _events.Shuffle(new(Dice.Range(0, int.MaxValue)));
            _discards.Clear();
        }
        drawn.Invoke();
    }
}
