using Kestry.Advertisements;
using Kestry.Initialization;
using Kestry.Networking;
using Kestry.Saving;
using Kestry.TouchInput;
using Kestry.UI;
using Kestry.UI.Components;

namespace Kestry.KestryNetwork;

/// <summary>IN_ACTIVE means that the game has disabled the button. ACTIVE and INTERNAL_ERROR are never used.</summary>
public enum eKestryNetworkHubButtonStatus
{
    UNKOWN = 0,
    DISPLAYED = 1,
    HIDDEN = 2,
    WILL_DISPLAY = 3,
    SLIDING_OUT = 4,
    SLIDING_IN = 5,
    ACTIVE = 6,
    IN_ACTIVE = 7,
    INTERNAL_ERROR = 8,
    NO_APP_ICONS_FOUND = 9,
    SWITCH_ICON = 10
}

/// <summary>Publishes the status of a button that opens the hub, a list of the publisher's other apps.</summary>
public sealed class KestryNetworkHubButtonService
{
    public event Action<eKestryNetworkHubButtonStatus>? StatusChanged;

    public eKestryNetworkHubButtonStatus CurrentStatus { get; private set; }

    public void SetKestryNetworkHubButtonStatus(eKestryNetworkHubButtonStatus status)
    {
        CurrentStatus = status;
        Guard.Raise(StatusChanged, status);
    }
}

/// <summary>A button in world space that opens the hub, a list of the publisher's other apps.</summary>
/// <remarks>
/// The button slides in and out, and shows the icons of the apps one after another. An effect hides the moment at which
/// the icon changes.
/// </remarks>
public class KestryNetworkHubButton : Component
{
    private const string PositionKey = "KestryNetworkHubButtonAppPosition", PublisherIcon = "kestryicon";

    // Static, so that a new button first shows the app that the previous button showed last.
    private static int s_appIndex;

    [Authored] private Renderer? _renderer = null;
    [Authored] private KestryNetworkHubButtonUIPanel? _panel = null;
    [Authored] private KestryNetworkHubButtonUIEffect? _effect = null;

    private KestryNetworkHubButtonConfig.LocationEntry _entry = KestryNetworkHubButtonConfig.LocationEntry.Empty;
    private TaskHandle? _cycleTask;
    private Texture? _texture;
    private bool _hasStartDelayPassed;

    static KestryNetworkHubButton() => Statics.Resetting += static () => s_appIndex = 0;

    [Authored] public UIButton? Button { get; private set; }
    [Authored] public Collider? ButtonCollider { get; private set; }
    public KestryNetworkHubButtonUIPanel? KestryNetworkHubButtonUIPanel => _panel;

    public KestryNetworkHubButtonService Service { get; } = new();
    public eKestryNetworkHubButtonStatus CurrentStatus => Service.CurrentStatus;
    public string LocationName { get; private set; } = "";

    /// <summary>
    /// Whether the button is visible and accepts taps. False while it slides in or out, because a tap may then be meant
    /// for something else on the screen.
    /// </summary>
    public bool IsVisible
    {
        get;
        set
        {
            field = value;
            Button?.SetActive(value);
        }
    }

    /// <summary>False if the game has disabled the button, which is then hidden.</summary>
    public virtual bool IsButtonEnabled => Button is not { IsEnabled: false };

    private static KestryNetworkHubButtonManager Manager => KestryNetworkHubButtonManager.Instance;
    private static IReadOnlyList<string> Apps => Manager.Configuration?.Apps ?? [];
    private bool IsSliding =>
        CurrentStatus is eKestryNetworkHubButtonStatus.SLIDING_IN or eKestryNetworkHubButtonStatus.SLIDING_OUT;

    public void InitializeButton(KestryNetworkHubButtonConfig.LocationEntry entry, string location)
    {
        ArgumentNullException.ThrowIfNull(entry);
        _entry = entry;
        LocationName = location;
        var offset = new Vector3(entry.ButtonOffsetPercentage / 100 * Transform.LocalPosition.XY(), 0);
        Transform.LocalPosition -= offset;
        if (_panel == null) return;
        bool isVertical = _panel.SlideAxis == KestryNetworkHubButtonUIPanel.eSlideAxis.VERTICAL;
        _panel.HiddenPositionDiff += isVertical ? offset with { X = 0 } : offset with { Y = 0 };
        _panel.StatusChanged += SetCurrentStatus;
    }

    public void SetCurrentStatus(eKestryNetworkHubButtonStatus status)
    {
        bool isSwitchingIcon = status == eKestryNetworkHubButtonStatus.SWITCH_ICON;
        IsVisible = status is eKestryNetworkHubButtonStatus.DISPLAYED || IsVisible && isSwitchingIcon;
        Service.SetKestryNetworkHubButtonStatus(status);
        if (isSwitchingIcon) FlipImage();
    }

    /// <summary>Recommended size of the icons on this display, in pixels.</summary>
    public static Vector3 GetButtonResolution() =>
        GraphicExtensions.GetIconResolution(Manager.Configuration?.StandardImageResolution ?? 0);

