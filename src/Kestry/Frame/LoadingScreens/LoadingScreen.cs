namespace Kestry.LoadingScreens;

/// <summary>
/// Covers the display while something else takes its place. This one shows and hides within the call; others fill the steps that start a
/// sequence, and call <see cref="OnShown"/> and <see cref="OnHidden"/> when it has ended.
/// </summary>
public class LoadingScreen : Component
{
    [Authored] private bool _destroyOnHidden = false;
    [Authored] protected bool DeactivateAfterLoading = true;

    private bool _isWanted;

    protected Action? ShowDelegate { get; set; }
    protected Action? HideDelegate { get; set; }
    protected Dictionary<string, object?>? FlowParameters { get; private set; }

    /// <summary>It ends itself after hiding; whoever knows it must forget it.</summary>
    public bool DestroyOnHidden { get => _destroyOnHidden; protected set => _destroyOnHidden = value; }
    /// <summary>It is being shown or hidden.</summary>
    public virtual bool IsBusy { get; protected set; }

    public virtual void Show(Action? show = null, Dictionary<string, object?>? flowParameters = null)
    {
        _isWanted = true;
        FlowParameters = flowParameters;
        ShowDelegate += show;
        Object.SetActive(true);
        IsBusy = true;
        StartShowSequence();
    }

    public virtual void Hide(Action? hide = null)
    {
        _isWanted = false;
        HideDelegate += hide;
        IsBusy = true;
        StartHideSequence();
    }

    protected virtual void StartShowSequence() => OnShowSequenceStarted();
    protected virtual void OnShowSequenceStarted() => OnShown();
    protected virtual void StartHideSequence() => OnHidingSequenceStarted();
    protected virtual void OnHidingSequenceStarted() => OnHidden();

    protected virtual void OnShown()
    {
        IsBusy = false;
        var shown = ShowDelegate;
        ShowDelegate = null;
        Guard.Tell(shown);
    }

    protected virtual void OnHidden()
    {
        var hidden = HideDelegate;
        HideDelegate = null;
        Guard.Tell(hidden);
        if (_isWanted) return;                               // whoever heard of it has shown it again
        IsBusy = false;
        if (DeactivateAfterLoading) Object.SetActive(false);
        if (DestroyOnHidden) DestroyLoadingScreen();
    }

    protected virtual void DestroyLoadingScreen() => Objects.Destroy(Object);

    protected override void OnDestroyed() => ShowDelegate = HideDelegate = null;
}
