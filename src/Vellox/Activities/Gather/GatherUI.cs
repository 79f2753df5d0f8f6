using System.Globalization;
using Kestry.Core;
using Kestry.UI;
using Kestry.Vellox.UI;
using Kestry.Vellox.UI.Carousel;

namespace Kestry.Vellox.Activities.Gather;

/// <summary>Counter for gathered items. Shows the current and the required number, or only the current one if there is a time limit.</summary>
public sealed class GatherUI : Component, IUIElement
{
    public const string ElementID = "GatherUI";

    [Authored] private KUIPanel? _gatherUIPanel = null;
    [Authored] private UIOccupyArea? _occupyArea = null;
    [Authored] private BoxCollider2D? _occupyAreaBounds = null;
    [Authored] private Text? _currentAmount = null, _separatorText = null, _maxAmount = null;
    [Authored] private Image? _icon = null;
    [Authored] private LayoutRect? _backgroundRect = null;
    /// <summary>Layout for missions with a time limit: the left offset of the background, and the position of the number of collected items.</summary>
    [Authored] private float _timerBackgroundUILeftOffset = 0;
    [Authored] private Vector2 _timerCurrentAmountPosition = default;

    private Vector2 _originalBackgroundRectOffsetMin, _originalCurrentTextPosition;
    private bool _isTimedUI;
    private Tween? _amountTween;

    public event Action<IHideable>? Hidden;
    public event Action<IShowable>? Shown;

    public string ID => ElementID;
    public bool IsHidden => _gatherUIPanel is not { IsShown: true };
    /// <summary>True only during a gather mission.</summary>
    public bool CanShowUI { get; set; }
    public Image? Icon => _icon == null ? null : _icon;
    public Text? CurrentAmountText => _currentAmount == null ? null : _currentAmount;
    public int CurrentAmount => int.TryParse(_currentAmount?.Value, CultureInfo.InvariantCulture, out int amount) ? amount : 0;

    protected override void OnWake()
    {
        CoreServices.Get<IUIService>()?.Add(this);
        if (_occupyArea != null) _occupyArea.OccupyAreaKey = ElementID;
    }

    protected override void OnDestroyed() => CoreServices.Get<IUIService>()?.Remove(this);

    public void Show()
    {
        if (!CanShowUI) return;
        if (IsHidden) _gatherUIPanel?.Show(null, snap: false);
        Guard.Raise(Shown, this);
    }

    public void Hide() => Hide(snap: false);

    public void Hide(bool snap)
    {
        if (!IsHidden) _gatherUIPanel!.Hide(null, snap);
        Guard.Raise(Hidden, this);
    }

    // ---- Layouts with and without a time limit ----

    public void SetupTimedUI()
    {
        if (!_isTimedUI)
        {
            _isTimedUI = true;
            if (_backgroundRect != null)
            {
                _originalBackgroundRectOffsetMin = _backgroundRect.OffsetMin;
                _backgroundRect.OffsetMin = _originalBackgroundRectOffsetMin with { X = _timerBackgroundUILeftOffset };
            }
            _separatorText?.Object.SetActive(false);
            _maxAmount?.Object.SetActive(false);
            if (_currentAmount != null)
            {
                _originalCurrentTextPosition = _currentAmount.Rect.AnchoredPosition;
                _currentAmount.Rect.AnchoredPosition = _timerCurrentAmountPosition;
                _currentAmount.Alignment = Alignment.MiddleCenter;
            }
            FitOccupiedArea();
        }
        SetCurrentAmount(0, shouldAnimate: false);
    }

    public void SetToDefaultUI(int maxAmount)
    {
        if (_isTimedUI)
        {
            _isTimedUI = false;
            _backgroundRect?.OffsetMin = _originalBackgroundRectOffsetMin;
            _separatorText?.Object.SetActive(true);
            _maxAmount?.Object.SetActive(true);
            if (_currentAmount != null)
            {
                _currentAmount.Rect.AnchoredPosition = _originalCurrentTextPosition;
                _currentAmount.Alignment = Alignment.MiddleRight;
            }
            FitOccupiedArea();
        }
        _maxAmount?.Value = maxAmount.ToString(CultureInfo.InvariantCulture);
        SetCurrentAmount(0, shouldAnimate: false);
    }

    private void FitOccupiedArea()
    {
        if (_occupyAreaBounds != null && _backgroundRect != null) _occupyAreaBounds.Size = _backgroundRect.Rect.Size;
    }

    public void ChangeIcon(Texture? newIcon)
    {
        if (_icon == null) throw new ArgumentException("The Icon Field was not set for Gather UI");
        if (newIcon != null) _icon.Sprite = Sprite.Of(newIcon);
    }

    public void SetCurrentAmount(int value, bool shouldAnimate)
    {
        if (_currentAmount == null) return;
        if (shouldAnimate)
        {
            _amountTween?.Kill(complete: true);
            _amountTween = _currentAmount.Transform.Parent!.PunchScale(new(0.5f), 0.25f, vibrato: 0, elasticity: 0);
        }
        _currentAmount.Value = value.ToString(CultureInfo.InvariantCulture);
    }
}
