namespace Kestry.LoadingScreens;

/// <summary>
/// Covers the display while the content behind it changes. If the screen has to be hidden while it is still appearing,
/// it first appears completely.
/// </summary>
/// <remarks>
/// To animate the screen, override <see cref="StartShowSequence"/> and <see cref="StartHideSequence"/>.
/// At the end, call <see cref="OnShown"/> or <see cref="OnHidden"/>.
/// </remarks>
[UnscaledTime]
public class LoadingScreen : Component
{
    [Authored] private bool _destroyOnHidden = false;
    [Authored] protected bool DeactivateAfterLoading = true;

    private bool _shouldBeShown, _isShown;

    protected Action? ShowDelegate { get; set; }
    protected Action? HideDelegate { get; set; }
    protected Dictionary<string, object?>? FlowParameters { get; private set; }

    /// <summary>
    /// If true, the loading screen destroys itself once it is hidden, so other objects must drop their references to
    /// it.
    /// </summary>
    public bool DestroyOnHidden { get => _destroyOnHidden; protected set => _destroyOnHidden = value; }
    /// <summary>True while the loading screen is appearing or disappearing.</summary>
    public virtual bool IsBusy { get; protected set; }

    public virtual void Show(Action? show = null, Dictionary<string, object?>? flowParameters = null)
    {
        _shouldBeShown = true;
        FlowParameters = flowParameters;
        ShowDelegate += show;
        Object.SetActive(true);
        (IsBusy, _isShown) = (true, false);
        // After an exception, the screen counts as shown, so that callers don't wait forever.
        if (!Guard.Run(StartShowSequence, this)) OnShown();
    }

    public virtual void Hide(Action? hide = null)
    {
        _shouldBeShown = false;
        HideDelegate += hide;
        // The screen is either still appearing, and OnShown will hide it, or already disappearing.
        if (IsBusy) return;
        if (_isShown) StartHiding();
        else OnHidden();
    }

    private void StartHiding()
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
        if (!_shouldBeShown && _isShown && !IsBusy) StartHiding();  // Hide was called while the screen was appearing
    }

    protected virtual void OnHidden()
    {
        IsBusy = _isShown = false;
        var hidden = HideDelegate;
        HideDelegate = null;
        Guard.Raise(hidden);
        if (_shouldBeShown) return;                          // a handler has shown the screen again
        if (DeactivateAfterLoading) Object.SetActive(false);
        if (DestroyOnHidden) DestroyLoadingScreen();
    }

    protected virtual void DestroyLoadingScreen() => Objects.Destroy(Object);

    protected override void OnDestroyed() => ShowDelegate = HideDelegate = null;
}
