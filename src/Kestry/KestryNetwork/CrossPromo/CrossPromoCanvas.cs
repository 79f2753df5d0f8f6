using Kestry.UI;
using Kestry.UI.Components;

namespace Kestry.CrossPromo;

/// <summary>A tray with icons of the publisher's other apps, on a UI canvas.</summary>
public sealed class CrossPromoCanvas : CrossPromoTray
{
    private const float CloseButtonWidth = 88.5f;
    /// <summary>
    /// Depth of the tray relative to its view: in front of the view, but behind popups that cover the view.
    /// </summary>
    private const float Depth = -0.5f;

    [Authored] private KUIButton? _trayButton = null;
    [Authored] private KUIButton? _hideButton = null;
    [Authored] private KUIText? _advertisementText = null;

    private Vector3 _designedScale;
    private float _textMargin;

    public override void Init(CrossPromoController controller, CrossPromoConfiguration configuration)
    {
        _trayButton?.Click.Add(FireTrayButton);
        _hideButton?.Click.Add(FireHideButton);
        if (Panel != null) _designedScale = Panel.Transform.LocalScale;
        if (_advertisementText?.Transform is LayoutRect label) _textMargin = label.AnchoredPosition.X;
        base.Init(controller, configuration);
    }

    // ---- Position ----

    protected override void MoveToEdge(bool isTop)
    {
        if (Panel?.Transform is not LayoutRect panelRect) return;
        Get<KUICanvas>()?.SetDepth(Depth + GetHostDepth());
        var edge = new Vector2(0.5f, isTop ? 1 : 0);
        // When the panel moves to the other edge, mirror its layout, so that the tray button still points towards the
        // center of the screen.
        if (panelRect.AnchorMin.Y != edge.Y) MirrorVertically(panelRect);
        panelRect.AnchorMin = edge;
        panelRect.AnchorMax = edge;
        panelRect.Pivot = edge;
        panelRect.AnchoredPosition = Vector2.Zero;
        Panel.HiddenPositionDiff = new(0, panelRect.Rect.Height * panelRect.LocalScale.Y * (isTop ? 1 : -1), 0);
        Panel.DisplayedPosition = panelRect.AnchoredPosition3;
        if (Panel.IsHidden) Panel.HideImmediate(true);
    }

    private static float GetHostDepth() => CrossPromoDrawer.Instance.HostView?.Transform.LocalPosition.Z ?? 0;

    /// <summary>
    /// Mirrors the positions of all UI elements in the panel vertically, including those inside the tray button.
    /// </summary>
    private void MirrorVertically(LayoutRect panelRect)
    {
        for (int i = 0; i < panelRect.ChildCount; i++)
        {
            if (panelRect.Child(i) is not LayoutRect child) continue;
            var (min, max) = (child.AnchorMin, child.AnchorMax);
            child.AnchorMin = min with { Y = 1 - max.Y };
            child.AnchorMax = max with { Y = 1 - min.Y };
            child.Pivot = child.Pivot with { Y = 1 - child.Pivot.Y };
            child.AnchoredPosition = child.AnchoredPosition with { Y = -child.AnchoredPosition.Y };
            if (_trayButton != null && child == _trayButton.Transform) MirrorVertically(child);
        }
    }

    protected override void ScaleTo(float scale)
    {
        if (Panel != null) Panel.Transform.LocalScale = _designedScale * new Vector3(scale, scale, 1);
    }

    public override void UpdateAdvertisementText(CrossPromoConfiguration configuration)
    {
        ArgumentNullException.ThrowIfNull(configuration);
        if (_advertisementText == null) return;
        _advertisementText.Value = configuration.AdText;
        _advertisementText.LocalizationKey = configuration.AdTextLocalizationKey;
        if (_advertisementText.Transform is not LayoutRect label) return;
        bool isRight = configuration.AdTextPosition == eAdTextPosition.RIGHT;
        var side = new Vector2(isRight ? 1 : 0, label.AnchorMin.Y);
        // If the text is on the right, leave space for the close button, which is on the same side.
        float x = !isRight ? _textMargin : -_textMargin - (CanBeClosed ? CloseButtonWidth : 0);
        label.AnchorMin = side;
        label.AnchorMax = side;
        label.Pivot = label.Pivot with { X = side.X };
        label.AnchoredPosition = label.AnchoredPosition with { X = x };
        _advertisementText.Alignment = isRight ? Alignment.MiddleRight : Alignment.MiddleLeft;
    }

    // ---- Showing and hiding ----

    protected override void SlideOut(UIPanel panel, bool isImmediate, bool hideTrayButton, bool hasContent)
    {
        SetCloseButtonVisible(false);
        UpdateTrayButton();
        if (isImmediate) panel.HideImmediate(true);
        else if (!panel.IsHidden) panel.Hide();
    }

    protected override void OnVisibilityChanged(bool instant)
    {
        Panel?.Object.SetActive(IsVisible);
        if (IsVisible && !instant) Panel?.HideImmediate(true);
        SetCloseButtonVisible(IsTrayOpen);
        UpdateTrayButton();
    }

    public override void SetCloseButtonVisible(bool visible)
    {
        _hideButton?.Object.SetActive(visible && IsVisible && CanBeClosed);
        TouchBlocker?.SetActive(IsVisible && IsTrayOpen);
    }

    public override void UpdateTrayButton() =>
        _trayButton?.Object.SetActive(IsVisible && HasTrayButton && Controller!.TrayHasContent);
}
