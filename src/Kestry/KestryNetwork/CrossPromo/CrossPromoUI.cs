using Kestry.Colors;
using Kestry.UI;
using Kestry.UI.Components;
using Kestry.UI.Components.Text;

namespace Kestry.CrossPromo;

/// <summary>A tray of parts that stand in the world before the interface's camera. It does without those that are missing.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public sealed class CrossPromoUI : CrossPromoTray
{
    private const float HiddenOffset = 160;
    private static readonly Vector2 s_plateMargin = new(25, 10);

    [Authored] public Renderer? Background;
    [Authored] public Renderer?[] DarkenedBackgrounds = [];
    /// <summary>A plate behind the word, as large as it.</summary>
    [Authored] public Renderer? AdvertisementTextBackground;
    [Authored] public LocalizedText? AdvertisementText;
    [Authored] public Vector3 AdTextWithButtonPosition = new(-735, 65.95f, -2), AdTextNoButtonPosition = new(-823.5f, 65.95f, -2);

    /// <summary>Hangs below the anchor of the edge where the tray is.</summary>
    [Authored] public Transform? Root;
    [Authored] public Transform? TopScreenAnchor, BottomScreenAnchor;
    /// <summary>The edges slide by themselves: their tabs stay when the tray goes.</summary>
    [Authored] public UIPanel? TopPanel, BottomPanel;
    [Authored] public Transform? ScrollLimitParent;
    [Authored] public ResettableRepositionToResizeCam? TrayButtonParent, AdvertisementTextResize, HideButtonResize;

    /// <summary>What is there only while the tray is open, and what holds its close button.</summary>
    [Authored] public Transform? HideOffscreenAnchor, HideButtonAnchor;
    [Authored] public UIButton? HideButtonTop, HideButtonBottom;
    [Authored] public SceneObject? TopShowTrayButtonParent, TopHideTrayButtonParent, BottomShowTrayButtonParent, BottomHideTrayButtonParent;
    [Authored] public UIButton? TopShowTrayButton, TopHideTrayButton, BottomShowTrayButton, BottomHideTrayButton;

    private readonly Dictionary<Transform, Vector3> _designedScales = [];
    private float _inverseScale = 1;

    private IEnumerable<UIPanel> Edges => new[] { TopPanel, BottomPanel }.OfType<UIPanel>();
    private IEnumerable<ResettableRepositionToResizeCam> Repositioners => new[] { TrayButtonParent, AdvertisementTextResize, HideButtonResize }.OfType<ResettableRepositionToResizeCam>();

    public override void Init(CrossPromoController controller, CrossPromoConfiguration configuration)
    {
        ArgumentNullException.ThrowIfNull(configuration);
        foreach (var tab in new[] { TopShowTrayButton, TopHideTrayButton, BottomShowTrayButton, BottomHideTrayButton }.OfType<UIButton>()) tab.ButtonFiredResponse += FireTrayButton;
        foreach (var close in new[] { HideButtonTop, HideButtonBottom }.OfType<UIButton>()) close.ButtonFiredResponse += FireHideButton;
        if (Panel != null) Panel.PanelAnimationComplete += OnPanelArrived;
        foreach (var edge in Edges)
        {
            edge.AnimationDuration = configuration.TrayPopUpTime;
            if (edge.Transform.Parent is { } parent) _designedScales[parent] = parent.LocalScale;
        }
        if (ScrollLimitParent != null) _designedScales[ScrollLimitParent] = ScrollLimitParent.LocalScale;
        foreach (var part in Repositioners) part.Enabled = false;                  // they move when they are told to
        Put(HideOffscreenAnchor, false);
        Color();
        base.Init(controller, configuration);
    }

    private void Color()
    {
        if (KUIStyle.Instance?.Style is not { } style)
        {
            Log.WarnOnce("The tray of other toys keeps its colours: there is no style.");
            return;
        }
        if (Background is { Material: { } material }) material.Set("_Color", style.PrimaryColor);
        if (DarkenedBackgrounds is not [{ Material: { } dark }, ..]) return;
        dark.Set("_Color", ((Color)style.PrimaryColor).Darken(0.5f));
        foreach (var part in DarkenedBackgrounds)
            if (part != null) part.SharedMaterial = dark;
    }

    private static void Put(Transform? part, bool isOn) => part?.Object.SetActive(isOn);

    // ---- Its place ----

    protected override void PutAtEdge(bool isTop)
    {
        if (Panel == null) return;
        (Panel.DisplayedPosition, Panel.HiddenPositionDiff) = (Vector3.Zero, new(0, isTop ? HiddenOffset : -HiddenOffset, 0));
        if (Panel.IsHidden) Panel.HideImmediate(true);
        if (Root != null && (isTop ? TopScreenAnchor : BottomScreenAnchor) is { } anchor) Root.SetParent(anchor, keepWorld: false);
    }

    protected override void ScaleTo(float scale)
    {
        _inverseScale = 1 / scale;
        foreach (var (part, designed) in _designedScales) part.LocalScale = designed * (part == ScrollLimitParent ? _inverseScale : scale);
        foreach (var part in Repositioners)
        {
            part.Scaler = new(_inverseScale, 1);
            part.Refresh(true);
        }
    }

    public override void UpdateAdvertisementText(CrossPromoConfiguration configuration)
    {
        ArgumentNullException.ThrowIfNull(configuration);
        if (AdvertisementText is not { } word || word == null) return;
        bool isRight = configuration.AdTextPosition == eAdTextPosition.RIGHT;
        var label = word.Get<TextMesh>();
        if (label is not null) label.Anchor = isRight ? Alignment.MiddleRight : Alignment.MiddleLeft;
        if (AdvertisementTextResize is { } place && place != null)
        {
            var start = isRight && CanBeClosed ? AdTextWithButtonPosition : AdTextNoButtonPosition;
            place.StartPosition = isRight ? start with { X = -start.X } : start;
            place.Refresh(true);
        }
        word.DefaultText = configuration.AdText;
        word.SetKey(configuration.AdTextLocalizationKey);
        if (AdvertisementTextBackground is not { Transform: var plate } || label is null) return;
        var bounds = label.WorldBounds;
        plate.Position = new(bounds.Center.XY(), plate.Position.Z);
        plate.LocalScale = new(_inverseScale * (s_plateMargin + bounds.Size.XY()), plate.LocalScale.Z);
    }

    // ---- In and out ----

    protected override void SlideIn(UIPanel panel)
    {
        if (IsVisible)
        {
            Put(HideOffscreenAnchor, true);
            Put(TrayButtonParent?.Transform, true);
            TouchBlocker?.SetActive(true);                   // it goes when a screen is left
        }
        base.SlideIn(panel);
        foreach (var edge in Edges) edge.Show();
    }

    protected override void SlideOut(UIPanel panel, bool isImmediate, bool withTab, bool hasContent)
    {
        if (isImmediate)
        {
            Put(HideOffscreenAnchor, false);
            UpdateTrayButton();
            panel.HideImmediate(true);
            if (withTab) TouchBlocker?.SetActive(false);
        }
        else panel.Hide();
        if (!withTab && !hasContent) return;
        if (!withTab && IsVisible) Put(TrayButtonParent?.Transform, true);
        foreach (var edge in Edges)
            if (!withTab) edge.Show();
            else if (isImmediate) edge.HideImmediate(true);
            else edge.Hide();
    }

    private void OnPanelArrived(bool isHidden)
    {
        if (!isHidden) return;
        UpdateTrayButton();
        Put(HideOffscreenAnchor, false);
        Put(HideButtonAnchor, false);
    }

    protected override void OnVisible(bool instant)
    {
        bool isOpen = Controller?.CurrentState == CrossPromoController.eState.SHOW;
        if (!IsVisible || instant)
        {
            SetCloseButtonVisible(isOpen);
            Put(HideOffscreenAnchor, IsVisible && isOpen);
            Put(TrayButtonParent?.Transform, IsVisible);
        }
        else
            foreach (var part in Edges.Prepend(Panel).OfType<UIPanel>()) part.HideImmediate(true);
        TouchBlocker?.SetActive(IsVisible);
    }

    public override void SetCloseButtonVisible(bool visible)
    {
        Put(HideButtonAnchor, visible && IsVisible && CanBeClosed);
        // It is at the inner side of the tray.
        Put(HideButtonTop?.Transform.Parent, CurrentPosition == eTrayOrientation.BOTTOM);
        Put(HideButtonBottom?.Transform.Parent, CurrentPosition == eTrayOrientation.TOP);
    }

    public override void UpdateTrayButton()
    {
        bool isOpen = Controller?.CurrentState == CrossPromoController.eState.SHOW, isTop = CurrentPosition == eTrayOrientation.TOP;
        TopShowTrayButtonParent?.SetActive(HasTab && isOpen && !isTop);
        TopHideTrayButtonParent?.SetActive(HasTab && !isOpen && !isTop);
        BottomShowTrayButtonParent?.SetActive(HasTab && isOpen && isTop);
        BottomHideTrayButtonParent?.SetActive(HasTab && !isOpen && isTop);
    }
}
