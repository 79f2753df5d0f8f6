using Kestry.UI;

namespace Kestry.Vellox.UI.Carousel;

/// <summary>Aligns a point of a tile with a point of the tray.</summary>
/// <remarks>For both, 0 is the left or bottom edge, and 1 the right or top edge.</remarks>
public readonly record struct ButtonPosition(float ViewportRatio, float ButtonPivot)
{
    public static readonly ButtonPosition Start = new(0, 0), Middle = new(0.5f, 0.5f);
}

/// <summary>Scrolls a tray along one axis, by touch or automatically to a certain tile.</summary>
/// <remarks>Depending on the settings, a long tray loops, and a tile snaps into place when scrolling ends.</remarks>
public sealed class KUICarouselRect : KUIScrollRect
{
    private const float SmoothTime = 0.5f;
    // In units; a tile that is closer to its target than this has arrived.
    private const float ArrivalDistance = 0.5f;

    [Authored] private bool _isLooping = false;
    /// <summary>Normalized scroll positions at which a tile is moved to the other end of a looping tray.</summary>
    [Authored] private float _minLoopThreshold = 0.05f, _maxLoopThreshold = 0.95f;
    [Authored] private bool _isSnapping = false;
    /// <summary>
    /// When a fling has slowed down to this speed, in units per second, the nearest tile snaps into place.
    /// </summary>
    [Authored] private float _snapVelocityThreshold = 200;
    /// <summary>
    /// How fast a tile snaps into place: its speed per second is the remaining distance multiplied by this number.
    /// </summary>
    [Authored] private float _snapLerpSpeed = 10;
    /// <summary>
    /// How tiles are aligned with the tray: a tile that snaps into place, and the first and the last tile of the
    /// automatic scroll.
    /// </summary>
    /// <remarks>
    /// X and Y are not coordinates: X is the <see cref="ButtonPosition.ViewportRatio"/>, and Y is the
    /// <see cref="ButtonPosition.ButtonPivot"/>.
    /// </remarks>
    [Authored] private Vector2 _snapToButtonPosition = new(0.5f), _autoScrollStartButtonPosition = new(0.5f), _autoScrollEndButtonPosition = new(0.5f);
    /// <summary>
    /// Defaults for the automatic scroll: the speed in UI units per second, and the indices of the first and the last
    /// tile.
    /// </summary>
    [Authored] private float _autoScrollSpeed = 1000;
    [Authored] private int _startIndex = 0, _endIndex = 1;

    private ScrollMovement _defaultMovement;
    private LayoutRect? _targetTile;                                 // the tile that is being scrolled to
    private LayoutRect? _autoScrollTarget;                        // the tile that StartAutoScroll will scroll to
    private ButtonPosition _targetPosition;
    private bool _isSnapPending;
    private bool _hasScrollPosition;                                    // false while all tiles fit into the view
    private float _speed, _scrollVelocity, _previousPosition;

    /// <summary>Raised when the automatic scroll has reached its target, or has been stopped by a touch.</summary>
    public event Action? OnAutoScrollCompleted;

    public bool IsAutoScrolling { get; private set; }

    private int ScrollAxis => Horizontal ? 0 : 1;
    private float Position => NormalizedPosition[ScrollAxis];
    /// <summary>The distance by which the content can be scrolled.</summary>
    private float ScrollLength => ContentBounds.Size.XY()[ScrollAxis] - View.Size[ScrollAxis];
    /// <summary>The number of whole tiles that fit into the view.</summary>
    public int VisibleTiles => Content!.ChildCount == 0 ? 0 : (int)((View.Size[ScrollAxis] + Spacing) / GetStep(0));
    private float Spacing => Line?.Spacing ?? 0;
    private LineLayoutGroup? Line => Content!.Object.Get<LineLayoutGroup>();
    /// <summary>True if the normalized scroll position is 0 at the first tile, and false if it is 1 there.</summary>
    /// <remarks>
    /// A row normally begins at position 0, its left end. A column normally begins at position 1, its top.
    /// </remarks>
    private bool IsFirstAtZero => Horizontal != (Line?.ReverseArrangement == true);
    /// <summary>The distance from a tile to the next one.</summary>
    private float GetStep(int child) => GetSize(child) is > 0 and var size ? size + Spacing : 0;
    private float GetSize(int child) =>
        Content!.Child(child) is LayoutRect { Object.ActiveSelf: true } tile ? tile.Size[ScrollAxis] : 0;

    /// <summary>True if the tray may loop and is long enough for that.</summary>
    /// <remarks>
    /// A looping tray moves tiles from one end to the other. It has to be so long that the player does not see this,
    /// even if the longest tile is moved.
    /// </remarks>
    private bool CanLoop
    {
        get
        {
            if (!_isLooping || ScrollLength is var length && length <= 0) return false;
            float longest = 0;
            for (int i = 0; i < Content!.ChildCount; i++) longest = Math.Max(longest, GetSize(i));
            return longest > 0 && (longest + Spacing) / length <= _maxLoopThreshold - _minLoopThreshold;
        }
    }

