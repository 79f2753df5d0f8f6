using System.Globalization;
using Kestry.Core;
using Kestry.Utilities;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Cameras;
using Kestry.Vellox.Characters;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Cutscenes;

/// <summary>
/// Plays a scene in one place, with those who stand there. Its lists are handed out in the order in which the scene asks for somebody to move, to go
/// to, to look through.
/// </summary>
public sealed class SequenceHandler : Component
{
    private const string VoiceoverIndexError = "The provided clip index was out of range of the list of clip references.";

    [Authored] private NarrativeSequence? _sequence = null;
    [Authored] private List<Animator?> _animators = [];
    /// <summary>Where to look for one that is not known beforehand.</summary>
    [Authored] private List<SceneObject?> _animatorParents = [];
    [Authored] private List<SceneObject?> _destinations = [];
    /// <summary>What is moved.</summary>
    [Authored] private List<SceneObject?> _transforms = [];
    [Authored] private List<VirtualCamera?> _virtualCameras = [];
    [Authored] private List<Listeners<EventAction>> _events = [];
    /// <summary>Which of its lines each voice action says that leaves the choice to others.</summary>
    [Authored] private List<int> _voiceoverIndexes = [];

    private readonly Dictionary<IList, int> _referenceIndexes = new(ReferenceEqualityComparer.Instance);
    private readonly Dictionary<string, AddressableVoiceover?> _givenLines = [];
    private readonly List<Tween> _tweens = [];
    private readonly List<SceneObject> _flying = [];        // copies of what was gathered
    private VirtualCamera? _originalCamera;
    private bool _isPlaying;                                // this one, not another handler of the same scene
    private bool _isWaiting;

    public event Action? SequenceStarted;
    public event Action? SequenceCompleted;

    public NarrativeSequence? Sequence { get => _sequence == null ? null : _sequence; set => _sequence = value; }
    /// <summary>Where the picture goes back to in the next scene, in place of where it was.</summary>
    public VirtualCamera? OverrideOriginalCamera { get; set; }
    public List<Animator?> Animators => _animators;
    public List<SceneObject?> AnimatorParents => _animatorParents;
    public List<SceneObject?> Destinations => _destinations;
    public List<SceneObject?> Transforms => _transforms;
    public List<VirtualCamera?> VirtualCameras => _virtualCameras;
    public List<Listeners<EventAction>> Events => _events;
    public List<int> VoiceoverIndexes => _voiceoverIndexes;

    /// <summary>Who speaks is known only once they stand there: they take every place that is left open, and the cameras look at them.</summary>
    public void SetSpeaker(SceneObject speaker)
    {
        for (int i = 0; i < _animatorParents.Count; i++)
            if (_animatorParents[i] == null) _animatorParents[i] = speaker;
        foreach (var camera in _virtualCameras) camera?.Follow = speaker.Transform;
    }

    // ---- Play ----

    /// <summary>False when there is nothing to play, or it runs already.</summary>
    public bool StartSequence()
    {
        if (Sequence is not { IsRunning: false } sequence) return false;
        _referenceIndexes.Clear();
        foreach (var action in ActionsOf(sequence)) BuildAction(action);
        _originalCamera = null;
        (_isPlaying, _isWaiting) = (true, false);
        UpdateRunner.UpdateCallback += FollowPlace;          // whoever tells it may have been put away meanwhile
        sequence.Completed += OnSequenceCompleted;
        Guard.Raise(SequenceStarted);
        if (!_isPlaying) return false;                       // somebody has called it off at once
        if (Guard.Run(sequence.Start, this)) return true;
        Forget();                                            // whoever waits for its end goes on without
        return false;
    }

    /// <summary>Cuts it short: the picture goes back, and nobody hears that it was completed.</summary>
    public void StopSequence()
    {
        if (!_isPlaying) return;
        Forget();
        if (Sequence is { } sequence) sequence.Cleanup();
        if (_originalCamera != null) CoreServices.Get<ICameraService>()?.SwitchTo(_originalCamera);
    }

    /// <summary>It waits while something covers the place.</summary>
    private void FollowPlace()
    {
        if (_isWaiting != StageVisibility.IsStageVisible) return;
        _isWaiting = !_isWaiting;
        if (_isWaiting) PauseSequence();
        else ResumeSequence();
    }

    public void PauseSequence()
    {
        if (!_isPlaying) return;
        Sequence?.Pause();
        foreach (var tween in _tweens) tween.Pause();
    }

