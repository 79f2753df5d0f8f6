using Kestry.Colors;
using Kestry.UI;
using Kestry.UI.Components;
using Kestry.UI.Components.Text;

namespace Kestry.CrossPromo;

/// <summary>
/// A cross-promotion tray that consists of 3D objects in front of the UI camera. All of its parts are optional.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed class CrossPromoUI : CrossPromoTray
{
    private const float HiddenOffset = 160;
    private static readonly Vector2 s_labelPadding = new(25, 10);

    [Authored] public Renderer? Background;
    [Authored] public Renderer?[] DarkenedBackgrounds = [];
    /// <summary>Background of the text. Scaled to the size of the text.</summary>
    [Authored] public Renderer? AdvertisementTextBackground;
    [Authored] public LocalizedText? AdvertisementText;
    [Authored] public Vector3 AdTextWithButtonPosition = new(-735, 65.95f, -2);
    [Authored] public Vector3 AdTextNoButtonPosition = new(-823.5f, 65.95f, -2);

    /// <summary>Parent of the tray. Attached to the anchor of the screen edge at which the tray is shown.</summary>
    [Authored] public Transform? Root;
    [Authored] public Transform? TopScreenAnchor, BottomScreenAnchor;
    /// <summary>Panels at the screen edges, with the tray buttons.</summary>
    /// <remarks>They are separate from the tray, so that the buttons stay visible when it closes.</remarks>
    [Authored] public UIPanel? TopPanel, BottomPanel;
    [Authored] public Transform? ScrollLimitParent;
    [Authored] public ResettableRepositionToResizeCam? TrayButtonParent, AdvertisementTextResize, HideButtonResize;

    /// <summary>
    /// The first object contains everything that is only active while the tray is open, the second one contains the
    /// close button.
    /// </summary>
    [Authored] public Transform? HideOffscreenAnchor, HideButtonAnchor;
    [Authored] public UIButton? HideButtonTop, HideButtonBottom;
    // "Show" buttons are visible while the tray is open, "Hide" buttons while it is closed. "Top" is their side of the
    // tray, not of the screen.
    [Authored] public SceneObject? TopShowTrayButtonParent, TopHideTrayButtonParent;
    [Authored] public SceneObject? BottomShowTrayButtonParent, BottomHideTrayButtonParent;
    [Authored] public UIButton? TopShowTrayButton, TopHideTrayButton;
    [Authored] public UIButton? BottomShowTrayButton, BottomHideTrayButton;

    private readonly Dictionary<Transform, Vector3> _designedScales = [];
    private float _inverseScale = 1;

    private IEnumerable<UIPanel> Edges => new[] { TopPanel, BottomPanel }.OfType<UIPanel>();
    private IEnumerable<ResettableRepositionToResizeCam> Repositioners =>
        new[] { TrayButtonParent, AdvertisementTextResize, HideButtonResize }.OfType<ResettableRepositionToResizeCam>();

    public override void Init(CrossPromoController controller, CrossPromoConfiguration configuration)
    {
        ArgumentNullException.ThrowIfNull(configuration);
        UIButton?[] trayButtons = [TopShowTrayButton, TopHideTrayButton, BottomShowTrayButton, BottomHideTrayButton];
        foreach (var button in trayButtons.OfType<UIButton>()) button.ButtonFiredResponse += FireTrayButton;
        UIButton?[] closeButtons = [HideButtonTop, HideButtonBottom];
        foreach (var button in closeButtons.OfType<UIButton>()) button.ButtonFiredResponse += FireHideButton;
        if (Panel != null) Panel.PanelAnimationComplete += OnPanelArrived;
        foreach (var edge in Edges)
        {
            edge.AnimationDuration = configuration.TrayPopUpTime;
            if (edge.Transform.Parent is { } parent) _designedScales[parent] = parent.LocalScale;
        }
        if (ScrollLimitParent != null) _designedScales[ScrollLimitParent] = ScrollLimitParent.LocalScale;
        foreach (var part in Repositioners) part.Enabled = false;           // they only move when Refresh is called
        SetPartActive(HideOffscreenAnchor, false);
        ApplyColors();
        base.Init(controller, configuration);
    }

    private void ApplyColors()
    {
        if (KUIStyle.Instance?.Style is not { } style)
        {
            Log.WarnOnce("There currently is no Style set to choose material colours with for your tray. Is your KUIStyle scriptable asset missing a reference?");
            return;
        }
        if (Background is { Material: { } material }) material.Set("_Color", style.PrimaryColor);
        if (DarkenedBackgrounds is not [{ Material: { } dark }, ..]) return;
        dark.Set("_Color", ((Color)style.PrimaryColor).Darken(0.5f));
        foreach (var part in DarkenedBackgrounds)
            if (part != null) part.SharedMaterial = dark;
    }

    private static void SetPartActive(Transform? part, bool isActive) => part?.Object.SetActive(isActive);

    // ---- Position ----

    protected override void MoveToEdge(bool isTop)
    {
        if (Panel == null) return;
        Panel.DisplayedPosition = Vector3.Zero;
        Panel.HiddenPositionDiff = new(0, isTop ? HiddenOffset : -HiddenOffset, 0);
        if (Panel.IsHidden) Panel.HideImmediate(true);
        var anchor = isTop ? TopScreenAnchor : BottomScreenAnchor;
        if (Root != null && anchor is not null) Root.SetParent(anchor, keepWorld: false);
    }

    protected override void ScaleTo(float scale)
    {
        _inverseScale = 1 / scale;
        foreach (var (part, designed) in _designedScales)
            part.LocalScale = designed * (part == ScrollLimitParent ? _inverseScale : scale);
        foreach (var part in Repositioners)
        {
            part.Scaler = new(_inverseScale, 1);
            part.Refresh(true);
        }
    }

    public override void UpdateAdvertisementText(CrossPromoConfiguration configuration)
    {
        ArgumentNullException.ThrowIfNull(configuration);
        if (AdvertisementText.OrNull() is not { } text) return;
        bool isRight = configuration.AdTextPosition == eAdTextPosition.RIGHT;
        var textMesh = text.Get<TextMesh>();
        if (textMesh is not null) textMesh.Anchor = isRight ? Alignment.MiddleRight : Alignment.MiddleLeft;
        if (AdvertisementTextResize.OrNull() is { } repositioner)
        {
            var start = isRight && CanBeClosed ? AdTextWithButtonPosition : AdTextNoButtonPosition;
            repositioner.StartPosition = isRight ? start with { X = -start.X } : start;
            repositioner.Refresh(true);
        }
        text.DefaultText = configuration.AdText;
        text.SetKey(configuration.AdTextLocalizationKey);
        if (AdvertisementTextBackground is not { Transform: var background } || textMesh is null) return;
        var bounds = textMesh.WorldBounds;
        background.Position = new(bounds.Center.XY(), background.Position.Z);
        background.LocalScale = new(_inverseScale * (s_labelPadding + bounds.Size.XY()), background.LocalScale.Z);
    }

    // ---- Showing and hiding ----

    protected override void SlideIn(UIPanel panel)
    {
        if (IsVisible)
        {
            SetPartActive(HideOffscreenAnchor, true);
            SetPartActive(TrayButtonParent?.Transform, true);
            // Stays active when the player closes the tray, until the tray is disabled or made invisible.
            TouchBlocker?.SetActive(true);
        }
        base.SlideIn(panel);
        foreach (var edge in Edges) edge.Show();
    }

    protected override void SlideOut(UIPanel panel, bool isImmediate, bool hideTrayButton, bool hasContent)
    {
        if (isImmediate)
        {
            SetPartActive(HideOffscreenAnchor, false);
            UpdateTrayButton();
            panel.HideImmediate(true);
            if (hideTrayButton) TouchBlocker?.SetActive(false);
        }
        else panel.Hide();
        if (!hideTrayButton && !hasContent) return;
        if (!hideTrayButton && IsVisible) SetPartActive(TrayButtonParent?.Transform, true);
        foreach (var edge in Edges)
            if (!hideTrayButton) edge.Show();
            else if (isImmediate) edge.HideImmediate(true);
            else edge.Hide();
    }

    private void OnPanelArrived(bool isHidden)
    {
        if (!isHidden) return;
        UpdateTrayButton();
        SetPartActive(HideOffscreenAnchor, false);
        SetPartActive(HideButtonAnchor, false);
    }

    protected override void OnVisibilityChanged(bool instant)
    {
        bool isOpen = Controller?.CurrentState == CrossPromoController.eState.SHOW;
        if (!IsVisible || instant)
        {
            SetCloseButtonVisible(isOpen);
            SetPartActive(HideOffscreenAnchor, IsVisible && isOpen);
            SetPartActive(TrayButtonParent?.Transform, IsVisible);
        }
        else
            foreach (var part in Edges.Prepend(Panel).OfType<UIPanel>()) part.HideImmediate(true);
        TouchBlocker?.SetActive(IsVisible);
    }

    public override void SetCloseButtonVisible(bool visible)
    {
        SetPartActive(HideButtonAnchor, visible && IsVisible && CanBeClosed);
        // The close button is on the side of the tray that faces the center of the screen.
        SetPartActive(HideButtonTop?.Transform.Parent, CurrentPosition == eTrayOrientation.BOTTOM);
        SetPartActive(HideButtonBottom?.Transform.Parent, CurrentPosition == eTrayOrientation.TOP);
    }

    public override void UpdateTrayButton()
    {
        bool isOpen = Controller?.CurrentState == CrossPromoController.eState.SHOW;
        bool isTop = CurrentPosition == eTrayOrientation.TOP;
        TopShowTrayButtonParent?.SetActive(HasTrayButton && isOpen && !isTop);
        TopHideTrayButtonParent?.SetActive(HasTrayButton && !isOpen && !isTop);
        BottomShowTrayButtonParent?.SetActive(HasTrayButton && isOpen && isTop);
        BottomHideTrayButtonParent?.SetActive(HasTrayButton && !isOpen && isTop);
    }
}
