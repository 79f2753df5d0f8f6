using Kestry.UI;
using Kestry.UI.Components;

namespace Kestry.CrossPromo;

/// <summary>A tray on a canvas.</summary>
public sealed class CrossPromoCanvas : CrossPromoTray
{
    private const float CloseButtonRoom = 88.5f;
    /// <summary>Before its page, and behind whatever the flow lays over that.</summary>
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
        if (_advertisementText?.Transform is LayoutRect word) _textMargin = word.AnchoredPosition.X;
        base.Init(controller, configuration);
    }

    // ---- Its place ----

    protected override void PutAtEdge(bool isTop)
    {
        if (Panel?.Transform is not LayoutRect board) return;
        Get<KUICanvas>()?.SetDepth(Depth + (CrossPromoDrawer.Instance.HostView is { } page ? page.Transform.LocalPosition.Z : 0));
        var edge = new Vector2(0.5f, isTop ? 1 : 0);
        // What reaches beyond the edge there, and into the picture here, does so at the other edge, too.
        if (board.AnchorMin.Y != edge.Y) TurnOver(board);
        (board.AnchorMin, board.AnchorMax, board.Pivot, board.AnchoredPosition) = (edge, edge, edge, Vector2.Zero);
        Panel.HiddenPositionDiff = new(0, board.Rect.Height * board.LocalScale.Y * (isTop ? 1 : -1), 0);
        Panel.DisplayedPosition = board.AnchoredPosition3;
        if (Panel.IsHidden) Panel.HideImmediate(true);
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
        if (_advertisementText.Transform is not LayoutRect word) return;
        bool isRight = configuration.AdTextPosition == eAdTextPosition.RIGHT;
        var side = new Vector2(isRight ? 1 : 0, word.AnchorMin.Y);
        // The close button is at the right, too.
        float x = !isRight ? _textMargin : -_textMargin - (CanBeClosed ? CloseButtonRoom : 0);
        (word.AnchorMin, word.AnchorMax, word.Pivot, word.AnchoredPosition) = (side, side, new(side.X, word.Pivot.Y), new(x, word.AnchoredPosition.Y));
        _advertisementText.Alignment = isRight ? Alignment.MiddleRight : Alignment.MiddleLeft;
    }

    // ---- In and out ----

    protected override void SlideOut(UIPanel panel, bool isImmediate, bool withTab, bool hasContent)
    {
        SetCloseButtonVisible(false);
        UpdateTrayButton();
        if (isImmediate) panel.HideImmediate(true);
        else if (!panel.IsHidden) panel.Hide();
    }

    protected override void OnVisible(bool instant)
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

    public override void UpdateTrayButton() => _trayButton?.Object.SetActive(IsVisible && HasTab && Controller!.TrayHasContent);
}
