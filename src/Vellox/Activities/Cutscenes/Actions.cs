using Kestry.Animations;
using Kestry.Audio;
using Kestry.Characters;
using Kestry.Core;
using Kestry.UI;
using Kestry.Vellox.Characters;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Cutscenes;

/// <summary>Something that happens in a step of a cutscene, such as an animation.</summary>
/// <remarks>
/// If an action needs objects from the stage, it only raises <see cref="Started"/>, and the
/// <see cref="SequenceHandler"/> carries it out.
/// The handler subscribes to <see cref="Started"/> again before each playback, because <see cref="CleanUp"/> removes
/// all subscribers.
/// </remarks>
public abstract class BaseAction
{
    /// <summary>The player character, or an object that the <see cref="SequenceHandler"/> provides.</summary>
    public enum Target { PlayerCharacter = 0, Other = 1 }

    /// <summary>
    /// Identifies the action in calls that choose its voiceover, such as <see cref="SequenceHandler.SetVoiceover"/>.
    /// </summary>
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

    /// <summary>Calls a method after a delay in seconds, unless the step ends first.</summary>
    public void After(float seconds, Action next) => (_secondsToNext, _next) = (seconds, next);
    public void CompleteAfter(float seconds) => After(seconds, OnActionCompleted);

    internal void Advance(float seconds)
    {
        if (_next is not { } next || (_secondsToNext -= seconds) > 0) return;
        _next = null;
        next();
    }

    internal virtual void Resume() { }

    /// <summary>Called at the end of the cutscene, even if this action was never started.</summary>
    internal virtual void OnCutsceneEnded() => CleanUp();
}

[Known]
public sealed class AnimationAction : BaseAction
{
    /// <summary>Used only for its length.</summary>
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
    /// <summary>The camera that <see cref="CameraTransitionType.RestoreOriginal"/> will switch back to.</summary>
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

/// <summary>Plays music.</summary>
/// <remarks>The previous music returns when the clip ends, or when the cutscene ends before that.</remarks>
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

    internal override void OnCutsceneEnded()
    {
        base.OnCutsceneEnded();
        if (_musicClip != null && !AudioManager.IsInstanceNull) AudioManager.Instance.EndInterlude(_musicClip);
    }
}

/// <summary>Plays one of the sounds, picked at random.</summary>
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

/// <summary>With <c>GatherUIToNPC</c>, the icons of the gathered items fly from the counter to an NPC.</summary>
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

/// <summary>
/// Plays a voiceover: the only one in the list, a random one, or the one that was chosen with the
/// <see cref="SequenceHandler"/>.
/// </summary>
[Known]
public sealed class VOAction : BaseAction
{
    [Authored] private bool _chooseRandomly = false;
    [Authored] private List<AddressableVoiceover?> _clipReferences = [];
    private AddressableVoiceover? _voiceover;

    public IReadOnlyList<AddressableVoiceover?> ClipReferences => _clipReferences;
    /// <summary>
    /// True if the action chooses its voiceover by itself, without the <see cref="SequenceHandler"/>.
    /// </summary>
    public bool IsActionIndependent => _chooseRandomly || _clipReferences.Count == 1;

    public override void Start()
    {
        base.Start();
        if (IsActionIndependent) PlayVoiceover(Dice.Range(0, _clipReferences.Count));
    }

    public override void CleanUp()
    {
        base.CleanUp();
        // Releases the sound, which was loaded only to get its length.
        if (_voiceover != null) _voiceover.OnEnded();
        _voiceover = null;
    }

    public void PlayVoiceover(int index) =>
        PlayVoiceover(index >= 0 && index < _clipReferences.Count ? _clipReferences[index] : null);

    public void PlayVoiceover(AddressableVoiceover? voiceover)
    {
        if (voiceover == null || voiceover.AudioClip is null)
        {
            Log.Warning("VO couldn't be played; skipping action.");
            OnActionCompleted();
            return;
        }
        _voiceover = voiceover;
        VoiceoverManager.Instance.StopCurrent();
        VoiceoverManager.Instance.Play(voiceover);
        CompleteAfter(voiceover.DelayDuration + voiceover.PlaybackDuration);
    }

    /// <summary>Starts the voiceover again, because it was stopped when another view covered the stage.</summary>
    internal override void Resume() => PlayVoiceover(_voiceover);
}