    /// <summary>Returns the name of the app whose icon is shown, not an image.</summary>
    public string GetCurrentImage() => Apps.ElementAtOrDefault(s_appIndex) ?? "";

    // ---- Showing and hiding ----

    public void ShowButton()
    {
        if (IsVisible || IsSliding || !KestryInternetReachability.IsInternetReachable) return;
        LoadCycleSettings();
        if (!SetNextImageIndex(0))
        {
            SetCurrentStatus(eKestryNetworkHubButtonStatus.NO_APP_ICONS_FOUND);
            HideImmediately();
            return;
        }
        FlipImage();
        SetCurrentStatus(eKestryNetworkHubButtonStatus.WILL_DISPLAY);
        _panel?.Show(useUnscaledTime: Manager.UseUnscaledTime);
        _effect?.PlaySlideEffect();
        Manager.LogShowButtonTelemetry();
        Manager.LogTelemetryEventWithLocation("KestryNetworkHubButton.ButtonServed");
    }

    public void Hide()
    {
        if (CurrentStatus != eKestryNetworkHubButtonStatus.HIDDEN)
        {
            _effect?.StopEffect(false);
            _panel?.Hide(useUnscaledTime: Manager.UseUnscaledTime);
        }
        CleanUp();
    }

    public void HideImmediately()
    {
        _effect?.StopEffect(true);
        // Hide initializes the panel: it saves its position before the next line moves it.
        if (_panel is { IsInitialized: false }) _panel.Hide(0, playSFX: false);
        _panel?.HideImmediate(true);
        CleanUp();
    }

    public void CleanUp()
    {
        _cycleTask?.Stop();
        _hasStartDelayPassed = false;
        SaveCycleSettings();
    }

    protected override void OnDestroyed()
    {
        if (!KestryNetworkHubButtonManager.IsInstanceNull) SaveCycleSettings();
        Objects.Destroy(_texture);
    }

    internal static void OnFired()
    {
        Manager.OpenKestryNetworkHub();
        if (!TouchManager.IsInstanceNull) TouchManager.Instance.CancelAllTouches();
    }

    // ---- Rendering ----

    public virtual float ButtonColliderWidth => ButtonCollider != null ? ButtonCollider.Bounds.Size.X : 0;
    public virtual Material? ButtonRendererMaterial => _renderer != null ? _renderer.Material : null;

    public virtual void AssignRenderer()
    {
        if (_renderer == null && Button != null) _renderer = Button.Get<Renderer>();
    }

    /// <summary>Called after the textures of the material have changed.</summary>
    public virtual void RefreshRenderer() { }

    /// <summary>Assigns all textures that are not null.</summary>
    /// <remarks>If <paramref name="texture"/> is set, the texture that it replaces is destroyed.</remarks>
    public static void SetTextures(Material material, Texture? texture, Texture? mask, Texture? outline)
    {
        ArgumentNullException.ThrowIfNull(material);
        if (texture is not null)
        {
            if (material.MainTexture != texture) Objects.Destroy(material.MainTexture);
            material.MainTexture = texture;
        }
        if (mask is not null) material.Set("_MaskTex", mask);
        if (outline is not null) material.Set("_OutlineTex", outline);
    }

    // ---- Icon cycle ----

    private void FlipImage()
    {
        _cycleTask?.Stop();
        ShowImage(GetCurrentImage());
        _cycleTask = StartTask(WaitAndFlipImage());
    }

    private void ShowImage(string app)
    {
        AssignRenderer();
        if (ButtonRendererMaterial is not { } material) return;
        if (KestryNetworkHubButtonManager.GetTexture(app) is not { } texture) return;
        SetTextures(material, texture, Manager.GetMaskTexture(), Manager.GetOutlineTexture());
        _texture = texture;
        RefreshRenderer();
    }

    /// <summary>Assigns the textures for the mask and the outline of the icons.</summary>
    /// <remarks>They may have been downloaded after the first icon was shown.</remarks>
    internal void ApplyIconMask()
    {
        if (ButtonRendererMaterial is { } material)
            SetTextures(material, null, Manager.GetMaskTexture(), Manager.GetOutlineTexture());
    }

    private IEnumerator WaitAndFlipImage()
    {
        if (!_hasStartDelayPassed) yield return Manager.WaitFor(_entry.CycleStartDelayInSecs);
        _hasStartDelayPassed = true;
        // Unlike the icons of apps, the publisher's own icon is replaced without a further delay.
        bool isApp = !GetCurrentImage().Contains(PublisherIcon, StringComparison.OrdinalIgnoreCase);
        if (isApp) yield return Manager.WaitFor(_entry.AppCycleTimeInSecs);
        if (_entry.AppCycleTimeInSecs <= 0) yield break;
        SetNextImageIndex(1);
        _effect?.StartEffect();
    }

