using Kestry.UI;

namespace Kestry.KestryNetwork;

/// <summary>Animates a hub button when it appears and when its icon changes.</summary>
public abstract class KestryNetworkHubButtonUIEffect : Component
{
    private KestryNetworkHubButton? _button;
    private TaskHandle? _animationTask;

    protected static bool UsesUnscaledTime => KestryNetworkHubButtonManager.Instance.UseUnscaledTime;
    protected static float Delta => UsesUnscaledTime ? Clock.UnscaledDelta : Clock.Delta;

    protected override void OnWake() => _button = GetComponentInObject<KestryNetworkHubButton>(Object);

    /// <summary>Plays the animation during which the icon changes.</summary>
    public virtual void StartEffect() { }
    public virtual void PlaySlideEffect() { }
    public virtual void StopEffect(bool stopAnimation) => _animationTask?.Stop();
    public virtual bool CanSwitchIcon() => true;

    /// <summary>Changes the icon of the hub button.</summary>
    /// <remarks>Subclasses call this at a moment when their animation hides the change.</remarks>
    public virtual void ChangeIcon()
    {
        if (CanSwitchIcon()) _button?.SetCurrentStatus(eKestryNetworkHubButtonStatus.SWITCH_ICON);
    }

    protected void Play(IEnumerator animation)
    {
        _animationTask?.Stop();
        _animationTask = StartTask(animation);
    }

    protected static IWait WaitForSeconds(float duration, bool isRealtime) =>
        isRealtime ? Wait.UnscaledSeconds(duration) : Wait.Seconds(duration);

    /// <summary>Logs an exception if the object has no such component.</summary>
    protected static T? GetComponentInObject<T>(SceneObject obj) where T : class
    {
        var component = obj.Get<T>();
        if (component is null) Debugging.Tracewell.LogException("KestryNetworkHubButton", "Cannot find component");
        return component;
    }
}

/// <summary>Plays named animation clips, in which the button turns, waves and comes to rest.</summary>
public sealed class KestryNetworkHubButtonUIBlurbWave : KestryNetworkHubButtonUIEffect
{
    private const float IconChangeTime = 0.5f, SparkleTime = 0.75f, RestTime = 1.5f;

    [Authored] private ClipPlayer? _animation = null;
    [Authored] private ParticleSystem? _introSparkles = null;

    public override void StartEffect() => Play(ChangeIcons());
    public override void PlaySlideEffect() => Play(SlideIn());

    private IEnumerator ChangeIcons()
    {
        float length = PlayClip("ChangeIcons");
        yield return WaitForSeconds(IconChangeTime, UsesUnscaledTime);
        ChangeIcon();
        yield return WaitForSeconds(Math.Max(0, length - IconChangeTime), UsesUnscaledTime);
        yield return Settle();
    }

    private IEnumerator SlideIn()
    {
        float length = PlayClip("In");
        _introSparkles?.Play();
        yield return WaitForSeconds(SparkleTime, UsesUnscaledTime);
        _introSparkles?.Stop();
        yield return WaitForSeconds(length, UsesUnscaledTime);
        yield return Settle();
    }

    private IEnumerator Settle()
    {
        PlayClip("Still");
        yield return WaitForSeconds(RestTime, UsesUnscaledTime);
        PlayClip("Idle_02");
    }

    public override void StopEffect(bool stopAnimation)
    {
        base.StopEffect(stopAnimation);
        _introSparkles?.Stop();
        if (!stopAnimation) PlayClip("Out");
        else if (_animation != null) _animation.Stop();
    }

    /// <summary>Starts a clip and returns its length in seconds.</summary>
    private float PlayClip(string clip)
    {
        if (_animation == null) return 0;
        _animation.Play(clip);
        return _animation[clip]?.Length ?? 0;
    }
}

/// <summary>Lets the button flash, and changes the icon when the flash is brightest.</summary>
public class KestryNetworkHubButtonUISparkle : KestryNetworkHubButtonUIEffect
{
    private const float MaxFlash = 0.7f, MinFlashForChange = 0.6f;

    [Authored] private MeshRenderer? _renderer = null;
    [Authored] private ParticleSystem? _particles = null;
    [Authored] private float _shiningTime = 0.5f;

    private float _flashAmount;
    private bool _hasSwitched;

    public virtual Material? RendererMaterial
    {
        get => _renderer != null ? _renderer.Material : null;
        set
        {
            if (_renderer != null) _renderer.Material = value;
        }
    }

    /// <summary>Copies the material, so that each button flashes independently.</summary>
    protected override void OnWake()
    {
        base.OnWake();
        RendererMaterial = RendererMaterial?.Copy();
    }

    protected override void OnDestroyed() => RendererMaterial = null;

    public override bool CanSwitchIcon() => _flashAmount is >= MinFlashForChange and <= MaxFlash && !_hasSwitched;

    public override void StartEffect() => Play(PlayFlash());

    /// <summary>Also resets the flash, or the button would stay bright.</summary>
    public override void StopEffect(bool stopAnimation)
    {
        base.StopEffect(stopAnimation);
        SetFlash(_flashAmount = 0);
    }

    private IEnumerator PlayFlash()
    {
        _hasSwitched = false;
        _particles?.Play();
        for (float passed = 0; passed <= _shiningTime;)
        {
            passed += Delta;
            _flashAmount = MaxFlash * (_shiningTime <= 0 ? 1 : Math.Clamp(passed / _shiningTime, 0, 1));
            SetFlash(_flashAmount);
            ChangeIcon();
            yield return null;
        }
        SetFlash(_flashAmount = 0);
    }

    public override void ChangeIcon()
    {
        if (!CanSwitchIcon()) return;
        base.ChangeIcon();
        // Change the icon only once per flash, because each change loads a texture.
        _hasSwitched = true;
    }

    private void SetFlash(float amount) => RendererMaterial?.Set("_FlashAmount", amount);
}

/// <summary>The flash effect for a button on a UI canvas.</summary>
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

public enum eScreenPosition
{
    TOP_LEFT = 0,
    TOP_RIGHT = 1,
    BOTTOM_RIGHT = 2,
    BOTTOM_LEFT = 3,
    RIGHT_EDGE = 4,
    LEFT_EDGE = 5,
    TOP_EDGE = 6,
    BOTTOM_EDGE = 7
}

/// <summary>
/// Moves a button in world space from a corner or an edge of the screen inwards, by half of its size.
/// </summary>
/// <remarks>Not used by this app.</remarks>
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
        // Removes the container's old depth, which would otherwise be included in _buttonTransform.Position below.
        _container.LocalPosition = Vector3.Zero;
        var half = _buttonTransform.LocalScale.XY() / 2;
        var inwards = _screenPosition switch
        {
            eScreenPosition.TOP_LEFT => new(1, -1),
            eScreenPosition.TOP_RIGHT => new(-1, -1),
            eScreenPosition.BOTTOM_RIGHT => new(-1, 1),
            eScreenPosition.BOTTOM_LEFT => new(1, 1),
            eScreenPosition.RIGHT_EDGE => new(-1, 0),
            eScreenPosition.LEFT_EDGE => new(1, 0),
            eScreenPosition.TOP_EDGE => new(0, -1),
            eScreenPosition.BOTTOM_EDGE => new(0, 1),
            _ => Vector2.Zero
        };
        _container.LocalPosition = new(half * inwards, _buttonTransform.Position.Z);
    }
}
