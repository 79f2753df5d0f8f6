using Kestry.Animations;
using Kestry.Characters;
using Kestry.Core;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Characters;

namespace Kestry.Vellox.Skills;

/// <summary>
/// A small animal of a rescue. The guide runs ahead along the trail, looks back, and waits for whoever falls behind; whoever is stuck only dances
/// when it is free.
/// </summary>
public abstract class CritterController : Component
{
    /// <summary>Seconds of every turn.</summary>
    public const float LookTime = 0.25f;
    /// <summary>Metres a second on the trail.</summary>
    public const float CritterMaximumSpeed = 5;
    /// <summary>Metres to the child's friend: beyond the one the guide waits, within the other it sets off.</summary>
    public const float StoppingCheckDistance = 4, WalkingCheckDistance = 2;
    /// <summary>Metres a second, by a critter of size 1, that count as running with all its might.</summary>
    public const float MaxSpeed = 4;
    /// <summary>While it dances: it stands still for its legs, but not for its mood.</summary>
    public const float DanceSpeedRatio = 0.001f;
    public const float EndRevealDistance = 2;

    private const float EndDistance = 1, GroundReach = 10, DegreesPerSecond = 600;

    /// <summary>Silent in dances that have a sound of their own.</summary>
    [Authored] private AnimatorAudioHandler? _audioHandler = null;
    [Authored] private Animator? _animator = null;
    /// <summary>In any other state it dances.</summary>
    [Authored] private string _idleStateName = "Locomotion";
    /// <summary>Nobody walks into a guide that waits; one that runs would hold up whoever follows.</summary>
    [Authored] private NavigationObstacle? _obstacle = null;

    private readonly AnimatorParameter _happyDanceTrigger = new("HappyDanceTrigger");
    private CritterRescueActivityManager? _activity, _dancesFor;
    private Vector3 _lastMovedPosition, _speed, _finalCheckpoint;
    private Tween? _pathTween, _turningTween;
    private int _lastRevealedIndex;
    private bool _isMoving, _shouldMove, _atEndOfPath, _isActivityStarted;
    private bool _isAnimating;
    private int _maxLoops, _loopIndex;

    public CritterRescueActivityManager? Activity => _activity ??= CoreServices.Get<IActivitiesService>()?.GetActivity(nameof(CritterRescueActivityManager)) as CritterRescueActivityManager;

    /// <summary>How fast it runs, from 0 to about 1.</summary>
    public float SpeedRatio => IsDancing ? DanceSpeedRatio : (_speed with { Y = 0 }).Length() / (Transform.WorldScale.X * MaxSpeed);

    public virtual bool IsDancing => IsBodyDancing;

    private bool IsBodyDancing => Animator is { } body && (!body.Current(0).Is(_idleStateName) || body.InTransition(0));

