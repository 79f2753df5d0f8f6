using Kestry.Characters;
using Kestry.Core;
using Kestry.Hotspots;
using Kestry.Vellox.Markers;

namespace Kestry.Vellox.Activities;

/// <summary>Around somebody who has something to ask: notices the child, and floats a picture over the head.</summary>
public sealed class ActivityMissionNPCSpot : Component, IApproachTarget
{
    private const float SmallestStep = 0.2f;
    private const int FramesToTell = 2;                      // that the hotspot has for it

    /// <summary>What can be seen on the ground while the child is welcome.</summary>
    [Authored] private SceneObject? _activationVisuals = null;
    [Authored] private SceneObject? _marker = null;
    [Authored] private Vector3 _markerOffset = default;
    /// <summary>Its inner volume has to be empty, or whoever walks away is noticed as well.</summary>
    [Authored] private Hotspot? _hotspot = null;
    /// <summary>Units on the screen for which the mark has its whole size.</summary>
    [Authored] private float _scalingReferenceValue = 110;

    private FloatingMarker _mark = null!;
    private Transform? _npcReference;
    private bool _isAwaiting;
    private Vector3? _stoodAt;
    private int _framesInside;

    /// <summary>Who has come, and who stands there.</summary>
    public event Action<SceneObject?, SceneObject?>? NPCSpotEntered;

    public SceneObject? ActivationVisuals => _activationVisuals == null ? null : _activationVisuals;
    public SceneObject? Marker => _marker == null ? null : _marker;
    public Transform? NpcReference => _npcReference == null ? null : _npcReference;
    public Transform? Goal => NpcReference;
    public Camera? StageCamera => _mark.StageCamera;
    public Vector3 MarkerPosition => Transform.Position + _markerOffset;

    protected override void OnWake()
    {
        _mark = new(Marker, _markerOffset, _scalingReferenceValue);
        if (_hotspot != null) _hotspot.Entered += OnHotspotEntered;
    }

    /// <summary>Whoever came while another mission ran was not heard.</summary>
    protected override void OnEnabled() => ResetDetection();

    protected override void OnDestroyed()
    {
        if (_hotspot is not null) _hotspot.Entered -= OnHotspotEntered;
    }

    protected override void Update()
    {
        if (NpcReference is { } npc) _mark.Follow(npc);
        if (_isAwaiting && StageVisibility.CanPlayVoiceover) Await();
    }

    /// <remarks>The hotspot tells only of those whom it believed to be gone, and that takes some metres. Whom it tells of is not told twice.</remarks>
    private void Await()
    {
        if (FriendInside is not { } friend) (_stoodAt, _framesInside) = (null, 0);
        else if ((_stoodAt is not { } stood || Vector3.Distance(friend.Position, stood) >= SmallestStep) && ++_framesInside > FramesToTell) OnHotspotEntered();
    }

    public void SetMarkerCanShow(bool canShow) => _mark.CanShow = canShow;
    public void SetNPCReference(Transform transform) => _npcReference = transform;

    /// <summary>Whoever stands there already counts as having come now, and whoever comes next as well.</summary>
    public void RecheckCharacters()
    {
        ResetDetection();
        if (_stoodAt is not null) OnHotspotEntered();
    }

    /// <summary>It begins anew: whoever stands there already counts as coming with the next step.</summary>
    public void ResetDetection() => (_isAwaiting, _stoodAt, _framesInside) = (true, FriendInside?.Position, 0);

    public void BeginApproach() => (_isAwaiting, _stoodAt, _framesInside) = (true, null, 0);

    private Transform? FriendInside =>
        _hotspot != null && CoreServices.Get<ICharactersService>()?.ActiveCharacter?.SceneObject is { } friend
        && _hotspot.EnterVolume.Refresh(_hotspot.Transform.Position, friend.Transform, Vector3.Zero, 0) ? friend.Transform : null;

    /// <remarks>Whoever comes while something covers the place is noticed once it is seen again.</remarks>
    private void OnHotspotEntered()
    {
        if (!StageVisibility.CanPlayVoiceover)
        {
            BeginApproach();
            return;
        }
        _isAwaiting = false;
        if (_hotspot is { IsActiveAndEnabled: true } && CoreServices.Get<ICharactersService>() is { } characters)
            Guard.Raise(NPCSpotEntered, characters.ActiveCharacter?.SceneObject, NpcReference?.Object);
    }
}
