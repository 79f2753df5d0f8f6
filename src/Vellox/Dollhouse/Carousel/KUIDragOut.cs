using Kestry.Timing;

namespace Kestry.Vellox.UI.Carousel;

/// <summary>
/// Tells whether a press on a tile taps it, scrolls its tray or pulls its thing out: by holding it, by moving far enough, or by entering a zone.
/// What does not pull is passed on to the tray and the tile.
/// </summary>
public sealed class KUIDragOut : Component, IBeginDragHandler, IDragHandler, IEndDragHandler, IPointerDownHandler, IPointerUpHandler
{
    [Authored] private bool _dragByHolding = true;
    /// <summary>Seconds.</summary>
    [Authored] private float _holdTime = 1;
    [Authored] private bool _dragByDistance = true;
    /// <summary>Units of the canvas, to the right and up; 0 is any way along that axis.</summary>
    [Authored] private Vector2 _dragDistance = new(0, 20);
    [Authored] private bool _dragByZone = false;
    [Authored] private LayoutRect? _dragZone = null;
    [Authored] private Listeners<KUIDragOut, PointerEvent> _onDraggedOut = new();
    [Authored] private Listeners<PointerEvent> _onPointerDown = new(), _onPointerUp = new(), _onBeginDrag = new(), _onDrag = new(), _onEndDrag = new();

    private bool _isDraggedOut;
    private AutoTimer? _holdTimer;
    private PointerEvent? _holdPointerEventData;
    private Vector2 _dragStart;

    public Listeners<KUIDragOut, PointerEvent> OnDraggedOut => _onDraggedOut;
    public Listeners<PointerEvent> OnPointerDownPassThrough => _onPointerDown;
    public Listeners<PointerEvent> OnPointerUpPassThrough => _onPointerUp;
    public Listeners<PointerEvent> OnBeginDragPassThrough => _onBeginDrag;
    public Listeners<PointerEvent> OnDragPassThrough => _onDrag;
    public Listeners<PointerEvent> OnEndDragPassThrough => _onEndDrag;

    protected override void OnDisabled() => CancelHoldTimer();

    // ---- A press, in its order ----

    public void OnPointerDown(PointerEvent e)
    {
        _isDraggedOut = false;
        if (_dragByHolding)
        {
            CancelHoldTimer();                              // another finger
            _holdPointerEventData = e;
            _holdTimer = new(this, _holdTime);
            _holdTimer.Completed += OnHoldTimeElapsed;
            _holdTimer.Start();
        }
        _onPointerDown.Invoke(e);
    }

    internal void OnHoldTimeElapsed(ITimer timer)
    {
        timer.Completed -= OnHoldTimeElapsed;
        _isDraggedOut = true;
        if (_holdPointerEventData is { } press)
        {
            _onDraggedOut.Invoke(this, press);
            _onPointerUp.Invoke(press);
        }
        CancelHoldTimer();
    }

    public void OnBeginDrag(PointerEvent e)
    {
        CancelHoldTimer();
        _dragStart = e.Position - e.Delta;
        if (_isDraggedOut) return;
        _isDraggedOut = IsDraggedToZone(e) || IsDraggedByDistance(e);
        if (_isDraggedOut) _onDraggedOut.Invoke(this, e);
        else _onBeginDrag.Invoke(e);
    }

    public void OnDrag(PointerEvent e)
    {
        if (_isDraggedOut) return;
        _isDraggedOut = IsDraggedToZone(e) || IsDraggedByDistance(e);
        if (_isDraggedOut)
        {
            _onDraggedOut.Invoke(this, e);
            _onEndDrag.Invoke(e);                           // the tray stays where the thing left it
        }
        else _onDrag.Invoke(e);
    }

    public void OnEndDrag(PointerEvent e)
    {
        bool wasDraggedOut = _isDraggedOut;
        _isDraggedOut = false;
        if (!wasDraggedOut) _onEndDrag.Invoke(e);
    }

    /// <remarks>A tile whose thing was pulled out hears of it, too, since the drag ends first: it must not stay pressed.</remarks>
    public void OnPointerUp(PointerEvent e)
    {
        bool wasDraggedOut = _isDraggedOut;
        _isDraggedOut = false;
        CancelHoldTimer();
        if (!wasDraggedOut) _onPointerUp.Invoke(e);
    }

    private void CancelHoldTimer()
    {
        _holdTimer?.Dispose();
        (_holdTimer, _holdPointerEventData) = (null, null);
    }

    // ---- What pulls ----

    private bool IsDraggedToZone(PointerEvent e) => _dragByZone && _dragZone != null && IsPointerInRect(_dragZone, e.PressCamera, e.Position);

    internal static bool IsPointerInRect(LayoutRect rect, Camera? camera, Vector2 point) => LayoutRect.ScreenToLocal(rect, point, camera, out var at) && rect.Rect.Contains(at);

    private bool IsDraggedByDistance(PointerEvent e) =>
        _dragByDistance && (e.Position - _dragStart) / (Object.InParents<Canvas>()?.PixelsPerUnit ?? 1) is var way && IsFarEnough(way.X, _dragDistance.X) && IsFarEnough(way.Y, _dragDistance.Y);

    private static bool IsFarEnough(float way, float wanted) => wanted == 0 || MathF.Abs(way) >= MathF.Abs(wanted) && way * wanted > 0;
}
