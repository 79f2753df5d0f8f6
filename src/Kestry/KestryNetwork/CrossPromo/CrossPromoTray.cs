using System.Globalization;
using Kestry.Audio;
using Kestry.Cameras;
using Kestry.KestryNetwork;
using Kestry.UI.Components;
using Kestry.Utilities;

namespace Kestry.CrossPromo;

/// <summary>What one sees of the tray: a board that slides in from an edge, a tab that pulls it out, and a word that says what it is.</summary>
public abstract class CrossPromoTray : Component
{
    private const string TrayIn = "Audio/SFX/KSY_CP_TrayIN", TrayOut = "Audio/SFX/KSY_CP_TrayOUT";

    [Authored] public UIPanel? Panel { get; set; }
    [Authored] public SceneObject? TouchBlocker { get; set; }

    private readonly Timer _second = new(1);
    private int _secondsInView;
    private float _fittedTo;

    public event Action? TrayOpened, TrayClosed, TrayButtonFired, HideButtonFired;
    public event Action<bool>? Visible, Invisible;
    public event Action<float>? TrayScaleChange;

    public bool IsVisible { get; private set; } = true;
    public bool IsTrayOpen { get; private set; }
    public eTrayOrientation CurrentPosition { get; private set; }
    protected CrossPromoController? Controller { get; private set; }

    internal bool CanBeClosed => Controller?.CurrentLocation?.AllowTrayToClose == true;
    /// <summary>There is something to pull.</summary>
    protected bool HasTab => Controller is { IsActive: true, CurrentState: not (CrossPromoController.eState.HIDE_WITHOUT_TRAY_BUTTON or CrossPromoController.eState.HIDE_IMMEDIATE_WITHOUT_TRAY_BUTTON) };

    public virtual void Init(CrossPromoController controller, CrossPromoConfiguration configuration)
    {
        ArgumentNullException.ThrowIfNull(configuration);
        Controller = controller;
        _second.OnDone = CountSecond;
        if (Panel != null) (Panel.AnimationDuration, Panel.IsHidden) = (configuration.TrayPopUpTime, true);
        UpdateTrayScale(configuration);
        UpdateAdvertisementText(configuration);
        UpdateTrayButton();
        SetCloseButtonVisible(false);
        SetToAnchor(CurrentPosition);                        // out of the picture, until a screen asks for it
        CameraManager.OnOrthograpicCameraSizeChanged += FollowWindow;
    }

    protected override void OnDestroyed() => CameraManager.OnOrthograpicCameraSizeChanged -= FollowWindow;

    protected void FireTrayButton() => Guard.Raise(TrayButtonFired);
    protected void FireHideButton() => Guard.Raise(HideButtonFired);

    // ---- Its place ----

    public void SetToAnchor(eTrayOrientation position)
    {
        CurrentPosition = position;
        if (position == eTrayOrientation.TOP) SetToTopAnchor();
        else SetToBottomAnchor();
    }

    public void SetToTopAnchor() => PutAtEdge(isTop: true);
    public void SetToBottomAnchor() => PutAtEdge(isTop: false);
    /// <summary>There it is seen, or hides.</summary>
    protected abstract void PutAtEdge(bool isTop);

    private void FollowWindow()
    {
        if (_fittedTo == KestryNetworkHardwareSettings.LandscapeAspect || CrossPromoDrawer.Instance.Configuration is not { } configuration) return;
        UpdateTrayScale(configuration);
        SetToAnchor(CurrentPosition);
    }

    /// <summary>A longer screen has more room.</summary>
    public void UpdateTrayScale(CrossPromoConfiguration configuration)
    {
        ArgumentNullException.ThrowIfNull(configuration);
        _fittedTo = KestryNetworkHardwareSettings.LandscapeAspect;
        if (configuration.TrayScaler == 0 || configuration.TrayTargetAspectRatio == 0) return;
        float scale = configuration.TrayScaler * _fittedTo / configuration.TrayTargetAspectRatio;
        ScaleTo(scale);
        Guard.Raise(TrayScaleChange, scale);
    }

    protected abstract void ScaleTo(float scale);
    public abstract void UpdateAdvertisementText(CrossPromoConfiguration configuration);

    // ---- In and out ----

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
        _second.Start();
    }

    public void Hide(bool hideImmediately, bool hideTrayButton, bool trayHasContent)
    {
        if (Panel is not { } panel || panel == null) return;
        if (!panel.IsHidden) Guard.Raise(TrayClosed);
        if (IsTrayOpen && !hideImmediately) PlaySound(TrayOut);
        IsTrayOpen = false;
        _second.Stop();
        SlideOut(panel, hideImmediately, hideTrayButton, trayHasContent);
    }

    protected virtual void SlideIn(UIPanel panel) => panel.Show();
    protected abstract void SlideOut(UIPanel panel, bool isImmediate, bool withTab, bool hasContent);

    public void SetVisible(bool visible, bool instant)
    {
        IsVisible = visible;
        OnVisible(instant);
        Guard.Raise(visible ? Visible : Invisible, instant);
    }

    protected abstract void OnVisible(bool instant);
    public abstract void SetCloseButtonVisible(bool visible);
    /// <summary>The tab that pulls it out hangs there as long as there is something to pull.</summary>
    public abstract void UpdateTrayButton();

    private static void PlaySound(string path)
    {
        if (!AudioManager.IsInstanceNull) AudioManager.Instance.PlaySFX(path);
    }

    // ---- While it is open ----

    protected override void Update() => _second.Update();

    private void CountSecond()
    {
        DrawerUserActivity.AddTelemetry("duration", (++_secondsInView).ToString(CultureInfo.InvariantCulture));
        _second.Start();
    }
}
