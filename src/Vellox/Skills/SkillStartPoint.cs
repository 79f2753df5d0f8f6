using Kestry.Timing;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Cutscenes;
using Kestry.Vellox.Events;

namespace Kestry.Vellox.Skills;

/// <summary>
/// Where a trail begins: somebody waits there and has a short scene to play. The trail follows by a clock of its own, whether the scene is over or
/// not.
/// </summary>
public abstract class SkillStartPoint : Component
{
    /// <summary>Seconds before the friend turns, and how long that takes.</summary>
    public const float OrientStartTime = 0.5f, OrientRotationTime = 0.5f;
    private const float SecondsToWait = 0.1f;

    [Authored] private SequenceHandler? _sequenceHandler = null;
    [Authored] private SkillSpot? _npcSpot = null;

    private StageTimer _activityStartTimer = null!, _orientTimer = null!;
    private Transform? _activator;
    private Tween? _turn;
    private bool _isUnderWay;

    /// <summary>The friend who can help has come.</summary>
    public event Action? NPCActivated;
    /// <summary>Now the trail is to show.</summary>
    public event Action? StartTimerCompleted;
    public EventWrapper Collided { get; } = new();

    public SequenceHandler? Sequence => _sequenceHandler == null ? null : _sequenceHandler;
    public SkillSpot? Spot => _npcSpot == null ? null : _npcSpot;
    public Vector3 HotspotPosition => (Spot?.ActivationVisuals?.Transform ?? Transform).Position;

    /// <summary>Seconds from the first word to the trail.</summary>
    protected abstract float SecondsToStart { get; }
    /// <summary>To what the friend turns.</summary>
    protected abstract Vector3 Sight { get; }
    /// <summary>Metres from whoever speaks to the friend.</summary>
    protected virtual float Distance => ConversationPose.Beside;

    protected override void OnWake()
    {
        _activityStartTimer = new(this, 0);
        _activityStartTimer.Completed += _ => Guard.Raise(StartTimerCompleted);
        _orientTimer = new(this, OrientStartTime);
        _orientTimer.Completed += OnOrientTimerCompleted;
        if (_npcSpot != null) _npcSpot.NPCActivated += OnNPCActivated;
    }

    protected override void OnDestroyed()
    {
        if (_npcSpot is not null) _npcSpot.NPCActivated -= OnNPCActivated;
        _activityStartTimer.Dispose();
        _orientTimer.Dispose();
    }

    // ---- Somebody waits ----

    /// <param name="startSpot">Where this object itself stands.</param>
    /// <param name="npcRotation">Degrees.</param>
    protected void Place(SceneObject npc, Vector3 startSpot, Vector3 npcPosition, float npcRotation)
    {
        Transform.Position = startSpot;
        npc.SetActive(true);
        npc.Transform.Place(npcPosition, Maths.Rotation(npcRotation, Vector3.UnitY));
        if (Spot is not { } spot) return;
        spot.Transform.SetParent(npc.Transform);
        spot.Transform.LocalPosition = Vector3.Zero;
        spot.Transform.LocalEuler = new(0, -90, 0);
        if (spot.Marker is { } marker) marker.Transform.Rotation = Quaternion.Identity;
    }

    /// <summary>As it is before the first word.</summary>
    public virtual void ResetToNPCMode() { }

    public void SetHotspotActive(bool active)
    {
        if (active) Spot?.Show();
        else Spot?.Hide();
    }

    // ---- The first words ----

    /// <summary>Lines are chosen here.</summary>
    protected virtual void PrepareIntro() { }

    private void OnNPCActivated(SceneObject activator)
    {
        _isUnderWay = true;
        Guard.Raise(NPCActivated);                           // first: whatever was being said ends with it
        if (!_isUnderWay) return;                           // somebody has called it off at once
        _activator = activator.Transform;
        _orientTimer.Duration = OrientStartTime;
        _orientTimer.Start();
        PrepareIntro();
        Sequence?.StartSequence();
        if (Spot is { } spot) ConversationPose.StepBeside(spot.Transform, spot.StageCamera, Sight, Distance);
        _activityStartTimer.Duration = SecondsToStart;
        _activityStartTimer.Start();
        Spot?.Hide();
    }

    private void OnOrientTimerCompleted(ITimer timer)
    {
        if (_activator == null) return;
        if (ConversationPose.IsWalking)
        {
            timer.Duration = SecondsToWait;
            timer.Start();
        }
        else _turn = ConversationPose.LookAt(Sight, _activator, Spot?.StageCamera, OrientRotationTime);
    }

    /// <summary>As if nobody had come.</summary>
    public void Cancel()
    {
        _isUnderWay = false;
        _activityStartTimer.Reset();
        _orientTimer.Reset();
        _turn?.Kill();
        Sequence?.StopSequence();
    }

    /// <summary>Before it goes: whoever stands there stays.</summary>
    public void Cleanup()
    {
        Spot?.Cleanup();
        Spot?.Transform.SetParent(Transform);
        Cancel();
    }
}
