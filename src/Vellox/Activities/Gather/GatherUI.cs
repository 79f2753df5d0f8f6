using System.Globalization;
using Kestry.Core;
using Kestry.UI;
using Kestry.Vellox.UI;
using Kestry.Vellox.UI.Carousel;

namespace Kestry.Vellox.Activities.Gather;

/// <summary>
/// Counter for gathered items. Shows a picture for each required item, which is pale until the item has been found.
/// </summary>
/// <remarks>
/// Players who can read numbers also see how many items have been found, and how many are required.
/// If more than <see cref="MaxPictures"/> items are required, the counter shows a single picture with both numbers.
/// With a time limit, it shows a single picture and only the number of items that have been found.
/// </remarks>
public sealed class GatherUI : Component, IUIElement
{
    public const string ElementID = "GatherUI";

    private const int MaxPictures = 10;
    /// <summary>
    /// Maximum distance between the centres of two pictures, and maximum width of all pictures together, in canvas
    /// units.
    /// </summary>
    private const float PictureSpacing = 62, MaxPicturesWidth = 5 * PictureSpacing;
    // Scale of the pictures if there is one for each item; more than five pictures are smaller.
    private const float PictureScale = 0.9f;
    private const float NumbersScale = 0.56f, NumbersWidth = 64, Padding = 24;
    private static readonly Color s_missingItemColor = new(1, 1, 1, 0.28f);

    [Authored] private KUIPanel? _gatherUIPanel = null;
    [Authored] private UIOccupyArea? _occupyArea = null;
    [Authored] private BoxCollider2D? _occupyAreaBounds = null;
    [Authored] private Text? _currentAmount = null, _separatorText = null, _maxAmount = null;
    [Authored] private Image? _icon = null;
    [Authored] private LayoutRect? _backgroundRect = null;
    /// <summary>
    /// Parent of <see cref="_currentAmount"/>, <see cref="_separatorText"/> and <see cref="_maxAmount"/>.
    /// </summary>
    [Authored] private LayoutRect? _numbers = null;
    /// <summary>
    /// Layout for missions with a time limit: the left offset of the background, and the position of the number of
    /// collected items.
    /// </summary>
    [Authored] private float _timerBackgroundUILeftOffset = 0;
    [Authored] private Vector2 _timerCurrentAmountPosition = default;

    private Vector2 _originalBackgroundRectOffsetMin, _originalCurrentTextPosition;
    private bool _isTimedUI;
    private Tween? _amountTween;
    private readonly List<Image> _pictures = [];
    private int _filledPictures;

    public event Action<IHideable>? Hidden;
    public event Action<IShowable>? Shown;

    public string ID => ElementID;
    public bool IsHidden => _gatherUIPanel is not { IsShown: true };
    /// <summary>True only during a gather mission.</summary>
    public bool CanShowUI { get; set; }
    public Image? Icon => _icon.OrNull();
    public Text? CurrentAmountText => _currentAmount.OrNull();
    public int CurrentAmount =>
        int.TryParse(_currentAmount?.Value, CultureInfo.InvariantCulture, out int amount) ? amount : 0;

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

    /// <summary>
    /// Updates the pictures if other code has changed the displayed number, such as the final cutscene.
    /// </summary>
    protected override void Update()
    {
        if (_pictures.Count > 0 && CurrentAmount != _filledPictures) FillPictures(CurrentAmount);
    }

    // ---- Layouts with and without a time limit ----

    public void SetupTimedUI()
    {
        ShowPictures(0);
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
        ShowPictures(maxAmount <= MaxPictures ? maxAmount : 0);
        SetCurrentAmount(0, shouldAnimate: false);
    }

    // ---- Pictures ----

    /// <param name="count">Number of pictures, or 0 to show only the icon beside the numbers.</param>
    private void ShowPictures(int count)
    {
        if (_icon == null || _numbers == null || _backgroundRect == null || count == _pictures.Count) return;
        foreach (var picture in _pictures) Objects.Destroy(picture.Object);
        _pictures.Clear();
        _icon.Enabled = count == 0;
        float spacing = Math.Min(PictureSpacing, MaxPicturesWidth / Math.Max(1, count));
        float width = count * spacing + NumbersWidth + 2 * Padding;
        for (int i = 0; i < count; i++)
        {
            var picture = Objects.Copy(_icon, _icon.Transform.Parent);
            picture.Object.KeepOutOfCopies();
            picture.Enabled = true;
            float x = Padding + (i + 0.5f) * spacing - width / 2;
            picture.Rect.AnchoredPosition = new(x, _icon.Rect.AnchoredPosition.Y);
            picture.Transform.LocalScale = new(PictureScale * spacing / PictureSpacing);
            _pictures.Add(picture);
        }
        _numbers.LocalScale = new(count == 0 ? 1 : NumbersScale);
        float numbersX = 0;
        if (count != 0)
        {
            float separatorX = (_separatorText?.Rect.AnchoredPosition.X ?? 0) * NumbersScale;
            numbersX = (width - NumbersWidth) / 2 - Padding - separatorX;
        }
        _numbers.AnchoredPosition = new(numbersX, 0);
        // Makes the background as wide as its content; the whole counter is as wide as _numbers.
        float margin = count == 0 ? 0 : (_numbers.Size.X - width) / 2;
        var (offsetMin, offsetMax) = (_backgroundRect.OffsetMin, _backgroundRect.OffsetMax);
        _backgroundRect.OffsetMin = offsetMin with { X = margin };
        _backgroundRect.OffsetMax = offsetMax with { X = -margin };
        FillPictures(0);
        FitOccupiedArea();
    }

    private void FillPictures(int count)
    {
        _filledPictures = count;
        for (int i = 0; i < _pictures.Count; i++) _pictures[i].Color = i < count ? Color.White : s_missingItemColor;
    }

    /// <summary>Returns where the picture of an item is, relative to the parent of <see cref="Icon"/>.</summary>
    /// <remarks>The first item has the number 1.</remarks>
    public Vector3 GetPicturePosition(int number)
    {
        bool hasPicture = number > 0 && number <= _pictures.Count;
        return hasPicture ? _pictures[number - 1].Transform.LocalPosition : _icon!.Transform.LocalPosition;
    }

    private void FitOccupiedArea()
    {
        if (_occupyAreaBounds != null && _backgroundRect != null) _occupyAreaBounds.Size = _backgroundRect.Rect.Size;
    }

    public void ChangeIcon(Texture? newIcon)
    {
        if (_icon == null) throw new ArgumentException("The Icon Field was not set for Gather UI");
        if (newIcon == null) return;
        _icon.Sprite = Sprite.Of(newIcon);
        foreach (var picture in _pictures) picture.Sprite = _icon.Sprite;
    }

    public void SetCurrentAmount(int value, bool shouldAnimate)
    {
        if (_currentAmount == null) return;
        if (shouldAnimate)
        {
            _amountTween?.Kill(complete: true);
            _amountTween = _currentAmount.Transform.Parent!.PunchScale(new(0.5f), 0.25f, vibrato: 0, elasticity: 0);
            if (value > 0 && value <= _pictures.Count)
                _pictures[value - 1].Transform.PunchScale(new(0.5f), 0.25f, vibrato: 0, elasticity: 0);
        }
        _currentAmount.Value = value.ToString(CultureInfo.InvariantCulture);
        FillPictures(value);
    }
}
