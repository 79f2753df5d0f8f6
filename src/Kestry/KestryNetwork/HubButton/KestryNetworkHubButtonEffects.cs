using Kestry.UI;

namespace Kestry.KestryNetwork;

/// <summary>What the button does when it comes, and between two toys.</summary>
public abstract class KestryNetworkHubButtonUIEffect : Component
{
    private KestryNetworkHubButton? _button;
    private TaskHandle? _show;

    protected static bool UsesUnscaledTime => KestryNetworkHubButtonManager.Instance.UseUnscaledTime;
    protected static float Delta => UsesUnscaledTime ? Clock.UnscaledDelta : Clock.Delta;

    protected override void OnWake()
    {
        _button = Get<KestryNetworkHubButton>();
        if (_button is null) Debugging.Tracewell.LogException("KestryNetworkHubButton", "Cannot find component");
    }

    public virtual void StartEffect() { }
    public virtual void PlaySlideEffect() { }
    public virtual void StopEffect(bool stopAnimation) => _show?.Stop();
    public virtual bool CanSwitchIcon() => true;

    /// <summary>Now nobody sees that the picture changes.</summary>
    public virtual void ChangeIcon()
    {
        if (CanSwitchIcon()) _button?.SetCurrentStatus(eKestryNetworkHubButtonStatus.SWITCH_ICON);
    }

    protected void Play(IEnumerator show)
    {
        _show?.Stop();
        _show = StartTask(show);
    }
}

/// <summary>It turns, waves and settles by named clips.</summary>
public sealed class KestryNetworkHubButtonUIBlurbWave : KestryNetworkHubButtonUIEffect
{
    private const float IconChanges = 0.5f, SparklesEnd = 0.75f, Rest = 1.5f;

    [Authored] private ClipPlayer? _animation = null;
    [Authored] private ParticleSystem? _introSparkles = null;

    public override void StartEffect() => Play(ChangeIcons());
    public override void PlaySlideEffect() => Play(SlideIn());

    private IEnumerator ChangeIcons()
    {
        float length = Begin("ChangeIcons");
        yield return KestryNetworkHubButtonManager.Instance.WaitFor(IconChanges);
        ChangeIcon();
        yield return KestryNetworkHubButtonManager.Instance.WaitFor(Math.Max(0, length - IconChanges));
        yield return Settle();
    }

    private IEnumerator SlideIn()
    {
        float length = Begin("In");
        yield return KestryNetworkHubButtonManager.Instance.WaitFor(SparklesEnd);
        _introSparkles?.Stop();
        yield return KestryNetworkHubButtonManager.Instance.WaitFor(length);
        yield return Settle();
    }

    private IEnumerator Settle()
    {
        Begin("Still");
        yield return KestryNetworkHubButtonManager.Instance.WaitFor(Rest);
        Begin("Idle_02");
    }

    public override void StopEffect(bool stopAnimation)
    {
        base.StopEffect(stopAnimation);
        if (!stopAnimation) Begin("Out");
        else if (_animation != null)
        {
            _animation.Stop();
            _introSparkles?.Stop();
        }
    }

    /// <summary>Seconds that it takes.</summary>
    private float Begin(string clip)
    {
        if (_animation == null) return 0;
        _animation.Play(clip);
        return _animation[clip]?.Length ?? 0;
    }
}

/// <summary>It flashes, and at the brightest moment the picture changes.</summary>
public class KestryNetworkHubButtonUISparkle : KestryNetworkHubButtonUIEffect
{
    private const float Brightest = 0.7f, Enough = 0.6f;

    [Authored] private MeshRenderer? _renderer = null;
    [Authored] private ParticleSystem? _particles = null;
    [Authored] private float _shiningTime = 0.5f;

    private float _shine;
    private bool _hasSwitched;

    public virtual Material? RendererMaterial
    {
        get => _renderer != null ? _renderer.Material : null;
        set
        {
            if (_renderer != null) _renderer.Material = value;
        }
    }

    /// <summary>Each flashes by itself.</summary>
    protected override void OnWake()
    {
        base.OnWake();
        RendererMaterial = RendererMaterial?.Copy();
    }

    protected override void OnDestroyed() => RendererMaterial = null;

    public override bool CanSwitchIcon() => _shine is >= Enough and <= Brightest && !_hasSwitched;

    public override void StartEffect() => Play(Shine());

    /// <summary>Stopped in the middle, it would stay bright.</summary>
    public override void StopEffect(bool stopAnimation)
    {
        base.StopEffect(stopAnimation);
        Flash(_shine = 0);
    }

    private IEnumerator Shine()
    {
        _hasSwitched = false;
        _particles?.Play();
        for (float passed = 0; passed <= _shiningTime;)
        {
            passed += Delta;
            _shine = Brightest * (_shiningTime <= 0 ? 1 : Math.Clamp(passed / _shiningTime, 0, 1));
            Flash(_shine);
            ChangeIcon();
            yield return null;
        }
        Flash(_shine = 0);
    }

    public override void ChangeIcon()
    {
        if (!CanSwitchIcon()) return;
        base.ChangeIcon();
        _hasSwitched = true;                                 // once is enough: each time costs a picture
    }

    private void Flash(float amount) => RendererMaterial?.Set("_FlashAmount", amount);
}

/// <summary>One for a canvas.</summary>
public sealed class KestryNetworkHubButtonImageUISparkle : KestryNetworkHubButtonUISparkle
{
    [Authored] private KUIImage? _image = null;

    public override Material? RendererMaterial
    {
        get => _image != null ? _image.Material : null;
        set
        {
            if (_image != null) _image.Material = value;
        }
    }
}

public enum eScreenPosition { TOP_LEFT = 0, TOP_RIGHT = 1, BOTTOM_RIGHT = 2, BOTTOM_LEFT = 3, RIGHT_EDGE = 4, LEFT_EDGE = 5, TOP_EDGE = 6, BOTTOM_EDGE = 7 }

/// <summary>Puts a button in the world into a corner or at an edge, with half of its size to spare.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public sealed class KestryNetworkHubButtonUIAnchorScale : Kestry.UI.Components.Scaling.ScaleByDeviceScreenSize
{
    [Authored] private eScreenPosition _screenPosition = eScreenPosition.BOTTOM_LEFT;
    [Authored] private Transform? _container = null;
    [Authored] private Transform? _buttonTransform = null;

    public override void UpdateScale()
    {
        SetAnchorPoint();
        base.UpdateScale();
    }

    public void SetAnchorPoint()
    {
        if (_container == null || _buttonTransform == null)
        {
            Log.Error("KestryNetworkHubButton button and/or the container have not been set. Check the prefab and make sure they're set in the Editor.");
            return;
        }
        _container.LocalPosition = Vector3.Zero;             // or a button in it would count its own last depth again
        var half = _buttonTransform.LocalScale.XY() / 2;
        var inwards = _screenPosition switch
        {
            eScreenPosition.TOP_LEFT => new(1, -1), eScreenPosition.TOP_RIGHT => new(-1, -1), eScreenPosition.BOTTOM_RIGHT => new(-1, 1), eScreenPosition.BOTTOM_LEFT => new(1, 1),
            eScreenPosition.RIGHT_EDGE => new(-1, 0), eScreenPosition.LEFT_EDGE => new(1, 0), eScreenPosition.TOP_EDGE => new(0, -1), eScreenPosition.BOTTOM_EDGE => new(0, 1), _ => Vector2.Zero
        };
        _container.LocalPosition = new(half * inwards, _buttonTransform.Position.Z);
    }
}
