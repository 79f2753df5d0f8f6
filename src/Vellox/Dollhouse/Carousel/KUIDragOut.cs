using Kestry.Timing;

namespace Kestry.Vellox.UI.Carousel;

/// <summary>Decides whether a press on a tile is a tap, scrolls the tray, or takes the item out of the tray.</summary>
/// <remarks>
/// An item is taken out if the player holds its tile long enough, drags far enough, or drags into <see cref="_dragZone"/>.
/// All other events are passed on to the tile and the tray.
/// </remarks>
public sealed class KUIDragOut : Component, IBeginDragHandler, IDragHandler, IEndDragHandler, IPointerDownHandler, IPointerUpHandler
{
    [Authored] private bool _dragByHolding = true;
    /// <summary>Seconds.</summary>
    [Authored] private float _holdTime = 1;
    [Authored] private bool _dragByDistance = true;
    /// <summary>Minimum drag to the right and up, in canvas units. Negative values mean left and down; 0 accepts any distance along that axis.</summary>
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

    // ---- Pointer events, in the order of a press ----

    public void OnPointerDown(PointerEvent e)
    {
        _isDraggedOut = false;
        if (_dragByHolding)
        {
            CancelHoldTimer();                              // another finger may already have started the timer on this tile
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
            _onEndDrag.Invoke(e);                           // stops the scrolling of the tray
        }
        else _onDrag.Invoke(e);
    }

    public void OnEndDrag(PointerEvent e)
    {
        bool wasDraggedOut = _isDraggedOut;
        _isDraggedOut = false;
        if (!wasDraggedOut) _onEndDrag.Invoke(e);
    }

    /// <summary>Releases the tile, unless <see cref="OnHoldTimeElapsed"/> has already released it.</summary>
    /// <remarks>After a drag, the tile is always released: <see cref="OnEndDrag"/> runs first and sets <see cref="_isDraggedOut"/> to false.</remarks>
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

    // ---- Conditions for dragging out ----

    private bool IsDraggedToZone(PointerEvent e) => _dragByZone && _dragZone != null && IsPointerInRect(_dragZone, e.PressCamera, e.Position);

    internal static bool IsPointerInRect(LayoutRect rect, Camera? camera, Vector2 point) => LayoutRect.ScreenToLocal(rect, point, camera, out var localPoint) && rect.Rect.Contains(localPoint);

    private bool IsDraggedByDistance(PointerEvent e) =>
        _dragByDistance && (e.Position - _dragStart) / (Object.InParents<Canvas>()?.PixelsPerUnit ?? 1) is var distance && IsFarEnough(distance.X, _dragDistance.X) && IsFarEnough(distance.Y, _dragDistance.Y);

    private static bool IsFarEnough(float distance, float minimum) => minimum == 0 || MathF.Abs(distance) >= MathF.Abs(minimum) && distance * minimum > 0;
}
