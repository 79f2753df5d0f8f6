using Kestry.Core;
using Kestry.Tagging;
using Kestry.Utilities;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Cutscenes;
using Kestry.Vellox.Markers;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Skills;

/// <summary>
/// The end of a critter rescue: a haystack in which a critter is stuck. The critter is free when the player character
/// touches the haystack.
/// </summary>
/// <remarks>
/// In a final cutscene, the guide runs to the rescued critter, and both of them dance.
/// The rescue is complete when the cutscene ends.
/// </remarks>
public sealed class HaystackCheckpoint : PathCheckpoint
{
    /// <summary>Metres between the guide and the rescued critter when they dance.</summary>
    public const float DistanceFromNPC = 0.3f;
    /// <summary>
    /// Seconds from the arrival of the player character until it turns to the critters, and the duration of that turn.
    /// </summary>
    public const float OrientStartTime = 0.5f, OrientRotationTime = 0.5f;

    /// <summary>
    /// Seconds after which the voiceover "Look!" is played even if the haystack is not visible. A character that
    /// follows the guide reaches the haystack sooner.
    /// </summary>
    private const float SecondsToArrive = 3;

    /// <summary>Position of the stuck critter.</summary>
    [Authored] private Transform? _spawnPoint = null;
    [Authored] private SequenceHandler? _sequenceHandler = null;
    [Authored] private HaystackAnimator _haystackAnimator = null!;
    [Authored] private Transform? _cameraFollowTargetTransform = null;
    /// <summary>The code moves this object to the position that the guide runs to.</summary>
    [Authored] private Transform? _npcSpotTransform = null;
    [Authored] private HaystackCameraHandler? _cameraHandler = null;
    [Authored] private MarkerTarget? _pointer = null;
    /// <summary>Image of the haystack, for the markers that point to it.</summary>
    [Authored] private Texture? _picture = null;

    private CritterRescueActivityManager? _activity;
    private StageTimer? _orientTimer;
    private bool _isAnnounced, _isOutroPlaying;
    private float _offScreenSeconds;

    public override Tag CollisionTag => StageTags.PlayerCharacter;
    public override Transform Goal => _spawnPoint ?? Transform;

    private SequenceHandler? Outro => _sequenceHandler.OrNull();
    private Vector3 StuckPosition => Goal.Position;

    public void Setup(SceneObject? critterPrefab, CritterRescueActivityManager activity)
    {
        _activity = activity;
        _pointer?.ChangeIcon(_picture, changeOffscreen: true, changeOnscreen: true);
        if (critterPrefab is null) return;
        var critter = Objects.Copy(critterPrefab, Goal);
        critter.Transform.LocalPosition = Vector3.Zero;
        critter.SetActive(true);
        activity.StuckCritter = critter;
    }

    /// <summary>Plays the voiceover "Look!" as soon as the haystack is visible.</summary>
    /// <remarks>
    /// If the haystack is still off the screen after some seconds, plays the voiceover anyway: by then, a marker at the
    /// screen edge points there.
    /// </remarks>
    protected override void Update()
    {
        if (_isAnnounced || !StageVisibility.IsStageVisible) return;
        if (!ScreenVisibility.IsFullyVisible(StuckPosition))
        {
            _offScreenSeconds += Clock.Delta;
            if (_offScreenSeconds < SecondsToArrive) return;
        }
        _isAnnounced = true;
        _activity?.SayWhatToDo();
    }

    protected override void OnDestroyed()
    {
        _orientTimer?.Dispose();
        if (Outro is not { } outro) return;
        outro.SequenceCompleted -= OnOutroCompleted;
        outro.StopSequence();
    }

    // ---- Rescue ----

    public override void OnCollided()
    {
        if (Collider is { } collider) collider.Enabled = false;
        CharacterUtilities.StopActiveCharacterAndTouch();
        _pointer?.IsMarkersActive = false;
        _activity?.ReachGoal();
        _haystackAnimator.AnimationCompleted += OnBurst;
        _haystackAnimator.PlayRescueAnimation();
        PlaceGuide();
        PlayOutro();
    }

