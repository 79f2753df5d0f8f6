using Kestry.Characters;
using Kestry.Core;
using Kestry.Hotspots;
using Kestry.Vellox.Markers;

namespace Kestry.Vellox.Activities;

/// <summary>
/// Detects the player character near an NPC that gives a mission, and shows a marker above the NPC's head.
/// </summary>
public sealed class ActivityMissionNPCSpot : Component, IApproachTarget
{
    private const float MinStep = 0.2f;
    // Frames for which Detect waits, so that the hotspot can raise Entered first.
    private const int HotspotFrames = 2;

    /// <summary>Visible on the ground while the player character can start or complete the mission here.</summary>
    [Authored] private SceneObject? _activationVisuals = null;
    [Authored] private SceneObject? _marker = null;
    [Authored] private Vector3 _markerOffset = default;
    /// <summary>
    /// Detects characters near the NPC. Its <see cref="Hotspot.StartVolume"/> must have the size 0. Otherwise,
    /// <see cref="Hotspot.Entered"/> would also be raised when a character leaves that volume.
    /// </summary>
    [Authored] private Hotspot? _hotspot = null;
    /// <summary>The marker has its normal size where this many UI units cover one metre of the stage.</summary>
    /// <remarks>
    /// The marker gets smaller when the NPC is further away from the camera. A larger value makes the marker smaller at
    /// every distance.
    /// </remarks>
    [Authored] private float _scalingReferenceValue = 110;

    private FloatingMarker _floatingMarker = null!;
    private Transform? _npcReference;
    private bool _isDetecting;
    private Vector3? _initialPosition;
    private int _framesInside;

    /// <summary>Raised when the player character reaches the NPC.</summary>
    /// <remarks>The first argument is the character, and the second one is the NPC.</remarks>
    public event Action<SceneObject?, SceneObject?>? NPCSpotEntered;

    public SceneObject? ActivationVisuals => _activationVisuals.OrNull();
    public SceneObject? Marker => _marker.OrNull();
    public Transform? NpcReference => _npcReference.OrNull();
    public Transform? Goal => NpcReference;
    public Camera? StageCamera => _floatingMarker.StageCamera;
    public Vector3 MarkerPosition => Transform.Position + _markerOffset;

    protected override void OnWake()
    {
        _floatingMarker = new(Marker, _markerOffset, _scalingReferenceValue);
        if (_hotspot != null) _hotspot.Entered += OnHotspotEntered;
    }

    /// <summary>
    /// Restarts the detection, because characters that arrived while another mission was running were ignored.
    /// </summary>
    protected override void OnEnabled() => ResetDetection();

    protected override void OnDestroyed()
    {
        if (_hotspot is not null) _hotspot.Entered -= OnHotspotEntered;
    }

    protected override void Update()
    {
        if (NpcReference is { } npc) _floatingMarker.Follow(npc);
        if (_isDetecting && StageVisibility.CanPlayVoiceover) Detect();
    }

    /// <summary>Reports a character that is near the NPC, if the hotspot does not report it.</summary>
    /// <remarks>
    /// The hotspot raises <see cref="Hotspot.Entered"/> only once while a character stays nearby. This method can
    /// report the character again, for example after another mission has ended.
    /// </remarks>
    private void Detect()
    {
        if (CharacterInside is not { } character)
        {
            (_initialPosition, _framesInside) = (null, 0);
            return;
        }
        bool isReportable = _initialPosition is not { } initialPosition
            || Vector3.Distance(character.Position, initialPosition) >= MinStep;
        if (isReportable && ++_framesInside > HotspotFrames) OnHotspotEntered();
    }

    public void SetMarkerCanShow(bool canShow) => _floatingMarker.CanShow = canShow;
    public void SetNPCReference(Transform transform) => _npcReference = transform;

    /// <summary>
    /// Starts to detect characters again, and immediately reports a character that is already at this spot.
    /// </summary>
    public void RecheckCharacters()
    {
        ResetDetection();
        if (_initialPosition is not null) OnHotspotEntered();
    }

    /// <summary>Starts to detect characters again.</summary>
    /// <remarks>A player character that is already inside the hotspot is not reported until it takes a step.</remarks>
    public void ResetDetection() =>
        (_isDetecting, _initialPosition, _framesInside) = (true, CharacterInside?.Position, 0);

    /// <remarks>If the NPC is still waiting for the player to do its task, the player hears what to do.</remarks>
    public void BeginApproach()
    {
        DetectAgain();
        if (ActivationVisuals is not { ActiveSelf: false }) return;
        (CoreServices.Get<IActivitiesService>()?.ActiveMission as IActivityMission)?.SayWhatToDo();
    }

    /// <summary>Reports the player character even if it is already inside the hotspot.</summary>
    private void DetectAgain() => (_isDetecting, _initialPosition, _framesInside) = (true, null, 0);

    private Transform? CharacterInside
    {
        get
        {
            if (_hotspot == null) return null;
            var character = CoreServices.Get<ICharactersService>()?.ActiveCharacter?.SceneObject?.Transform;
            if (character is null) return null;
            bool isInside = _hotspot.EnterVolume.Refresh(_hotspot.Transform.Position, character, Vector3.Zero, 0);
            return isInside ? character : null;
        }
    }

    /// <summary>Raises <see cref="NPCSpotEntered"/>.</summary>
    /// <remarks>If another view covers the stage, waits until the stage is visible again.</remarks>
    private void OnHotspotEntered()
    {
        if (!StageVisibility.CanPlayVoiceover)
        {
            DetectAgain();
            return;
        }
        _isDetecting = false;
        if (_hotspot is { IsActiveAndEnabled: true } && CoreServices.Get<ICharactersService>() is { } characters)
            Guard.Raise(NPCSpotEntered, characters.ActiveCharacter?.SceneObject, NpcReference?.Object);
    }
}
