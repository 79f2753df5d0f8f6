using Kestry.Animations;
using Kestry.Characters;
using Kestry.Core;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Characters;

namespace Kestry.Vellox.Skills;

/// <summary>An animal in a critter rescue: either the guide or the animal that is stuck in a haystack.</summary>
/// <remarks>
/// The guide leads the player character along a trail to the haystack, and waits when the character falls behind.
/// The stuck animal dances for joy after its rescue.
/// </remarks>
public abstract class CritterController : Component
{
    /// <summary>Seconds that a critter needs to turn to another direction.</summary>
    public const float LookTime = 0.25f;
    /// <summary>Metres per second on the trail.</summary>
    public const float CritterMaximumSpeed = 5;
    /// <summary>
    /// Metres between the guide and the player character. The guide stops if the distance is larger than the first
    /// value, and continues if it is smaller than the second one.
    /// </summary>
    public const float StoppingCheckDistance = 4, WalkingCheckDistance = 2;
    /// <summary>Metres per second at which a critter of scale 1 has a <see cref="SpeedRatio"/> of 1.</summary>
    public const float MaxSpeed = 4;
    /// <summary>
    /// The speed ratio during a dance. Almost 0, so that the legs do not run, but not exactly 0, because that would
    /// allow idle gestures.
    /// </summary>
    public const float DanceSpeedRatio = 0.001f;
    /// <summary>
    /// The haystack appears when the guide is less than this many metres away from the end of the trail.
    /// </summary>
    public const float EndRevealDistance = 2;

    private const float EndDistance = 1, GroundReach = 10, DegreesPerSecond = 600;
    private const float MinTrailDistance = 0.5f;            // metres; nearer checkpoints don't show the direction

    /// <summary>Plays the sounds of the animations.</summary>
    /// <remarks>Muted during dances that are accompanied by another sound.</remarks>
    [Authored] private AnimatorAudioHandler? _audioHandler = null;
    [Authored] private Animator? _animator = null;
    /// <summary>The only animator state that is not a dance.</summary>
    [Authored] private string _idleStateName = "Locomotion";
    /// <summary>Keeps characters from walking into the guide.</summary>
    /// <remarks>Disabled during the mission, when it would block the character that follows the guide.</remarks>
    [Authored] private NavigationObstacle? _obstacle = null;

    private readonly AnimatorParameter _happyDanceTrigger = new("HappyDanceTrigger");
    private CritterRescueActivityManager? _activity, _subscribedActivity;
    private Vector3 _lastMovedPosition, _velocity, _finalCheckpoint;
    private Vector3 _runDirection;                          // in which the guide was running before it stopped
    private Tween? _pathTween, _turningTween;
    private int _lastRevealedIndex;
    private bool _isMoving, _shouldMove, _atEndOfPath, _isActivityStarted;
    private bool _isAnimating;
    private int _maxLoops, _loopIndex;

    public CritterRescueActivityManager? Activity => _activity ??= FindActivity();

    private static CritterRescueActivityManager? FindActivity()
    {
        var activity = CoreServices.Get<IActivitiesService>()?.GetActivity(nameof(CritterRescueActivityManager));
        return activity as CritterRescueActivityManager;
    }

    /// <summary>Speed of the animation in which the critter runs, from 0 to about 1.</summary>
    public float SpeedRatio =>
        IsDancing ? DanceSpeedRatio : (_velocity with { Y = 0 }).Length() / (Transform.WorldScale.X * MaxSpeed);

    public virtual bool IsDancing => IsBodyDancing;

    private bool IsBodyDancing =>
        Animator is { } animator && (!animator.Current(0).Is(_idleStateName) || animator.InTransition(0));

    protected Animator? Animator => _animator.OrNull();

    protected bool CanPlayAudio
    {
        set
        {
            if (_audioHandler != null) _audioHandler.CanPlayAudio = value;
        }
    }

    protected override void OnEnabled() => ResetCritter();

    protected override void OnDisabled()
    {
        SubscribeToDances(null);
        StopDance();
    }

    protected override void OnDestroyed() => StopMoving();

    protected override void Update()
    {
        ContinueDance();
        if (Clock.Delta > 0) _velocity = (Transform.Position - _lastMovedPosition) / Clock.Delta;
        if (Activity is { } activity)
        {
            bool isGuide = activity.NPC == Object;
            if (isGuide || activity.StuckCritter == Object) SubscribeToDances(activity);
            if (isGuide) UpdateGuide(activity);
        }
        _lastMovedPosition = Transform.Position;
    }

