using Kestry.Characters;
using Kestry.Core;
using Kestry.Utilities;

namespace Kestry.Vellox.Cameras;

/// <summary>
/// Controls the camera of a stage. Each camera zone has a virtual camera, and the one with the highest priority is
/// active.
/// </summary>
/// <remarks>
/// When the player switches characters, the view first moves to the new character with a separate virtual camera.
/// After that, the virtual camera of the zone that contains the character is active.
/// The <see cref="CameraBrain"/> moves the real camera to the active virtual camera.
/// </remarks>
public sealed partial class CameraBrainController : Component
{
    private const string CharacterSwitchBlendTag = "CharacterSwitchBlend";

    [Authored] private CameraTouchHandler? _cameraTouchHandler = null;
    [Authored] private VirtualCamera? _characterSwitchCamera = null;
    [Authored] private Confiner? _characterSwitchCameraConfiner = null;
    /// <summary>If null, the brain of the same object is used.</summary>
    [Authored] private CameraBrain? _brain = null;
    [Authored] private List<VirtualCamera> _virtualCameras = [];
    [Authored] private bool _useFixedFOV = false;
    /// <summary>Horizontal field of view in degrees.</summary>
    [Authored] private float _fixedFOVValue = 60;

    private readonly List<CameraZone> _cameraZones = [];
    private float _lastReferencedAspect;
    private VirtualCamera? _lastReferencedVirtualCamera;

    /// <summary>If false, the camera does not move when the player switches characters.</summary>
    public bool UseRegularCharacterSwitching { get; set; } = true;

    public IReadOnlyList<CameraZone> CameraZones => _cameraZones;
    public IReadOnlyList<VirtualCamera> VirtualCameras => _virtualCameras;
    /// <summary>The active virtual camera.</summary>
    /// <remarks>During a character switch, the one that will be active at the end of the switch.</remarks>
    public VirtualCamera? LiveCamera
    {
        get
        {
            if (_brain == null) return null;
            if (_switchTarget is not { } target || IsMissing(target)) return _brain.Live;
            return CameraService.GetZoneContaining(_cameraZones, target)?.VirtualCamera ?? _brain.Live;
        }
    }

    public float ActiveBlendDuration => _brain == null ? 0 : _brain.ActiveBlend?.Duration ?? 0;

    protected override void OnWake()
    {
        if (_brain == null) _brain = Get<CameraBrain>();
    }

    protected override void OnStart()
    {
        if (CoreServices.Get<ICharactersService>() is not { } characters) return;
        characters.CharacterActivated -= OnCharacterActivated;
        characters.CharacterActivated += OnCharacterActivated;
    }

    protected override void Update()
    {
        SwitchWhenLifted();
        UpdateFieldOfView();
    }

    protected override void OnDestroyed()
    {
        if (CoreServices.Get<ICharactersService>() is { } characters)
            characters.CharacterActivated -= OnCharacterActivated;
        DelayCall.CancelWithTag(CharacterSwitchBlendTag);
    }

    // ---- Zones and their cameras ----

    /// <summary>
    /// Adds a zone and its camera. The priority of the new camera is below the highest one, so the active camera does
    /// not change.
    /// </summary>
    internal void Add(CameraZone zone)
    {
        if (!_cameraZones.Contains(zone)) _cameraZones.Add(zone);
        if (zone.VirtualCamera is not { } camera || _virtualCameras.Contains(camera)) return;
        if (GetHighestPriority(except: null) is { } highest) camera.Priority = highest - 1;
        _virtualCameras.Add(camera);
    }

    internal void Remove(CameraZone zone)
    {
        _cameraZones.Remove(zone);
        if (zone.VirtualCamera is { } camera) _virtualCameras.Remove(camera);
    }

    /// <summary>Makes the camera the active one, and returns its new priority.</summary>
    public int SwitchToVirtualCamera(VirtualCamera virtualCamera)
    {
        ArgumentNullException.ThrowIfNull(virtualCamera);
        if (_brain == null) throw new NullReferenceException("The brain controller was null.");
        // A camera that belongs to no zone is used for a cutscene. If a character switch is still in progress, finish
        // it first: its end would activate the camera of the character's zone during the cutscene.
        if (_switchTarget is { } target && !BelongsToZone(virtualCamera)) FinishSwitch(target);
        virtualCamera.Object.SetActive(true);
        if (!_virtualCameras.Contains(virtualCamera)) _virtualCameras.Add(virtualCamera);
        if (_brain.IsLive(virtualCamera)) return virtualCamera.Priority;

        _virtualCameras.RemoveAll(static camera => camera == null);
        if (GetHighestPriority(except: virtualCamera) is { } highest && highest >= virtualCamera.Priority)
        {
            virtualCamera.Priority = highest + 1;
            ReorderVirtualCameras();
        }
        return virtualCamera.Priority;
    }

    private bool BelongsToZone(VirtualCamera virtualCamera) =>
        _cameraZones.Exists(zone => ReferenceEquals(zone.VirtualCamera, virtualCamera));

    private int? GetHighestPriority(VirtualCamera? except)
    {
        int? highest = null;
        foreach (var camera in _virtualCameras)
            if (camera != null && !ReferenceEquals(camera, except) && !(highest >= camera.Priority))
                highest = camera.Priority;
        return highest;
    }

    /// <summary>
    /// Renumbers the priorities from 0 without changing their order, and then adds 10 to the highest one.
    /// </summary>
    private void ReorderVirtualCameras()
    {
        var inOrder = _virtualCameras.OrderBy(static camera => camera.Priority).ToArray();
        _virtualCameras.Clear();
        _virtualCameras.AddRange(inOrder);
        for (int i = 0; i < inOrder.Length; i++) inOrder[i].Priority = i;
        inOrder[^1].Priority += 10;
    }

    public void CancelBlends()
    {
        if (_brain == null || !_brain.Enabled) return;
        _brain.Enabled = false;
        DelayCall.ByOneFrame(() =>
        {
            if (_brain != null) _brain.Enabled = true;
        });
    }

    // ---- Fixed horizontal field of view ----

    private void UpdateFieldOfView()
    {
        if (!_useFixedFOV || _brain == null || _brain.Output is not { } output || _brain.Live is not { } live) return;
        float aspect = output.Aspect;
        if (ReferenceEquals(live, _lastReferencedVirtualCamera) && aspect.IsAbout(_lastReferencedAspect)) return;
        (_lastReferencedAspect, _lastReferencedVirtualCamera) = (aspect, live);
        live.FieldOfView = 2 * MathF.Atan(MathF.Tan(_fixedFOVValue / 2 * Maths.ToRadians) / aspect) * Maths.ToDegrees;
    }
}
