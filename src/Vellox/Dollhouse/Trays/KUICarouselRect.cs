using Kestry.UI;

namespace Kestry.Vellox.UI.Carousel;

/// <summary>A point of a tile, and the point of the tray where it is to lie: 0 is left or below, 1 right or above.</summary>
public readonly record struct ButtonPosition(float ViewportRatio, float ButtonPivot)
{
    public static readonly ButtonPosition Start = new(0, 0), Middle = new(0.5f, 0.5f);
}

/// <summary>
/// Scrolls a tray along one axis: round and round when it is long enough, to rest with a whole tile at its start, and by itself to where a tile is there.
/// </summary>
public sealed class KUICarouselRect : KUIScrollRect
{
    private const float SmoothTime = 0.5f, SnapSmoothTime = 0.12f;
    private const float Arrived = 0.5f;                        // units

    [Authored] private bool _isLooping = false;
    /// <summary>Positions at which a tile goes to the other end.</summary>
    [Authored] private float _minLoopThreshold = 0.05f, _maxLoopThreshold = 0.95f;
    [Authored] private bool _isSnapping = false;
    /// <summary>Below so many units a second a fling ends with the nearest tile at the start.</summary>
    [Authored] private float _snapVelocityThreshold = 200;

    private ScrollMovement _movement;
    private LayoutRect? _goal;                                 // the tile that is on its way to the start
    private bool _isSnapPending, _isAutoScrolling;
    private float _speed, _goalVelocity, _previousPosition;

    private int ScrollAxis => Horizontal ? 0 : 1;
    private float Position => NormalizedPosition[ScrollAxis];
    /// <summary>How far the content can travel.</summary>
    private float ScrollLength => ContentBounds.Size.XY()[ScrollAxis] - View.Size[ScrollAxis];
    /// <summary>Whole tiles that can be seen at a time.</summary>
    public int SeenTiles => Content!.ChildCount == 0 ? 0 : (int)((View.Size[ScrollAxis] + Spacing) / TileStep);
    private float TileStep => Spacing + ((LayoutRect)Content!.Child(0)).Size[ScrollAxis];
    private float Spacing => Content!.Object.Get<LineLayoutGroup>()?.Spacing ?? 0;

    protected override void OnWake() => _movement = Movement;

    protected override void OnDisabled()
    {
        (_isAutoScrolling, _isSnapPending, _goal) = (false, false, null);
        base.OnDisabled();
    }

    // ---- Where tiles lie ----

    /// <summary>The gap between a tile and the part of the tray that is seen; below 0 they overlap.</summary>
    public float GetViewportDistance(LayoutRect tile) => Math.Max(-DistanceTo(tile, new(0, 1)), DistanceTo(tile, new(1, 0)));

    /// <summary>From the point of the tray to that of the tile.</summary>
    private float DistanceTo(LayoutRect tile, ButtonPosition position)
    {
        var view = View.Rect;
        var at = View.ToLocal(tile.ToWorld(new(tile.Rect.Min + tile.Size * position.ButtonPivot, 0))).XY();
        return (at - view.Min - view.Size * position.ViewportRatio)[ScrollAxis];
    }

    /// <summary>At once.</summary>
    public void SnapToItem(LayoutRect tile, ButtonPosition position) => Scroll(DistanceTo(tile, position));

    private void Scroll(float way)
    {
        if (ScrollLength <= 0) return;
        _previousPosition = Position;
        SetNormalizedPosition(_previousPosition + way / ScrollLength, ScrollAxis);
        UpdateLooping();
    }

    // ---- Round and round ----

    /// <summary>Tiles that have left at one end come in again at the other, with a whole one to spare, so that no hole is ever seen.</summary>
    private void UpdateLooping()
    {
        float length = ScrollLength, at = Position;
        bool isBack = at < _previousPosition, hasTurned = false;
        float step = _isLooping && Content!.ChildCount > 0 ? TileStep / length : 0;
        bool isLooping = length > 0 && step > 0 && step <= _maxLoopThreshold - _minLoopThreshold;
        Movement = isLooping ? ScrollMovement.Unrestricted : _movement;
        while (isLooping && (isBack ? at <= _minLoopThreshold : at >= _maxLoopThreshold))
        {
            // Upwards is back to the first child in a column, and on to the last one in a row.
            if (isBack == Horizontal) Content!.Child(Content.ChildCount - 1).SiblingIndex = 0;
            else Content!.Child(0).SiblingIndex = Content.ChildCount - 1;
            at += isBack ? step : -step;
            hasTurned = true;
        }
        if (hasTurned)
        {
            var velocity = Velocity;
            SetNormalizedPosition(at, ScrollAxis);
            Velocity = velocity;                               // a fling runs on
            Layout.RebuildNow(Content!);
        }
        _previousPosition = Position;
    }

    // ---- Fingers ----

    public override void OnBeginDrag(PointerEvent e)
    {
        base.OnBeginDrag(e);
        (_isAutoScrolling, _isSnapPending, _goal) = (false, false, null);
    }

    public override void OnEndDrag(PointerEvent e)
    {
        base.OnEndDrag(e);
        _isSnapPending = _isSnapping;
    }

    // ---- By itself ----

    /// <summary>Forwards, until that tile is at the start.</summary>
    public void StartAutoScroll(LayoutRect to, float speed)
    {
        (_goal, _speed, _goalVelocity, _isAutoScrolling, _isSnapPending) = (to, speed, 0, true, false);
    }

    /// <summary>It stays where it is. False when it has not run.</summary>
    public bool KillAutoScroll()
    {
        if (!_isAutoScrolling) return false;
        _isAutoScrolling = false;
        _goal = null;
        return true;
    }

    protected override void LateUpdate()
    {
        base.LateUpdate();
        if (IsMissing(Content)) return;
        if (Position != _previousPosition) UpdateLooping();
        if (_isSnapPending && Math.Abs(Velocity[ScrollAxis]) < _snapVelocityThreshold) Snap();
        if (_goal is not null) Approach(_goal);
    }

    private void Snap()
    {
        _isSnapPending = false;
        float nearest = float.PositiveInfinity;
        for (int i = 0; i < Content!.ChildCount; i++)
        {
            if (Content.Child(i) is not LayoutRect { Object.ActiveSelf: true } tile || Math.Abs(DistanceTo(tile, ButtonPosition.Start)) is var away && away >= nearest) continue;
            (_goal, nearest) = (tile, away);
        }
        (_speed, _goalVelocity, Velocity) = (float.PositiveInfinity, -Velocity[ScrollAxis], Vector2.Zero);
    }

    private void Approach(LayoutRect goal)
    {
        float length = ScrollLength;
        if (IsMissing(goal) || length <= 0)
        {
            (_isAutoScrolling, _goal) = (false, null);
            return;
        }
        float way = DistanceTo(goal, ButtonPosition.Start);
        if (Movement != ScrollMovement.Unrestricted) way = Math.Clamp(way, -Position * length, (1 - Position) * length);        // the last tiles stay at the end
        else if (_isAutoScrolling && way < -Arrived) way += ContentBounds.Size.XY()[ScrollAxis] + Spacing;                      // once round
        if (Math.Abs(way) > Arrived)
        {
            Scroll(Maths.SmoothDamp(0, way, ref _goalVelocity, _isAutoScrolling ? SmoothTime : SnapSmoothTime, _speed, Clock.UnscaledDelta));
            return;
        }
        Scroll(way);
        (_isAutoScrolling, _goal) = (false, null);
    }
}
