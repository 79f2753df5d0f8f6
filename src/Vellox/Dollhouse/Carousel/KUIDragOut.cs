using Kestry.Timing;

namespace Kestry.Vellox.UI.Carousel;

/// <summary>Decides whether a press on a tile is a tap, scrolls the tray, or takes the item out of the tray.</summary>
/// <remarks>
/// An item is taken out if the player holds its tile long enough, drags far enough, or drags into
/// <see cref="_dragZone"/>.
/// All other events are passed on to the tile and the tray.
/// </remarks>
public sealed class KUIDragOut : Component,
    IBeginDragHandler, IDragHandler, IEndDragHandler, IPointerDownHandler, IPointerUpHandler
{
    [Authored] private bool _dragByHolding = true;
    /// <summary>Seconds.</summary>
    [Authored] private float _holdTime = 1;
    [Authored] private bool _dragByDistance = true;
    /// <summary>Minimum drag to the right and up, in canvas units.</summary>
    /// <remarks>Negative values mean left and down; 0 accepts any distance along that axis.</remarks>
    [Authored] private Vector2 _dragDistance = new(0, 20);
    [Authored] private bool _dragByZone = false;
    [Authored] private LayoutRect? _dragZone = null;
    [Authored] private Listeners<KUIDragOut, PointerEvent> _onDraggedOut = new();
    [Authored] private Listeners<PointerEvent> _onPointerDown = new(), _onPointerUp = new(), _onBeginDrag = new(), _onDrag = new(), _onEndDrag = new();

    // Several fingers can touch a tile at the same time. These collections contain the pointer IDs of those that have
    // taken out an item, of those that scroll the tray, and of those that may still take one out by holding the tile.
    private readonly HashSet<int> _takers = [];
    private readonly Dictionary<int, (PointerEvent Event, Vector2 Start)> _drags = [];
    private readonly Dictionary<int, AutoTimer> _holdTimers = [];

    public Listeners<KUIDragOut, PointerEvent> OnDraggedOut => _onDraggedOut;
    public Listeners<PointerEvent> OnPointerDownPassThrough => _onPointerDown;
    public Listeners<PointerEvent> OnPointerUpPassThrough => _onPointerUp;
    public Listeners<PointerEvent> OnBeginDragPassThrough => _onBeginDrag;
    public Listeners<PointerEvent> OnDragPassThrough => _onDrag;
    public Listeners<PointerEvent> OnEndDragPassThrough => _onEndDrag;

    protected override void OnDisabled()
    {
        foreach (var timer in _holdTimers.Values) timer.Dispose();
        _holdTimers.Clear();
        // A disabled tile receives no end of the drag, and the tray would stay grabbed.
        foreach (var (drag, _) in _drags.Values) _onEndDrag.Invoke(drag);
        _drags.Clear();
    }

    // ---- Pointer events, in the order of a press ----

    public void OnPointerDown(PointerEvent e)
    {
        _takers.Remove(e.PointerId);
        // Otherwise, a finger that skips would take out a second item.
        Input.AllowSkips(e.PointerId, inTaps: true);
        if (_dragByHolding)
        {
            CancelHoldTimer(e);
            var timer = new AutoTimer(this, _holdTime);
            timer.Completed += _ => OnHoldTimeElapsed(e);
            _holdTimers[e.PointerId] = timer;
            timer.Start();
        }
        _onPointerDown.Invoke(e);
    }

    private void OnHoldTimeElapsed(PointerEvent press)
    {
        CancelHoldTimer(press);
        if (Input.IsLifted(press.PointerId)) return;
        // A hand only rests on the tray, so lifting it is no tap either.
        if (Input.FindTouch(press.PointerId) is { IsWholeHand: true }) press.EligibleForClick = false;
        else TakeOut(press);
    }

    public void OnBeginDrag(PointerEvent e)
    {
        CancelHoldTimer(e);
        if (_takers.Contains(e.PointerId)) return;
        var start = e.Position - e.Delta;
        if (IsDraggedOut(e, start)) TakeOut(e);
        else
        {
            _drags[e.PointerId] = (e, start);
            _onBeginDrag.Invoke(e);
        }
    }

    public void OnDrag(PointerEvent e)
    {
        if (!_drags.TryGetValue(e.PointerId, out var drag)) return;
        if (IsDraggedOut(e, drag.Start)) TakeOut(e);
        else _onDrag.Invoke(e);
    }

    public void OnEndDrag(PointerEvent e)
    {
        if (_drags.Remove(e.PointerId)) _onEndDrag.Invoke(e);
    }

    public void OnPointerUp(PointerEvent e)
    {
        CancelHoldTimer(e);
        if (!_takers.Remove(e.PointerId)) _onPointerUp.Invoke(e);
    }

    /// <summary>Takes out the item, and releases the tile: from now on, the finger holds the item.</summary>
    private void TakeOut(PointerEvent e)
    {
        _takers.Add(e.PointerId);
        e.EligibleForClick = false;                          // lifting the finger is no tap on the tile
        _onDraggedOut.Invoke(this, e);
        OnEndDrag(e);                                        // stops the scrolling of the tray
        _onPointerUp.Invoke(e);
    }

    private void CancelHoldTimer(PointerEvent e)
    {
        if (_holdTimers.Remove(e.PointerId, out var timer)) timer.Dispose();
    }

    // ---- Conditions for dragging out ----

    private bool IsDraggedOut(PointerEvent e, Vector2 start) => IsDraggedToZone(e) || IsDraggedByDistance(e, start);

    private bool IsDraggedToZone(PointerEvent e) =>
        _dragByZone && _dragZone != null && IsPointerInRect(_dragZone, e.PressCamera, e.Position);

    internal static bool IsPointerInRect(LayoutRect rect, Camera? camera, Vector2 point) =>
        LayoutRect.ScreenToLocal(rect, point, camera, out var localPoint) && rect.Rect.Contains(localPoint);

    private bool IsDraggedByDistance(PointerEvent e, Vector2 start)
    {
        if (!_dragByDistance) return false;
        var distance = (e.Position - start) / (Object.InParents<Canvas>()?.PixelsPerUnit ?? 1);
        return IsFarEnough(distance.X, _dragDistance.X) && IsFarEnough(distance.Y, _dragDistance.Y);
    }

    private static bool IsFarEnough(float distance, float minimum) =>
        minimum == 0 || MathF.Abs(distance) >= MathF.Abs(minimum) && distance * minimum > 0;
}
