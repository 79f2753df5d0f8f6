namespace Kestry.Vellox.Markers;

/// <summary>Shows the on-screen marker of an object only while another object hides it.</summary>
public sealed class MarkWhenOccluded : Component
{
    private const float CheckInterval = 0.5f;               // seconds

    private static readonly Box bounds = new(new(0, 0.5f, 0), new(1.1f, 0.5f, 0));  // metres; the part of this object that is checked, relative to its position

    [Authored] private MarkerTarget _target = null!;

    private float _timeToNextCheck;

    protected override void OnEnabled() => (_target.IsMarkedOnScreen, _timeToNextCheck) = (false, 0);

    protected override void Update()
    {
        if ((_timeToNextCheck -= Clock.Delta) > 0) return;
        _timeToNextCheck = CheckInterval;
        _target.IsMarkedOnScreen = VisibilityChecks.IsOccluded(bounds with { Center = Transform.Position + bounds.Center }, Transform.Parent ?? Transform);
    }
}