    public void ResumeSequence()
    {
        if (!_isPlaying) return;
        Sequence?.Resume();
        foreach (var tween in _tweens) tween.Resume();
    }

    protected override void OnDestroyed()
    {
        if (!_isPlaying) return;
        Forget();
        Sequence?.Cleanup();
    }

    private void OnSequenceCompleted()
    {
        Forget();
        Guard.Raise(SequenceCompleted);
    }

    private void Forget()
    {
        _isPlaying = false;
        UpdateRunner.UpdateCallback -= FollowPlace;
        foreach (var tween in _tweens) tween.Kill();
        _tweens.Clear();
        foreach (var flying in _flying) Objects.Destroy(flying);
        _flying.Clear();
        if (Sequence is not { } sequence) return;
        sequence.Completed -= OnSequenceCompleted;
        foreach (var action in ActionsOf(sequence)) action.EndWithScene();
    }

    private static IEnumerable<BaseAction> ActionsOf(NarrativeSequence sequence) => sequence.Steps.Where(static step => step != null).SelectMany(static step => step!.AllActions);

    // ---- What each action needs of the place ----

    private void BuildAction(BaseAction action)
    {
        if (action is AnimationAction { AnimationTarget: BaseAction.Target.Other } animation) animation.Started += _ => Animate(animation);
        else if (action is CameraAction camera) camera.Started += _ => SwitchCamera(camera);
        else if (action is TweenAction tween) tween.Started += _ => Move(tween);
        else if (action is VOAction { IsActionIndependent: false } line) line.Started += _ => Say(line);
        else if (action is EventAction happening) happening.Started += _ => FetchProperty(_events)?.Invoke(happening);
    }

    private T? FetchProperty<T>(List<T> list)
    {
        int next = _referenceIndexes.GetValueOrDefault(list);
        _referenceIndexes[list] = next + 1;
        return next < list.Count ? list[next] : default;
    }

    private void Animate(AnimationAction action)
    {
        var (animator, parent) = (FetchProperty(_animators), FetchProperty(_animatorParents));
        if (animator == null && parent != null) animator = parent.InChildren<Animator>();
        if (animator == null || action.TriggerParameter.Name.Length == 0)
        {
            action.OnActionCompleted();
            return;
        }
        animator.SetTrigger(action.TriggerParameter.Hash);
        action.CompleteAfter(action.Length);
    }

    private void SwitchCamera(CameraAction action)
    {
        var cameras = CoreServices.Get<ICameraService>();
        var shown = _originalCamera;
        if (action.TransitionType == CameraTransitionType.Switch)
        {
            if (OverrideOriginalCamera != null) (_originalCamera, OverrideOriginalCamera) = (OverrideOriginalCamera, null);
            else if (_originalCamera == null) _originalCamera = FindOriginalCamera(cameras, action.OriginalCamera);
            shown = FetchProperty(_virtualCameras);
        }
        if (cameras is null || shown == null)
        {
            action.OnActionCompleted();
            return;
        }
        cameras.SwitchTo(shown);
        // The way there begins with the next picture; only then is it known how long it takes.
        action.After(0, () => action.CompleteAfter(cameras.GetActiveBlendDuration()));
    }

    private static VirtualCamera? FindOriginalCamera(ICameraService? cameras, OriginalCameraType type)
    {
        if (type == OriginalCameraType.CurrentCameraZone && CharacterUtilities.ActiveCharacter?.SceneObject is { } friend
            && cameras?.GetZoneContaining(friend.Transform)?.VirtualCamera is { } zones) return zones;
        return cameras?.GetActiveVirtualCamera();
    }

    private void Say(VOAction action)
    {
        int chosen = FetchProperty(_voiceoverIndexes);
        if (_givenLines.TryGetValue(action.Description, out var given)) action.Say(given);
        else action.Say(chosen);
    }

    // ---- Things that move ----

    private void Move(TweenAction action)
    {
        if (FetchProperty(_transforms) is not { } moved || moved == null) action.OnActionCompleted();
        else action.After(action.Delay, () => Move(action, moved));
    }

    private void Move(TweenAction action, SceneObject moved)
    {
        if (moved == null)
        {
            action.OnActionCompleted();
            return;
        }
        if (action.Type == TweenType.GatherUIToNPC)
        {
            Tally(action, FindDestination(action));
            return;
        }
        _tweens.Add(action.Type switch
        {
            TweenType.Scale => moved.Transform.ScaleTo(action.Scale, action.Duration),
            TweenType.Jump => moved.Transform.JumpTo(FindDestination(action), action.JumpPower, 1, action.Duration),
            _ => moved.Transform.MoveTo(FindDestination(action), action.Duration)
        });
        action.CompleteAfter(action.Duration);
    }

