namespace Kestry.Vellox.UI.Carousel;

/// <summary>A part of the screen that slides in and out.</summary>
public interface IPanel
{
    /// <summary>Or on its way there.</summary>
    bool IsShown { get; }
    void Hide(Action? onHidden, bool snap);
    void Show(Action? onShown, bool snap);
}

/// <summary>
/// Slides by its pivot: one that hangs at an edge of the screen lies on it or just beyond it. It counts as shown at first, whatever its pivot;
/// whoever wants it to begin hidden hides it.
/// </summary>
public sealed class KUIPanel : Component, IPanel
{
    [Authored] private Vector2 _shownPivot = new(0.5f, 0);
    [Authored] private Vector2 _hiddenPivot = new(0.5f, 1);
    /// <summary>Seconds.</summary>
    [Authored] private float _duration = 0.3f;

    private Graphic[]? _pressed;                             // its parts that take fingers, without the cards that come and go on them
    private Action? _onShown, _onHidden;
    private bool _isHidden;

    public bool IsShown => !_isHidden;

    /// <summary>Whether a finger there would press it once it is shown, wherever it is now.</summary>
    public bool WillCover(Vector2 screenPoint) =>
        Array.Exists(_pressed ??= [.. Object.AllInChildren<Graphic>(inactive: true).Where(static part => part.ReceivesRays && part.Object.InParents<KUICarousel>() is null)],
            part => part.Object.ActiveInHierarchy && WillCover(screenPoint, part.Rect, new(part.Rect.Rect.Position - new Vector2(part.TouchMargin), part.Rect.Rect.Size + new Vector2(2 * part.TouchMargin))));

    /// <summary>Whether a part of it lies there then.</summary>
    public bool WillCover(Vector2 screenPoint, LayoutRect part) => WillCover(screenPoint, part, part.Rect);

    private bool WillCover(Vector2 screenPoint, LayoutRect part, Rect area)
    {
        var panel = (LayoutRect)Transform;
        return LayoutRect.ScreenToLocal(part, screenPoint, Object.InParents<Canvas>()?.Root.Camera, out var at) && area.Contains(at + (_shownPivot - panel.Pivot) * panel.Size);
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

    /// <remarks>From wherever it is. Whoever waited for the end of the slide before waits in vain.</remarks>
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

    internal void OnShown() => Call(ref _onShown);
    internal void OnHidden() => Call(ref _onHidden);

    /// <summary>Once; it may ask for the next slide.</summary>
    private static void Call(ref Action? pending)
    {
        var call = pending;
        pending = null;
        Guard.Raise(call);
    }
}