    public void SetSpacing(float value)
    {
        if (!IsMissing(Content) && Line is { } line) line.Spacing = value;
    }

    protected override void OnWake() => _defaultMovement = Movement;

    protected override void OnDisabled()
    {
        (IsAutoScrolling, _isSnapPending, _targetTile) = (false, false, null);
        base.OnDisabled();
    }

    // ---- Tile positions ----

    /// <summary>Returns the distance between a tile and the visible part of the tray.</summary>
    /// <remarks>Negative if they overlap.</remarks>
    public float GetViewportDistance(LayoutRect tile) =>
        Math.Max(-DistanceTo(tile, new(0, 1)), DistanceTo(tile, new(1, 0)));

    /// <summary>
    /// Returns the distance by which the tray has to be scrolled to align the tile as <paramref name="position"/>
    /// describes.
    /// </summary>
    private float DistanceTo(LayoutRect tile, ButtonPosition position)
    {
        var view = View.Rect;
        var tilePoint = View.ToLocal(tile.ToWorld(new(tile.Rect.Min + tile.Size * position.ButtonPivot, 0))).XY();
        return (tilePoint - view.Min - view.Size * position.ViewportRatio)[ScrollAxis];
    }

    /// <summary>
    /// Scrolls without animation, so that the tile is aligned as <paramref name="position"/> describes.
    /// </summary>
    public void SnapToItem(LayoutRect tile, ButtonPosition position) => Scroll(DistanceTo(tile, position));

    private void Scroll(float distance)
    {
        if (ScrollLength <= 0) return;
        _hasScrollPosition = true;
        _previousPosition = Position;
        SetNormalizedPosition(_previousPosition + LimitDistance(distance) / ScrollLength, ScrollAxis);
        UpdateLooping();
    }

    /// <summary>
    /// Limits a scroll distance, so that no empty space appears before the first tile or after the last one. Looping
    /// trays have no limit.
    /// </summary>
    private float LimitDistance(float distance)
    {
        if (CanLoop) return distance;
        float min = Math.Min(0, -Position * ScrollLength);
        float max = Math.Max(0, (1 - Position) * ScrollLength);
        return Math.Clamp(distance, min, max);
    }

    // ---- Looping ----

    /// <summary>
    /// Makes a looping tray endless. Before one end of the tray comes into view, tiles are moved there from the other
    /// end, so that the player never sees a gap.
    /// </summary>
    private void UpdateLooping()
    {
        float length = ScrollLength, position = Position;
        bool isBackward = position < _previousPosition, canLoop = CanLoop, hasMovedTiles = false;
        Movement = canLoop ? ScrollMovement.Unrestricted : _defaultMovement;
        while (canLoop && (isBackward ? position <= _minLoopThreshold : position >= _maxLoopThreshold))
        {
            int last = Content!.ChildCount - 1;
            var (from, to) = isBackward == IsFirstAtZero ? (last, 0) : (0, last);
            float step = GetStep(from) / length;
            Content.Child(from).SiblingIndex = to;
            position += isBackward ? step : -step;
            hasMovedTiles = true;
        }
        if (hasMovedTiles)
        {
            var velocity = Velocity;
            SetNormalizedPosition(position, ScrollAxis);
            // Otherwise, the tray would stop if it was still moving after a swipe.
            Velocity = velocity;
            Layout.RebuildNow(Content!);
        }
        _previousPosition = Position;
    }

    // ---- Input ----

    public override void OnScroll(PointerEvent e)
    {
        // Lets a looping tray scroll beyond its end; otherwise, its first scroll would stop there.
        if (!IsMissing(Content)) UpdateLooping();
        base.OnScroll(e);
    }

    /// <summary>Stops the automatic scroll when a finger touches the tray anywhere.</summary>
    public override void OnInitializePotentialDrag(PointerEvent e)
    {
        base.OnInitializePotentialDrag(e);
        KillAutoScroll(complete: true);
    }

    public override void OnBeginDrag(PointerEvent e)
    {
        if (!IsMissing(Content)) UpdateLooping();
        base.OnBeginDrag(e);
        (_isSnapPending, _targetTile) = (false, null);
    }

    public override void OnEndDrag(PointerEvent e)
    {
        base.OnEndDrag(e);
        _isSnapPending = _isSnapping;
    }

    // ---- Automatic scrolling ----

    public void InitializeAutoScroll() => InitializeAutoScroll(_startIndex, _endIndex, _autoScrollSpeed);

