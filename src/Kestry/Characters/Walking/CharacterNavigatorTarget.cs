using Kestry.Timing;
using Kestry.UI;

namespace Kestry.Characters;

/// <summary>
/// The marker on the ground at the character's destination. It shows a short effect after a tap, and another one for as
/// long as a touch is held.
/// </summary>
public sealed class CharacterNavigatorTarget : Component, ICharacterNavigatorTarget, IShowable, IHideable
{
    private const float MinDistanceSquared = 1e-10f;

    [Authored] private ParticleSystem? _tapParticleSystem = null, _holdParticleSystem = null;
    /// <summary>Seconds after the start of the hold effect at which it begins to disappear.</summary>
    [Authored] private float _holdVFXHideStartTime = 4;
    /// <summary>Seconds that are skipped at the start of the tap effect.</summary>
    [Authored] private float _tapVFXStartTime = 0.5f;
    [Authored] private float _smoothDampTime = 0.01f;

    private AutoTimer? _holdVFXShowTimer;
    private Vector3 _position, _interpolationVelocity;
    private bool _isHidden;

    public event Action<ICharacterNavigatorTarget>? Updated;
    public event Action<IHideable>? Hidden;
    public event Action<IShowable>? Shown;

    public bool IsEnabled { get => Enabled; set => Enabled = value; }
    public bool IsMoving { get; set; }
    public Vector3 Position => _position;

    protected override void OnWake()
    {
        _position = Transform.Position;
        _holdVFXShowTimer = new(this, _holdVFXHideStartTime);
        _holdVFXShowTimer.Completed += OnHoldEffectShown;
    }

    protected override void OnDestroyed() => _holdVFXShowTimer?.Dispose();

    protected override void LateUpdate()
    {
        if (Transform.Position == _position) return;
        Transform.Position = Maths.SmoothDamp(
            Transform.Position,
            _position,
            ref _interpolationVelocity,
            _smoothDampTime,
            float.PositiveInfinity,
            Clock.Delta);
    }

    public void SetPosition(Vector3 position)
    {
        if (_isHidden || Vector3.DistanceSquared(position, _position) < MinDistanceSquared) return;
        _position = position;
        if (!IsMoving) Transform.Position = position;
        Guard.Raise(Updated, this);
    }

    // ---- Hiding (a hidden marker accepts no destination) ----

    public void Hide()
    {
        if (_isHidden) return;
        _isHidden = true;
        Object.SetActive(false);
        Guard.Raise(Hidden, this);
    }

    public void Show()
    {
        if (!_isHidden) return;
        _isHidden = false;
        Object.SetActive(true);
        StopEffect(_tapParticleSystem);
        StopEffect(_holdParticleSystem);
        _holdVFXShowTimer?.Reset();
        Guard.Raise(Shown, this);
    }

    // ---- Effects ----

    public void SetVisible(bool isVisible)
    {
        if (_isHidden) return;
        if (!isVisible)
        {
            if (IsMoving) HideHoldEffect();
        }
        else if (IsMoving) ShowHoldEffect();
        else ShowTapEffect();
    }

    private void ShowTapEffect()
    {
        StopEffect(_holdParticleSystem);
        _holdVFXShowTimer?.Reset();
        if (_tapParticleSystem == null) return;
        _tapParticleSystem.Clear();
        PlayFrom(_tapParticleSystem, _tapVFXStartTime);
    }

    private void ShowHoldEffect()
    {
        StopEffect(_tapParticleSystem);
        if (_holdParticleSystem == null || _holdParticleSystem.IsPaused) return;
        if (_holdVFXShowTimer is not { IsStarted: false, IsCompleted: false } timer) return;
        timer.Start();
        _holdParticleSystem.Play();
    }

    private void HideHoldEffect()
    {
        if (_holdParticleSystem == null || _holdVFXShowTimer is not { } timer) return;
        if (timer.IsCompleted) _holdParticleSystem.Play();
        else if (timer.IsStarted) PlayFrom(_holdParticleSystem, _holdVFXHideStartTime);
        timer.Reset();
    }

    /// <summary>
    /// Freezes the particle effect at the touched position, so that it stays visible until the touch ends.
    /// </summary>
    private void OnHoldEffectShown(ITimer timer)
    {
        ArgumentNullException.ThrowIfNull(timer);
        if (_holdParticleSystem != null) _holdParticleSystem.Pause();
    }

    private static void PlayFrom(ParticleSystem effect, float seconds)
    {
        effect.Simulate(seconds);
        effect.Play();
    }

    private static void StopEffect(ParticleSystem? effect)
    {
        if (effect == null || !effect.IsAlive) return;
        effect.Clear();
        effect.Stop();
    }
}