    /// <summary>
    /// Selects the next app whose icon has been downloaded. The search begins <paramref name="step"/> apps after the
    /// current one. Returns false if there is no such app.
    /// </summary>
    private static bool SetNextImageIndex(int step)
    {
        for (int i = 0; i < Apps.Count; i++)
        {
            int index = (s_appIndex + step + i) % Apps.Count;
            if (!KestryNetworkHubButtonManager.HasTexture(Apps[index])) continue;
            s_appIndex = index;
            return true;
        }
        return false;
    }

    private static void LoadCycleSettings()
    {
        var cycle = Manager.Configuration?.CycleType;
        if (cycle == KestryNetworkHubCycle.eType.ResumeCycle)
            s_appIndex = SaveManager.Instance.Load(PositionKey, s_appIndex);
        bool isValid = s_appIndex >= 0 && s_appIndex < Apps.Count;
        if (cycle == KestryNetworkHubCycle.eType.NoCycle || !isValid) s_appIndex = 0;
    }

    private static void SaveCycleSettings()
    {
        if (Manager.Configuration?.CycleType == KestryNetworkHubCycle.eType.ResumeCycle)
            SaveManager.Instance.Save(PositionKey, s_appIndex);
    }
}

/// <summary>A hub button on a UI canvas.</summary>
public sealed class KestryNetworkHubButtonImageUI : KestryNetworkHubButton
{
    [Authored] private KUIButton? _face = null;
    [Authored] private KUIImage? _image = null;

    [Authored] public Collider2D? ButtonCollider2D { get; private set; }

    public override bool IsButtonEnabled => _face is not { Interactable: false };
    public override float ButtonColliderWidth => ButtonCollider2D != null ? ButtonCollider2D.Bounds.Size.X : 0;
    public override Material? ButtonRendererMaterial => _image != null ? _image.Material : null;

    protected override void OnWake() => _face?.Click.Add(() =>
    {
        if (IsVisible && !AdvertisementHelper.IsAttemptingToShowAd) OnFired();
    });

    public override void AssignRenderer()
    {
        if (_image == null && _face != null) _image = _face.Get<KUIImage>();
    }

    public override void RefreshRenderer()
    {
        if (_image is { Material.MainTexture: { } texture }) _image.Sprite = texture.SpriteFromTexture();
    }
}

/// <summary>
/// Receives the taps on a button in world space that opens the hub, a list of the publisher's other apps.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed class KestryNetworkHubButtonUI : UIButton
{
    public override void OnButtonFire()
    {
        if (AdvertisementHelper.IsAttemptingToShowAd) return;
        base.OnButtonFire();
        KestryNetworkHubButton.OnFired();
    }
}

/// <summary>
/// The panel of the button that opens the hub, a list of the publisher's other apps. Slides in and out, and reports the
/// status of the button.
/// </summary>
public sealed class KestryNetworkHubButtonUIPanel : UIPanel
{
    public enum eSlideAxis { HORIZONTAL = 0, VERTICAL = 1 }

    [Authored] public eSlideAxis SlideAxis { get; set; }

    public event Action<eKestryNetworkHubButtonStatus>? StatusChanged;

    public override void Show(bool playSFX = true, bool canPause = true, bool useUnscaledTime = false)
    {
        Guard.Raise(StatusChanged, eKestryNetworkHubButtonStatus.SLIDING_IN);
        base.Show(playSFX, canPause, useUnscaledTime);
    }

    public override void Hide(bool playSFX = true, bool canPause = true, bool useUnscaledTime = false)
    {
        Guard.Raise(StatusChanged, eKestryNetworkHubButtonStatus.SLIDING_OUT);
        base.Hide(playSFX, canPause, useUnscaledTime);
    }

    public override void HideImmediate(bool stopAnimation)
    {
        base.HideImmediate(stopAnimation);
        Guard.Raise(StatusChanged, eKestryNetworkHubButtonStatus.HIDDEN);
    }

    protected override void InterpolationCompleteDelegate(SceneObject animatedObj)
    {
        base.InterpolationCompleteDelegate(animatedObj);
        var status = IsHidden ? eKestryNetworkHubButtonStatus.HIDDEN : eKestryNetworkHubButtonStatus.DISPLAYED;
        Guard.Raise(StatusChanged, status);
    }
}

public sealed class KestryNetworkHubButtonSettings : ModuleSettings
{
    /// <summary>Not used by this app.</summary>
    [Authored] public string OverlayPath { get; set; } = "";
}

public sealed class KestryNetworkHubButtonInitializer : ModuleInitializer<KestryNetworkHubButtonSettings>
{
    public override bool IsModuleInitialized => KestryNetworkHubButtonManager.Initialized;

    protected override void InitializeModule()
    {
        var manager = KestryNetworkHubButtonManager.Instance;
        manager.Initialize(true);
        if (!string.IsNullOrEmpty(Settings!.OverlayPath)) manager.SetCustomOverlayPath(Settings.OverlayPath);
        OnSuccess();
    }
}
