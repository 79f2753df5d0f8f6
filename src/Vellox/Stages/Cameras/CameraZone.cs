using Kestry.Characters;
using Kestry.Core;
using Kestry.Hotspots;
using Kestry.Tagging;

namespace Kestry.Vellox.Cameras;

/// <summary>
/// A member of a group that a camera follows. Members with a higher weight have more influence on the position of the
/// camera. The radius has no effect.
/// </summary>
public readonly record struct TargetGroupMember(Transform Target, float Weight, float Radius);

/// <summary>
/// An area of a stage with its own virtual camera, which is active while the player character is inside.
/// </summary>
public sealed class CameraZone : Component
{
    [Authored] private VirtualCamera? _virtualCamera = null;
    /// <summary>The camera is active while the player character is in the outer area of this hotspot.</summary>
    [Authored] private Hotspot? _subjectZone = null;
    /// <summary>The camera does not leave this volume.</summary>
    [Authored] private Collider? _confiner = null;
    [Authored] private Tag? _playerTag = null;
    [Authored] private SceneObject? _targetGroupTemplate = null;

    private readonly TaggedGameObjectLocator _locator = new();
    private ICameraService? _cameraService;
    private bool _isRegistered;
    private SceneObject? _currentTargetGroup;
    // Targets that were set before the virtual camera existed.
    private Transform? _follow, _lookAt;
    private bool _isFollowUpdateNeeded, _isLookAtUpdateNeeded;

    [Authored] public bool CanGrabCamera { get; set; } = true;
    public VirtualCamera? VirtualCamera => _virtualCamera.OrNull();
    public Collider? Confiner => _confiner;

    protected override void OnEnabled()
    {
        if (_playerTag is null)
            throw new NullReferenceException("The Player Tag cannot be null. Assign it a value in the editor.");
        _isRegistered = TryRegisterThis();
        if (CoreServices.Get<ICharactersService>()?.ActiveCharacter?.SceneObject is { } active)
            SetFollowTarget(active.Transform);
        if (_subjectZone == null) return;
        _subjectZone.Entered += GrabCameraControl;
        var player = _locator.GetNearestInRange(_playerTag, Transform.Position, _subjectZone.EnterVolume.Range);
        if (player is not null && SubjectZoneContains(player.Transform)) GrabCameraControl();
    }

    protected override void OnDisabled()
    {
        if (_subjectZone != null) _subjectZone.Entered -= GrabCameraControl;
        ReleaseGroup();
        _cameraService?.Remove(this);
        _cameraService = null;
        _isRegistered = false;
    }

    protected override void Update()
    {
        if (!_isRegistered) _isRegistered = TryRegisterThis();
        if (!_isRegistered || VirtualCamera is not { } camera) return;
        if (_isFollowUpdateNeeded)
        {
            camera.InvalidatePrevious();
            camera.Follow = _follow;
            _isFollowUpdateNeeded = false;
        }
        if (_isLookAtUpdateNeeded)
        {
            camera.LookAt = _lookAt;
            _isLookAtUpdateNeeded = false;
        }
    }

    // ---- Targets ----

    public void SetFollowTarget(Transform target)
    {
        ArgumentNullException.ThrowIfNull(target);
        if (VirtualCamera is { } camera) camera.Follow = target;
        else (_follow, _isFollowUpdateNeeded) = (target, true);
    }

    public void SetLookAtTarget(Transform target)
    {
        ArgumentNullException.ThrowIfNull(target);
        if (VirtualCamera is { } camera) camera.LookAt = target;
        else (_lookAt, _isLookAtUpdateNeeded) = (target, true);
    }

    /// <summary>Makes the camera follow several targets until <see cref="ReleaseGroup"/> is called.</summary>
    public void FollowGroup(TargetGroupMember[] targets)
    {
        ArgumentNullException.ThrowIfNull(targets);
        ReleaseGroup();
        if (_targetGroupTemplate == null) return;
        _currentTargetGroup = Objects.Copy(_targetGroupTemplate);
        var members = targets.Select(static member => (member.Target, member.Weight, member.Radius));
        _currentTargetGroup.Need<TargetGroup>().Members = [.. members];
        SetFollowTarget(_currentTargetGroup.Transform);
    }

    public void ReleaseGroup()
    {
        Objects.Destroy(_currentTargetGroup);
        _currentTargetGroup = null;
    }

    // ---- Activation ----

    public void GrabCameraControl()
    {
        if (!CanGrabCamera || VirtualCamera is not { } camera) return;
        if (_cameraService is null && !(_isRegistered = TryRegisterThis())) return;
        _cameraService!.SwitchTo(camera);
    }

    public bool SubjectZoneContains(Transform target)
    {
        ArgumentNullException.ThrowIfNull(target);
        if (_subjectZone == null) return false;
        return _subjectZone.EnterVolume.Refresh(_subjectZone.Transform.Position, target, Vector3.Zero, 0);
    }

    private bool TryRegisterThis()
    {
        _cameraService ??= CoreServices.Get<ICameraService>();
        if (_cameraService is null || _cameraService.IsBrainNull) return false;
        _cameraService.Add(this);
        return true;
    }
}
