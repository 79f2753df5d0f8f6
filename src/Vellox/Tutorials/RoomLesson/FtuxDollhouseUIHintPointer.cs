namespace Kestry.Vellox.Ftux;

/// <summary>A glove or a brush over the room that shows what to do, again and again: it taps something, or goes from one thing to another.</summary>
public sealed class FtuxDollhouseUIHintPointer : Component
{
    private const float Vanished = 0.001f;

    /// <summary>Hangs so that what it points with lies where it points to, and turns about its pivot.</summary>
    [Authored] private LayoutRect? _visuals = null;
    /// <summary>Seconds.</summary>
    [Authored] private float _loopDuration = 6, _appearZoomTime = 0.3f, _tweenDuration = 1, _tapRotationDuration = 0.25f;
    [Authored] private Vector3 _tapTweenRotation = new(0, 0, 30);
    [Authored] private int _tapTweenLoops = 2;

    private Transform? _startPoint, _endPoint;
    private TaskHandle? _tweener;
    private float _way;                                      // from 0 at the start to 1 at the end

    public void StartTapTweening(float revealDelay, Transform startPoint) => StartTweening(revealDelay, startPoint, null);
    public void StartDragTweening(float revealDelay, Transform startPoint, Transform endPoint) => StartTweening(revealDelay, startPoint, endPoint);

    public void StopTweening()
    {
        _tweener?.Stop();
        _tweener = null;
        _visuals!.Object.SetActive(false);
    }

    private void StartTweening(float revealDelay, Transform startPoint, Transform? endPoint)
    {
        StopTweening();
        (_startPoint, _endPoint) = (startPoint, endPoint);
        _tweener = StartTask(Show(revealDelay));
    }

    private IEnumerator Show(float revealDelay)
    {
        for (float pause = revealDelay; ; pause = _loopDuration)
        {
            yield return Wait.Seconds(pause);
            _way = 0;
            (_visuals!.LocalScale, _visuals.LocalRotation) = (new(Vanished), Quaternion.Identity);
            _visuals.Object.SetActive(true);
            yield return _visuals.ScaleTo(1, _appearZoomTime).Ease(Ease.InOutSine);
            if (_endPoint is null) yield return _visuals.TurnLocalTo(_tapTweenRotation, _tapRotationDuration).Ease(Ease.InBounce).Loops(_tapTweenLoops, LoopKind.Yoyo);
            else
                for (float passed = 0; _way < 1; passed += Clock.Delta)
                {
                    _way = Ease.InOutSine.At(passed / _tweenDuration);
                    yield return null;
                }
            yield return _visuals.ScaleTo(Vanished, _appearZoomTime).Ease(Ease.InOutSine);
            _visuals.Object.SetActive(false);
        }
    }

    /// <summary>Whatever it points to may move, and the window may change.</summary>
    protected override void LateUpdate()
    {
        if (!_visuals!.Object.ActiveSelf || PlaceOf(_startPoint) is not { } start || PlaceOf(_endPoint ?? _startPoint) is not { } end) return;
        Transform.LocalPosition = new(Vector2.Lerp(start, end, _way), 0);
    }

    /// <summary>On the canvas. Out of sight it has none.</summary>
    private Vector2? PlaceOf(Transform? point)
    {
        if (point == null || Sight.Of(point.Object) is not { } seen) return null;
        return LayoutRect.ScreenToLocal(((LayoutRect)Transform).ParentRect!, seen.Middle, Object.InParents<Canvas>()!.Root.Camera, out var place) ? place : null;
    }
}
