using Kestry.LoadingScreens;
using Kestry.Vellox.Animations;

namespace Kestry.Vellox.LoadingScreens;

/// <summary>
/// A loading screen that an animator brings in, keeps moving and takes away. The states are named like the triggers that lead to them, and report
/// when they end.
/// </summary>
public sealed class AnimationLoadingScreen : LoadingScreen
{
    private const float Patience = 10;                      // seconds; a state whose name is misspelt never ends

    [Authored] private AnimationController? _animationController = null;
    [Authored] private string _introStateID = "In";
    [Authored] private string _loopStateID = "Loop";
    [Authored] private string _outroStateID = "Out";
    /// <summary>Switched on while the screen shows.</summary>
    [Authored] private SceneObject? _parent = null;

    private string _awaitedStateID = "";
    private float _waited;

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
        if (_awaitedStateID.Length == 0 || (_waited += Clock.Delta) < Patience) return;
        Log.Warning($"{Name}: its animator does not report the end of a state \"{_awaitedStateID}\"; it goes on without");
        OnStateExited(_awaitedStateID);
    }

    /// <summary>False when there is nothing to wait for.</summary>
    private bool Play(string stateID)
    {
        if (stateID.Length == 0 || _animationController == null) return false;
        (_awaitedStateID, _waited) = (stateID, 0);
        _animationController.OnAnimationExited += OnStateExited;
        _animationController.SetTrigger(stateID);
        return true;
    }

    /// <summary>Other states may end meanwhile, such as the one in which the animator has rested.</summary>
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