    /// <summary>
    /// Shows the start tile without animation, and prepares the automatic scroll from there to the end tile.
    /// </summary>
    /// <param name="scrollSpeed">In units per second. Negative to scroll backwards.</param>
    public void InitializeAutoScroll(int startIndex, int endIndex, float scrollSpeed)
    {
        if (IsMissing(Content)) return;
        int last = Content.ChildCount - 1;
        if (last < 0)
        {
            Log.Error("ScrollRect content has no children.");
            return;
        }
        var start = (LayoutRect)Content.Child(Math.Clamp(startIndex, 0, last));
        var end = (LayoutRect)Content.Child(Math.Clamp(endIndex, 0, last));
        SnapToItem(start, PositionOf(_autoScrollStartButtonPosition));
        _targetTile = null;
        _targetPosition = PositionOf(_autoScrollEndButtonPosition);
        _speed = scrollSpeed;
        IsAutoScrolling = false;
        _isSnapPending = false;
        _autoScrollTarget = end;
    }

    public void SetAutoScrollStartButtonPosition(float viewportRatio) =>
        _autoScrollStartButtonPosition.X = viewportRatio;

    public void StartAutoScroll()
    {
        if (_autoScrollTarget is null) return;
        (_targetTile, _autoScrollTarget, _scrollVelocity, IsAutoScrolling) = (_autoScrollTarget, null, 0, true);
    }

    /// <summary>Stops the automatic scroll at its current position.</summary>
    /// <param name="complete">True to raise <see cref="OnAutoScrollCompleted"/>.</param>
    public void KillAutoScroll(bool complete)
    {
        if (!IsAutoScrolling) return;
        (IsAutoScrolling, _targetTile) = (false, null);
        if (complete) Guard.Raise(OnAutoScrollCompleted);
    }

    protected override void LateUpdate()
    {
        if (!IsMissing(Content)) ShowFirstTile();
        base.LateUpdate();
        if (IsMissing(Content)) return;
        if (Position != _previousPosition) UpdateLooping();
        bool canSnap = !IsAutoScrolling && _autoScrollTarget is null;
        if (_isSnapPending && canSnap && Math.Abs(Velocity[ScrollAxis]) < _snapVelocityThreshold) Snap();
        if (_targetTile is not null) Approach(_targetTile);
    }

    /// <summary>Scrolls to the first tile as soon as the tray has more tiles than fit into the view.</summary>
    /// <remarks>
    /// A tray that has grown longer than the view could otherwise begin in the middle, depending on its previous
    /// position and on the direction of its growth.
    /// </remarks>
    private void ShowFirstTile()
    {
        bool isLong = ScrollLength > 0;
        if (isLong && !_hasScrollPosition)
        {
            SetNormalizedPosition(IsFirstAtZero ? 0 : 1, ScrollAxis);
            (Velocity, _previousPosition) = (Vector2.Zero, Position);
            if (_isSnapping) SnapToItem((LayoutRect)Content!.Child(0), PositionOf(_snapToButtonPosition));
        }
        _hasScrollPosition = isLong;
    }

    private static ButtonPosition PositionOf(Vector2 authored) => new(authored.X, authored.Y);

    private void Snap()
    {
        _isSnapPending = false;
        _targetPosition = PositionOf(_snapToButtonPosition);
        float nearest = float.PositiveInfinity;
        for (int i = 0; i < Content!.ChildCount; i++)
        {
            if (Content.Child(i) is not LayoutRect { Object.ActiveSelf: true } tile) continue;
            float distance = Math.Abs(DistanceTo(tile, _targetPosition));
            if (distance >= nearest) continue;
            _targetTile = tile;
            nearest = distance;
        }
        Velocity = Vector2.Zero;
    }

    private void Approach(LayoutRect tile)
    {
        float length = ScrollLength;
        if (IsMissing(tile) || length <= 0)
        {
            StopScrolling();
            return;
        }
        float distance = LimitDistance(DistanceTo(tile, _targetPosition));
        // The automatic scroll never reverses. To reach a tile in the opposite direction, a looping tray scrolls a full
        // round. Other trays do not scroll.
        if (IsAutoScrolling && Math.Abs(distance) > ArrivalDistance && distance * _speed < 0)
            distance = CanLoop ? distance + Math.Sign(_speed) * (ContentBounds.Size.XY()[ScrollAxis] + Spacing) : 0;
        if (Math.Abs(distance) > ArrivalDistance)
        {
            float step = IsAutoScrolling
                ? Maths.SmoothDamp(0, distance, ref _scrollVelocity, SmoothTime, Math.Abs(_speed), Clock.UnscaledDelta)
                : distance * Math.Clamp(_snapLerpSpeed * Clock.UnscaledDelta, 0, 1);
            Scroll(step);
            return;
        }
        Scroll(distance);
        StopScrolling();
    }

    private void StopScrolling()
    {
        _targetTile = null;
        KillAutoScroll(complete: true);
    }
}
