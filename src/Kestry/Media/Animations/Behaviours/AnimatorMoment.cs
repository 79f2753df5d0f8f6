using Kestry.Animations.Events;

namespace Kestry.Animations.Behaviours;

/// <summary>A moment within a state's clip that others want to know of, such as the one in which a hoof touches the ground.</summary>
public sealed class AnimatorMoment : AnimatorBehaviour, IDisposable
{
    [Authored] private ScriptableAnimatorStateEvent? _event = null;
    /// <summary>Only in the first loop in which it can be.</summary>
    [Authored] private bool _isOneShot = false;
    /// <summary>In every so many loops.</summary>
    [Authored] private int _iterationInterval { get; set => field = Math.Max(1, value); } = 1;
    /// <summary>The part of the clip that lies before it.</summary>
    [Authored] private float _normalizedTime { get; set => field = Math.Clamp(value, 0, 1); }
    /// <summary>Only while a number of the animator lies in a range, whose end does not belong to it.</summary>
    [Authored] private bool _useParameter = false;
    [Authored] private string _parameterName = "";
    [Authored] private float _parameterMinimum = 0;
    [Authored] private float _parameterMaximum = 0;

    private readonly AnimatorStateEventArgs _args = new();
    private bool _hasFired, _hasFiredThisIteration;
    private float _lastFraction;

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
        // The frame may have stepped over a moment shortly before the end.
        if (_lastFraction < _normalizedTime && IsMeant(args.Animator!, Iteration - 1)) Fire(args.Animator!, args.StateInfo, args.LayerIndex);
        _hasFiredThisIteration = false;
    }

    protected override void Update(Animator animator, StateInfo state, int layer)
    {
        base.Update(animator, state, layer);
        // A clip that doesn't loop stands at the end of its only iteration.
        bool hasEnded = !state.Loops && state.NormalizedTime >= 1;
        _lastFraction = hasEnded ? 1 : state.NormalizedTime - Iteration;
        if (_lastFraction >= _normalizedTime && IsMeant(animator, hasEnded ? 0 : Iteration)) Fire(animator, state, layer);
    }

    private bool IsMeant(Animator animator, int iteration)
    {
        if (_useParameter && animator.GetFloat(_parameterName) is var value && !(_parameterMinimum <= value && value < _parameterMaximum)) return false;
        return !_hasFiredThisIteration && iteration % _iterationInterval == 0 && !(_isOneShot && _hasFired);
    }

    private void Fire(Animator animator, StateInfo state, int layer)
    {
        _hasFired = _hasFiredThisIteration = true;
        _args.Fill(animator, state, layer);
        if (_event != null) _event.Invoke(_args);
        Guard.CallEach(Triggered, listener => listener(this, _args));
    }
}
