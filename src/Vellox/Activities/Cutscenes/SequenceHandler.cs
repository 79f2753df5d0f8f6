using System.Globalization;
using Kestry.Core;
using Kestry.Utilities;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Cameras;
using Kestry.Vellox.Characters;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Cutscenes;

/// <summary>Plays a cutscene, also called a sequence, in a stage and provides the objects that it needs.</summary>
/// <remarks>
/// There is a list for each kind of object, such as <see cref="Destinations"/>. The first action that needs a
/// destination uses the first entry of this list, the second action uses the second entry, and so on.
/// </remarks>
public sealed class SequenceHandler : Component
{
    private const string VoiceoverIndexError = "The provided clip index was out of range of the list of clip references.";

    [Authored] private NarrativeSequence? _sequence = null;
    [Authored] private List<Animator?> _animators = [];
    /// <summary>
    /// If an entry of <see cref="_animators"/> is empty, the animator is searched for in the object with the same index
    /// in this list.
    /// </summary>
    [Authored] private List<SceneObject?> _animatorParents = [];
    [Authored] private List<SceneObject?> _destinations = [];
    /// <summary>Objects to move.</summary>
    [Authored] private List<SceneObject?> _transforms = [];
    [Authored] private List<VirtualCamera?> _virtualCameras = [];
    [Authored] private List<Listeners<EventAction>> _events = [];
    /// <summary>
    /// For each action that has several voiceovers and does not pick one at random: the index of the voiceover to play.
    /// </summary>
    [Authored] private List<int> _voiceoverIndexes = [];

    private readonly Dictionary<IList, int> _referenceIndexes = new(ReferenceEqualityComparer.Instance);
    private readonly Dictionary<string, AddressableVoiceover?> _chosenVoiceovers = [];
    private readonly List<Tween> _tweens = [];
    private readonly List<SceneObject> _flyingIcons = [];   // copies of the icon in the GatherUI, which fly to the NPC
    private VirtualCamera? _originalCamera;
    private Staging? _staging;                              // that of the current camera
    // False if the sequence is not running, or if another SequenceHandler has started it.
    private bool _isPlaying;
    private bool _isStageCovered;

    public event Action? SequenceStarted;
    public event Action? SequenceCompleted;

    /// <summary>Also null if the cutscene has been destroyed.</summary>
    public NarrativeSequence? Sequence { get => _sequence.OrNull(); set => _sequence = value; }
    /// <summary>The camera to return to after the next cutscene.</summary>
    /// <remarks>Null to return to the camera that was active before.</remarks>
    public VirtualCamera? OverrideOriginalCamera { get; set; }
    public List<Animator?> Animators => _animators;
    public List<SceneObject?> AnimatorParents => _animatorParents;
    public List<SceneObject?> Destinations => _destinations;
    public List<SceneObject?> Transforms => _transforms;
    public List<VirtualCamera?> VirtualCameras => _virtualCameras;
    public List<Listeners<EventAction>> Events => _events;
    public List<int> VoiceoverIndexes => _voiceoverIndexes;

    /// <summary>
    /// Sets the NPC that speaks, which is known only after it has been loaded. Fills all empty entries of
    /// <see cref="AnimatorParents"/>, and makes the cameras show the NPC.
    /// </summary>
    public void SetSpeaker(SceneObject speaker)
    {
        for (int i = 0; i < _animatorParents.Count; i++)
            if (_animatorParents[i] == null) _animatorParents[i] = speaker;
        foreach (var camera in _virtualCameras)
            if (camera?.Get<Staging>() is { } staging) staging.Partner = speaker.Transform;
            else camera?.Follow = speaker.Transform;
    }

    /// <summary>
    /// Whether one of the cameras has a <see cref="Staging"/>, which moves the player character beside its partner.
    /// </summary>
    public bool IsStaged => _virtualCameras.Exists(static camera => camera?.Get<Staging>() is not null);

    // ---- Playback ----

    /// <summary>
    /// Returns false if there is no sequence, if it is already running, or if it could not be started.
    /// </summary>
    public bool StartSequence()
    {
        if (Sequence is not { IsRunning: false } sequence) return false;
        _referenceIndexes.Clear();
        foreach (var action in ActionsOf(sequence)) BuildAction(action);
        _originalCamera = null;
        (_isPlaying, _isStageCovered) = (true, false);
        UpdateRunner.UpdateCallback += UpdatePause;          // unlike Update, also called while this object is inactive
        sequence.Completed += OnSequenceCompleted;
        Guard.Raise(SequenceStarted);
        if (!_isPlaying) return false;                       // an event handler has stopped the cutscene
        if (Guard.Run(sequence.Start, this)) return true;
        // The sequence could not be started; the caller continues without the cutscene.
        CleanUp();
        return false;
    }

