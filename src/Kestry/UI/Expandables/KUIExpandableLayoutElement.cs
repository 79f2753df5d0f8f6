namespace Kestry.UI;

/// <summary>A list section that expands and collapses, and moves the entries below it.</summary>
public class KUIExpandableLayoutElement : KUILayoutElement
{
    /// <summary>In megabytes. Devices with less memory open and close sections without animation.</summary>
    public const int RamThresholdForAnimations = 1024;

    [Authored] private bool _matchContentWidth = false, _matchContentHeight = false;
    [Authored] private Ease _closeEaseType = Ease.InQuad;
    [Authored] private float _closeDuration = 0.25f, _closedHeight = 0, _closedWidth = 300;
    [Authored] private Ease _openEaseType = Ease.OutQuad;
    [Authored] private float _openDuration = 0.25f, _openedWidth = 300, _openedHeight = 300;
    /// <summary>Objects that are inactive while the section is closed.</summary>
    [Authored] private List<SceneObject?> _toggleObjects = [];

    private CanvasElementEvents? _canvasElementEvents;
    private bool _wasLayoutRebuilt;
    private Tween? _animation;

    /// <summary>Raised when the section has closed, and again after each layout while it is closed.</summary>
    public event Action? Closed;
    public event Action? OpenStarted;
    public event Action? Opened;

    public bool IsOpen() => PreferredHeight > 0 && PreferredHeight == _openedHeight;
    // -1 means that no height is set.
    public bool IsClosed() => PreferredHeight == -1 || PreferredHeight == _closedHeight;

    public void Open()
    {
        Guard.Raise(OpenStarted);
        SetObjectsActive(true);
        UpdateConstraints();
        Animate(0, 1, _openDuration, _openEaseType, () => Guard.Raise(Opened));
    }

    public void Close() => Animate(1, 0, _closeDuration, _closeEaseType, OnCloseCompleted);

    /// <summary>Measures the size of the open section again. Call it after its content has changed.</summary>
    public void UpdateConstraints()
    {
        bool wasOpen = IsOpen();
        PreferredHeight = -1;
        if ((_matchContentWidth || _matchContentHeight) && Transform is LayoutRect rect)
        {
            Layout.RebuildNow(rect);
            var size = GetMaxPreferredSize(Object.AllInChildren<LayoutRect>(inactive: true), rect);
            if (_matchContentWidth) _openedWidth = size.X;
            if (_matchContentHeight) _openedHeight = size.Y;
        }
        _closedWidth = Math.Max(0, _closedWidth);
        _closedHeight = Math.Max(0, _closedHeight);
        _openedWidth = Math.Max(0, _openedWidth);
        _openedHeight = Math.Max(0, _openedHeight);
        if (wasOpen) Apply(1);
    }

    public static Vector2 GetMaxPreferredSize(IEnumerable<LayoutRect> rects, LayoutRect root)
    {
        var largest = new Vector2(Layout.SizesOf(root, 0).Preferred, Layout.SizesOf(root, 1).Preferred);
        foreach (var rect in rects)
            largest = Vector2.Max(largest, new(Layout.SizesOf(rect, 0).Preferred, Layout.SizesOf(rect, 1).Preferred));
        return largest;
    }

    // ---- Lifecycle ----

    protected override void OnWake()
    {
        base.OnWake();
        _canvasElementEvents = Get<CanvasElementEvents>();
        if (Device.MemoryMegabytes < RamThresholdForAnimations) _openDuration = _closeDuration = 0;
    }

    protected override void OnEnabled()
    {
        base.OnEnabled();
        if (_canvasElementEvents != null) _canvasElementEvents.LayoutCompleted += OnLayoutCompleted;
    }

    protected override void OnDisabled()
    {
        base.OnDisabled();
        if (_canvasElementEvents != null) _canvasElementEvents.LayoutCompleted -= OnLayoutCompleted;
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        _animation?.Kill();
    }

    private void OnLayoutCompleted() => _wasLayoutRebuilt = true;

    protected override void LateUpdate()
    {
        if (!_wasLayoutRebuilt) return;
        _wasLayoutRebuilt = false;
        // Also hides the content of a section that was never open.
        if (IsClosed()) OnCloseCompleted();
    }

    // ---- Animation ----

    private void Animate(float from, float to, float duration, Ease ease, Action whenDone)
    {
        _animation?.Kill();
        _animation = Tweens.Value(from, to, duration, Apply).Ease(ease).Target(this).OnComplete(whenDone);
    }

    private void Apply(float progress)
    {
        progress = Math.Clamp(progress, 0, 1);
        PreferredHeight = _closedHeight + progress * (_openedHeight - _closedHeight);
        PreferredWidth = _closedWidth + progress * (_openedWidth - _closedWidth);
    }

    private void OnCloseCompleted()
    {
        SetObjectsActive(false);
        KUIEventSystem.SetSelected(null);
        Guard.Raise(Closed);
    }

    private void SetObjectsActive(bool isActive)
    {
        foreach (var item in _toggleObjects)
            if (item != null) item.SetActive(isActive);
    }
}
