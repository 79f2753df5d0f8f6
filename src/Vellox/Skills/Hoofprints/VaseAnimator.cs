using Kestry.Vellox.Activities;

namespace Kestry.Vellox.Skills;

/// <summary>
/// Animates one half of a vase: it rises out of the ground, hovers and rotates, and disappears in a flash when it is
/// collected.
/// </summary>
public sealed class VaseAnimator : Component
{
    [Authored] private Renderer? _haloRenderer = null;
    /// <summary>Degrees per second.</summary>
    [Authored] private float _haloRotationSpeed = 90;
    [Authored] private bool _hover = false;
    /// <summary>Local height of the movement up and down, and degrees per second.</summary>
    [Authored] private float _hoverHeight = 0, _hoverSpinRate = 0;
    /// <summary>Seconds for one movement up and down.</summary>
    [Authored] private float _hoverDuration = 0;
    [Authored] private float _initialHaloRiseDuration = 0, _initialVaseRiseDuration = 0;
    /// <summary>Local heights at which the halo and the vase start to rise.</summary>
    [Authored] private float _initialHaloStartY = 0, _initialRiseStartY = 0;
    [Authored] private ParticleSystem? _burstParticleSystem = null, _particleSystem = null;
    [Authored] private Collider? _vaseCollider = null;
    [Authored] private Renderer? _vaseRenderer = null;

    private Sequence? _initialRiseSequence, _collectAnimationSequence;
    private Tween? _hoverSequence;
    private bool _collecting;
    private Vector3 _initialHaloScale, _initialVasePosition;
    private float _haloHeight, _particlesHeight;

    public event Action<VaseAnimator>? CollectAnimationCompleted;

    public Renderer? Body => _vaseRenderer;

    protected override void OnWake()
    {
        if (_haloRenderer != null) _initialHaloScale = _haloRenderer.Transform.LocalScale;
        if (_vaseRenderer != null) _initialVasePosition = _vaseRenderer.Transform.LocalPosition;
        (_haloHeight, _particlesHeight) = (HeightOf(_haloRenderer), HeightOf(_particleSystem));

        static float HeightOf(Component? part) => part != null ? part.Transform.LocalPosition.Y : 0;
    }

    protected override void OnEnabled() => PlayRiseAnimation();

    protected override void OnDisabled()
    {
        _initialRiseSequence?.Kill();
        _hoverSequence?.Kill();
        _collectAnimationSequence?.Kill();
    }

    /// <summary>Restores the state before the vase was collected.</summary>
    public void Reset()
    {
        RestoreAppearance();
        Hover();
    }

    private void RestoreAppearance()
    {
        _collecting = false;
        _burstParticleSystem?.Object.SetActive(false);
        _particleSystem?.Object.SetActive(true);
        _vaseRenderer?.Transform.LocalPosition = _initialVasePosition;
        CollectibleMotion.Show(_vaseRenderer, true);
        CollectibleMotion.Restore(_vaseRenderer, isWhite: true);
        _haloRenderer?.Transform.LocalScale = _initialHaloScale;
        CollectibleMotion.SetHaloAlphaScale(_haloRenderer, 1);
    }

    // ---- Rising ----

    private void PlayRiseAnimation()
    {
        RestoreAppearance();
        _vaseCollider?.Enabled = false;
        _initialRiseSequence = new();
        Rise(_haloRenderer, _initialHaloStartY, _haloHeight, _initialHaloRiseDuration);
        Rise(_particleSystem, _initialHaloStartY, _particlesHeight, _initialHaloRiseDuration);
        Rise(_vaseRenderer, _initialRiseStartY, _initialVasePosition.Y, _initialVaseRiseDuration);
        _initialRiseSequence.OnComplete(OnInitialRiseComplete);
    }

    private void Rise(Component? part, float from, float to, float seconds)
    {
        if (part == null) return;
        part.Transform.LocalPosition = part.Transform.LocalPosition with { Y = from };
        _initialRiseSequence!.Insert(0, part.Transform.MoveLocalTo(1, to, seconds));
    }

    private void OnInitialRiseComplete()
    {
        _vaseCollider?.Enabled = true;
        Hover();
    }

    private void Hover()
    {
        _hoverSequence?.Kill();
        if (_hover && _vaseRenderer != null)
            _hoverSequence = CollectibleMotion.Hover(_vaseRenderer.Transform, _hoverHeight, _hoverDuration);
    }

    protected override void Update()
    {
        if (_collecting) return;
        _haloRenderer?.Transform.Rotate(Vector3.UnitZ, _haloRotationSpeed * Clock.Delta);
        _vaseRenderer?.Transform.Rotate(Vector3.UnitY, _hoverSpinRate * Clock.Delta);
    }

    // ---- Collecting ----

    public void PlayCollectedAnimation()
    {
        Enabled = true;
        _hoverSequence?.Kill();
        _collecting = true;
        _burstParticleSystem?.Object.SetActive(true);
        var animation = _collectAnimationSequence = CollectibleMotion.Vanish(_vaseRenderer, isWhite: true);
        animation.InsertCallback(0.25f, () => _particleSystem?.Object.SetActive(false));
        CollectibleMotion.VanishHalo(animation, _haloRenderer, _initialHaloScale);
        animation.OnComplete(() => Guard.Raise(CollectAnimationCompleted, this));
    }
}