    /// <summary>Stops the cutscene and returns to the original camera.</summary>
    /// <remarks>Does not raise <see cref="SequenceCompleted"/>.</remarks>
    public void StopSequence()
    {
        if (!_isPlaying) return;
        CleanUp();
        if (Sequence is { } sequence) sequence.Cleanup();
        if (_originalCamera != null) CoreServices.Get<ICameraService>()?.SwitchTo(_originalCamera);
    }

    /// <summary>Pauses the cutscene while another view covers the stage.</summary>
    private void UpdatePause()
    {
        if (_isStageCovered != StageVisibility.IsStageVisible) return;
        _isStageCovered = !_isStageCovered;
        if (_isStageCovered) PauseSequence();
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
        CleanUp();
        Sequence?.Cleanup();
    }

    private void OnSequenceCompleted()
    {
        CleanUp();
        Guard.Raise(SequenceCompleted);
    }

    private void CleanUp()
    {
        _isPlaying = false;
        _staging?.End();
        UpdateRunner.UpdateCallback -= UpdatePause;
        foreach (var tween in _tweens) tween.Kill();
        _tweens.Clear();
        foreach (var flyingIcon in _flyingIcons) Objects.Destroy(flyingIcon);
        _flyingIcons.Clear();
        if (Sequence is not { } sequence) return;
        sequence.Completed -= OnSequenceCompleted;
        foreach (var action in ActionsOf(sequence)) action.OnCutsceneEnded();
    }

    private static IEnumerable<BaseAction> ActionsOf(NarrativeSequence sequence) =>
        sequence.Steps.Where(static step => step != null).SelectMany(static step => step!.AllActions);

    // ---- Actions that need objects from the stage ----

    private void BuildAction(BaseAction action)
    {
        if (action is AnimationAction { AnimationTarget: BaseAction.Target.Other } animation)
            animation.Started += _ => Animate(animation);
        else if (action is CameraAction camera)
            camera.Started += _ => SwitchCamera(camera);
        else if (action is TweenAction tween)
            tween.Started += _ => Move(tween);
        else if (action is VOAction { IsActionIndependent: false } voiceover)
            voiceover.Started += _ => Say(voiceover);
        else if (action is EventAction eventAction)
            eventAction.Started += _ => FetchProperty(_events)?.Invoke(eventAction);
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
        var camera = _originalCamera;
        if (action.TransitionType == CameraTransitionType.Switch)
        {
            if (OverrideOriginalCamera != null)
                (_originalCamera, OverrideOriginalCamera) = (OverrideOriginalCamera, null);
            else if (_originalCamera == null)
                _originalCamera = FindOriginalCamera(cameras, action.OriginalCamera);
            camera = FetchProperty(_virtualCameras);
        }
        if (cameras is null || camera == null)
        {
            action.OnActionCompleted();
            return;
        }
        _staging?.End();
        cameras.SwitchTo(camera);
        _staging = camera.Get<Staging>();
        _staging?.Begin();
        // The blend starts in the next frame. Its duration is not known until then.
        action.After(0, () => action.CompleteAfter(cameras.GetActiveBlendDuration()));
    }

    private static VirtualCamera? FindOriginalCamera(ICameraService? cameras, OriginalCameraType type)
    {
        var character = CharacterUtilities.ActiveCharacter?.SceneObject;
        if (type == OriginalCameraType.CurrentCameraZone && character is not null)
        {
            var zoneCamera = cameras?.GetZoneContaining(character.Transform)?.VirtualCamera;
            if (zoneCamera is not null) return zoneCamera;
        }
        return cameras?.GetActiveVirtualCamera();
    }

    private void Say(VOAction action)
    {
        int chosen = FetchProperty(_voiceoverIndexes);
        if (_chosenVoiceovers.GetValueOrDefault(action.Description) is { } voiceover) action.PlayVoiceover(voiceover);
        else action.PlayVoiceover(chosen);
    }

    // ---- Moving objects ----

    private void Move(TweenAction action)
    {
        if (FetchProperty(_transforms).OrNull() is not { } target) action.OnActionCompleted();
        else action.After(action.Delay, () => Move(action, target));
    }

