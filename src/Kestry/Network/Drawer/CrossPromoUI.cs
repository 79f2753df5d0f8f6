using System.Globalization;
using Kestry.Audio;
using Kestry.UI;
using Kestry.UI.Components;
using Kestry.Utilities;

namespace Kestry.CrossPromo;

/// <summary>What one sees of the tray: a board that slides in from an edge, a tab that pulls it out, and a word that says what it is.</summary>
public sealed class CrossPromoUI : Component
{
    private const string TrayIn = "Audio/SFX/KSY_CP_TrayIN", TrayOut = "Audio/SFX/KSY_CP_TrayOUT";
    private const float CloseButtonRoom = 88.5f;

    [Authored] private UIPanel? _panel = null;
    [Authored] private KUIButton? _trayButton = null;
    [Authored] private KUIButton? _hideButton = null;
    [Authored] private KUIText? _advertisementText = null;
    [Authored] private SceneObject? _touchBlocker = null;

    private readonly Timer _second = new(1);
    private CrossPromoController? _controller;
    private Vector3 _designedScale;
    private float _textMargin;
    private int _secondsInView;

    public event Action? TrayOpened, TrayClosed, TrayButtonFired, HideButtonFired;
    public event Action<bool>? Visible, Invisible;
    public event Action<float>? TrayScaleChange;

    public bool IsVisible { get; private set; } = true;
    public bool IsTrayOpen { get; private set; }
    public eTrayOrientation CurrentPosition { get; private set; }

    public void Init(CrossPromoController controller, CrossPromoConfiguration configuration)
    {
        ArgumentNullException.ThrowIfNull(configuration);
        _controller = controller;
        _trayButton?.Click.Add(() => TrayButtonFired?.Invoke());
        _hideButton?.Click.Add(() => HideButtonFired?.Invoke());
        _second.OnDone = CountSecond;
        if (_panel != null) (_panel.AnimationDuration, _designedScale) = (configuration.TrayPopUpTime, _panel.Transform.LocalScale);
        if (_advertisementText?.Transform is LayoutRect word) _textMargin = word.AnchoredPosition.X;
        UpdateTrayScale(configuration);
        UpdateAdvertisementText(configuration);
        UpdateTrayButton();
        SetCloseButtonVisible(false);
        SetToAnchor(CurrentPosition);                        // out of the picture, until a screen asks for it
    }

    // ---- Its place ----

    public void SetToAnchor(eTrayOrientation position)
    {
        CurrentPosition = position;
        if (position == eTrayOrientation.TOP) SetToTopAnchor();
        else SetToBottomAnchor();
    }

    public void SetToTopAnchor() => PutAtEdge(isTop: true);
    public void SetToBottomAnchor() => PutAtEdge(isTop: false);

    private void PutAtEdge(bool isTop)
    {
        if (_panel?.Transform is not LayoutRect board) return;
        var edge = new Vector2(0.5f, isTop ? 1 : 0);
        // What reaches beyond the edge there, and into the picture here, does so at the other edge, too.
        if (board.AnchorMin.Y != edge.Y) TurnOver(board);
        (board.AnchorMin, board.AnchorMax, board.Pivot, board.AnchoredPosition) = (edge, edge, edge, Vector2.Zero);
        _panel.HiddenPositionDiff = new(0, board.Rect.Height * board.LocalScale.Y * (isTop ? 1 : -1), 0);
        _panel.DisplayedPosition = board.AnchoredPosition3;
        _panel.HideImmediate(true);
    }

    /// <summary>All that lies on it changes from top to bottom; the tab's parts do, as well.</summary>
    private void TurnOver(LayoutRect board)
    {
        for (int i = 0; i < board.ChildCount; i++)
        {
            if (board.Child(i) is not LayoutRect part) continue;
            (part.AnchorMin, part.AnchorMax) = (part.AnchorMin with { Y = 1 - part.AnchorMax.Y }, part.AnchorMax with { Y = 1 - part.AnchorMin.Y });
            (part.Pivot, part.AnchoredPosition) = (part.Pivot with { Y = 1 - part.Pivot.Y }, part.AnchoredPosition with { Y = -part.AnchoredPosition.Y });
            if (_trayButton != null && part == _trayButton.Transform) TurnOver(part);
        }
    }

