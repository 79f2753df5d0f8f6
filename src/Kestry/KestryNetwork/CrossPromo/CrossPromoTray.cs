using System.Globalization;
using Kestry.Audio;
using Kestry.Cameras;
using Kestry.KestryNetwork;
using Kestry.UI.Components;
using Kestry.Utilities;

namespace Kestry.CrossPromo;

/// <summary>
/// The visible part of the tray: a panel that slides in from an edge of the screen, a button that opens it, and a label
/// that marks it as advertising.
/// </summary>
public abstract class CrossPromoTray : Component
{
    private const string TrayIn = "Audio/SFX/KSY_CP_TrayIN", TrayOut = "Audio/SFX/KSY_CP_TrayOUT";

    private readonly Timer _secondTimer = new(1);
    private int _secondsOpen;
    private float _scaledAspect;

    [Authored] public UIPanel? Panel { get; set; }
    [Authored] public SceneObject? TouchBlocker { get; set; }

    public event Action? TrayOpened, TrayClosed, TrayButtonFired, HideButtonFired;
    /// <summary>Raised by <see cref="SetVisible"/>, with its argument <c>instant</c>.</summary>
    public event Action<bool>? Visible, Invisible;
    public event Action<float>? TrayScaleChange;

    public bool IsVisible { get; private set; } = true;
    public bool IsTrayOpen { get; private set; }
    public eTrayOrientation CurrentPosition { get; private set; }
    protected CrossPromoController? Controller { get; private set; }

    internal bool CanBeClosed => Controller?.CurrentLocation?.AllowTrayToClose == true;
    /// <summary>True while the player can open the tray with its button.</summary>
    protected bool HasTrayButton
    {
        get
        {
            if (Controller is not { IsActive: true }) return false;
            return Controller.CurrentState is not CrossPromoController.eState.HIDE_WITHOUT_TRAY_BUTTON
                and not CrossPromoController.eState.HIDE_IMMEDIATE_WITHOUT_TRAY_BUTTON;
        }
    }

    public virtual void Init(CrossPromoController controller, CrossPromoConfiguration configuration)
    {
        ArgumentNullException.ThrowIfNull(configuration);
        Controller = controller;
        _secondTimer.OnDone = CountSecond;
        if (Panel != null) (Panel.AnimationDuration, Panel.IsHidden) = (configuration.TrayPopUpTime, true);
        UpdateTrayScale(configuration);
        UpdateAdvertisementText(configuration);
        UpdateTrayButton();
        SetCloseButtonVisible(false);
        SetToAnchor(CurrentPosition);                        // the panel stays off-screen until a view enables the tray
        CameraManager.OnOrthograpicCameraSizeChanged += OnCameraSizeChanged;
    }

    protected override void OnDestroyed() => CameraManager.OnOrthograpicCameraSizeChanged -= OnCameraSizeChanged;

    protected void FireTrayButton() => Guard.Raise(TrayButtonFired);
    protected void FireHideButton() => Guard.Raise(HideButtonFired);

    // ---- Position ----

    public void SetToAnchor(eTrayOrientation position)
    {
        CurrentPosition = position;
        if (position == eTrayOrientation.TOP) SetToTopAnchor();
        else SetToBottomAnchor();
    }

    public void SetToTopAnchor() => MoveToEdge(isTop: true);
    public void SetToBottomAnchor() => MoveToEdge(isTop: false);
    /// <summary>Moves the panel to the top or bottom edge of the screen.</summary>
    /// <remarks>An open panel stays open, a hidden one stays hidden.</remarks>
    protected abstract void MoveToEdge(bool isTop);

    private void OnCameraSizeChanged()
    {
        if (_scaledAspect == KestryNetworkHardwareSettings.LandscapeAspect) return;
        if (CrossPromoDrawer.Instance.Configuration is not { } configuration) return;
        UpdateTrayScale(configuration);
        SetToAnchor(CurrentPosition);
    }

    /// <summary>
    /// Scales the tray in proportion to the aspect ratio of the screen (long side divided by short side).
    /// </summary>
    public void UpdateTrayScale(CrossPromoConfiguration configuration)
    {
        ArgumentNullException.ThrowIfNull(configuration);
        _scaledAspect = KestryNetworkHardwareSettings.LandscapeAspect;
        if (configuration.TrayScaler == 0 || configuration.TrayTargetAspectRatio == 0) return;
        float scale = configuration.TrayScaler * _scaledAspect / configuration.TrayTargetAspectRatio;
        ScaleTo(scale);
        Guard.Raise(TrayScaleChange, scale);
    }

    protected abstract void ScaleTo(float scale);
    public abstract void UpdateAdvertisementText(CrossPromoConfiguration configuration);

    // ---- Showing and hiding ----

    public void Show()
    {
        if (Panel is not { IsHidden: true } panel || panel == null) return;
        IsTrayOpen = true;
        Guard.Raise(TrayOpened);
        DrawerUserActivity.OpenKQDrawer();
        DrawerUserActivity.AddTelemetry("drawer_displayed", "true");
        if (CrossPromoDrawer.Instance.Configuration is { } configuration) UpdateAdvertisementText(configuration);
        SetCloseButtonVisible(true);
        UpdateTrayButton();
        PlaySound(TrayIn);
        SlideIn(panel);
        _secondTimer.Start();
    }

    public void Hide(bool hideImmediately, bool hideTrayButton, bool trayHasContent)
    {
        if (Panel.OrNull() is not { } panel) return;
        if (!panel.IsHidden) Guard.Raise(TrayClosed);
        if (IsTrayOpen && !hideImmediately) PlaySound(TrayOut);
        IsTrayOpen = false;
        _secondTimer.Stop();
        SlideOut(panel, hideImmediately, hideTrayButton, trayHasContent);
    }

    protected virtual void SlideIn(UIPanel panel) => panel.Show();
    protected abstract void SlideOut(UIPanel panel, bool isImmediate, bool hideTrayButton, bool hasContent);

    /// <summary>Shows or hides the tray and its buttons together.</summary>
    /// <remarks>To open or close the tray, use <see cref="Show"/> or <see cref="Hide"/>.</remarks>
    public void SetVisible(bool visible, bool instant)
    {
        IsVisible = visible;
        OnVisibilityChanged(instant);
        Guard.Raise(visible ? Visible : Invisible, instant);
    }

    protected abstract void OnVisibilityChanged(bool instant);
    public abstract void SetCloseButtonVisible(bool visible);
    /// <summary>Shows the button that opens the tray, or hides it if <see cref="HasTrayButton"/> is false.</summary>
    public abstract void UpdateTrayButton();

    private static void PlaySound(string path)
    {
        if (!AudioManager.IsInstanceNull) AudioManager.Instance.PlaySFX(path);
    }

    // ---- Time ----

    protected override void Update() => _secondTimer.Update();

    private void CountSecond()
    {
        DrawerUserActivity.AddTelemetry("duration", (++_secondsOpen).ToString(CultureInfo.InvariantCulture));
        _secondTimer.Start();
    }
}