    private void SubscribeToDances(CritterRescueActivityManager? activity)
    {
        if (ReferenceEquals(activity, _subscribedActivity)) return;
        if (_subscribedActivity is { } previous)
        {
            previous.CritterDanceIntroActivated -= DoCritterDanceIntro;
            previous.CritterDanceOutroActivated -= DoCritterDanceOutro;
        }
        _subscribedActivity = activity;
        if (activity is null) return;
        activity.CritterDanceIntroActivated += DoCritterDanceIntro;
        activity.CritterDanceOutroActivated += DoCritterDanceOutro;
    }

    // ---- Movement ----

    private void UpdateGuide(CritterRescueActivityManager activity)
    {
        _obstacle?.Enabled = !activity.IsActive;
        if (!StageVisibility.IsStageVisible)
        {
            _pathTween?.Pause();
            _shouldMove |= _isMoving;
        }
        else if (activity is { IsActive: true, CanCritterMove: true, FollowPath: { IsActive: true } path })
        {
            _isActivityStarted = true;
            if (CharacterUtilities.ActiveCharacter?.SceneObject is { } character)
                UpdateMovement(character.Transform, path);
        }
        else if (_isActivityStarted)
        {
            _isActivityStarted = false;
            ResetCritter();
        }
    }

    private void UpdateMovement(Transform character, FollowPath path)
    {
        if (_turningTween is not null || _atEndOfPath) return;
        var end = path.GetCheckpointPosition(path.LastActiveCheckpointIndex);
        float distance = Vector3.Distance(Transform.Position, character.Position);
        if (Vector3.Distance(Transform.Position, end) < EndDistance)
        {
            _atEndOfPath = true;
            if (_isMoving) Stop(end, isEndOfPath: true);
        }
        else if (!_isMoving) WaitForCharacter(character.Position, distance, path);
        else if (distance > StoppingCheckDistance) Stop(character.Position, isEndOfPath: false);
        else if (_shouldMove || _lastRevealedIndex < path.LastRevealedCheckpointIndex)
        {
            Move(path);
            Activity!.SetExclamationVisibility(false);
        }
    }

    private void WaitForCharacter(Vector3 characterPosition, float distance, FollowPath path)
    {
        if (distance >= WalkingCheckDistance)
        {
            TurnTowardsCharacter(characterPosition);
            return;
        }
        _isMoving = true;
        Turn(Transform.Position + GetTrailDirection(path), () => _shouldMove = true);
    }

    /// <summary>Returns the direction in which the guide will run on.</summary>
    /// <remarks>It has to face this direction before it starts, or it would turn from one frame to the next.</remarks>
    private Vector3 GetTrailDirection(FollowPath path)
    {
        if (_pathTween is not null) return _runDirection;
        int next = 0;
        while (next < path.LastActiveCheckpointIndex && OffsetTo(next).Length() < MinTrailDistance) next++;
        return OffsetTo(next);

        Vector3 OffsetTo(int checkpoint) => path.GetCheckpointPosition(checkpoint) - Transform.Position;
    }

    /// <summary>
    /// Limits the speed of the turn, so that the guide does not jerk around when the character runs past it.
    /// </summary>
    private void TurnTowardsCharacter(Vector3 characterPosition)
    {
        var direction = (characterPosition - Transform.Position) with { Y = 0 };
        if (direction.Normalized() == Vector3.Zero) return;
        float heading = MathF.Atan2(direction.X, direction.Z) * Maths.ToDegrees;
        float remainingTurn = Maths.DeltaAngle(Transform.Euler.Y, heading);
        float maxTurn = DegreesPerSecond * Clock.Delta;
        Transform.Rotate(Vector3.UnitY, Math.Clamp(remainingTurn, -maxTurn, maxTurn), own: false);
    }

    /// <summary>
    /// Starts to move the guide along the whole trail, including checkpoints that have not appeared yet. A guide that
    /// has stopped on the way continues from there.
    /// </summary>
    private void Move(FollowPath path)
    {
        _lastRevealedIndex = path.LastRevealedCheckpointIndex;
        _shouldMove = false;
        if (_pathTween is not null)
        {
            _pathTween.Resume();
            return;
        }
        var checkpoints = Enumerable.Range(0, path.LastActiveCheckpointIndex + 1).Select(path.GetCheckpointPosition);
        Vector3[] points = [Transform.Position, .. checkpoints];
        for (int i = 0; i < points.Length; i++)
            if (Navigation.Nearest(points[i], GroundReach, Navigation.AllAreas, out var ground))
                points[i].Y = ground.Point.Y;
        _finalCheckpoint = points[^1];
        _pathTween = Transform.MoveAlong(points, CritterMaximumSpeed, facesForward: true)
            .SpeedBased()
            .OnUpdate(OnMoved)
            .OnComplete(() => _pathTween = null);
    }

