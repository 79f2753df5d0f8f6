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
    private const float SmoothTime = 0.5f;
    private const float Arrived = 0.5f;                        // units

    [Authored] private bool _isLooping = false;
    /// <summary>Positions at which a tile goes to the other end.</summary>
    [Authored] private float _minLoopThreshold = 0.05f, _maxLoopThreshold = 0.95f;
    [Authored] private bool _isSnapping = false;
    /// <summary>Below so many units a second a fling ends with the nearest tile in its place.</summary>
    [Authored] private float _snapVelocityThreshold = 200;
    /// <summary>Which part of what is left of its way it goes in a second.</summary>
    [Authored] private float _snapLerpSpeed = 10;
    /// <summary>Where in the tray, and with which point of it, a tile comes to rest: as <see cref="ButtonPosition"/> counts.</summary>
    [Authored] private Vector2 _snapToButtonPosition = new(0.5f), _autoScrollStartButtonPosition = new(0.5f), _autoScrollEndButtonPosition = new(0.5f);
    /// <summary>The way of a tray that runs along by itself, when nobody says another one.</summary>
    [Authored] private float _autoScrollSpeed = 1000;
    [Authored] private int _startIndex = 0, _endIndex = 1;

    private ScrollMovement _movement;
    private LayoutRect? _goal;                                 // the tile that is on its way
    private LayoutRect? _autoScrollEnd;                        // the one that is to come next
    private ButtonPosition _goalPosition;
    private bool _isSnapPending;
    private bool _hasPlace;                                    // false while all that lies in it is seen
    private float _speed, _goalVelocity, _previousPosition;

    /// <summary>It has arrived, or somebody has ended it.</summary>
    public event Action? OnAutoScrollCompleted;

    public bool IsAutoScrolling { get; private set; }

    private int ScrollAxis => Horizontal ? 0 : 1;
    private float Position => NormalizedPosition[ScrollAxis];
    /// <summary>How far the content can travel.</summary>
    private float ScrollLength => ContentBounds.Size.XY()[ScrollAxis] - View.Size[ScrollAxis];
    /// <summary>Whole tiles that can be seen at a time.</summary>
    public int VisibleTiles => Content!.ChildCount == 0 ? 0 : (int)((View.Size[ScrollAxis] + Spacing) / StepOf(0));
    private float Spacing => Line?.Spacing ?? 0;
    private LineLayoutGroup? Line => Content!.Object.Get<LineLayoutGroup>();
    /// <summary>The first child lies at position 0: a row begins at the left, and a column at the top.</summary>
    private bool BeginsWithFirst => Horizontal != (Line?.ReverseArrangement == true);
    /// <summary>The way from a tile to the next one.</summary>
    private float StepOf(int child) => SizeOf(child) is > 0 and var size ? size + Spacing : 0;
    private float SizeOf(int child) => Content!.Child(child) is LayoutRect { Object.ActiveSelf: true } tile ? tile.Size[ScrollAxis] : 0;

    /// <summary>It is longer than the view by enough for its longest tile to go to the other end.</summary>
    private bool IsTurning
    {
        get
        {
            if (!_isLooping || ScrollLength is var length && length <= 0) return false;
            float longest = 0;
            for (int i = 0; i < Content!.ChildCount; i++) longest = Math.Max(longest, SizeOf(i));
            return longest > 0 && (longest + Spacing) / length <= _maxLoopThreshold - _minLoopThreshold;
        }
    }

    /// <summary>Between tiles.</summary>
    public void SetSpacing(float value)
    {
        if (!IsMissing(Content) && Line is { } line) line.Spacing = value;
    }

    protected override void OnWake() => _movement = Movement;

    protected override void OnDisabled()
    {
        (IsAutoScrolling, _isSnapPending, _goal) = (false, false, null);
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
        _hasPlace = true;
        _previousPosition = Position;
        SetNormalizedPosition(_previousPosition + Possible(way) / ScrollLength, ScrollAxis);
        UpdateLooping();
    }

    /// <summary>What doesn't go round ends with its last tile at the edge, and shows nothing beyond.</summary>
    private float Possible(float way) => IsTurning ? way : Math.Clamp(way, Math.Min(0, -Position * ScrollLength), Math.Max(0, (1 - Position) * ScrollLength));

    // ---- Round and round ----

    /// <summary>Tiles that have left at one end come in again at the other, with a whole one to spare, so that no hole is ever seen.</summary>
    private void UpdateLooping()
    {
        float length = ScrollLength, at = Position;
        bool isBack = at < _previousPosition, isTurning = IsTurning, hasTurned = false;
        Movement = isTurning ? ScrollMovement.Unrestricted : _movement;
        while (isTurning && (isBack ? at <= _minLoopThreshold : at >= _maxLoopThreshold))
        {
            int last = Content!.ChildCount - 1;
            var (from, to) = isBack == BeginsWithFirst ? (last, 0) : (0, last);
            float step = StepOf(from) / length;
            Content.Child(from).SiblingIndex = to;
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

    // ---- Fingers and wheel ----

    public override void OnScroll(PointerEvent e)
    {
        if (!IsMissing(Content)) UpdateLooping();              // what goes round doesn't resist the first turn either
        base.OnScroll(e);
    }

    /// <summary>It stops under the finger, wherever that comes down.</summary>
    public override void OnInitializePotentialDrag(PointerEvent e)
    {
        base.OnInitializePotentialDrag(e);
        KillAutoScroll(complete: true);
    }

    public override void OnBeginDrag(PointerEvent e)
    {
        if (!IsMissing(Content)) UpdateLooping();
        base.OnBeginDrag(e);
        (_isSnapPending, _goal) = (false, null);
    }

    public override void OnEndDrag(PointerEvent e)
    {
        base.OnEndDrag(e);
        _isSnapPending = _isSnapping;
    }

    // ---- By itself ----

    public void InitializeAutoScroll() => InitializeAutoScroll(_startIndex, _endIndex, _autoScrollSpeed);

    /// <summary>Puts a tile into its place at once, for a way from there to another one.</summary>
    /// <param name="scrollSpeed">Units a second; below 0 backwards.</param>
    public void InitializeAutoScroll(int startIndex, int endIndex, float scrollSpeed)
    {
        if (IsMissing(Content)) return;
        int last = Content.ChildCount - 1;
        if (last < 0)
        {
            Log.Error("ScrollRect content has no children.");
            return;
        }
        var (start, end) = ((LayoutRect)Content.Child(Math.Clamp(startIndex, 0, last)), (LayoutRect)Content.Child(Math.Clamp(endIndex, 0, last)));
        SnapToItem(start, PositionOf(_autoScrollStartButtonPosition));
        (_goal, _goalPosition, _speed, IsAutoScrolling, _isSnapPending) = (null, PositionOf(_autoScrollEndButtonPosition), scrollSpeed, false, false);
        _autoScrollEnd = end;
    }

    public void SetAutoScrollStartButtonPosition(float viewportRatio) => _autoScrollStartButtonPosition.X = viewportRatio;

    public void StartAutoScroll()
    {
        if (_autoScrollEnd is null) return;
        (_goal, _autoScrollEnd, _goalVelocity, IsAutoScrolling) = (_autoScrollEnd, null, 0, true);
    }

    /// <summary>It stays where it is.</summary>
    public void KillAutoScroll(bool complete)
    {
        if (!IsAutoScrolling) return;
        (IsAutoScrolling, _goal) = (false, null);
        if (complete) Guard.Raise(OnAutoScrollCompleted);
    }

    protected override void LateUpdate()
    {
        if (!IsMissing(Content)) BeginWithFirst();
        base.LateUpdate();
        if (IsMissing(Content)) return;
        if (Position != _previousPosition) UpdateLooping();
        if (_isSnapPending && Math.Abs(Velocity[ScrollAxis]) < _snapVelocityThreshold) Snap();
        if (_goal is not null) Approach(_goal);
    }

    /// <summary>Content may grow from any of its edges, and is still drawn to the end at which it lay while all of it was seen.</summary>
    private void BeginWithFirst()
    {
        bool isLong = ScrollLength > 0;
        if (isLong && !_hasPlace)
        {
            SetNormalizedPosition(BeginsWithFirst ? 0 : 1, ScrollAxis);
            (Velocity, _previousPosition) = (Vector2.Zero, Position);
            if (_isSnapping) SnapToItem((LayoutRect)Content!.Child(0), PositionOf(_snapToButtonPosition));
        }
        _hasPlace = isLong;
    }

    private static ButtonPosition PositionOf(Vector2 authored) => new(authored.X, authored.Y);

    private void Snap()
    {
        _isSnapPending = false;
        _goalPosition = PositionOf(_snapToButtonPosition);
        float nearest = float.PositiveInfinity;
        for (int i = 0; i < Content!.ChildCount; i++)
        {
            if (Content.Child(i) is not LayoutRect { Object.ActiveSelf: true } tile || Math.Abs(DistanceTo(tile, _goalPosition)) is var away && away >= nearest) continue;
            (_goal, nearest) = (tile, away);
        }
        Velocity = Vector2.Zero;
    }

    private void Approach(LayoutRect goal)
    {
        float length = ScrollLength;
        if (IsMissing(goal) || length <= 0)
        {
            Arrive();
            return;
        }
        float way = Possible(DistanceTo(goal, _goalPosition));
        if (IsAutoScrolling && Math.Abs(way) > Arrived && way * _speed < 0) way = IsTurning ? way + Math.Sign(_speed) * (ContentBounds.Size.XY()[ScrollAxis] + Spacing) : 0;          // once round, or not at all
        if (Math.Abs(way) > Arrived)
        {
            Scroll(IsAutoScrolling ? Maths.SmoothDamp(0, way, ref _goalVelocity, SmoothTime, Math.Abs(_speed), Clock.UnscaledDelta) : way * Math.Clamp(_snapLerpSpeed * Clock.UnscaledDelta, 0, 1));
            return;
        }
        Scroll(way);
        Arrive();
    }

    private void Arrive()
    {
        _goal = null;
        KillAutoScroll(complete: true);
    }
}
