using Kestry.Advertisements;
using Kestry.Initialization;
using Kestry.Networking;
using Kestry.Saving;
using Kestry.TouchInput;
using Kestry.UI;
using Kestry.UI.Components;

namespace Kestry.KestryNetwork;

public enum eKestryNetworkHubButtonStatus
{
    UNKOWN = 0, DISPLAYED = 1, HIDDEN = 2, WILL_DISPLAY = 3, SLIDING_OUT = 4, SLIDING_IN = 5, ACTIVE = 6, IN_ACTIVE = 7, INTERNAL_ERROR = 8, NO_APP_ICONS_FOUND = 9, SWITCH_ICON = 10
}

/// <summary>What a button is doing, for all who want to know.</summary>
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

/// <summary>
/// Slides in and out, and shows one toy after the other. An effect says in its middle when the next one's picture comes. This one stands in the world.
/// </summary>
public class KestryNetworkHubButton : Component
{
    private const string PositionKey = "KestryNetworkHubButtonAppPosition", OwnIcon = "kestryicon";

    private static int s_index;                              // the next button goes on where the last one stopped

    [Authored] private Renderer? _renderer = null;
    [Authored] private KestryNetworkHubButtonUIPanel? _panel = null;
    [Authored] private KestryNetworkHubButtonUIEffect? _effect = null;

    private KestryNetworkHubButtonConfig.LocationEntry _entry = KestryNetworkHubButtonConfig.LocationEntry.Empty;
    private TaskHandle? _cycle;
    private Texture? _texture;
    private bool _hasWaited;

    static KestryNetworkHubButton() => Statics.Resetting += static () => s_index = 0;

    [Authored] public UIButton? Button { get; private set; }
    [Authored] public Collider? ButtonCollider { get; private set; }
    public KestryNetworkHubButtonUIPanel? KestryNetworkHubButtonUIPanel => _panel;

    public KestryNetworkHubButtonService Service { get; } = new();
    public eKestryNetworkHubButtonStatus CurrentStatus => Service.CurrentStatus;
    public string LocationName { get; private set; } = "";

    /// <summary>Only then it can be tapped: during the slide it would be a tap on something else a moment later.</summary>
    public bool IsVisible
    {
        get;
        set
        {
            field = value;
            Button?.SetActive(value);
        }
    }

    /// <summary>Somebody may have switched it off.</summary>
    public virtual bool IsButtonEnabled => Button is not { IsEnabled: false };

    private static KestryNetworkHubButtonManager Manager => KestryNetworkHubButtonManager.Instance;
    private static IReadOnlyList<string> Apps => Manager.Configuration?.Apps ?? [];
    private bool IsSliding => CurrentStatus is eKestryNetworkHubButtonStatus.SLIDING_IN or eKestryNetworkHubButtonStatus.SLIDING_OUT;

    public void InitializeButton(KestryNetworkHubButtonConfig.LocationEntry entry, string location)
    {
        ArgumentNullException.ThrowIfNull(entry);
        (_entry, LocationName) = (entry, location);
        var shift = new Vector3(entry.ButtonOffsetPercentage / 100 * Transform.LocalPosition.XY(), 0);
        Transform.LocalPosition -= shift;
        if (_panel == null) return;
        _panel.HiddenPositionDiff += _panel.SlideAxis == KestryNetworkHubButtonUIPanel.eSlideAxis.VERTICAL ? shift with { X = 0 } : shift with { Y = 0 };
        _panel.StatusChanged += SetCurrentStatus;
    }

    public void SetCurrentStatus(eKestryNetworkHubButtonStatus status)
    {
        IsVisible = status is eKestryNetworkHubButtonStatus.DISPLAYED || IsVisible && status == eKestryNetworkHubButtonStatus.SWITCH_ICON;
        Service.SetKestryNetworkHubButtonStatus(status);
        if (status == eKestryNetworkHubButtonStatus.SWITCH_ICON) FlipImage();
    }

    /// <summary>What its pictures should measure on this screen, in pixels.</summary>
    public static Vector3 GetButtonResolution() => GraphicExtensions.GetIconResolution(Manager.Configuration?.StandardImageResolution ?? 0);

    public string GetCurrentImage() => Apps.ElementAtOrDefault(s_index) ?? "";