    private void OnMoved()
    {
        _runDirection = Transform.Forward;
        if (Vector3.Distance(Transform.Position, _finalCheckpoint) < EndRevealDistance) Activity?.RevealEndPoint();
    }

    private void Stop(Vector3 lookAtPosition, bool isEndOfPath)
    {
        if (isEndOfPath) Kill(ref _pathTween);
        else _pathTween?.Pause();
        _isMoving = false;
        Turn(lookAtPosition, () => Activity?.SetExclamationVisibility(!isEndOfPath));
    }

    private void Turn(Vector3 towards, Action whenDone) =>
        _turningTween = Transform.TurnTowards(towards, LookTime).Ease(Ease.InOutSine).OnComplete(() =>
    {
        _turningTween = null;
        whenDone();
    });

    private void ResetCritter()
    {
        _lastMovedPosition = Transform.Position;
        _isMoving = _shouldMove = _atEndOfPath = false;
        _lastRevealedIndex = 0;
        StopMoving();
    }

    private void StopMoving()
    {
        Kill(ref _pathTween);
        Kill(ref _turningTween);
    }

    private static void Kill(ref Tween? tween)
    {
        tween?.Kill();
        tween = null;
    }

    // ---- Dances ----

    /// <param name="loops">Number of dances, or -1 to repeat them forever.</param>
    /// <param name="playSFX">True to play the sounds of the dance animation.</param>
    public virtual void DoCritterDanceIntro(int loops, bool playSFX) => DoHappyDance(loops, playSFX);

    public void DoCritterDanceOutro(int loops, bool playSFX) => DoHappyDance(loops, playSFX);

    public virtual void StopDance() => EndHappyDance();

    private void DoHappyDance(int loops, bool playSFX)
    {
        CanPlayAudio = playSFX;
        (_isAnimating, _maxLoops, _loopIndex) = (Animator is not null, loops, 0);
    }

    private void ContinueDance()
    {
        if (!_isAnimating || IsBodyDancing) return;
        if (_loopIndex++ == _maxLoops) EndHappyDance();
        else Animator!.SetTrigger(_happyDanceTrigger);
    }

    private void EndHappyDance()
    {
        _isAnimating = false;
        CanPlayAudio = true;
    }
}

/// <summary>
/// A critter that only plays its dance animation, and does not hop like <see cref="SeagullController"/>.
/// </summary>
public sealed class CrabController : CritterController;

/// <summary>Used for small and large birds. In <see cref="DoCritterDanceIntro"/>, they hop while they dance.</summary>
public sealed class SeagullController : CritterController
{
    /// <summary>Height of each hop in metres, and duration of all hops together in seconds.</summary>
    public const float JumpPower = 0.05f, Duration = 1.75f;
    public const int NumberOfJumps = 3;

    private Tween? _jumps;

    public override bool IsDancing => _jumps is not null || base.IsDancing;

    public override void DoCritterDanceIntro(int loops, bool playSFX)
    {
        StopDance();
        if (loops == 0) return;
        base.DoCritterDanceIntro(loops, playSFX);           // flaps the wings
        _jumps = Transform.JumpTo(Transform.Position, JumpPower, NumberOfJumps, Duration)
            .Loops(loops)
            .OnComplete(StopDance);
    }

    public override void StopDance()
    {
        base.StopDance();
        _jumps?.Kill();
        _jumps = null;
    }
}

/// <summary>Adapts the speed of the running animation to the speed of the critter.</summary>
public sealed class CritterLocomotionAnimation : CharacterAnimation
{
    [Authored] private CritterController? _critter = null;

    private readonly AnimatorParameter _speedParameter = new("RunSpeed");
    private IdleAnimation? _idleAnimation;

    protected override void OnWake() => _idleAnimation = Get<IdleAnimation>();

    protected override void Update()
    {
        if (_critter == null) return;
        float ratio = _critter.SpeedRatio;
        MainBodyAnimator?.SetFloat(_speedParameter, ratio);
        SetSpeed(BodyPartsAnimators, ratio);
        SetSpeed(_idleAnimation?.CustomIdleObjects, ratio);
    }

    private void SetSpeed(List<Animator>? animators, float ratio)
    {
        if (animators is null) return;
        foreach (var animator in animators)
            if (animator != null) animator.SetFloat(_speedParameter, ratio);
    }
}
