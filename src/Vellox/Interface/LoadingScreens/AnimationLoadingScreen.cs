using Kestry.LoadingScreens;
using Kestry.Vellox.Animations;

namespace Kestry.Vellox.LoadingScreens;

/// <summary>
/// A loading screen that is animated by three states of an animator: one shows it, one loops while it is visible, and
/// one hides it.
/// </summary>
/// <remarks>
/// Each state is started by a trigger with the same name as the state's ID. The first and the last state have to report
/// their end to the <see cref="AnimationController"/>.
/// </remarks>
public sealed class AnimationLoadingScreen : LoadingScreen
{
    private const float StateTimeout = 10;                  // seconds; otherwise, a misspelt ID would block the screen

    [Authored] private AnimationController? _animationController = null;
    [Authored] private string _introStateID = "In";
    [Authored] private string _loopStateID = "Loop";
    [Authored] private string _outroStateID = "Out";
    /// <summary>Only active while the loading screen is shown.</summary>
    [Authored] private SceneObject? _parent = null;

    private string _awaitedStateID = "";
    private float _waitedSeconds;

    protected override void OnWake()
    {
        base.OnWake();
        if (_animationController != null) _animationController.Initialize();
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        if (_animationController != null) _animationController.CleanUp();
    }

    protected override void OnShowSequenceStarted()
    {
        if (_parent != null) _parent.SetActive(true);
        if (!Play(_introStateID)) base.OnShowSequenceStarted();
    }

    protected override void OnHidingSequenceStarted()
    {
        if (!Play(_outroStateID)) base.OnHidingSequenceStarted();
    }

    protected override void Update()
    {
        if (_awaitedStateID.Length == 0 || (_waitedSeconds += Clock.Delta) < StateTimeout) return;
        Log.Warning($"{Name}: the animator has not reported the end of a state \"{_awaitedStateID}\"; the loading screen continues without it");
        OnStateExited(_awaitedStateID);
    }

    /// <summary>Returns false if there is no animation to wait for.</summary>
    private bool Play(string stateID)
    {
        if (stateID.Length == 0 || _animationController == null) return false;
        (_awaitedStateID, _waitedSeconds) = (stateID, 0);
        _animationController.OnAnimationExited += OnStateExited;
        _animationController.SetTrigger(stateID);
        return true;
    }

    /// <summary>Only reacts to the end of the awaited state.</summary>
    /// <remarks>Other states may end first, such as the idle state of the animator.</remarks>
    private void OnStateExited(string stateID)
    {
        if (stateID != _awaitedStateID) return;
        _awaitedStateID = "";
        _animationController!.OnAnimationExited -= OnStateExited;
        if (stateID == _outroStateID)
        {
            OnHidden();
            return;
        }
        if (_loopStateID.Length > 0) _animationController.SetTrigger(_loopStateID);
        OnShown();
    }

    protected override void OnHidden()
    {
        if (_parent != null) _parent.SetActive(false);
        base.OnHidden();
    }
}