    private void PlaceGuide()
    {
        if (_activity?.NPC is not { } guide || _npcSpotTransform == null) return;
        Vector3 from = guide.Transform.Position, offset = StuckPosition - from;
        var destination = from + offset.Normalized() * (offset.Length() - DistanceFromNPC);
        _npcSpotTransform.Position = destination;
        if (Outro is not { IsStaged: true } && CharacterUtilities.ActiveCharacter?.SceneObject is { } character)
        {
            _orientTimer = new(this, OrientStartTime);
            _orientTimer.Completed += _ => character.Transform.TurnTowards(destination, OrientRotationTime);
            _orientTimer.Start();
        }
        if (_cameraFollowTargetTransform == null) return;
        var middle = (destination + StuckPosition) / 2;
        _cameraFollowTargetTransform.Position = middle with { Y = _activity.CameraFollowPosition.Y };
    }

    private void PlayOutro()
    {
        if (Outro is not { } outro) return;
        if (_cameraHandler != null)
        {
            _cameraHandler.Object.SetActive(false);
            var character = CharacterUtilities.ActiveCharacter;
            outro.OverrideOriginalCamera = HaystackCameraHandler.GetStageVirtualCamera(character);
        }
        outro.SequenceCompleted += OnOutroCompleted;
        _isOutroPlaying = outro.StartSequence();
    }

    private void OnBurst(HaystackAnimator animator)
    {
        animator.AnimationCompleted -= OnBurst;
        base.OnCollided();
        // Without a cutscene, nothing else would complete the rescue.
        if (!_isOutroPlaying) _activity?.CompleteActivity();
    }

    private void OnOutroCompleted()
    {
        Outro!.SequenceCompleted -= OnOutroCompleted;
        Object.SetActive(false);
        _activity?.CompleteActivity();
    }

    // ---- Called by the cutscene ----

    /// <param name="duration">Seconds that the guide needs to reach the critter.</param>
    public void MoveNPCtoStuckCritter(float duration)
    {
        if (_activity?.NPC is not { } guide || _npcSpotTransform == null) return;
        var destination = _npcSpotTransform.Position;
        guide.Transform.LookAlong((destination - guide.Transform.Position) with { Y = 0 });
        _spawnPoint?.LookAlong((destination - StuckPosition) with { Y = 0 });
        guide.Transform.MoveTo(destination, duration);
        _activity.PlayPayoffSFX(StuckCritterData.OutroPayoffState.MoveToStuckCritter);
    }

    public void DoCritterDance()
    {
        _activity?.DoCritterDanceEnd();
        _activity?.PlayPayoffSFX(StuckCritterData.OutroPayoffState.Dance);
    }

    /// <summary>Called when particle effects cover both critters.</summary>
    public void HideCritters()
    {
        _activity?.NPC?.SetActive(false);
        _activity?.StuckCritter?.SetActive(false);
    }
}

/// <summary>Makes the haystack burst.</summary>
public sealed class HaystackAnimator : Component
{
    public const float SecondsToBurst = 2;

    [Authored] private SceneObject? _haystackGameObject = null;
    [Authored] private ParticleSystem? _poofEmitter = null;
    [Authored] private AudioClip? _poofSFX = null;

    private StageTimer? _timer;                             // null until the object is active for the first time

    public event Action<HaystackAnimator>? AnimationCompleted;

    protected override void OnWake()
    {
        _timer = new(this, SecondsToBurst);
        _timer.Completed += _ => Guard.Raise(AnimationCompleted, this);
    }

    protected override void OnDestroyed() => _timer?.Dispose();

    public void PlayRescueAnimation()
    {
        _poofEmitter?.Play();
        CoreServices.Get<IAudioService>()?.PlaySFX(_poofSFX, isStageSFX: true);
        _haystackGameObject?.SetActive(false);
        _timer!.Start();
    }
}
