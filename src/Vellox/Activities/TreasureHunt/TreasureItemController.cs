using Kestry.Characters;
using Kestry.Core;
using Kestry.Hotspots;
using Kestry.Vellox.Markers;
using Kestry.Vellox.Props;

namespace Kestry.Vellox.Activities.TreasureHunt;

/// <summary>
/// An item that an NPC has lost. When the player character touches the item, the character carries it on its back.
/// </summary>
/// <remarks>
/// The item lies on the ground until its hunt starts. Then it hovers, rotates and shines.
/// If the player changes to another character, that character carries the item.
/// </remarks>
public sealed class TreasureItemController : Component, IApproachTarget
{
    private static readonly Vector3 s_backPosition = new(0, 1.5f, 0.3f);

    [Authored] private Hotspot? _activationHotspot = null;
    [Authored] private ParticleSystem? _burstParticleSystem = null;
    /// <summary>Degrees per second.</summary>
    [Authored] private float _haloRotationSpeed = 0, _treasureRotationSpeed = 0;
    /// <summary>Height in metres, and seconds for one rise and fall.</summary>
    [Authored] private float _hoverHeight = 0, _hoverDuration = 0;
    /// <summary>Visible while the item is carried.</summary>
    [Authored] private SceneObject? _treasureGlow = null;
    [Authored] private Renderer? _treasureHalo = null, _treasureObject = null;
    /// <summary>World rotation of the item while it is carried.</summary>
    [Authored] private Vector3 _hoverRotation = default;
    /// <summary>Local axis around which the item rotates during the search.</summary>
    [Authored] private Vector3 _activeRotationMask = new(0, 0, 1);
    /// <summary>Prevents characters from standing in the item while it lies on the ground.</summary>
    [Authored] private NavigationObstacle? _obstacle = null;
    /// <summary>Reacts to taps until the hunt for the item starts.</summary>
    [Authored] private TouchableProp? _resting = null;

    private Sequence? _collectAnimationSequence;
    private Tween? _hoverSequence;
    private Vector3 _initialHaloScale, _initialTreasurePosition, _initialTreasureRotation;
    private float _enterRange, _startRange;
    private bool _isActive, _isCollected;

    public event Action? OnItemPickedUp;

    /// <summary>Null unless the player is searching for the item.</summary>
    public Transform? Goal => _isActive && !_isCollected ? Transform : null;
    public Renderer? Body => _treasureObject;

    protected override void OnWake()
    {
        if (_treasureHalo != null) _initialHaloScale = _treasureHalo.Transform.LocalScale;
        if (_treasureObject != null)
        {
            _initialTreasurePosition = _treasureObject.Transform.LocalPosition;
            _initialTreasureRotation = _treasureObject.Transform.LocalEuler;
        }
        if (_activationHotspot != null)
        {
            (_enterRange, _startRange) = (_activationHotspot.EnterVolume.Range, _activationHotspot.StartVolume.Range);
            _activationHotspot.Entered += OnTouched;
        }
        if (_resting != null) _resting.TouchBegan += OnTapped;
        ResetItem();
    }

    protected override void OnEnabled() => MakeActivate(_isActive);

    protected override void OnDestroyed()
    {
        if (_activationHotspot is not null) _activationHotspot.Entered -= OnTouched;
        SetCharacterSubscription(false);
        _hoverSequence?.Kill();
        _collectAnimationSequence?.Kill();
    }

    // ---- Before the hunt ----

    /// <summary>Puts the item on the ground, in its initial state.</summary>
    public void PutDown(Transform? parent, Vector3 position, float rotation)
    {
        Transform.SetParent(parent);
        Transform.Place(position, Maths.Rotation(rotation, Vector3.UnitY));
        ResetItem();
        SetEnable(true);
    }

    private void ResetItem()
    {
        _isCollected = false;
        _obstacle?.Enabled = true;
        SetCharacterSubscription(false);
        _collectAnimationSequence?.Pause();
        MakeActivate(false);
        ResetVisuals();
        _treasureGlow?.SetActive(false);
    }

    private void OnTapped(Prop prop)
    {
        _hoverSequence?.Kill();
        ResetBody();
        if (_treasureObject != null)
            _hoverSequence = _treasureObject.Transform.PunchRotation(new(0, 0, 12), 0.7f, vibrato: 5);
    }

    private void ResetVisuals()
    {
        if (_treasureHalo != null) _treasureHalo.Transform.LocalScale = _initialHaloScale;
        ResetBody();
        CollectibleMotion.Restore(_treasureObject);
        SetHaloAlphaScale(1);
        SetTreasureVisibility(true);
        _burstParticleSystem?.Object.SetActive(false);
    }

