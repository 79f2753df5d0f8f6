using Kestry.Timing;
using Kestry.UI;

namespace Kestry.Characters;

/// <summary>
/// The mark on the ground where the character is sent: a short effect for a tap, and one that stays under a finger that is held.
/// </summary>
public sealed class CharacterNavigatorTarget : Component, ICharacterNavigatorTarget, IShowable, IHideable
{
    private const float SameSquared = 1e-10f;

    [Authored] private ParticleSystem? _tapParticleSystem = null, _holdParticleSystem = null;
    /// <summary>In the effect's own time: from here on it disappears.</summary>
    [Authored] private float _holdVFXHideStartTime = 4;
    /// <summary>What comes earlier in the effect is left out.</summary>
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
        if (Transform.Position != _position) Transform.Position = Maths.SmoothDamp(Transform.Position, _position, ref _interpolationVelocity, _smoothDampTime, float.PositiveInfinity, Clock.Delta);
    }

    public void SetPosition(Vector3 position)
    {
        if (_isHidden || Vector3.DistanceSquared(position, _position) < SameSquared) return;
        _position = position;
        if (!IsMoving) Transform.Position = position;
        Guard.Raise(Updated, this);
    }

    // ---- Nobody may send the character anywhere ----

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
        End(_tapParticleSystem);
        End(_holdParticleSystem);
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
        End(_holdParticleSystem);
        _holdVFXShowTimer?.Reset();
        if (_tapParticleSystem == null) return;
        _tapParticleSystem.Clear();
        PlayFrom(_tapParticleSystem, _tapVFXStartTime);
    }

    private void ShowHoldEffect()
    {
        End(_tapParticleSystem);
        if (_holdParticleSystem == null || _holdParticleSystem.IsPaused || _holdVFXShowTimer is not { IsStarted: false, IsCompleted: false } timer) return;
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

    /// <summary>It stays as it is while the finger is down.</summary>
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

    private static void End(ParticleSystem? effect)
    {
        if (effect == null || !effect.IsAlive) return;
        effect.Clear();
        effect.Stop();
    }
}
