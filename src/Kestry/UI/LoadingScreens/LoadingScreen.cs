namespace Kestry.LoadingScreens;

/// <summary>
/// Covers the display while something else takes its place. However early it is sent away, it comes first. This one shows and hides within the call;
/// others fill the steps that start a sequence, and call <see cref="OnShown"/> and <see cref="OnHidden"/> when it has ended.
/// </summary>
[UnscaledTime]
public class LoadingScreen : Component
{
    [Authored] private bool _destroyOnHidden = false;
    [Authored] protected bool DeactivateAfterLoading = true;

    private bool _isWanted, _isShown;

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
        (IsBusy, _isShown) = (true, false);
        if (!Guard.Run(StartShowSequence, this)) OnShown();                    // nobody should wait for it
    }

    public virtual void Hide(Action? hide = null)
    {
        _isWanted = false;
        HideDelegate += hide;
        if (IsBusy) return;                                  // it first comes, for those who wait for that, or leaves already
        if (_isShown) Leave();
        else OnHidden();
    }

    private void Leave()
    {
        IsBusy = true;
        if (!Guard.Run(StartHideSequence, this)) OnHidden();
    }

    protected virtual void StartShowSequence() => OnShowSequenceStarted();
    protected virtual void OnShowSequenceStarted() => OnShown();
    protected virtual void StartHideSequence() => OnHidingSequenceStarted();
    protected virtual void OnHidingSequenceStarted() => OnHidden();

    protected virtual void OnShown()
    {
        (IsBusy, _isShown) = (false, true);
        var shown = ShowDelegate;
        ShowDelegate = null;
        Guard.Raise(shown);
        if (!_isWanted && _isShown && !IsBusy) Leave();      // it was sent away while it came
    }

    protected virtual void OnHidden()
    {
        IsBusy = _isShown = false;
        var hidden = HideDelegate;
        HideDelegate = null;
        Guard.Raise(hidden);
        if (_isWanted) return;                               // whoever heard of it has shown it again
        if (DeactivateAfterLoading) Object.SetActive(false);
        if (DestroyOnHidden) DestroyLoadingScreen();
    }

    protected virtual void DestroyLoadingScreen() => Objects.Destroy(Object);

    protected override void OnDestroyed() => ShowDelegate = HideDelegate = null;
}
