namespace Kestry.Vellox.Ftux;

/// <summary>A glove or a brush over the room that shows what to do, again and again: it taps something, or goes from one thing to another.</summary>
public sealed class FtuxDollhouseUIHintPointer : Component
{
    public enum HintType { None = 0, Drag = 1, Tap = 2 }

    /// <summary>By which it is found.</summary>
    [Authored] private string _visualId = "";
    /// <summary>Its pivot is the point with which it points.</summary>
    [Authored] private LayoutRect? _visuals = null;
    /// <summary>About that point of the picture it turns when it taps.</summary>
    [Authored] private Vector2 _rotationPivot = new(0.5f);
    /// <summary>Seconds.</summary>
    [Authored] private float _loopDuration = 6, _appearZoomTime = 0.3f, _tweenDuration = 1, _tapRotationDuration = 0.25f;
    [Authored] private float _disappearScale = 0.001f;
    [Authored] private Vector3 _tapTweenRotation = new(0, 0, 30);
    [Authored] private int _tapTweenLoops = 2;
    [Authored] private Ease _scaleEase = Ease.InOutSine, _ease = Ease.InOutSine, _tapTweenEase = Ease.InBounce;
    /// <summary>On the canvas: beside what it taps, and over things of the room.</summary>
    [Authored] private Vector3 _tapOffset = new(0.5f, 0.5f, 0);
    [Authored] private Vector2 _worldSpacePositionOffset = new(0, 1);

    private Vector2 _defaultPivot, _defaultPosition;
    private HintType _activeHint;
    private Transform? _startPoint, _endPoint;
    private TaskHandle? _tweener;
    private float _way;                                      // from 0 at the start to 1 at the end

    public string VisualId => _visualId;

    protected override void OnWake() => (_defaultPivot, _defaultPosition) = (_visuals!.Pivot, _visuals.AnchoredPosition);

    public void StartTapTweening(float revealDelay, Transform startPoint) => StartTweening(HintType.Tap, revealDelay, startPoint, startPoint);
    public void StartDragTweening(float revealDelay, Transform startPoint, Transform endPoint) => StartTweening(HintType.Drag, revealDelay, startPoint, endPoint);

    public void StopTweening()
    {
        _activeHint = HintType.None;
        _tweener?.Stop();
        _tweener = null;
        _visuals!.Object.SetActive(false);
    }

    private void StartTweening(HintType hint, float revealDelay, Transform startPoint, Transform endPoint)
    {
        StopTweening();
        (_activeHint, _startPoint, _endPoint) = (hint, startPoint, endPoint);
        _tweener = StartTask(Show(revealDelay));
    }

    private IEnumerator Show(float revealDelay)
    {
        for (float pause = revealDelay; ; pause = _loopDuration)
        {
            yield return Wait.Seconds(pause);
            _way = 0;
            (_visuals!.Pivot, _visuals.AnchoredPosition) = (_defaultPivot, _defaultPosition);
            (_visuals.LocalScale, _visuals.LocalRotation) = (new(_disappearScale), Quaternion.Identity);
            _visuals.Object.SetActive(true);
            yield return _visuals.ScaleTo(1, _appearZoomTime).Ease(_scaleEase);
            if (_activeHint == HintType.Tap)
            {
                RepositionPivot(_visuals, _rotationPivot);
                yield return _visuals.TurnLocalTo(_tapTweenRotation, _tapRotationDuration).Ease(_tapTweenEase).Loops(_tapTweenLoops, LoopKind.Yoyo);
            }
            else
                for (float passed = 0; _way < 1; passed += Clock.Delta)
                {
                    _way = _ease.At(passed / _tweenDuration);
                    yield return null;
                }
            yield return _visuals.ScaleTo(_disappearScale, _appearZoomTime).Ease(_scaleEase);
            _visuals.Object.SetActive(false);
        }
    }

    /// <summary>The picture stays where it is.</summary>
    private static void RepositionPivot(LayoutRect picture, Vector2 pivot)
    {
        picture.AnchoredPosition += (pivot - picture.Pivot) * picture.Size;
        picture.Pivot = pivot;
    }

    /// <summary>Whatever it points to may move, and the window may change.</summary>
    protected override void LateUpdate()
    {
        if (!_visuals!.Object.ActiveSelf || PlaceOf(_startPoint) is not { } start || PlaceOf(_endPoint) is not { } end) return;
        Transform.LocalPosition = new(Vector2.Lerp(start, end, _way), 0);
    }

    /// <summary>On the canvas. Out of sight it has none.</summary>
    private Vector2? PlaceOf(Transform? point)
    {
        if (point == null || ScreenBounds.Of(point.Object) is not { } seen) return null;
        if (!LayoutRect.ScreenToLocal(((LayoutRect)Transform).ParentRect!, seen.Middle, Object.InParents<Canvas>()!.Root.Camera, out var place)) return null;
        if (point is not LayoutRect) place += _worldSpacePositionOffset;
        return _activeHint == HintType.Tap ? place + _tapOffset.XY() : place;
    }
}
