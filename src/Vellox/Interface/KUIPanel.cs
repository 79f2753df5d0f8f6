namespace Kestry.Vellox.UI.Carousel;

/// <summary>A part of the UI that slides in and out.</summary>
public interface IPanel
{
    /// <summary>Also true while the panel is still sliding in.</summary>
    bool IsShown { get; }
    void Hide(Action? onHidden, bool snap);
    void Show(Action? onShown, bool snap);
}

/// <summary>Slides a panel in and out by animating its pivot.</summary>
/// <remarks>
/// When a panel that is anchored to an edge of the screen is hidden, it moves to just beyond that edge.
/// <para>
/// A new panel counts as shown, no matter where its pivot is. Call <see cref="Hide"/> if it has to start hidden.
/// </para>
/// </remarks>
public sealed class KUIPanel : Component, IPanel
{
    [Authored] private Vector2 _shownPivot = new(0.5f, 0);
    [Authored] private Vector2 _hiddenPivot = new(0.5f, 1);
    /// <summary>Seconds.</summary>
    [Authored] private float _duration = 0.3f;

    // Graphics that receive touches, except those in scroll areas, which add and remove their content.
    private Graphic[]? _touchableGraphics;
    private Action? _onShown, _onHidden;
    private bool _isHidden;

    public bool IsShown => !_isHidden;

    /// <summary>Returns true if a touch at this point would hit the panel when it is shown.</summary>
    /// <remarks>Its current position does not matter.</remarks>
    public bool CoversWhenShown(Vector2 screenPoint)
    {
        _touchableGraphics ??= FindTouchableGraphics();
        foreach (var part in _touchableGraphics)
        {
            if (!part.Object.ActiveInHierarchy) continue;
            if (CoversWhenShown(screenPoint, part.Rect, TouchAreaOf(part))) return true;
        }
        return false;
    }

    /// <summary>Returns true if the given part would cover this point when the panel is shown.</summary>
    /// <remarks>The touch margin around the part does not count.</remarks>
    public bool CoversWhenShown(Vector2 screenPoint, LayoutRect part) => CoversWhenShown(screenPoint, part, part.Rect);

    private bool CoversWhenShown(Vector2 screenPoint, LayoutRect part, Rect area)
    {
        var panel = (LayoutRect)Transform;
        var camera = Object.InParents<Canvas>()?.Root.Camera;
        if (!LayoutRect.ScreenToLocal(part, screenPoint, camera, out var at)) return false;
        return area.Contains(at + (_shownPivot - panel.Pivot) * panel.Size);
    }

    private Graphic[] FindTouchableGraphics()
    {
        var graphics = Object.AllInChildren<Graphic>(inactive: true);
        return [.. graphics.Where(static part => part.ReceivesRays && part.Object.InParents<ScrollRect>() is null)];
    }

    private static Rect TouchAreaOf(Graphic part)
    {
        var (area, margin) = (part.Rect.Rect, new Vector2(part.TouchMargin));
        return new(area.Position - margin, area.Size + 2 * margin);
    }

    public void Show(Action? onShown, bool snap)
    {
        if (!_isHidden)
        {
            Guard.Raise(onShown);
            return;
        }
        _onShown = onShown;
        Toggle(snap);
    }

    public void Hide(Action? onHidden, bool snap)
    {
        if (_isHidden)
        {
            Guard.Raise(onHidden);
            return;
        }
        _onHidden = onHidden;
        Toggle(snap);
    }

    /// <remarks>
    /// The panel starts to slide from its current position. If it was still sliding, the callback of that earlier
    /// movement is not called.
    /// </remarks>
    internal void Toggle(bool snap)
    {
        _isHidden = !_isHidden;
        var pivot = _isHidden ? _hiddenPivot : _shownPivot;
        Action completed = _isHidden ? OnHidden : OnShown;
        Tweens.Kill(this);
        var rect = (LayoutRect)Transform;
        if (snap)
        {
            rect.Pivot = pivot;
            completed();
        }
        else rect.PivotTo(pivot, _duration).Ease(Ease.Linear).Target(this).OnComplete(completed);
    }

    internal void OnShown() => InvokeOnce(ref _onShown);
    internal void OnHidden() => InvokeOnce(ref _onHidden);

    /// <summary>
    /// Clears the callback before calling it, because the callback may show or hide the panel again and set a new
    /// callback.
    /// </summary>
    private static void InvokeOnce(ref Action? callback)
    {
        var pending = callback;
        callback = null;
        Guard.Raise(pending);
    }
}
