namespace Kestry.Vellox.Markers;

/// <summary>Shows the on-screen marker of an object only while the object is hidden behind another one.</summary>
public sealed class MarkWhenOccluded : Component
{
    private const float CheckInterval = 0.5f;               // seconds

    /// <summary>The box that is checked for occlusion. In metres, relative to the position of this object.</summary>
    private static readonly Box s_bounds = new(new(0, 0.5f, 0), new(1.1f, 0.5f, 0));

    [Authored] private MarkerTarget _target = null!;

    private float _timeToNextCheck;

    protected override void OnEnabled() => (_target.IsMarkedOnScreen, _timeToNextCheck) = (false, 0);

    protected override void Update()
    {
        if ((_timeToNextCheck -= Clock.Delta) > 0) return;
        _timeToNextCheck = CheckInterval;
        var bounds = s_bounds with { Center = Transform.Position + s_bounds.Center };
        _target.IsMarkedOnScreen = VisibilityChecks.IsOccluded(bounds, Transform.Parent ?? Transform);
    }
}
