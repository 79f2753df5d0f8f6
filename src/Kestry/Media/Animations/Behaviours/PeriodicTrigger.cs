namespace Kestry.Animations.Behaviours;

/// <summary>
/// Sets a trigger of several animators at random intervals. Scene files have to contain the full name of this type,
/// because another type is also called PeriodicTrigger.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed class PeriodicTrigger : Component
{
    [Authored] private AnimatorList _animators = [];
    /// <summary>
    /// Seconds until the next trigger. Only the first interval is authored. All others are random, between the minimum
    /// and the maximum.
    /// </summary>
    [Authored] private float _interval = 0;
    [Authored] private float _maximumInterval = 0;
    [Authored] private float _minimumInterval = 0;
    [Authored] private AnimatorParameter _parameter = new();

    private float _timeElapsed;

    protected override void OnFieldsRestored()
    {
        if (_animators.Count == 0) _animators.AddRange(Object.GetAll<Animator>());
    }

    protected override void Update()
    {
        _timeElapsed += Clock.Delta;
        if (_timeElapsed < _interval) return;
        _interval = Dice.Range(_minimumInterval, _maximumInterval);
        _timeElapsed = 0;
        _animators.SetTrigger(_parameter);
    }
}