    /// <summary>A longer screen has more room.</summary>
    public void UpdateTrayScale(CrossPromoConfiguration configuration)
    {
        ArgumentNullException.ThrowIfNull(configuration);
        var size = Display.Main.RenderingSize;
        if (configuration.TrayScaler == 0 || configuration.TrayTargetAspectRatio == 0 || size.X < 1 || size.Y < 1) return;
        float scale = configuration.TrayScaler * (Math.Max(size.X, size.Y) / Math.Min(size.X, size.Y)) / configuration.TrayTargetAspectRatio;
        if (_panel != null) _panel.Transform.LocalScale = _designedScale * new Vector3(scale, scale, 1);
        TrayScaleChange?.Invoke(scale);
    }

    public void UpdateAdvertisementText(CrossPromoConfiguration configuration)
    {
        ArgumentNullException.ThrowIfNull(configuration);
        if (_advertisementText == null) return;
        _advertisementText.Value = configuration.AdText;
        _advertisementText.LocalizationKey = configuration.AdTextLocalizationKey;
        if (_advertisementText.Transform is not LayoutRect word) return;
        bool isRight = configuration.AdTextPosition == eAdTextPosition.RIGHT;
        var side = new Vector2(isRight ? 1 : 0, word.AnchorMin.Y);
        // The close button is at the right, too.
        float x = !isRight ? _textMargin : -_textMargin - (_controller?.CurrentLocation?.AllowTrayToClose == true ? CloseButtonRoom : 0);
        (word.AnchorMin, word.AnchorMax, word.Pivot, word.AnchoredPosition) = (side, side, new(side.X, word.Pivot.Y), new(x, word.AnchoredPosition.Y));
        _advertisementText.Alignment = isRight ? Alignment.MiddleRight : Alignment.MiddleLeft;
    }

    // ---- In and out ----

    public void Show()
    {
        if (_panel is not { IsHidden: true } panel || panel == null) return;
        IsTrayOpen = true;
        TrayOpened?.Invoke();
        DrawerUserActivity.OpenKQDrawer();
        DrawerUserActivity.AddTelemetry("drawer_displayed", "true");
        if (CrossPromoDrawer.Instance.Configuration is { } configuration) UpdateAdvertisementText(configuration);
        SetCloseButtonVisible(true);
        UpdateTrayButton();
        PlaySound(TrayIn);
        panel.Show();
        _second.Start();
    }

    public void Hide(bool hideImmediately, bool hideTrayButton, bool trayHasContent)
    {
        if (_panel is not { } panel || panel == null) return;
        if (!panel.IsHidden) TrayClosed?.Invoke();
        bool wasOpen = IsTrayOpen;
        IsTrayOpen = false;
        _second.Stop();
        SetCloseButtonVisible(false);
        UpdateTrayButton();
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
        SetCloseButtonVisible(IsTrayOpen);
        UpdateTrayButton();
        (visible ? Visible : Invisible)?.Invoke(instant);
    }

    public void SetCloseButtonVisible(bool visible)
    {
        _hideButton?.Object.SetActive(visible && IsVisible && _controller?.CurrentLocation?.AllowTrayToClose == true);
        _touchBlocker?.SetActive(IsVisible && IsTrayOpen);
    }

    /// <summary>The tab that pulls it out hangs there as long as there is something to pull.</summary>
    public void UpdateTrayButton() => _trayButton?.Object.SetActive(IsVisible && _controller is
    {
        IsActive: true, TrayHasContent: true, CurrentState: not (CrossPromoController.eState.HIDE_WITHOUT_TRAY_BUTTON or CrossPromoController.eState.HIDE_IMMEDIATE_WITHOUT_TRAY_BUTTON)
    });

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
