namespace Kestry.UI;

/// <summary>Scrolls a list so that the selected button is visible.</summary>
public class KUIAutoScroller : Component
{
    private const int BottomLeftCornerIndex = 0;
    private const float ScrollerHeightScaler = 0.75f;

    [Authored] private Ease _easeType = Ease.OutQuad;
    /// <summary>
    /// The list also scrolls if the button is closer than <c>_edgePadding</c> to an edge of the screen, in world units.
    /// </summary>
    [Authored] private float _animationDuration = 0.5f, _edgePadding = 100;

    private readonly Vector3[] _scrollerWorldCorners = new Vector3[4];
    private KUIScrollRect? _scroller;
    private IKUIButton[] _selectableElements = [];
    private Tween? _animation;

    // Look for the buttons here instead of in OnWake, because a view may create more buttons before OnStart.
    protected override void OnStart()
    {
        _scroller = Object.InChildren<KUIScrollRect>(inactive: true);
        _selectableElements = Object.AllInChildren<IKUIButton>(inactive: true);
        foreach (var element in _selectableElements) element.Selected += OnSelected;
    }

    protected override void OnDestroyed()
    {
        foreach (var element in _selectableElements) element.Selected -= OnSelected;
        _animation?.Kill();
    }

    private void OnSelected(IKUIButton button)
    {
        // Don't scroll if the button is under the pointer: it is already visible, and would move away from the pointer.
        if (button is Selectable { IsPointerInside: true } || button is not Component { Transform: var target }) return;
        if (IsHidden(target) || !IsPositionOnScreen(target.Position, -_edgePadding)) ScrollToPosition(target);
    }

    /// <summary>Whether the upper or lower edge of the button is outside the visible part of the list.</summary>
    private bool IsHidden(Transform target)
    {
        if (_scroller is not { View: var view } || target is not LayoutRect button) return false;
        var (min, max) = (button.Rect.Min, button.Rect.Max);
        return !IsVisible(new(button.Rect.Center.X, min.Y)) || !IsVisible(new(button.Rect.Center.X, max.Y));

        bool IsVisible(Vector2 point) => view.Rect.Contains(view.ToLocal(button.ToWorld(new(point, 0))).XY());
    }

    /// <summary>Returns whether a position is on the screen.</summary>
    /// <remarks>A negative buffer excludes a strip along the edges.</remarks>
    public static bool IsPositionOnScreen(Vector3 position, float edgeBuffer) =>
        ScreenUtility.IsPointOnScreen(position, edgeBuffer);

    public void ScrollToPosition(Transform target)
    {
        if (_scroller == null) return;
        _animation?.Kill();
        float from = _scroller.VerticalNormalized, to = GetVerticalNormalizedPosition(target);
        _animation = Tweens.Value(from, to, _animationDuration, value => _scroller.VerticalNormalized = value);
        _animation.Ease(_easeType).Target(_scroller);
    }

    /// <summary>Returns the scroll position for a target, from 0 at the bottom to 1 at the top.</summary>
    /// <remarks>Targets in the upper quarter of the list result in 1.</remarks>
    public float GetVerticalNormalizedPosition(Transform target)
    {
        if (_scroller == null || _scroller.Content is not { } content) return 0;
        content.Corners(_scrollerWorldCorners);
        float height = target.Position.Y - _scrollerWorldCorners[BottomLeftCornerIndex].Y;
        return Math.Clamp(height / (content.Size.Y * ScrollerHeightScaler), 0, 1);
    }
}