    protected Animator? Animator => _animator == null ? null : _animator;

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
        Listen(null);
        StopDance();
    }

    protected override void OnDestroyed() => ForgetWay();

    protected override void Update()
    {
        KeepDancing();
        if (Clock.Delta > 0) _speed = (Transform.Position - _lastMovedPosition) / Clock.Delta;
        if (Activity is { } activity)
        {
            bool isGuide = activity.NPC == Object;
            if (isGuide || activity.StuckCritter == Object) Listen(activity);
            if (isGuide) Guide(activity);
        }
        _lastMovedPosition = Transform.Position;
    }

    private void Listen(CritterRescueActivityManager? activity)
    {
        if (ReferenceEquals(activity, _dancesFor)) return;
        if (_dancesFor is { } before)
        {
            before.CritterDanceIntroActivated -= DoCritterDanceIntro;
            before.CritterDanceOutroActivated -= DoCritterDanceOutro;
        }
        _dancesFor = activity;
        if (activity is null) return;
        activity.CritterDanceIntroActivated += DoCritterDanceIntro;
        activity.CritterDanceOutroActivated += DoCritterDanceOutro;
    }

    // ---- The way ----

    private void Guide(CritterRescueActivityManager activity)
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
            if (activity.PathFollowingTargetTransform is { } target && CharacterUtilities.ActiveCharacter?.SceneObject is { } friend) UpdateMovement(friend.Transform, target, path);
        }
        else if (_isActivityStarted)
        {
            _isActivityStarted = false;
            ResetCritter();
        }
    }

    private void UpdateMovement(Transform friend, Transform target, FollowPath path)
    {
        if (_turningTween is not null || _atEndOfPath) return;
        var end = path.GetCheckpointPosition(path.LastActiveCheckpointIndex);
        float distance = Vector3.Distance(Transform.Position, friend.Position);
        if (Vector3.Distance(Transform.Position, end) < EndDistance)
        {
            _atEndOfPath = true;
            if (_isMoving) Stop(end, isEndOfPath: true);
        }
        else if (!_isMoving) Await(friend.Position, distance, target);
        else if (distance > StoppingCheckDistance) Stop(friend.Position, isEndOfPath: false);
        else if (_shouldMove || _lastRevealedIndex < path.LastRevealedCheckpointIndex)
        {
            Move(path);
            Activity!.SetExclamationVisibility(false);
        }
    }

    private void Await(Vector3 friend, float distance, Transform target)
    {
        if (distance >= WalkingCheckDistance)
        {
            LookAfter(friend);
            return;
        }
        _isMoving = true;
        Turn(target.Position, () => _shouldMove = true);
    }

    /// <summary>Whoever runs past is followed with the eyes, not with a jerk.</summary>
    private void LookAfter(Vector3 friend)
    {
        var way = (friend - Transform.Position) with { Y = 0 };
        if (way.Normalized() == Vector3.Zero) return;
        float most = DegreesPerSecond * Clock.Delta, missing = Maths.DeltaAngle(Transform.Euler.Y, MathF.Atan2(way.X, way.Z) * Maths.ToDegrees);
        Transform.Rotate(Vector3.UnitY, Math.Clamp(missing, -most, most), own: false);
    }

    /// <summary>All of the trail at once, also what does not show yet: only waiting holds it back.</summary>
    private void Move(FollowPath path)
    {
        _lastRevealedIndex = path.LastRevealedCheckpointIndex;
        _shouldMove = false;
        if (_pathTween is not null)
        {
            _pathTween.Resume();
            return;
        }
        Vector3[] points = [Transform.Position, .. Enumerable.Range(0, path.LastActiveCheckpointIndex + 1).Select(path.GetCheckpointPosition)];
        for (int i = 0; i < points.Length; i++)
            if (Navigation.Nearest(points[i], GroundReach, Navigation.AllAreas, out var ground)) points[i].Y = ground.Point.Y;
        _finalCheckpoint = points[^1];
        _pathTween = Transform.MoveAlong(points, CritterMaximumSpeed, facesForward: true).SpeedBased().OnUpdate(LookForEnd).OnComplete(() => _pathTween = null);
    }

    private void LookForEnd()
    {
        if (Vector3.Distance(Transform.Position, _finalCheckpoint) < EndRevealDistance) Activity?.RevealEndPoint();
    }

    private void Stop(Vector3 lookAtPosition, bool isEndOfPath)
    {
        if (isEndOfPath) End(ref _pathTween);
        else _pathTween?.Pause();
        _isMoving = false;
        Turn(lookAtPosition, () => Activity?.SetExclamationVisibility(!isEndOfPath));
    }

    private void Turn(Vector3 towards, Action whenDone) => _turningTween = Transform.TurnTowards(towards, LookTime).OnComplete(() =>
    {
        _turningTween = null;
        whenDone();
    });

    private void ResetCritter()
    {
        _lastMovedPosition = Transform.Position;
        _isMoving = _shouldMove = _atEndOfPath = false;
        _lastRevealedIndex = 0;
        ForgetWay();
    }

    private void ForgetWay()
    {
        End(ref _pathTween);
        End(ref _turningTween);
    }

    private static void End(ref Tween? motion)
    {
        motion?.Kill();
        motion = null;
    }

    // ---- Dances ----

    /// <param name="loops">-1 for no end.</param>
    /// <param name="playSFX">With its own sounds.</param>
    public virtual void DoCritterDanceIntro(int loops, bool playSFX) => DoHappyDance(loops, playSFX);

    public void DoCritterDanceOutro(int loops, bool playSFX) => DoHappyDance(loops, playSFX);

    public virtual void StopDance() => EndHappyDance();

    private void DoHappyDance(int loops, bool playSFX)
    {
        CanPlayAudio = playSFX;
        (_isAnimating, _maxLoops, _loopIndex) = (Animator is not null, loops, 0);
    }

    private void KeepDancing()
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

/// <summary>Clacks.</summary>
public sealed class CrabController : CritterController;

/// <summary>All birds, large and small. They hop before they set off.</summary>
public sealed class SeagullController : CritterController
{
    public const float JumpPower = 0.05f, Duration = 1.75f;
    public const int NumberOfJumps = 3;

    private Tween? _jumps;

    public override bool IsDancing => _jumps is not null || base.IsDancing;

    public override void DoCritterDanceIntro(int loops, bool playSFX)
    {
        StopDance();
        if (loops == 0) return;
        base.DoCritterDanceIntro(loops, playSFX);           // the wings help
        _jumps = Transform.JumpTo(Transform.Position, JumpPower, NumberOfJumps, Duration).Loops(loops).OnComplete(StopDance);
    }

    public override void StopDance()
    {
        base.StopDance();
        _jumps?.Kill();
        _jumps = null;
    }
}

/// <summary>Has the legs run as fast as the critter moves.</summary>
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
        Tell(BodyPartsAnimators, ratio);
        Tell(_idleAnimation?.CustomIdleObjects, ratio);
    }

    private void Tell(List<Animator>? animators, float ratio)
    {
        if (animators is null) return;
        foreach (var animator in animators)
            if (animator != null) animator.SetFloat(_speedParameter, ratio);
    }
}
