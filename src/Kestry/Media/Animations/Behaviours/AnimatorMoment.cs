using Kestry.Animations.Events;

namespace Kestry.Animations.Behaviours;

/// <summary>
/// Raises an event at a certain time in the clip of a state, for example when a hoof touches the ground.
/// </summary>
public sealed class AnimatorMoment : AnimatorBehaviour, IDisposable
{
    [Authored] private ScriptableAnimatorStateEvent? _event = null;
    /// <summary>
    /// If true, the event is raised only once after the state was entered: the first time that all other conditions are
    /// met.
    /// </summary>
    [Authored] private bool _isOneShot = false;

    /// <summary>Raises the event only while a parameter of the animator is in a certain range.</summary>
    /// <remarks>The maximum is exclusive.</remarks>
    [Authored] private bool _useParameter = false;
    [Authored] private string _parameterName = "";
    [Authored] private float _parameterMinimum = 0;
    [Authored] private float _parameterMaximum = 0;

    private readonly AnimatorStateEventArgs _args = new();
    private bool _hasFired, _hasFiredThisIteration;
    private float _lastFraction;

    /// <summary>Raises the event only in every n-th loop.</summary>
    [Authored] private int _iterationInterval { get; set => field = Math.Max(1, value); } = 1;
    /// <summary>When the event is raised, from 0 (start of the clip) to 1 (end).</summary>
    [Authored] private float _normalizedTime { get; set => field = Math.Clamp(value, 0, 1); }

    public event AnimatorStateEvent? Triggered;

    public void Dispose() => Triggered = null;

    protected override void Enter(Animator animator, StateInfo state, int layer)
    {
        base.Enter(animator, state, layer);
        _hasFired = _hasFiredThisIteration = false;
        _lastFraction = 0;
    }

    protected override void OnLooped(IAnimatorStateEventArgs args)
    {
        base.OnLooped(args);
        // If the event is due near the end of the clip, the clip may have started again before the next frame. In that
        // case, no frame has raised the event, so raise it now.
        if (_lastFraction < _normalizedTime && ShouldFire(args.Animator!, Iteration - 1))
            Fire(args.Animator!, args.StateInfo, args.LayerIndex);
        _hasFiredThisIteration = false;
    }

    protected override void Update(Animator animator, StateInfo state, int layer)
    {
        base.Update(animator, state, layer);
        // After the end of a clip that doesn't loop, the position stays at 1 (the end), and the iteration at 0.
        bool hasEnded = !state.Loops && state.NormalizedTime >= 1;
        _lastFraction = hasEnded ? 1 : state.NormalizedTime - Iteration;
        if (_lastFraction >= _normalizedTime && ShouldFire(animator, hasEnded ? 0 : Iteration))
            Fire(animator, state, layer);
    }

    private bool ShouldFire(Animator animator, int iteration)
    {
        if (_useParameter)
        {
            float value = animator.GetFloat(_parameterName);
            if (!(_parameterMinimum <= value && value < _parameterMaximum)) return false;
        }
        return !_hasFiredThisIteration && iteration % _iterationInterval == 0 && !(_isOneShot && _hasFired);
    }

    private void Fire(Animator animator, StateInfo state, int layer)
    {
        _hasFired = _hasFiredThisIteration = true;
        _args.Fill(animator, state, layer);
        if (_event != null) _event.Invoke(_args);
        Guard.CallEach(Triggered, handler => handler(this, _args));
    }
}