    // ---- In and out ----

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
        if (_panel is { IsInitialized: false }) _panel.Hide(0, playSFX: false);         // or it would not know where it is seen
        _panel?.HideImmediate(true);
        CleanUp();
    }

    public void CleanUp()
    {
        _cycle?.Stop();
        _hasWaited = false;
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

    // ---- What it is drawn by ----

    public virtual float ButtonColliderWidth => ButtonCollider != null ? ButtonCollider.Bounds.Size.X : 0;
    public virtual Material? ButtonRendererMaterial => _renderer != null ? _renderer.Material : null;

    public virtual void AssignRenderer()
    {
        if (_renderer == null && Button != null) _renderer = Button.Get<Renderer>();
    }

    /// <summary>The material has new pictures.</summary>
    public virtual void RefreshRenderer() { }

    /// <summary>The picture that was there before is given up.</summary>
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

    // ---- One toy after the other ----

    private void FlipImage()
    {
        _cycle?.Stop();
        ShowImage(GetCurrentImage());
        _cycle = StartTask(WaitAndFlipImage());
    }

    private void ShowImage(string app)
    {
        AssignRenderer();
        if (ButtonRendererMaterial is not { } material || KestryNetworkHubButtonManager.GetTexture(app) is not { } texture) return;
        SetTextures(material, texture, Manager.GetMaskTexture(), Manager.GetOutlineTexture());
        _texture = texture;
        RefreshRenderer();
    }

    /// <summary>What gives all icons the same shape may come later than the first of them.</summary>
    internal void ApplyIconMask()
    {
        if (ButtonRendererMaterial is { } material) SetTextures(material, null, Manager.GetMaskTexture(), Manager.GetOutlineTexture());
    }

    private IEnumerator WaitAndFlipImage()
    {
        if (!_hasWaited) yield return Manager.WaitFor(_entry.CycleStartDelayInSecs);
        _hasWaited = true;
        if (!GetCurrentImage().Contains(OwnIcon, StringComparison.OrdinalIgnoreCase)) yield return Manager.WaitFor(_entry.AppCycleTimeInSecs);
        if (_entry.AppCycleTimeInSecs <= 0) yield break;
        SetNextImageIndex(1);
        _effect?.StartEffect();
    }

    /// <summary>From the one so many places further on, the first that has a picture. False when none has.</summary>
    private static bool SetNextImageIndex(int step)
    {
        for (int i = 0; i < Apps.Count; i++)
        {
            int index = (s_index + step + i) % Apps.Count;
            if (!KestryNetworkHubButtonManager.HasTexture(Apps[index])) continue;
            s_index = index;
            return true;
        }
        return false;
    }

    private static void LoadCycleSettings()
    {
        var cycle = Manager.Configuration?.CycleType;
        if (cycle == KestryNetworkHubCycle.eType.ResumeCycle) s_index = SaveManager.Instance.Load(PositionKey, s_index);
        if (cycle == KestryNetworkHubCycle.eType.NoCycle || s_index < 0 || s_index >= Apps.Count) s_index = 0;
    }

    private static void SaveCycleSettings()
    {
        if (Manager.Configuration?.CycleType == KestryNetworkHubCycle.eType.ResumeCycle) SaveManager.Instance.Save(PositionKey, s_index);
    }
}

/// <summary>One on a canvas.</summary>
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

/// <summary>What is tapped in the world.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public sealed class KestryNetworkHubButtonUI : UIButton
{
    public override void OnButtonFire()
    {
        if (AdvertisementHelper.IsAttemptingToShowAd) return;
        base.OnButtonFire();
        KestryNetworkHubButton.OnFired();
    }
}

/// <summary>The way on which it slides.</summary>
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
        Guard.Raise(StatusChanged, IsHidden ? eKestryNetworkHubButtonStatus.HIDDEN : eKestryNetworkHubButtonStatus.DISPLAYED);
    }
}

public sealed class KestryNetworkHubButtonSettings : ModuleSettings
{
    [Authored] public string OverlayPath { get; set; } = "";
}

public sealed class KestryNetworkHubButtonInitializer : ModuleInitializer<KestryNetworkHubButtonSettings>
{
    public override bool IsModuleInitialized => KestryNetworkHubButtonManager.Initialized;

    protected override void InitializeModule()
    {
        KestryNetworkHubButtonManager.Instance.Initialize(true);
        if (!string.IsNullOrEmpty(Settings!.OverlayPath)) KestryNetworkHubButtonManager.Instance.SetCustomOverlayPath(Settings.OverlayPath);
        OnSuccess();
    }
}
