using Kestry.Core;
using Kestry.Hotspots;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Markers;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Minigames.Cupcakes;

/// <summary>A cupcake that hovers over the ground until the player character runs into it.</summary>
public sealed class CupcakeController : Component, IApproachTarget
{
    [Authored] private Hotspot? _activationHotspot = null;
    [Authored] private ParticleSystem? _burstParticleSystem = null;
    [Authored] private Renderer? _itemHalo = null, _cupcake = null;
    /// <summary>Degrees per second.</summary>
    [Authored] private float _haloRotationSpeed = 0, _cupcakeRotationSpeed = 0;
    /// <summary>Height in metres, and seconds for one movement up and down.</summary>
    [Authored] private float _hoverHeight = 0, _hoverDuration = 0;

    [Authored] private AudioClip? _eatenSFX = null;
    /// <summary>Played when a new cupcake appears.</summary>
    [Authored] private VoiceoverResource? _offeredVO = null;

    private Tween? _hover;
    private Sequence? _collect;
    private bool _isActive, _enableWithoutParticles;

    public event Action? OnItemPickedUp;
    /// <summary>Raised after the pickup animation, when the cupcake is invisible.</summary>
    public event Action? Vanished;

    /// <summary>Set this to true for a cupcake that is restored from the save data.</summary>
    /// <remarks>It then appears without particles and voiceover.</remarks>
    public bool EnableWithoutParticles { set => _enableWithoutParticles = value; }

    /// <summary>Null once the cupcake has been eaten.</summary>
    public Transform? Goal => _isActive ? Transform : null;
    public Renderer? Body => _cupcake;

    protected override void OnWake()
    {
        if (_activationHotspot != null) _activationHotspot.Entered += OnTouched;
    }

    protected override void OnEnabled()
    {
        MakeActivate(true);
        if (!_enableWithoutParticles) VoiceoverManager.Instance.Play(_offeredVO);
    }

    protected override void OnDestroyed()
    {
        if (_activationHotspot is not null) _activationHotspot.Entered -= OnTouched;
        _hover?.Kill();
        _collect?.Kill();
    }

    protected override void Update()
    {
        if (!_isActive) return;
        _itemHalo?.Transform.Rotate(Vector3.UnitZ, _haloRotationSpeed * Clock.Delta);
        _cupcake?.Transform.Rotate(Vector3.UnitY, _cupcakeRotationSpeed * Clock.Delta);
    }

    /// <summary>Sets whether the cupcake can be eaten.</summary>
    public void MakeActivate(bool active)
    {
        _isActive = active;
        _activationHotspot?.Object.SetActive(active);
        _burstParticleSystem?.Object.SetActive(active && !_enableWithoutParticles);
        if (!active) _hover?.Pause();
        else if (_hover is not null) _hover.Resume();
        else if (_cupcake != null) _hover = CollectibleMotion.Hover(_cupcake.Transform, _hoverHeight, _hoverDuration);
    }

    private void OnTouched()
    {
        if (!_isActive || !Object.ActiveInHierarchy) return;
        MakeActivate(false);
        CoreServices.Get<IAudioService>()?.PlaySFX(_eatenSFX, isStageSFX: false);
        PlayCollectAnimation();
        Guard.Raise(OnItemPickedUp);
    }

    /// <summary>
    /// The halo around the cupcake becomes brighter and narrower until it is gone, and the cupcake disappears.
    /// </summary>
    private void PlayCollectAnimation()
    {
        _collect = new();
        if (_itemHalo != null) CollectibleMotion.VanishHalo(_collect, _itemHalo, _itemHalo.Transform.LocalScale);
        if (_cupcake?.Material is { } material) _collect.Insert(0.3f, material.FadeTo(0, 0.2f));
        _collect.InsertCallback(0.35f, () => SetCupcakeVisibility(false));
        _collect.OnComplete(() => Guard.Raise(Vanished));
    }

    public void SetCupcakeVisibility(bool isVisible) => CollectibleMotion.Show(_cupcake, isVisible);
    public void SetHaloAlphaScale(float scale) => CollectibleMotion.SetHaloAlphaScale(_itemHalo, scale);
}
