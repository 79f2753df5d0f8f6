using System.Globalization;
using Kestry.Core;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Markers;

namespace Kestry.Vellox.Activities.Gather;

/// <summary>The clock above the player character during a gather mission with a time limit.</summary>
public sealed class GatherTimerOnScreenMarker : OnScreenMarker
{
    public GatherTimerOnScreenMarkerVisuals? MarkerVisuals
    {
        get
        {
            if (field != null) return field;
            field = InstantiatedVisual.OrNull()?.Get<GatherTimerOnScreenMarkerVisuals>();
            return field;
        }
    }

    public void UpdateTimer(float timeRemaining) => MarkerVisuals?.UpdateTimer(timeRemaining);
    public void PlayPoofOnEnabled() => MarkerVisuals?.PlayPoofOnEnabled();

    /// <summary>Plays the final animation of the clock.</summary>
    /// <remarks>If the clock is not visible, returns false and does not call the callback.</remarks>
    public bool EndTimer(
        int itemCollectedAmount, int maxItemSpawned, AudioClip? shrinkOutSFX, Action onSequenceCompleted)
    {
        if (MarkerVisuals is not { IsActiveAndEnabled: true } visuals) return false;
        visuals.UpdateTimer(0);
        visuals.DoTimerEndAnimation(
            doShake: itemCollectedAmount < maxItemSpawned,
            doFadeOut: itemCollectedAmount == 0,
            doShrinkOut: itemCollectedAmount != 0,
            shrinkOutSFX,
            onSequenceCompleted);
        return true;
    }
}

/// <summary>
/// Shows whole seconds, red and pulsing towards the end. The end must not frighten children: the clock shrinks away if
/// the player has found items, and otherwise fades out.
/// </summary>
public sealed class GatherTimerOnScreenMarkerVisuals : MarkerVisuals
{
    /// <summary>Remaining seconds at which the clock starts to pulse.</summary>
    private const int PulseThreshold = 3;
    private const float RedThreshold = 10, LeaveDuration = 0.75f, RiseHeight = 50;

    [Authored] private TextMesh? _timeText = null;
    /// <summary>Clock face for the last ten seconds.</summary>
    [Authored] private Texture? _redBackground = null;
    [Authored] private ParticleSystem? _poofParticleSystem = null, _glowParticleSystem = null;

    private Action? _onEnded;
    private Sequence? _endSequence, _pulseSequence;
    private bool _isLast10Seconds, _playPoofOnEnabled;
    private int _time;

    protected override void OnEnabled()
    {
        base.OnEnabled();
        if (_playPoofOnEnabled) _poofParticleSystem?.Play();
        _playPoofOnEnabled = false;
        _glowParticleSystem?.Play();
    }

    /// <remarks>
    /// If another view covers the clock, the animation in which the clock disappears can't finish. The callback for its
    /// end is then called here.
    /// </remarks>
    protected override void OnDisabled()
    {
        _pulseSequence?.Kill();
        _pulseSequence = null;
        _glowParticleSystem?.Stop();
        if (_endSequence is not null) OnEndSequenceComplete();
    }

    /// <summary>Plays the particles of the clock now or, if it is hidden, when it appears.</summary>
    public void PlayPoofOnEnabled()
    {
        if (Object.ActiveInHierarchy) _poofParticleSystem?.Play();
        else _playPoofOnEnabled = true;
    }

    public void UpdateTimer(float timeRemaining)
    {
        int seconds = (int)MathF.Ceiling(timeRemaining);
        if (timeRemaining <= PulseThreshold && seconds != 0 && seconds < _time) Pulse();
        if (_timeText != null && (seconds != _time || _timeText.Value.Length == 0))
            _timeText.Value = seconds.ToString(CultureInfo.InvariantCulture);
        _time = seconds;
        if (timeRemaining >= RedThreshold || _isLast10Seconds) return;
        _isLast10Seconds = true;
        ChangeIcon(_redBackground);
    }

    private void Pulse()
    {
        if (_pulseSequence is not null)
        {
            _pulseSequence.Restart();
            return;
        }
        _pulseSequence = new Sequence()
            .Append(Transform.ScaleTo(1.2f, 0.15f))
            .Append(Transform.ScaleTo(0.8f, 0.15f))
            .Append(Transform.ScaleTo(1, 0.15f));
        _pulseSequence.KeepWhenDone();
    }

    public void DoTimerEndAnimation(
        bool doShake, bool doFadeOut, bool doShrinkOut, AudioClip? shrinkOutSFX, Action onSequenceCompleted)
    {
        _glowParticleSystem?.Stop();
        _onEnded += onSequenceCompleted;
        _endSequence = new();
        if (doShake)
        {
            _endSequence.Append(Turn(-20, 0.05f));
            for (int i = 0; i < 3; i++) _endSequence.Append(Turn(40, 0.1f)).Append(Turn(-40, 0.1f));
            _endSequence.Append(Turn(20, 0.05f)).AppendInterval(0.5f);
        }
        if (doFadeOut)
        {
            _endSequence.Append(Transform.MoveLocalBy(new(0, RiseHeight, 0), LeaveDuration));
            foreach (var renderer in (Renderer?[])[MarkerRenderer, IconRenderer])
                if (renderer?.Material is { } material) _endSequence.Join(material.FadeTo(0, LeaveDuration));
            if (_timeText != null) _endSequence.Join(_timeText.FadeTo(0, LeaveDuration));
        }
        if (doShrinkOut)
        {
            _endSequence.AppendCallback(() =>
                CoreServices.Get<IAudioService>()?.PlaySFX(shrinkOutSFX, isStageSFX: false));
            _endSequence.Join(Transform.ScaleTo(0, LeaveDuration));
        }
        _endSequence.OnComplete(OnEndSequenceComplete);
    }

    private Tween Turn(float degrees, float seconds) => Transform.TurnBy(new(0, 0, degrees), seconds);

    private void OnEndSequenceComplete()
    {
        _endSequence?.Kill();
        _endSequence = null;
        ResetVisuals();
        var callback = _onEnded;
        _onEnded = null;
        Guard.Raise(callback);
    }

    public void ResetVisuals()
    {
        Transform.Rotation = Quaternion.Identity;
        Transform.LocalPosition = Vector3.Zero;
        Transform.LocalScale = Vector3.One;
        ResetIcon();
        SetMaterialAlpha(MarkerRenderer, 1);
        SetMaterialAlpha(IconRenderer, 1);
        if (_timeText != null) _timeText.Color = _timeText.Color.WithAlpha(1);
        _isLast10Seconds = false;
    }

    public static void SetMaterialAlpha(Renderer? renderer, float value)
    {
        if (renderer?.Material is { } material) material.Color = material.Color.WithAlpha(value);
    }
}
