using Kestry.Core;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Markers;

namespace Kestry.Vellox.Skills;

/// <summary>A marker that points back to the trail while the character walks away.</summary>
/// <remarks>Before the mission is aborted, it blinks faster and faster.</remarks>
public sealed class TansySkillOffScreenMarkerVisuals : MarkerVisuals
{
    private const float MinPhaseDuration = 0.01f;

    /// <summary>ID of the mission whose remaining time controls the blinking.</summary>
    [Authored] private string _activityId = TansySkillActivityManager.ActivityID;
    /// <summary>Remaining seconds at which the marker starts to blink.</summary>
    [Authored] private float _blinkStartTime = 5;
    [Authored] private float _initialBlinkOnDuration = 0.5f, _endBlinkOnDuration = 0.05f, _initialBlinkOffDuration = 0.15f, _endBlinkOffDuration = 0.05f;

    private float _secondsUntilAbort, _secondsUntilChange;

    /// <summary>Seconds until the mission is abandoned.</summary>
    /// <remarks>The mission pauses this countdown while another view covers the stage.</remarks>
    private float AbandoningTimeLeft =>
        (CoreServices.Get<IActivitiesService>()?.GetActivity(_activityId) as SkillMission)?.AbandoningTimeLeft ?? 0;

    protected override void OnEnabled()
    {
        base.OnEnabled();
        _secondsUntilAbort = AbandoningTimeLeft;
        (bool isVisible, _secondsUntilChange) = GetPhase(_secondsUntilAbort);
        SetVisibility(isVisible);
    }

    /// <summary>
    /// Returns whether the blinking marker is visible at a certain time, and how many seconds remain until this
    /// changes.
    /// </summary>
    /// <remarks>
    /// A marker that is only enabled shortly before the mission is aborted blinks fast from the beginning.
    /// </remarks>
    /// <param name="remaining">Seconds until the mission is aborted.</param>
    private (bool IsVisible, float Seconds) GetPhase(float remaining)
    {
        if (remaining >= _blinkStartTime) return (true, remaining - _blinkStartTime);
        float phaseEnd = _blinkStartTime;
        while (true)
        {
            phaseEnd -= GetPhaseDuration(false, Math.Clamp(phaseEnd / _blinkStartTime, 0, 1));
            if (phaseEnd < remaining) return (false, remaining - phaseEnd);
            phaseEnd -= GetPhaseDuration(true, Math.Clamp(phaseEnd / _blinkStartTime, 0, 1));
            if (phaseEnd <= remaining) return (true, remaining - phaseEnd);
        }
    }

    /// <param name="share">Remaining part of the blinking time, from 1 down to 0.</param>
    private float GetPhaseDuration(bool isVisible, float share) => Math.Max(MinPhaseDuration, isVisible
        ? Maths.Lerp(_endBlinkOnDuration, _initialBlinkOnDuration, share)
        : Maths.Lerp(_endBlinkOffDuration, _initialBlinkOffDuration, share));

    protected override void Update()
    {
        if (_secondsUntilAbort <= 0) return;
        float previous = _secondsUntilAbort;
        _secondsUntilAbort = AbandoningTimeLeft;
        _secondsUntilChange -= previous - _secondsUntilAbort;
        if (_secondsUntilAbort <= 0) SetVisibility(false);
        else if (_secondsUntilChange <= 0)
        {
            bool isVisible = IconRenderer is not { Enabled: true };
            SetVisibility(isVisible);
            float share = _secondsUntilAbort / _blinkStartTime;
            // With the square, the blinking speeds up earlier than in GetPhase, which only determines the first phase.
            _secondsUntilChange = GetPhaseDuration(isVisible, Math.Min(share * share, 1));
        }
    }

    public void SetVisibility(bool visible)
    {
        MarkerRenderer?.Enabled = visible;
        ArrowRenderer?.Enabled = visible;
        IconRenderer?.Enabled = visible;
    }
}
