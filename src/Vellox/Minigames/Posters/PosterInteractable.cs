using Kestry.Core;
using Kestry.TouchInput;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Props;

namespace Kestry.Vellox.Minigames.Posters;

/// <summary>
/// A pencil drawing on a board. It glitters until a tap colours it. A tap that can't colour it makes it wobble, like
/// most props.
/// </summary>
/// <remarks>
/// In the names of members, colouring is also called spraying, and a coloured poster is called graffitied.
/// </remarks>
public sealed class PosterInteractable : Prop
{
    private const string PosterLayer = "Default";

    private static readonly Hit[] s_hits = new Hit[5];

    [Authored] private Renderer? _posterRenderer = null;
    [Authored] private SceneObject? _shineFX = null;
    /// <summary>The sound that is played when the poster is coloured.</summary>
    [Authored] private AudioClip? _posterFXSFX = null;
    /// <summary>Distance in metres between the poster and the area in which shimmer appears.</summary>
    [Authored] private float _shimmerSpawnOffset = 0.5f;
    /// <summary>Width and height in metres of the area in which shimmer appears.</summary>
    [Authored] private Vector2 _shimmerSpawnPointRect = Vector2.One;

    private TouchableComponent _touchable = null!;
    private (Vector2 Point, double Time)? _press;            // the last touch, until the poster has reacted to it
    private PosterActivityManager? _activityManager;
    private bool _isInteractable = true;

    /// <summary>Raised when the poster is coloured. Further taps do not raise it.</summary>
    public event Action? Tapped;

    /// <summary>True if the player has coloured the poster, now or on an earlier visit.</summary>
    public bool IsGraffitied { get; private set; }
    /// <summary>Name of the <see cref="PosterPicture"/>. Coloured pictures are saved under this name.</summary>
    public string ImageName { get; set; } = "";
    public Texture? GraffitiPosterTex { get; set; }
    public ParticleSystem? PosterFX { get; set; }
    public float ShimmerSpawnOffset => _shimmerSpawnOffset;
    public Vector2 ShimmerSpawnPointRect => _shimmerSpawnPointRect;

    protected override void OnWake()
    {
        if (Object.Layer != Layers.Find(PosterLayer))
            Log.Warning("PosterInteractable's gameobject.layer does not match PosterLayer constant.");
        _touchable = new(this, swallowsTouches: true);
        _touchable.TouchHandler.HandleMultipleTouch = true;
        // If a finger that rubs led the character, the view would follow, and the picture would slide away.
        _touchable.TouchHandler.Keeps = KeptTouches.Rubs;
    }

    protected override void OnEnabled() => _touchable.RegisterTouchComponent(TouchPriority.High);
    protected override void OnDisabled() => _touchable.UnregisterTouchComponent();
    protected override void OnDestroyed() => UnsubscribeFromManager();

    // ---- Availability ----

    /// <summary>
    /// Sets the manager, which is notified when the poster is coloured. The manager also decides whether the poster is
    /// visible and can be tapped.
    /// </summary>
    internal void SetManager(PosterActivityManager manager)
    {
        _activityManager = manager;
        Tapped += OnTapped;
        manager.ActivityEnabled += OnActivityEnabled;
        manager.ActivityDisabled += OnActivityDisabled;
        manager.VisibilitySet += OnVisibilitySet;
        SetInteractable(manager.IsEnabled);
        OnVisibilitySet(manager.IsVisible);
    }

    private void UnsubscribeFromManager()
    {
        if (_activityManager is not { } manager) return;
        manager.ActivityEnabled -= OnActivityEnabled;
        manager.ActivityDisabled -= OnActivityDisabled;
        manager.VisibilitySet -= OnVisibilitySet;
    }

    private void OnTapped() => _activityManager!.OnPosterTapped(this);
    public void OnActivityEnabled() => SetInteractable(true);
    public void OnActivityDisabled() => SetInteractable(false);
    public void OnVisibilitySet(bool shown) => Object.SetActive(shown);

    private void SetInteractable(bool isInteractable)
    {
        _isInteractable = isInteractable;
        if (_shineFX != null) _shineFX.SetActive(isInteractable && !IsGraffitied);
    }

    // ---- Colouring ----

    /// <summary>
    /// Also accepts taps that can't colour the poster. Otherwise, they would send the character behind it, or to an
    /// object there. But a tap on a prop in front of a coloured poster is meant for that prop.
    /// </summary>
    public override bool OnTouchBegan(TouchEvent touch)
    {
        bool isColouring = _isInteractable && (!IsGraffitied || TapDebounce.IsActiveFor(this));
        if (!isColouring && this.IsBehind<Prop>(touch)) return false;
        _press = (touch.Position, Clock.UnscaledTime);
        return true;
    }

    public override void OnTouchEnded(TouchEvent touch)
    {
        if (_press is not var (point, _)) return;            // a long touch, to which the poster has already reacted
        _press = null;
        // Not where the touch ended: a quick stroke may end beside the board.
        if (!IsLost(touch)) ReactAt(point);
    }

    /// <summary>Reacts during a long touch: small children press a picture and wait for something to happen.</summary>
    protected override void Update()
    {
        if (_press is not var (point, time) || Clock.UnscaledTime - time < TapLimits.Duration) return;
        _press = null;
        ReactAt(point);
    }

    private void ReactAt(Vector2 point)
    {
        if (Camera.Main is not { } camera) return;
        int count = Physics.RaycastAll(camera.ScreenRay(point), s_hits, mask: Layers.Mask(PosterLayer));
        for (int i = 0; i < count; i++)
            if (s_hits[i].Collider.Get<PosterInteractable>() is { } poster) TapDebounce.Once(poster, poster.React);
    }

    /// <summary>True if the system has cancelled a touch.</summary>
    /// <remarks>A touch that now leads the character is cancelled, too, but still colours the poster.</remarks>
    private static bool IsLost(TouchEvent touch)
    {
        if (touch.Phase != TouchPhase.Canceled) return false;
        if (Input.FindTouch(touch.FingerId) is { } current) return current.Phase == TouchPhase.Canceled;
        return !Input.MouseHeld(0);
    }

    private void React()
    {
        if (_isInteractable && !IsGraffitied) SprayPoster(useFX: true);
        // Raises TouchBegan, to which other components of the template react.
        else base.OnTouchBegan(default);
    }

    /// <summary>Colours the poster, and raises <see cref="Tapped"/> even if it was not tapped.</summary>
    /// <remarks>
    /// To restore a poster that was coloured on an earlier visit, call this method before <see cref="SetManager"/>.
    /// Otherwise the player would receive the shimmer for this poster again.
    /// </remarks>
    /// <param name="useFX">Whether to play the sound and the particle effect.</param>
    public void SprayPoster(bool useFX)
    {
        IsGraffitied = true;
        if (useFX)
        {
            if (PosterFX != null) PosterFX.Play();
            CoreServices.Get<IAudioService>()?.PlaySFX(_posterFXSFX, isStageSFX: false);
        }
        SetPosterTexture(GraffitiPosterTex);
        if (_shineFX != null) _shineFX.SetActive(false);
        Guard.Raise(Tapped);
    }

    public void SetPosterTexture(Texture? texture)
    {
        if (_posterRenderer is { Material: { } material }) material.MainTexture = texture;
    }
}
