using Kestry.Animations;
using Kestry.Audio;
using Kestry.Characters;
using Kestry.Core;
using Kestry.UI;
using Kestry.Vellox.Characters;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Cutscenes;

/// <summary>Something that happens in a step. Who needs things of the place for it listens to <see cref="Started"/>, for this one time.</summary>
public abstract class BaseAction
{
    /// <summary>The friend whom the child plays, or whatever the handler has for it.</summary>
    public enum Target { PlayerCharacter = 0, Other = 1 }

    /// <summary>By which a line is found that is chosen later.</summary>
    [Authored] private string _description = "";
    private Action? _next;
    private float _secondsToNext;

    public event Action<BaseAction>? Started;

    public string Description => _description;
    public bool IsComplete { get; set; }

    public virtual void Start()
    {
        IsComplete = false;
        _next = null;
        Guard.Raise(Started, this);
    }

    public void OnActionCompleted()
    {
        CleanUp();
        IsComplete = true;
    }

    public virtual void CleanUp()
    {
        Started = null;
        _next = null;
    }

    /// <summary>On the clock of its step: what is still to come when that is over never does.</summary>
    public void After(float seconds, Action next) => (_secondsToNext, _next) = (seconds, next);
    public void CompleteAfter(float seconds) => After(seconds, OnActionCompleted);

    internal void Advance(float seconds)
    {
        if (_next is not { } next || (_secondsToNext -= seconds) > 0) return;
        _next = null;
        next();
    }

    internal virtual void Resume() { }

    /// <summary>Also when the scene never came to it.</summary>
    internal virtual void EndWithScene() => CleanUp();
}

[Known]
public sealed class AnimationAction : BaseAction
{
    /// <summary>Only tells how long it takes.</summary>
    [Authored] private Clip? _clip = null;
    [Authored] private Target _animationTarget = Target.PlayerCharacter;
    [Authored] private AnimatorParameter _triggerParameter = new("");

    public Clip? Clip => _clip;
    public Target AnimationTarget => _animationTarget;
    public AnimatorParameter TriggerParameter => _triggerParameter;
    public float Length => _clip?.Length ?? 0;

    public override void Start()
    {
        base.Start();
        if (_animationTarget != Target.PlayerCharacter) return;
        if (CharacterUtilities.ActiveCharacter?.GetCachedComponent<ICharacterAnimator>() is not { } animator)
        {
            OnActionCompleted();
            return;
        }
        animator.SetTrigger(_triggerParameter);
        CompleteAfter(Length);
    }
}

public enum CameraTransitionType { Switch = 0, RestoreOriginal = 1 }
public enum OriginalCameraType { CurrentVirtualCamera = 0, CurrentCameraZone = 1 }

[Known]
public sealed class CameraAction : BaseAction
{
    [Authored] private CameraTransitionType _transitionType = CameraTransitionType.Switch;
    /// <summary>Where the picture goes back to later.</summary>
    [Authored] private OriginalCameraType _originalCameraType = OriginalCameraType.CurrentVirtualCamera;

    public CameraTransitionType TransitionType => _transitionType;
    public OriginalCameraType OriginalCamera => _originalCameraType;
}

[Known]
public sealed class EventAction : BaseAction
{
    [Authored] private Listeners<EventAction> _onActionStarted = new();
    [Authored] private float _duration = 0;

    public Listeners<EventAction> OnActionStarted => _onActionStarted;
    public float Duration => _duration;

    public override void Start()
    {
        base.Start();
        _onActionStarted.Invoke(this);
        if (_duration > 0) CompleteAfter(_duration);
        else OnActionCompleted();
    }
}

/// <summary>What played before comes back when it is over, or the whole scene is.</summary>
[Known]
public sealed class MusicAction : BaseAction
{
    [Authored] private AudioClip? _musicClip = null;

    public override void Start()
    {
        base.Start();
        if (_musicClip == null)
        {
            OnActionCompleted();
            return;
        }
        AudioManager.Instance?.PlayInterlude(_musicClip);
        CompleteAfter(_musicClip.Length);
    }

    internal override void EndWithScene()
    {
        base.EndWithScene();
        if (_musicClip != null && !AudioManager.IsInstanceNull) AudioManager.Instance.EndInterlude(_musicClip);
    }
}

/// <summary>One of the sounds, by chance.</summary>
[Known]
public sealed class SFXAction : BaseAction
{
    [Authored] private AudioClip?[] _sfxClip = [];

    public override void Start()
    {
        base.Start();
        AudioManager.Instance?.PlayRandomSFX(_sfxClip);
        OnActionCompleted();
    }
}

public enum TweenType { Move = 0, Jump = 1, Scale = 2, GatherUIToNPC = 3 }

[Known]
public sealed class TweenAction : BaseAction
{
    [Authored] private float _delay = 0, _duration = 0, _jumpPower = 0;
    [Authored] private Target _destination = Target.PlayerCharacter;
    [Authored] private Vector3 _scale = Vector3.One;
    [Authored] private TweenType _tweenType = TweenType.Move;

    public float Delay => _delay;
    public Target Destination => _destination;
    public float Duration => _duration;
    public float JumpPower => _jumpPower;
    public Vector3 Scale => _scale;
    public TweenType Type => _tweenType;
}

public enum UIActionType { Hide = 0, Show = 1 }

[Known]
public sealed class UIAction : BaseAction
{
    [Authored] private UIActionType _actionType = UIActionType.Hide;
    [Authored] private string _id = "";

    public string ID => _id;

    public override void Start()
    {
        base.Start();
        if (CoreServices.Get<IUIService>()?.Get(_id) is { } element)
        {
            if (_actionType == UIActionType.Show) element.Show();
            else element.Hide();
        }
        OnActionCompleted();
    }
}

/// <summary>A line that is said: the only one, one by chance, or the one that the handler has chosen.</summary>
[Known]
public sealed class VOAction : BaseAction
{
    [Authored] private bool _chooseRandomly = false;
    [Authored] private List<AddressableVoiceover?> _clipReferences = [];
    private AddressableVoiceover? _line;

    public IReadOnlyList<AddressableVoiceover?> ClipReferences => _clipReferences;
    public bool IsActionIndependent => _chooseRandomly || _clipReferences.Count == 1;

    public override void Start()
    {
        base.Start();
        if (IsActionIndependent) Say(Dice.Range(0, _clipReferences.Count));
    }

    public override void CleanUp()
    {
        base.CleanUp();
        if (_line != null) _line.OnEnded();                 // its sound was only asked how long it is
        _line = null;
    }

    public void Say(int index) => Say(index >= 0 && index < _clipReferences.Count ? _clipReferences[index] : null);

    public void Say(AddressableVoiceover? line)
    {
        if (line == null || line.AudioClip is null)
        {
            Log.Warning("VO couldn't be played; skipping action.");
            OnActionCompleted();
            return;
        }
        _line = line;
        VoiceoverManager.Instance.StopCurrent();
        VoiceoverManager.Instance.Play(line);
        CompleteAfter(line.DelayDuration + line.PlaybackDuration);
    }

    /// <summary>Whoever was silenced in the middle says it again.</summary>
    internal override void Resume() => Say(_line);
}
