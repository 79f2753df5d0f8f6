namespace Kestry.UI;

/// <summary>A UI element that is shown and hidden with a transition, or immediately if it has none.</summary>
/// <remarks>
/// With transitions, <see cref="Show"/> first raises <see cref="Hidden"/>, and <see cref="Hide"/> first raises
/// <see cref="Shown"/>, because they stop the opposite transition. A transition raises its event each time it is
/// stopped, even if it was not running.
/// </remarks>
public class UIElementBehaviour : Component, IUIElement
{
    [Authored] private string _id = "";
    [Authored] private TransitionAsset? _hideTransition = null, _showTransition = null;
    private TransitionAsset? _hideTransitionInstance, _showTransitionInstance;

    public virtual event Action<IHideable>? Hidden;
    public virtual event Action<IShowable>? Shown;
    public event Action? ShowTransitionStarted;
    public event Action? HideTransitionStarted;

    public virtual string ID { get => _id; set => _id = value; }
    public TransitionAsset? ShowTransitionInstance => _showTransitionInstance;
    public TransitionAsset? HideTransitionInstance => _hideTransitionInstance;

    public virtual void Show()
    {
        if (_hideTransitionInstance != null) _hideTransitionInstance.StopTransition();
        // Activate the object again, because Hide() deactivates it if there is no hide transition.
        Object.SetActive(true);
        if (_showTransitionInstance == null)
        {
            Guard.Raise(Shown, this);
            return;
        }
        _showTransitionInstance.StartTransition();
        Guard.Raise(ShowTransitionStarted);
    }

    public virtual void Hide()
    {
        if (_showTransitionInstance != null) _showTransitionInstance.StopTransition();
        if (_hideTransitionInstance == null)
        {
            Object.SetActive(false);
            Guard.Raise(Hidden, this);
            return;
        }
        _hideTransitionInstance.StartTransition();
        Guard.Raise(HideTransitionStarted);
    }

    // ---- Lifecycle ----

    protected override void OnWake()
    {
        _hideTransitionInstance = CreateInstance(_hideTransition);
        _showTransitionInstance = CreateInstance(_showTransition);
    }

    private TransitionAsset? CreateInstance(TransitionAsset? transition)
    {
        if (transition == null) return null;
        var copy = Objects.Copy(transition);
        copy.Subject = Transform;
        return copy;
    }

    protected override void OnEnabled()
    {
        if (_hideTransitionInstance != null) _hideTransitionInstance.Stopped += OnHideStopped;
        if (_showTransitionInstance != null) _showTransitionInstance.Stopped += OnShowStopped;
    }

    protected override void OnDisabled()
    {
        if (_hideTransitionInstance != null) _hideTransitionInstance.Stopped -= OnHideStopped;
        if (_showTransitionInstance != null) _showTransitionInstance.Stopped -= OnShowStopped;
    }

    protected override void OnDestroyed()
    {
        Objects.Destroy(_hideTransitionInstance);
        Objects.Destroy(_showTransitionInstance);
    }

    private void OnHideStopped(ITransition transition)
    {
        ArgumentNullException.ThrowIfNull(transition);
        Guard.Raise(Hidden, this);
    }

    private void OnShowStopped(ITransition transition)
    {
        ArgumentNullException.ThrowIfNull(transition);
        Guard.Raise(Shown, this);
    }
}

/// <summary>An element that is only shown while a condition is met.</summary>
/// <remarks>Call <see cref="Refresh"/> after changing anything that the condition depends on.</remarks>
public abstract class ConditionalElementBehaviour : UIElementBehaviour
{
    public abstract bool ShouldShow();

    public void Refresh()
    {
        if (ShouldShow()) Show();
        else Hide();
    }
}
