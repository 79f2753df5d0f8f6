using Kestry.Characters;
using Kestry.Hotspots;
using Kestry.Vellox.Characters;

namespace Kestry.Vellox.Minigames.Bubbles;

/// <summary>
/// The spot in front of a bubble machine. When the player sends the character here, the machine starts,
/// and the character turns to face it.
/// </summary>
public sealed class BubbleMakerProximityHotspot : Hotspot
{
    /// <summary>
    /// In metres. The machine moves the character onto the spot. It must be close, so that it doesn't seem to jump.
    /// </summary>
    private const float MaxJump = 0.3f;

    [Authored] private Animator? _animator = null;
    /// <summary>Name of the animator parameter for the machine's rotation speed, from 0 to 1.</summary>
    [Authored] private string _animationParameter = "";
    [Authored] private BubbleMakerMachine? _bubbleMaker = null;
    /// <summary>Template of the marker that is visible while the machine can be started.</summary>
    [Authored] private SceneObject? _hotspot = null;
    /// <summary>True while the machine can be started.</summary>
    [Authored] private bool _monitorHotspot = true;
    /// <summary>Change of the rotation speed per second. The full speed is 1.</summary>
    [Authored] private float _spinAcceleration = 0.3f, _spinDeceleration = 0.15f;

    private SceneObject? _hotspotObject;
    private float _spinSpeed;
    private bool _spinning;

    protected override void OnWake()
    {
        StartCondition = () => CharacterUtilities.IsSentTo(this)
            && CharacterUtilities.ActiveNavigator is not { Agent.RemainingDistance: > MaxJump };
        base.OnWake();
    }

    protected override void OnStart() => GetMarker();

    public void PlayAnimation() => _spinning = true;
    public void StopAnimation() => _spinning = false;

    protected override void Update()
    {
        if (!_spinning && _spinSpeed == 0) return;
        _spinSpeed = Math.Clamp(_spinSpeed + (_spinning ? _spinAcceleration : -_spinDeceleration) * Clock.Delta, 0, 1);
        if (_animator != null) _animator.SetFloat(_animationParameter, _spinSpeed);
    }

    // ---- Availability ----

    public void EnableHotspot() => SetOpen(true);
    public void DisableHotspot() => SetOpen(false);

    private void SetOpen(bool isOpen)
    {
        GetMarker()?.SetActive(isOpen);
        _monitorHotspot = isOpen;
    }

    private SceneObject? GetMarker() =>
        _hotspotObject ??= _hotspot == null ? null : Objects.Copy(_hotspot, Transform).KeepOutOfCopies();

    protected override void OnStarted()
    {
        base.OnStarted();
        // Hotspots also raise events while their object is inactive.
        if (!_monitorHotspot || !IsActiveAndEnabled) return;
        if (CharacterUtilities.ActiveNavigator is { SceneObject: { } character } navigator)
        {
            navigator.SetPosition((_hotspotObject?.Transform ?? Transform).Position);
            character.Transform.LookAlong(-Transform.Forward);
        }
        if (_bubbleMaker != null) _bubbleMaker.StartActivity();
    }
}
