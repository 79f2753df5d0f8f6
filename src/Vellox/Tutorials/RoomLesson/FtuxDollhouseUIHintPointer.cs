namespace Kestry.Vellox.Ftux;

/// <summary>An animated glove or brush above the room.</summary>
/// <remarks>It repeatedly shows the player what to do: tap something, or drag it somewhere.</remarks>
public sealed class FtuxDollhouseUIHintPointer : Component
{
    public enum HintType { None = 0, Drag = 1, Tap = 2 }

    /// <summary>ID by which <see cref="FtuxDollhouseHintsManager"/> finds this pointer.</summary>
    [Authored] private string _visualId = "";
    /// <summary>The image of the pointer, such as a pointing glove.</summary>
    /// <remarks>Its pivot is the fingertip, which touches the target.</remarks>
    [Authored] private LayoutRect? _visuals = null;
    /// <summary>To show a tap, the image of a glove or brush rotates around this point.</summary>
    /// <remarks>Relative to the size of the image.</remarks>
    [Authored] private Vector2 _rotationPivot = new(0.5f);
    /// <summary>Seconds.</summary>
    [Authored] private float _loopDuration = 6, _appearZoomTime = 0.3f, _tweenDuration = 1, _tapRotationDuration = 0.25f;
    [Authored] private float _disappearScale = 0.001f;
    [Authored] private Vector3 _tapTweenRotation = new(0, 0, 30);
    [Authored] private int _tapTweenLoops = 2;
    [Authored] private Ease _scaleEase = Ease.InOutSine, _ease = Ease.InOutSine, _tapTweenEase = Ease.InBounce;
    /// <summary>
    /// Distance on the canvas between the target and the pointing glove, while the glove shows the player where to tap.
    /// </summary>
    [Authored] private Vector3 _tapOffset = new(0.5f, 0.5f, 0);
    /// <summary>
    /// Distance on the canvas between the target and the pointing glove, if the target is an object in the room and not
    /// part of the UI.
    /// </summary>
    [Authored] private Vector2 _worldSpacePositionOffset = new(0, 1);

    private Vector2 _defaultPivot, _defaultPosition;
    private HintType _activeHint;
    private Transform? _startPoint, _endPoint;
    private TaskHandle? _tweener;
    private float _progress;                                // from 0 at the start point to 1 at the end point

    public string VisualId => _visualId;

    protected override void OnWake() =>
        (_defaultPivot, _defaultPosition) = (_visuals!.Pivot, _visuals.AnchoredPosition);

    public void StartTapTweening(float revealDelay, Transform startPoint) =>
        StartTweening(HintType.Tap, revealDelay, startPoint, startPoint);
    public void StartDragTweening(float revealDelay, Transform startPoint, Transform endPoint) =>
        StartTweening(HintType.Drag, revealDelay, startPoint, endPoint);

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
            _progress = 0;
            (_visuals!.Pivot, _visuals.AnchoredPosition) = (_defaultPivot, _defaultPosition);
            (_visuals.LocalScale, _visuals.LocalRotation) = (new(_disappearScale), Quaternion.Identity);
            _visuals.Object.SetActive(true);
            yield return _visuals.ScaleTo(1, _appearZoomTime).Ease(_scaleEase);
            if (_activeHint == HintType.Tap)
            {
                RepositionPivot(_visuals, _rotationPivot);
                yield return _visuals.TurnLocalTo(_tapTweenRotation, _tapRotationDuration)
                    .Ease(_tapTweenEase)
                    .Loops(_tapTweenLoops, LoopKind.Yoyo);
            }
            else
                for (float passed = 0; _progress < 1; passed += Clock.Delta)
                {
                    _progress = _ease.At(passed / _tweenDuration);
                    yield return null;
                }
            yield return _visuals.ScaleTo(_disappearScale, _appearZoomTime).Ease(_scaleEase);
            _visuals.Object.SetActive(false);
        }
    }

    /// <summary>Changes the pivot without moving the image.</summary>
    private static void RepositionPivot(LayoutRect image, Vector2 pivot)
    {
        image.AnchoredPosition += (pivot - image.Pivot) * image.Size;
        image.Pivot = pivot;
    }

    /// <summary>Updates the position in each frame, since the targets can move and the window can be resized.</summary>
    protected override void LateUpdate()
    {
        if (!_visuals!.Object.ActiveSelf) return;
        if (GetCanvasPosition(_startPoint) is not { } start || GetCanvasPosition(_endPoint) is not { } end) return;
        Transform.LocalPosition = new(Vector2.Lerp(start, end, _progress), 0);
    }

    /// <summary>
    /// Returns the position on the canvas to which this hint pointer has to move in order to point to the target. Null
    /// if the target is not visible.
    /// </summary>
    private Vector2? GetCanvasPosition(Transform? target)
    {
        if (target == null || ScreenBounds.Of(target.Object) is not { } bounds) return null;
        var parent = ((LayoutRect)Transform).ParentRect!;
        var camera = Object.InParents<Canvas>()!.Root.Camera;
        if (!LayoutRect.ScreenToLocal(parent, bounds.Middle, camera, out var position)) return null;
        if (target is not LayoutRect) position += _worldSpacePositionOffset;
        return _activeHint == HintType.Tap ? position + _tapOffset.XY() : position;
    }
}
