using Kestry.Characters;
using Kestry.Hotspots;
using Kestry.Vellox.Characters;

namespace Kestry.Vellox.Minigames.Bubbles;

/// <summary>The spot before a bubble machine: whoever steps on it starts the machine, and looks at it.</summary>
/// <remarks>Its inner volume has to be empty, or whoever walks away would be caught once more.</remarks>
public sealed class BubbleMakerProximityHotspot : Hotspot
{
    private const float SmallestStep = 0.05f;

    [Authored] private Animator? _animator = null;
    /// <summary>Of the animator: how fast it turns.</summary>
    [Authored] private string _animationParameter = "";
    [Authored] private BubbleMakerMachine? _bubbleMaker = null;
    /// <summary>Marks the spot while it is open.</summary>
    [Authored] private SceneObject? _hotspot = null;
    [Authored] private bool _monitorHotspot = true;
    /// <summary>Of the whole speed, in a second.</summary>
    [Authored] private float _spinAcceleration = 0.3f, _spinDeceleration = 0.15f;

    private SceneObject? _hotspotObject;
    private float _spinSpeed;
    private bool _spinning;
    private Vector3? _stoodAt;                              // inside, when it opened

    protected override void OnStart() => PrepareMark();

    public void PlayAnimation() => _spinning = true;
    public void StopAnimation() => _spinning = false;

    protected override void Update()
    {
        if (_stoodAt is not null) Await();
        if (!_spinning && _spinSpeed == 0) return;
        _spinSpeed = Math.Clamp(_spinSpeed + (_spinning ? _spinAcceleration : -_spinDeceleration) * Clock.Delta, 0, 1);
        if (_animator != null) _animator.SetFloat(_animationParameter, _spinSpeed);
    }

    // ---- Open and closed ----

    public void EnableHotspot() => Open(true);
    public void DisableHotspot() => Open(false);

    private void Open(bool isOpen)
    {
        PrepareMark()?.SetActive(isOpen);
        _monitorHotspot = isOpen;
        _stoodAt = isOpen ? FriendInside?.Position : null;
    }

    private SceneObject? PrepareMark() => _hotspotObject ??= _hotspot == null ? null : Objects.Copy(_hotspot, Transform).KeepOutOfCopies();

    // ---- Somebody comes ----

    private Transform? FriendInside =>
        CharacterUtilities.ActiveCharacter?.SceneObject is { } friend && EnterVolume.Refresh(Transform.Position, friend.Transform, Vector3.Zero, 0) ? friend.Transform : null;

    /// <summary>Who has stood there all the time need not leave and come back: a step is enough that does not lead away.</summary>
    private void Await()
    {
        if (FriendInside is not { } friend) _stoodAt = null;
        else if (Vector3.Distance(friend.Position, _stoodAt!.Value) > SmallestStep && CharacterUtilities.ActiveNavigator is not { Agent.HasPath: true }) OnEntered();
    }

    /// <summary>Who is sent there may be there already.</summary>
    public void RecheckCharacters()
    {
        if (FriendInside is not null) OnEntered();
    }

    protected override void OnEntered()
    {
        base.OnEntered();
        if (!_monitorHotspot || !IsActiveAndEnabled) return;
        if (CharacterUtilities.ActiveCharacter is { SceneObject: { } friend } character && character.GetCachedComponent<ICharacterNavigator>() is { } navigator)
        {
            navigator.SetPosition((_hotspotObject?.Transform ?? Transform).Position);
            friend.Transform.LookAlong(-Transform.Forward);
        }
        if (_bubbleMaker != null) _bubbleMaker.StartActivity();
    }
}
