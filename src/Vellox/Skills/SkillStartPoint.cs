using Kestry.Timing;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Cutscenes;
using Kestry.Vellox.Events;

namespace Kestry.Vellox.Skills;

/// <summary>
/// The start of a trail, where an NPC explains the task in a short cutscene. The trail appears after a fixed time,
/// which also ends the cutscene.
/// </summary>
public abstract class SkillStartPoint : Component
{
    /// <summary>
    /// Seconds from the start of the conversation until the character turns to <see cref="LookTarget"/>, and the
    /// duration of that turn.
    /// </summary>
    public const float OrientStartTime = 0.5f, OrientRotationTime = 0.5f;

    [Authored] private SequenceHandler? _sequenceHandler = null;
    [Authored] private SkillSpot? _npcSpot = null;

    private StageTimer _activityStartTimer = null!, _orientTimer = null!;
    private Transform? _activator;
    private Tween? _turnTween;
    private bool _isUnderWay;

    /// <summary>Raised when the character that can help the NPC has arrived.</summary>
    public event Action? NPCActivated;
    /// <summary>Raised when the trail that the character has to follow should appear.</summary>
    public event Action? StartTimerCompleted;
    public EventWrapper Collided { get; } = new();

    public SequenceHandler? Sequence => _sequenceHandler.OrNull();
    public SkillSpot? Spot => _npcSpot.OrNull();
    public Vector3 HotspotPosition => (Spot?.ActivationVisuals?.Transform ?? Transform).Position;

    /// <summary>
    /// Seconds between the arrival of the character and the appearance of the trail that it has to follow.
    /// </summary>
    protected abstract float SecondsToStart { get; }
    /// <summary>The point that the character looks at during the introduction.</summary>
    protected abstract Vector3 LookTarget { get; }

    protected override void OnWake()
    {
        _activityStartTimer = new(this, 0);
        _activityStartTimer.Completed += _ =>
        {
            // If the map covered the stage meanwhile, the NPC has started its sentence again, so the cutscene is still
            // running.
            Sequence?.StopSequence();
            Guard.Raise(StartTimerCompleted);
        };
        _orientTimer = new(this, OrientStartTime);
        _orientTimer.Completed += _ =>
        {
            if (_activator != null) _turnTween = _activator.TurnTowards(LookTarget, OrientRotationTime);
        };
        if (_npcSpot != null) _npcSpot.NPCActivated += OnNPCActivated;
    }

    protected override void OnDestroyed()
    {
        if (_npcSpot is not null) _npcSpot.NPCActivated -= OnNPCActivated;
        _activityStartTimer.Dispose();
        _orientTimer.Dispose();
    }

    // ---- Placement ----

    /// <param name="startPosition">New position of this start point.</param>
    /// <param name="npcRotation">Degrees.</param>
    protected void Place(SceneObject npc, Vector3 startPosition, Vector3 npcPosition, float npcRotation)
    {
        Transform.Position = startPosition;
        npc.SetActive(true);
        npc.Transform.Place(npcPosition, Maths.Rotation(npcRotation, Vector3.UnitY));
        Sequence?.SetSpeaker(npc);
        if (Spot is not { } spot) return;
        spot.Transform.SetParent(npc.Transform);
        spot.Transform.LocalPosition = Vector3.Zero;
        spot.Transform.LocalEuler = new(0, -90, 0);
        if (spot.Marker is { } marker) marker.Transform.Rotation = Quaternion.Identity;
    }

    /// <summary>
    /// Resets objects that the introduction has changed, such as a vase, so that the introduction can be played again.
    /// </summary>
    public virtual void ResetToNPCMode() { }

    public void SetHotspotActive(bool active)
    {
        if (active) Spot?.Show();
        else Spot?.Hide();
    }

    // ---- Introduction ----

    /// <summary>Called before the introduction, to choose the voiceovers.</summary>
    protected virtual void PrepareIntro() { }

    private void OnNPCActivated(SceneObject activator)
    {
        _isUnderWay = true;
        // Has to be raised before the conversation begins: the handler starts the mission, which stops the current
        // voiceover.
        Guard.Raise(NPCActivated);
        if (!_isUnderWay) return;                           // aborted by an event handler
        _activator = activator.Transform;
        if (Sequence is not { IsStaged: true }) _orientTimer.Start();
        PrepareIntro();
        Sequence?.StartSequence();
        _activityStartTimer.Duration = SecondsToStart;
        _activityStartTimer.Start();
        Spot?.Hide();
    }

    /// <summary>Stops the introduction. It can be started again.</summary>
    public void Cancel()
    {
        _isUnderWay = false;
        _activityStartTimer.Reset();
        _orientTimer.Reset();
        _turnTween?.Kill();
        Sequence?.StopSequence();
    }

    /// <summary>Has to be called before this object is destroyed.</summary>
    /// <remarks>The NPC stays in the stage, so <see cref="Spot"/> is detached from it.</remarks>
    public void Cleanup()
    {
        Spot?.Cleanup();
        Spot?.Transform.SetParent(Transform);
        Cancel();
    }
}