    private Vector3 FindDestination(TweenAction action)
    {
        if (action.Destination == BaseAction.Target.PlayerCharacter)
            return CharacterUtilities.ActiveCharacter?.SceneObject is { } friend ? friend.Transform.ToWorld(new(0, 0.5f, 0.2f)) : Transform.Position;
        return FetchProperty(_destinations) is { } there && there != null ? there.Transform.Position : Transform.Position;
    }

    /// <summary>What was gathered flies from its counter to whoever wanted it, one after the other.</summary>
    private void Tally(TweenAction action, Vector3 target)
    {
        if (CoreServices.Get<Kestry.UI.IUIService>() is not UI.UIService service || service.GetGatherOutroItemIcon() is not { } icon || icon == null
            || service.GetGatherOutroGatheredAmount() is not (> 0 and var amount))
        {
            action.OnActionCompleted();
            return;
        }
        const float growth = 0.2f;
        var (text, sound) = (service.GetGatherOutroAmountText(), service.GetGatherOutroGatherTallySFX());
        var goal = ScreenVisibility.ToUIPosition(target, icon.Transform.Parent!);
        float flight = amount >= 8 ? 2f / amount : 0.3f;
        var all = new Sequence();
        for (int i = 0; i < amount; i++)
        {
            int left = amount - i - 1;
            var flying = Objects.Copy(icon.Object, icon.Transform.Parent);
            flying.SetActive(false);
            _flying.Add(flying);
            all.InsertCallback(i * flight, () =>
            {
                flying.SetActive(true);
                CoreServices.Get<IAudioService>()?.PlaySFX(sound, isStageSFX: false);
            });
            all.Insert(i * flight, flying.Transform.MoveLocalTo(goal, flight)).Insert((i + 1) * flight, flying.Transform.ScaleTo(2, growth));
            all.InsertCallback((i + 1) * flight + growth, () =>
            {
                if (text != null) text.Value = left.ToString(CultureInfo.InvariantCulture);
                flying.SetActive(false);
            });
        }
        _tweens.Add(all);
        action.CompleteAfter(amount * flight + growth);
    }

    // ---- Lines that are chosen before it begins ----

    /// <summary>This very one, which the scene need not list; none for silence. Where it lists just one, that is what it always says.</summary>
    public void SetVoiceover(string actionDescription, AddressableVoiceover? line) => _givenLines[actionDescription] = line;

    /// <summary>By the name of the line.</summary>
    public bool SetVoiceoverClip(string actionDescription, string clipName)
    {
        foreach (var (number, line) in ChoicesDescribed(actionDescription))
            for (int i = 0; i < line.ClipReferences.Count; i++)
                if (line.ClipReferences[i]?.ResourceName == clipName) return Choose(number, i);
        return false;
    }

    public bool SetVoiceoverClip(string actionDescription, int clipIndex)
    {
        foreach (var (number, line) in ChoicesDescribed(actionDescription))
        {
            if (clipIndex >= line.ClipReferences.Count) throw new ArgumentOutOfRangeException(nameof(clipIndex), VoiceoverIndexError);
            return Choose(number, clipIndex);
        }
        return false;
    }

    /// <summary>One by chance of those whose name contains the mark of a voice.</summary>
    public bool ChooseRandomVoiceoverClipByVariant(string actionDescription, string variantID)
    {
        foreach (var (number, line) in ChoicesDescribed(actionDescription))
        {
            int[] fitting = [.. Enumerable.Range(0, line.ClipReferences.Count).Where(i => line.ClipReferences[i]?.ResourceName.Contains(variantID, StringComparison.Ordinal) == true)];
            return fitting.Length > 0 && Choose(number, Dice.Pick(fitting));
        }
        return false;
    }

    private IEnumerable<(int Number, VOAction Line)> ChoicesDescribed(string actionDescription)
    {
        if (Sequence is not { } sequence) yield break;
        int number = 0;
        foreach (var line in sequence.Steps.Where(static step => step != null).SelectMany(static step => step!.VOActions))
        {
            if (line.IsActionIndependent) continue;
            if (line.Description == actionDescription) yield return (number, line);
            number++;
        }
    }

    private bool Choose(int number, int index)
    {
        while (_voiceoverIndexes.Count <= number) _voiceoverIndexes.Add(0);
        _voiceoverIndexes[number] = index;
        return true;
    }
}
