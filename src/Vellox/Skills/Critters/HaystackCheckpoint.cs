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
/// The end of a rescue: somebody is stuck in the hay. Whoever comes and is played by the child frees it with a touch; the guide runs to its friend,
/// and they dance. With the end of that scene the rescue is complete.
/// </summary>
public sealed class HaystackCheckpoint : PathCheckpoint
{
    /// <summary>Metres that the guide keeps from its friend.</summary>
    public const float DistanceFromNPC = 0.3f;
    /// <summary>Seconds before the child's friend turns, and how long that takes.</summary>
    public const float OrientStartTime = 0.5f, OrientRotationTime = 0.5f;

    /// <summary>Whoever runs after the guide has the hay in the picture by then.</summary>
    private const float SecondsToCome = 3;

    /// <summary>Who is free jumps back that far: so near, the guide would stand in its feathers.</summary>
    private const float Leap = 0.5f, LeapHeight = 0.35f, LeapTime = 0.4f;

    /// <summary>Where somebody is stuck.</summary>
    [Authored] private Transform? _spawnPoint = null;
    [Authored] private SequenceHandler? _sequenceHandler = null;
    [Authored] private HaystackAnimator _haystackAnimator = null!;
    [Authored] private Transform? _cameraFollowTargetTransform = null;
    /// <summary>Is put where the guide goes.</summary>
    [Authored] private Transform? _npcSpotTransform = null;
    [Authored] private HaystackCameraHandler? _cameraHandler = null;
    [Authored] private MarkerTarget? _pointer = null;
    /// <summary>Of the hay, on its sign.</summary>
    [Authored] private Texture? _picture = null;

    private CritterRescueActivityManager? _activity;
    private StageTimer? _orientTimer;
    private bool _isSpokenOf, _isOutroPlaying;
    private float _unseen;

    public override Tag CollisionTag => StageTags.PlayerCharacter;
    public override Transform Goal => _spawnPoint ?? Transform;

    private SequenceHandler? Outro => _sequenceHandler == null ? null : _sequenceHandler;
    private Vector3 StuckAt => Goal.Position;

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

    /// <summary>"Look!" is said once there is something to be seen: the hay, or for whoever stays behind the sign that leads there.</summary>
    protected override void Update()
    {
        if (_isSpokenOf || !StageVisibility.IsStageVisible || !ScreenVisibility.IsFullyVisible(StuckAt) && (_unseen += Clock.Delta) < SecondsToCome) return;
        _isSpokenOf = true;
        _activity?.SayWhatToDo();
    }

    protected override void OnDestroyed()
    {
        _orientTimer?.Dispose();
        if (Outro is not { } outro) return;
        outro.SequenceCompleted -= OnOutroCompleted;
        outro.StopSequence();
    }

    // ---- It is found ----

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
        Vector3 from = guide.Transform.Position, way = StuckAt - from;
        var spot = from + way.Normalized() * (way.Length() - DistanceFromNPC);
        _npcSpotTransform.Position = spot;
        if (CharacterUtilities.ActiveCharacter?.SceneObject is { } friend)
        {
            // Whoever has come from the viewer's side would hide them both; the scene first stops whoever is on the way.
            DelayCall.ByOneFrame(() =>
            {
                if (_isOutroPlaying) ConversationPose.StepBeside(Goal, Camera.Main, spot);
            });
            _orientTimer = new(this, OrientStartTime);
            _orientTimer.Completed += timer =>
            {
                if (ConversationPose.IsWalking) timer.Start();
                else ConversationPose.LookAt(spot, friend.Transform, Camera.Main, OrientRotationTime);
            };
            _orientTimer.Start();
        }
        if (_cameraFollowTargetTransform != null) _cameraFollowTargetTransform.Position = ((spot + StuckAt) / 2) with { Y = _activity.CameraFollowPosition.Y };
    }

    private void PlayOutro()
    {
        if (Outro is not { } outro) return;
        if (_cameraHandler != null)
        {
            _cameraHandler.Object.SetActive(false);
            outro.OverrideOriginalCamera = HaystackCameraHandler.GetStageVirtualCamera(CharacterUtilities.ActiveCharacter);
        }
        outro.SequenceCompleted += OnOutroCompleted;
        _isOutroPlaying = outro.StartSequence();
    }

    private void OnBurst(HaystackAnimator animator)
    {
        animator.AnimationCompleted -= OnBurst;
        base.OnCollided();
        if (!_isOutroPlaying) _activity?.CompleteActivity();             // there is no scene to wait for
    }

    private void OnOutroCompleted()
    {
        Outro!.SequenceCompleted -= OnOutroCompleted;
        Object.SetActive(false);
        _activity?.CompleteActivity();
    }

    // ---- Called by the scene ----

    /// <param name="duration">Seconds for the guide's way.</param>
    public void MoveNPCtoStuckCritter(float duration)
    {
        if (_activity?.NPC is not { } guide || _npcSpotTransform == null) return;
        var spot = _npcSpotTransform.Position;
        guide.Transform.LookAlong((spot - guide.Transform.Position) with { Y = 0 });
        _spawnPoint?.LookAlong((spot - StuckAt) with { Y = 0 });
        guide.Transform.MoveTo(spot, duration);
        _activity.StuckCritter?.Transform.JumpLocalTo(new(0, 0, -Leap), LeapHeight, 1, LeapTime);
        _activity.PlayPayoffSFX(StuckCritterData.OutroPayoffState.MoveToStuckCritter);
    }

    public void DoCritterDance()
    {
        _activity?.DoCritterDanceEnd();
        _activity?.PlayPayoffSFX(StuckCritterData.OutroPayoffState.Dance);
    }

    /// <summary>The scene has wool fly up where they are.</summary>
    public void HideCritters()
    {
        _activity?.NPC?.SetActive(false);
        _activity?.StuckCritter?.SetActive(false);
    }
}

/// <summary>The hay flies apart.</summary>
public sealed class HaystackAnimator : Component
{
    public const float SecondsToBurst = 2;

    [Authored] private SceneObject? _haystackGameObject = null;
    [Authored] private ParticleSystem? _poofEmitter = null;
    [Authored] private AudioClip? _poofSFX = null;

    private StageTimer? _timer;                              // once it shows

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
