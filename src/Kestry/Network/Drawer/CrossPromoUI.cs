using System.Globalization;
using Kestry.Audio;
using Kestry.Core;
using Kestry.Localization;
using Kestry.UI;
using Kestry.UI.Components;
using Kestry.Utilities;

namespace Kestry.CrossPromo;

/// <summary>What one sees of the tray: a board that slides in from an edge, a tab that pulls it out, and a word that says what it is.</summary>
public sealed class CrossPromoUI : Component
{
    private const string TrayIn = "Audio/SFX/KSY_CP_TrayIN", TrayOut = "Audio/SFX/KSY_CP_TrayOUT";
    private const float IdleBeforePush = 3, PushSeconds = 2;

    [Authored] private UIPanel? _panel = null;
    [Authored] private KUIButton? _trayButton = null;
    [Authored] private KUIButton? _hideButton = null;
    [Authored] private KUIText? _advertisementText = null;
    [Authored] private SceneObject? _touchBlocker = null;
    [Authored] private ScrollRect? _scroller = null;
    [Authored] private float _scrollSpeed = 50;

    private readonly Timer _second = new(1);
    private CrossPromoController? _controller;
    private CrossPromoConfiguration? _configuration;
    private int _secondsInView;
    private float _idle = IdleBeforePush, _pushed;
    private bool _hasTrayButton;

    public event Action? TrayOpened, TrayClosed, TrayButtonFired, HideButtonFired;
    public event Action<bool>? Visible, Invisible;
    public event Action<float>? TrayScaleChange;

    public bool IsVisible { get; private set; } = true;
    public bool IsTrayOpen { get; private set; }
    public eTrayOrientation CurrentPosition { get; private set; }

    public void Init(CrossPromoController controller, CrossPromoConfiguration configuration)
    {
        ArgumentNullException.ThrowIfNull(configuration);
        (_controller, _configuration) = (controller, configuration);
        _trayButton?.Click.Add(() => TrayButtonFired?.Invoke());
        _hideButton?.Click.Add(() => HideButtonFired?.Invoke());
        _second.OnDone = CountSecond;
        if (_panel != null) _panel.AnimationDuration = configuration.TrayPopUpTime;
        UpdateTrayScale(configuration);
        UpdateAdvertisementText(configuration);
        UpdateButtons();
    }

    // ---- Its place ----

    public void SetToAnchor(eTrayOrientation position)
    {
        CurrentPosition = position;
        if (_panel?.Transform is not LayoutRect board) return;
        bool isTop = position == eTrayOrientation.TOP;
        var edge = new Vector2(0.5f, isTop ? 1 : 0);
        (board.AnchorMin, board.AnchorMax, board.Pivot, board.AnchoredPosition) = (edge, edge, edge, Vector2.Zero);
        _panel.HiddenPositionDiff = new(0, isTop ? board.Rect.Height : -board.Rect.Height, 0);
        if (_trayButton?.Transform is LayoutRect tab)
        {
            var end = tab.AnchorMin with { Y = isTop ? 0 : 1 };  // it hangs out of the board, into the picture
            (tab.AnchorMin, tab.AnchorMax, tab.Pivot, tab.AnchoredPosition) = (end, end, new(0.5f, isTop ? 1 : 0), Vector2.Zero);
        }
        _panel.DisplayedPosition = board.LocalPosition;
        _panel.HideImmediate(true);
    }

    public void UpdateTrayScale(CrossPromoConfiguration configuration)
    {
        ArgumentNullException.ThrowIfNull(configuration);
        var size = Display.Main.RenderingSize;
        if (configuration.TrayScaler == 0 || configuration.TrayTargetAspectRatio == 0 || size.X < 1 || size.Y < 1) return;
        TrayScaleChange?.Invoke(configuration.TrayScaler * (Math.Max(size.X, size.Y) / Math.Min(size.X, size.Y)) / configuration.TrayTargetAspectRatio);
    }

    public void UpdateAdvertisementText(CrossPromoConfiguration configuration)
    {
        ArgumentNullException.ThrowIfNull(configuration);
        if (_advertisementText == null) return;
        _advertisementText.Value = CoreServices.Get<ILocalizationService>()?.GetText(configuration.AdTextLocalizationKey, configuration.AdText) ?? configuration.AdText;
        if (_advertisementText.Transform is not LayoutRect word) return;
        var side = new Vector2(configuration.AdTextPosition == eAdTextPosition.RIGHT ? 1 : 0, word.AnchorMin.Y);
        (word.AnchorMin, word.AnchorMax, word.Pivot) = (side, side, new(side.X, word.Pivot.Y));
    }

    // ---- In and out ----

    public void Show()
    {
        if (_panel is not { IsHidden: true } panel || panel == null) return;
        IsTrayOpen = true;
        TrayOpened?.Invoke();
        DrawerUserActivity.OpenKQDrawer();
        DrawerUserActivity.AddTelemetry("drawer_displayed", "true");
        _hasTrayButton = true;
        UpdateButtons();
        PlaySound(TrayIn);
        panel.Show();
        _second.Start();
    }

    public void Hide(bool hideImmediately, bool hideTrayButton, bool trayHasContent)
    {
        if (_panel is not { } panel || panel == null) return;
        if (!panel.IsHidden) TrayClosed?.Invoke();
        bool wasOpen = IsTrayOpen;
        (IsTrayOpen, _hasTrayButton) = (false, !hideTrayButton && trayHasContent);
        _second.Stop();
        UpdateButtons();
        if (hideImmediately) panel.HideImmediate(true);
        else if (wasOpen)
        {
            PlaySound(TrayOut);
            panel.Hide();
        }
    }

    public void SetVisible(bool visible, bool instant)
    {
        IsVisible = visible;
        _panel?.Object.SetActive(visible);
        if (visible && !instant) _panel?.HideImmediate(true);
        UpdateButtons();
        (visible ? Visible : Invisible)?.Invoke(instant);
    }

    public void UpdateButtons()
    {
        _trayButton?.Object.SetActive(IsVisible && _hasTrayButton);
        _hideButton?.Object.SetActive(IsVisible && IsTrayOpen && _controller?.CurrentLocation?.AllowTrayToClose == true);
        _touchBlocker?.SetActive(IsVisible && IsTrayOpen);
    }

    private static void PlaySound(string path)
    {
        if (!AudioManager.IsInstanceNull) AudioManager.Instance.PlaySFX(path);
    }

    // ---- While it is open ----

    protected override void Update()
    {
        _second.Update();
        if (IsTrayOpen && _configuration?.AutoScrollingEnabled == true && _scroller != null) ScrollByItself(_scroller);
    }

    private void CountSecond()
    {
        DrawerUserActivity.AddTelemetry("duration", (++_secondsInView).ToString(CultureInfo.InvariantCulture));
        _second.Start();
    }

    /// <summary>After a while a soft push shows that there is more.</summary>
    private void ScrollByItself(ScrollRect scroller)
    {
        if (scroller.Content is not { } content || content.Rect.Width <= ((LayoutRect)scroller.Transform).Rect.Width) return;
        if (_pushed > 0)
        {
            _pushed -= Clock.Delta;
            scroller.Velocity = new(-_scrollSpeed * (1 - Math.Max(0, _pushed) / PushSeconds), 0);
        }
        else if (scroller.Velocity.LengthSquared() > 1) _idle = 0;
        else if ((_idle += Clock.Delta) > IdleBeforePush) (_idle, _pushed) = (0, PushSeconds);
    }
}