    private void ResetBody()
    {
        if (_treasureObject == null) return;
        _treasureObject.Transform.LocalPosition = _initialTreasurePosition;
        _treasureObject.Transform.LocalEuler = _initialTreasureRotation;
    }

    public void SetEnable(bool isEnabled)
    {
        if (!isEnabled)
        {
            _collectAnimationSequence?.Kill();
            _collectAnimationSequence = null;
        }
        Object.SetActive(isEnabled);
    }

    public void SetTreasureGlow(float glow) => CollectibleMotion.SetGlow(_treasureObject, glow);
    public void SetHaloAlphaScale(float scale) => CollectibleMotion.SetHaloAlphaScale(_treasureHalo, scale);
    public void SetTreasureVisibility(bool isVisible) => CollectibleMotion.Show(_treasureObject, isVisible);

    // ---- During the hunt ----

    /// <summary>Sets whether the item hovers, shines, and can be picked up by the player character.</summary>
    public void MakeActivate(bool active)
    {
        _isActive = active;
        _activationHotspot?.Object.SetActive(active);
        _treasureHalo?.Object.SetActive(active);
        _resting?.Enabled = !active && !_isCollected;
        _hoverSequence?.Kill();
        _hoverSequence = null;
        ResetBody();
        if (!active) return;
        if (_treasureObject != null)
            _hoverSequence = CollectibleMotion.Hover(_treasureObject.Transform, _hoverHeight, _hoverDuration);
        if (_activationHotspot == null) return;
        // The hotspot floats above the ground. Its range has to reach the characters, which walk on the ground.
        float height = _activationHotspot.Transform.Position.Y - Transform.Position.Y;
        _activationHotspot.EnterVolume.Range = new Vector2(height, _enterRange).Length();
        _activationHotspot.StartVolume.Range = new Vector2(height, _startRange).Length();
    }

    protected override void Update()
    {
        if (_isActive)
        {
            _treasureHalo?.Transform.Rotate(Vector3.UnitZ, _haloRotationSpeed * Clock.Delta);
            if (_treasureObject != null)
                _treasureObject.Transform.Rotate(_activeRotationMask, _treasureRotationSpeed * Clock.Delta);
        }
        else if (_isCollected) Transform.Rotation = Maths.FromEuler(_hoverRotation);
    }

    // ---- Pickup and return ----

    private void OnTouched()
    {
        if (!_isActive) return;
        _isActive = false;
        _hoverSequence?.Pause();
        _burstParticleSystem?.Object.SetActive(true);
        if (_collectAnimationSequence is null) _collectAnimationSequence = CreateCollectAnimation();
        else _collectAnimationSequence.Restart();
        Guard.Raise(OnItemPickedUp);
    }

    private Sequence CreateCollectAnimation()
    {
        var animation = CollectibleMotion.Vanish(_treasureObject);
        CollectibleMotion.VanishHalo(animation, _treasureHalo, _initialHaloScale);
        animation.OnComplete(AttachToCharacter);
        return animation;
    }

    private void AttachToCharacter()
    {
        _isCollected = true;
        _obstacle?.Enabled = false;
        MakeActivate(false);
        ResetVisuals();
        _treasureGlow?.SetActive(true);
        if (CoreServices.Get<ICharactersService>() is not { } characters) return;
        if (characters.ActiveCharacter?.SceneObject is { } sceneObject)
        {
            Transform.SetParent(sceneObject.Transform);
            Transform.LocalPosition = s_backPosition;
        }
        SetCharacterSubscription(true);
    }

    private void SetCharacterSubscription(bool on)
    {
        if (CoreServices.Get<ICharactersService>() is not { } characters) return;
        characters.CharacterActivated -= OnCharacterActivated;
        if (on) characters.CharacterActivated += OnCharacterActivated;
    }

    private void OnCharacterActivated(ICharactersService characters, ICharacter character)
    {
        if (character.SceneObject is { } sceneObject) Transform.SetParent(sceneObject.Transform, keepWorld: false);
    }

    /// <summary>Returns the item to the NPC that has lost it.</summary>
    public void GiveTo(Transform holder)
    {
        if (_collectAnimationSequence is { IsPlaying: true } animation) animation.Complete();
        SetCharacterSubscription(false);
        // The item moves in front of the NPC, and the light would cover the NPC.
        _treasureGlow?.SetActive(false);
        holder.Position = Transform.Position;
        Transform.SetParent(holder);
        // The close-up fades all objects that hide the NPC. The item lies in front of the NPC, but has to stay visible.
        if (Camera.Main?.Get<KeepInSight>() is { OtherTargets: { Count: > 0 } targets }) targets.Add(Transform);
    }
}