    private void Move(TweenAction action, SceneObject target)
    {
        if (target == null)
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
            TweenType.Scale => target.Transform.ScaleTo(action.Scale, action.Duration),
            TweenType.Jump => target.Transform.JumpTo(FindDestination(action), action.JumpPower, 1, action.Duration),
            _ => target.Transform.MoveTo(FindDestination(action), action.Duration)
        });
        action.CompleteAfter(action.Duration);
    }

    private Vector3 FindDestination(TweenAction action)
    {
        if (action.Destination == BaseAction.Target.PlayerCharacter)
        {
            var character = CharacterUtilities.ActiveCharacter?.SceneObject;
            return character is null ? Transform.Position : character.Transform.ToWorld(new(0, 0.5f, 0.2f));
        }
        var destination = FetchProperty(_destinations);
        return destination == null ? Transform.Position : destination.Transform.Position;
    }

    /// <summary>Lets icons of the gathered items fly from the counter to the NPC, one after the other.</summary>
    private void Tally(TweenAction action, Vector3 target)
    {
        if (CoreServices.Get<Kestry.UI.IUIService>() is not UI.UIService service
            || service.GetGatherOutroItemIcon() is not { } icon
            || icon == null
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
            int remaining = amount - i - 1;
            var flyingIcon = Objects.Copy(icon, icon.Transform.Parent).Object;
            // The original icon is disabled while the counter shows a picture for each item.
            flyingIcon.Get<Image>()!.Enabled = true;
            flyingIcon.SetActive(false);
            _flyingIcons.Add(flyingIcon);
            all.InsertCallback(i * flight, () =>
            {
                flyingIcon.SetActive(true);
                CoreServices.Get<IAudioService>()?.PlaySFX(sound, isStageSFX: false);
            });
            all.Insert(i * flight, flyingIcon.Transform.MoveLocalTo(goal, flight));
            all.Insert((i + 1) * flight, flyingIcon.Transform.ScaleTo(2, growth));
            all.InsertCallback((i + 1) * flight + growth, () =>
            {
                if (text != null) text.Value = remaining.ToString(CultureInfo.InvariantCulture);
                flyingIcon.SetActive(false);
            });
        }
        _tweens.Add(all);
        action.CompleteAfter(amount * flight + growth);
    }

    // ---- Choice of voiceovers before the start ----

    /// <summary>
    /// Sets the voiceover of an action, which does not have to be in the action's own list. With null, the action plays
    /// a voiceover from that list.
    /// </summary>
    /// <remarks>Has no effect on actions that choose at random or list only one voiceover.</remarks>
    public void SetVoiceover(string actionDescription, AddressableVoiceover? voiceover) =>
        _chosenVoiceovers[actionDescription] = voiceover;

    /// <summary>
    /// Makes an action play the voiceover with this name. Returns false if there is no such action, or if the voiceover
    /// is not in the list of the action.
    /// </summary>
    public bool SetVoiceoverClip(string actionDescription, string clipName)
    {
        foreach (var (actionIndex, action) in FindActions(actionDescription))
            for (int i = 0; i < action.ClipReferences.Count; i++)
                if (action.ClipReferences[i]?.ResourceName == clipName) return Choose(actionIndex, i);
        return false;
    }

    public bool SetVoiceoverClip(string actionDescription, int clipIndex)
    {
        foreach (var (actionIndex, action) in FindActions(actionDescription))
        {
            if (clipIndex >= action.ClipReferences.Count)
                throw new ArgumentOutOfRangeException(nameof(clipIndex), VoiceoverIndexError);
            return Choose(actionIndex, clipIndex);
        }
        return false;
    }

    /// <summary>
    /// Chooses a random voiceover of an action, but only from those whose names contain the given voice ID.
    /// </summary>
    public bool ChooseRandomVoiceoverClipByVariant(string actionDescription, string variantID)
    {
        foreach (var (actionIndex, action) in FindActions(actionDescription))
        {
            var clips = action.ClipReferences;
            int[] matches = [.. Enumerable.Range(0, clips.Count).Where(i => IsVariant(clips[i]?.ResourceName))];
            return matches.Length > 0 && Choose(actionIndex, Dice.Pick(matches));
        }
        return false;

        bool IsVariant(string? clip) => clip?.Contains(variantID, StringComparison.Ordinal) == true;
    }

    private IEnumerable<(int ActionIndex, VOAction Action)> FindActions(string actionDescription)
    {
        if (Sequence is not { } sequence) yield break;
        int actionIndex = 0;
        var steps = sequence.Steps.Where(static step => step != null);
        foreach (var action in steps.SelectMany(static step => step!.VOActions))
        {
            if (action.IsActionIndependent) continue;
            if (action.Description == actionDescription) yield return (actionIndex, action);
            actionIndex++;
        }
    }

    private bool Choose(int actionIndex, int index)
    {
        while (_voiceoverIndexes.Count <= actionIndex) _voiceoverIndexes.Add(0);
        _voiceoverIndexes[actionIndex] = index;
        return true;
    }
}
