using Kestry.Cameras;
using Kestry.Core;
using Kestry.Hardware;
using Kestry.Patterns.Observer;
using Kestry.TouchInput;
using Kestry.UI.Scrollers;

namespace Kestry.UI.Components;

/// <summary>
/// A window, given by the component's own box collider, in which longer content scrolls vertically or horizontally.
/// </summary>
/// <remarks>
/// The content never leaves a gap at its beginning or end, and is clipped at the edges of the window.
/// </remarks>
public class ScrollableView : Subject, ITouchable
{
    private const float MinChangeSquared = 1e-10f;

    private static readonly object s_began = TouchPhase.Began, s_moved = TouchPhase.Moved, s_ended = TouchPhase.Ended;

    /// <summary>The content. Its collider determines how long it is.</summary>
    [Authored] public SceneObject? ScrollingObject;
    /// <summary>Buttons that are cancelled when the content starts to scroll.</summary>
    [Authored] public List<UIButton> ButtonsToCancelOnMove = [];
    [Authored] public TouchPriority TouchPriority = TouchPriority.Interface6;
    [Authored] public bool IsVertical = true;
    /// <summary>
    /// Whether the box collider, which defines the visible area, is reduced to the part of it that is on the screen.
    /// </summary>
    [Authored] public bool IsClipBoxToScreen;
    /// <summary>Marks the centre of the screen for <see cref="IsClipBoxToScreen"/>.</summary>
    /// <remarks>If null, this is the origin of the scene.</remarks>
    [Authored] public Transform? ParentRoot;
    [Authored] public bool HandleMultiTouches = true;
    [Authored] public string VerticalClipShader = "Kestry Studios/Clip Height Alpha";
    [Authored] public string HorizontalClipShader = "Kestry Studios/Clip Width Alpha";
    [Authored] public string VerticalTextClipShader = "Kestry Studios/Clipped Height 3D Text Shader";
    [Authored] public string HoriontalTextClipShader = "Kestry Studios/Clipped Width 3D Text Shader";

    private BoxCollider? _boxCollider;
    private Collider? _content;
    private Vector3 _scrollingObjectHalfSize, _scrollingObjectBoundCenter, _lastPosition;
    // How much was cut off the beginning and the end of the box collider, and the value of ScreenEdge at that time.
    private float _clippedBefore, _clippedAfter, _clippedAt;
    private readonly Fling _fling = new();
    private int? _touchId;

    public TouchableComponent? TouchableComponent { get; private set; }

    private ScrollAxis Axis => new(IsVertical);
    private float ScreenEdge => IsVertical ? ScreenUtility.HalfScreenHeight : ScreenUtility.HalfScreenWidth;

    // ---- Lifecycle ----

    protected override void OnStart()
    {
        TouchableComponent = new TouchableComponent(this, swallowsTouches: false);
        TouchableComponent.TouchHandler.HandleMultipleTouch = HandleMultiTouches;
        TouchableComponent.RegisterTouchComponent(TouchPriority);
        CameraManager.OnOrthograpicCameraSizeChanged += RefitToScreen;
        _boxCollider = Get<BoxCollider>();
        Refresh();
        SnapTopOrLeft();
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        CameraManager.OnOrthograpicCameraSizeChanged -= RefitToScreen;
        TouchableComponent?.UnregisterTouchComponent();
        TouchableComponent = null;
    }

    protected override void Update()
    {
        if (_fling.IsGliding) MoveWithDelta(_fling.Glide());
        var content = _content;
        var size = _scrollingObjectHalfSize;
        var center = _scrollingObjectBoundCenter;
        Measure();
        bool isSameContent = content == _content
            && IsSame(size, _scrollingObjectHalfSize)
            && IsSame(center, _scrollingObjectBoundCenter);
        if (!isSameContent || !IsSame(_lastPosition, Transform.Position)) Refit();

        static bool IsSame(Vector3 before, Vector3 now) => Vector3.DistanceSquared(before, now) < MinChangeSquared;
    }

    /// <summary>Adapts the visible area to the screen.</summary>
    /// <remarks>Called after each change of the camera size, and also when a view opens.</remarks>
    private void RefitToScreen()
    {
        // Not needed while the edge of the screen stays at the same position in the scene.
        if (IsClipBoxToScreen && _clippedAt != ScreenEdge) Refit();
    }

    private void Refit()
    {
        Refresh();
        MoveWithDelta(0);
    }

    public virtual void Refresh()
    {
        _lastPosition = Transform.Position;
        if (_boxCollider == null) return;
        UpdateBoundingBox();
        if (ScrollingObject == null) return;
        UpdateClipingShader(
            ScrollingObject.Transform,
            GetScrollViewTopOrLeft(),
            GetScrollViewBottomOrRight(),
            Shader.Find(IsVertical ? VerticalClipShader : HorizontalClipShader),
            Shader.Find(IsVertical ? VerticalTextClipShader : HoriontalTextClipShader));
    }

    public virtual void UpdateBoundingBox()
    {
        if (IsClipBoxToScreen) ClipBoxToScreen();
        Measure();
    }

    private void Measure()
    {
        if (ScrollingObject == null) return;
        if (_content == null || _content.Object != ScrollingObject) _content = ScrollingObject.Get<Collider>();
        if (_content == null) return;
        var bounds = _content.Bounds;
        _scrollingObjectHalfSize = bounds.Extents;
        _scrollingObjectBoundCenter = bounds.Center - ScrollingObject.Transform.VisualPosition;
    }

