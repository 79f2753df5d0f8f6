using Kestry.Hotspots;
using Kestry.Vellox.Markers;

namespace Kestry.Vellox.Activities.Gather;

/// <summary>An item that can be gathered. It hovers and rotates until the player character walks over it.</summary>
public sealed class GatherItemController : Component, IApproachTarget
{
    [Authored] private Hotspot? _activationHotspot = null;
    [Authored] private ParticleSystem? _burstParticleSystem = null;
    /// <summary>Height in metres, and seconds for one rise and fall.</summary>
    [Authored] private float _hoverHeight = 0, _hoverDuration = 0;
    [Authored] private Renderer? _itemRenderer = null;
    /// <summary>The part that hovers and rotates. If null, the renderer's own transform.</summary>
    [Authored] private Transform? _itemContainer = null;
    /// <summary>Degrees per second.</summary>
    [Authored] private float _itemRotationSpeed = 0;

    private Sequence? _collectAnimationSequence;
    private Tween? _hoverSequence;
    private Vector3 _initialItemPosition, _initialItemRotation;
    private bool _isActive;

    public event Action<GatherItemController>? OnItemPickedUp;

    /// <summary>Null once the item has been picked up.</summary>
    public Transform? Goal => _isActive ? Transform : null;
    public Renderer? Body => _itemRenderer;

    protected override void OnWake()
    {
        if (_itemContainer == null && _itemRenderer != null) _itemContainer = _itemRenderer.Transform;
        if (_itemContainer != null)
            (_initialItemPosition, _initialItemRotation) = (_itemContainer.LocalPosition, _itemContainer.LocalEuler);
        if (_activationHotspot != null) _activationHotspot.Entered += OnHotspotEntered;
        SetItemGlow(0);
    }

    protected override void OnEnabled()
    {
        _isActive = true;
        _activationHotspot?.Object.SetActive(true);
        _hoverSequence?.Kill();
        if (_itemContainer != null)
            _hoverSequence = CollectibleMotion.Hover(_itemContainer, _hoverHeight, _hoverDuration);
    }

    protected override void OnDestroyed()
    {
        if (_activationHotspot is not null) _activationHotspot.Entered -= OnHotspotEntered;
        OnItemPickedUp = null;
        _hoverSequence?.Kill();
        _collectAnimationSequence?.Kill();
    }

    protected override void Update()
    {
        if (_isActive) _itemContainer?.Rotate(Vector3.UnitY, _itemRotationSpeed * Clock.Delta);
    }

    private void OnHotspotEntered()
    {
        if (!_isActive) return;
        _isActive = false;
        _hoverSequence?.Pause();
        _burstParticleSystem?.Object.SetActive(true);
        if (_collectAnimationSequence is null)
        {
            _collectAnimationSequence = CollectibleMotion.Vanish(_itemRenderer);
            _collectAnimationSequence.OnComplete(OnCollectedAnimationComplete);
        }
        else
        {
            _collectAnimationSequence.Restart();
        }
        Guard.Raise(OnItemPickedUp, this);
    }

    private void OnCollectedAnimationComplete()
    {
        if (_itemContainer != null)
            (_itemContainer.LocalPosition, _itemContainer.LocalEuler) = (_initialItemPosition, _initialItemRotation);
        CollectibleMotion.Restore(_itemRenderer);
        _activationHotspot?.Object.SetActive(false);
        _burstParticleSystem?.Object.SetActive(false);
    }

    public void SetItemGlow(float glow) => CollectibleMotion.SetGlow(_itemRenderer, glow);
    /// <summary>Shows or hides the item.</summary>
    public void SetTreasureVisibility(bool isVisible) => CollectibleMotion.Show(_itemRenderer, isVisible);

    public void SetEnable(bool isEnabled)
    {
        if (!isEnabled)
        {
            _collectAnimationSequence?.Kill();
            _collectAnimationSequence = null;
        }
        Object.SetActive(isEnabled);
    }
}
