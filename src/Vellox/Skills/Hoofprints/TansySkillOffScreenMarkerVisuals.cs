using Kestry.Core;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Markers;

namespace Kestry.Vellox.Skills;

/// <summary>Points back to a trail while the child walks away from it. In the last seconds it blinks, faster and faster.</summary>
public sealed class TansySkillOffScreenMarkerVisuals : MarkerVisuals
{
    private const float ShortestPhase = 0.01f;

    /// <summary>Whose time runs out.</summary>
    [Authored] private string _activityId = TansySkillActivityManager.ActivityID;
    /// <summary>Seconds left from which it blinks.</summary>
    [Authored] private float _blinkStartTime = 5;
    [Authored] private float _initialBlinkOnDuration = 0.5f, _endBlinkOnDuration = 0.05f, _initialBlinkOffDuration = 0.15f, _endBlinkOffDuration = 0.05f;

    private float _durationRemaining, _currentActionTimeRemaining;

    protected override void OnEnabled()
    {
        base.OnEnabled();
        _durationRemaining = (CoreServices.Get<IActivitiesService>()?.GetActivity(_activityId) as SkillMission)?.AbandoningTimeLeft ?? 0;
        (bool isVisible, _currentActionTimeRemaining) = PhaseAt(_durationRemaining);
        SetVisibility(isVisible);
    }

    /// <summary>Whoever comes in the middle joins in at the right moment.</summary>
    private (bool IsVisible, float Seconds) PhaseAt(float remaining)
    {
        if (remaining >= _blinkStartTime) return (true, remaining - _blinkStartTime);
        float at = _blinkStartTime;
        while (true)
        {
            at -= LengthOf(false, Math.Clamp(at / _blinkStartTime, 0, 1));
            if (at < remaining) return (false, remaining - at);
            at -= LengthOf(true, Math.Clamp(at / _blinkStartTime, 0, 1));
            if (at <= remaining) return (true, remaining - at);
        }
    }

    /// <param name="share">Of the blinking, from 1 down to 0.</param>
    private float LengthOf(bool isVisible, float share) => Math.Max(ShortestPhase, isVisible
        ? Maths.Lerp(_endBlinkOnDuration, _initialBlinkOnDuration, share)
        : Maths.Lerp(_endBlinkOffDuration, _initialBlinkOffDuration, share));

    protected override void Update()
    {
        if (_durationRemaining <= 0) return;
        _durationRemaining -= Clock.Delta;
        _currentActionTimeRemaining -= Clock.Delta;
        if (_durationRemaining <= 0) SetVisibility(false);
        else if (_currentActionTimeRemaining <= 0)
        {
            bool isVisible = IconRenderer is not { Enabled: true };
            SetVisibility(isVisible);
            float share = _durationRemaining / _blinkStartTime;
            _currentActionTimeRemaining = LengthOf(isVisible, Math.Min(share * share, 1));
        }
    }

    public void SetVisibility(bool visible)
    {
        MarkerRenderer?.Enabled = visible;
        ArrowRenderer?.Enabled = visible;
        IconRenderer?.Enabled = visible;
    }
}