    /// <summary>Reduces the box collider to the part that is on the screen.</summary>
    /// <remarks>If a part that was cut off is on the screen again, adds it again.</remarks>
    protected virtual void ClipBoxToScreen()
    {
        float edge = _clippedAt = ScreenEdge;
        if (_boxCollider == null || edge == 0) return;
        var axis = Axis;
        float half = axis.LengthOf(_boxCollider.Size) / 2;
        var root = ParentRoot == null ? Vector3.Zero : ParentRoot.Position;
        float position = axis.Along(Transform.Position - root);
        float center = position + axis.Along(_boxCollider.Center);
        float end = center - half - _clippedAfter;
        float beginning = center + half + _clippedBefore;
        float visibleEnd = Math.Clamp(-edge, end, beginning);
        float visibleBeginning = Math.Clamp(edge, end, beginning);
        _clippedAfter = visibleEnd - end;
        _clippedBefore = beginning - visibleBeginning;
        _boxCollider.Size = axis.Resize(_boxCollider.Size, visibleBeginning - visibleEnd);
        _boxCollider.Center = axis.MoveTo(_boxCollider.Center, (visibleBeginning + visibleEnd) / 2 - position);
    }

    public virtual void UpdateClipingShader(
        Transform parent,
        float clipPosTopOrLeft,
        float clipPosBottomOrRight,
        Shader? clipShader,
        Shader? clipTextShader)
    {
        if (parent.Object.Get<Renderer>() is { Material: { } material } renderer)
        {
            if ((renderer is TextMesh && clipTextShader is not null ? clipTextShader : clipShader) is { } shader)
                material.Shader = shader;
            material.Set("_PositionTop", clipPosTopOrLeft);
            material.Set("_PositionBottom", clipPosBottomOrRight);
        }
        foreach (var child in parent.Children)
            UpdateClipingShader(child, clipPosTopOrLeft, clipPosBottomOrRight, clipShader, clipTextShader);
    }

    // ---- Edges of the window and its content, in world coordinates ----

    public float GetScrollViewTopOrLeft() => WindowEdge(1) * Axis.Sign;
    public float GetScrollViewBottomOrRight() => WindowEdge(-1) * Axis.Sign;
    public float GetScrollingObjectTopOrLeft() => ContentEdge(1) * Axis.Sign;
    public float GetScrollingObjectBottomOrRight() => ContentEdge(-1) * Axis.Sign;

    /// <param name="side">1 for the beginning, which is the top or left edge; -1 for the end.</param>
    private float WindowEdge(int side)
    {
        if (_boxCollider == null) return 0;
        var bounds = _boxCollider.Bounds;
        return Axis.Along(bounds.Center) + side * Axis.LengthOf(bounds.Extents);
    }

    private float ContentEdge(int side)
    {
        if (ScrollingObject == null) return 0;
        var center = ScrollingObject.Transform.Position + _scrollingObjectBoundCenter;
        return Axis.Along(center) + side * Axis.LengthOf(_scrollingObjectHalfSize);
    }

    public void SnapTopOrLeft() => Snap(1);
    public void SnapBottomOrRight() => Snap(-1);

    private void Snap(int side)
    {
        if (_boxCollider == null || ScrollingObject == null) return;
        var content = ScrollingObject.Transform;
        float along = Axis.Along(content.Position) + WindowEdge(side) - ContentEdge(side);
        content.Position = Axis.MoveTo(Transform.Position, along) with { Z = content.Position.Z };
        _fling.Stop();
    }

    public void MoveWithDelta(float delta)
    {
        if (ScrollingObject == null) return;
        var content = ScrollingObject.Transform;
        content.Position = Axis.MoveTo(content.Position, Axis.Along(content.Position) + delta * Axis.Sign);
        if (ContentEdge(-1) > WindowEdge(-1)) SnapBottomOrRight();
        // Checked last, so that content shorter than the window stays at the beginning.
        if (ContentEdge(1) < WindowEdge(1)) SnapTopOrLeft();
        NotifyObservers(s_moved);
    }

    // ---- Touches ----

    public virtual bool OnTouchBegan(TouchEvent touch)
    {
        if (_touchId is not null) return false;              // only one touch can scroll at a time
        _fling.Begin(GetPositionAlong(touch));
        NotifyObservers(s_began);
        if (_boxCollider == null) return false;
        bool fits = Axis.LengthOf(_scrollingObjectHalfSize) <= Axis.LengthOf(_boxCollider.Bounds.Extents);
        if (fits) return false;
        _touchId = touch.FingerId;
        return true;
    }

    public virtual void OnTouchMoved(TouchEvent touch)
    {
        bool wasDragging = _fling.IsDragging;
        float delta = _fling.Follow(GetPositionAlong(touch), TouchableComponent!.TouchHandler);
        if (wasDragging) MoveWithDelta(delta);
        else if (_fling.IsDragging)
            foreach (var button in ButtonsToCancelOnMove)
                if (button != null && button.IsEnabled) button.CancelButton();
    }

    public virtual void OnTouchEnded(TouchEvent touch)
    {
        _touchId = null;
        _fling.End();
        NotifyObservers(s_ended);
    }

    private float GetPositionAlong(TouchEvent touch) => IsVertical ? touch.Position.Y : touch.Position.X;

    /// <remarks>Not used by this app.</remarks>
    public static bool IsRunning4XResolution() =>
        CoreServices.Get<IHardwareService>()?.GetDevice<IDisplay>(0) is { DensityScale: >= 3 };
}
