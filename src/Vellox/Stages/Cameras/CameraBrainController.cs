using Kestry.Characters;
using Kestry.Core;
using Kestry.Utilities;

namespace Kestry.Vellox.Cameras;

/// <summary>
/// Stands on the camera of a place and leads it from zone to zone: the virtual camera with the highest priority is seen. When the child takes
/// another character the picture glides there through a camera of its own, and then belongs to that character's zone.
/// </summary>
public sealed partial class CameraBrainController : Component
{
    private const string CharacterSwitchBlendTag = "CharacterSwitchBlend";

    [Authored] private CameraTouchHandler? _cameraTouchHandler = null;
    [Authored] private VirtualCamera? _characterSwitchCamera = null;
    [Authored] private Confiner? _characterSwitchCameraConfiner = null;
    /// <summary>Otherwise the one beside it.</summary>
    [Authored] private CameraBrain? _brain = null;
    [Authored] private List<VirtualCamera> _virtualCameras = [];
    [Authored] private bool _useFixedFOV = false;
    /// <summary>Degrees, from side to side.</summary>
    [Authored] private float _fixedFOVValue = 60;

    private readonly List<CameraZone> _cameraZones = [];
    private float _lastReferencedAspect;
    private VirtualCamera? _lastReferencedVirtualCamera;

    /// <summary>Off: a change of character leaves the picture where it is.</summary>
    public bool UseRegularCharacterSwitching { get; set; } = true;

    public IReadOnlyList<CameraZone> CameraZones => _cameraZones;
    public IReadOnlyList<VirtualCamera> VirtualCameras => _virtualCameras;
    /// <summary>On the way to another friend already the one that will show them.</summary>
    public VirtualCamera? LiveCamera => _brain == null ? null
        : _switchTarget is { } target && !IsMissing(target) && CameraService.GetZoneContaining(_cameraZones, target)?.VirtualCamera is { } next ? next : _brain.Live;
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

    protected override void OnDestroyed()
    {
        if (CoreServices.Get<ICharactersService>() is { } characters) characters.CharacterActivated -= OnCharacterActivated;
        DelayCall.CancelWithTag(CharacterSwitchBlendTag);
    }

    // ---- Zones and their cameras ----

    /// <summary>What is seen stays: a new camera comes below the highest one.</summary>
    internal void Add(CameraZone zone)
    {
        if (!_cameraZones.Contains(zone)) _cameraZones.Add(zone);
        if (zone.VirtualCamera is not { } camera || _virtualCameras.Contains(camera)) return;
        if (Highest(except: null) is { } highest) camera.Priority = highest - 1;
        _virtualCameras.Add(camera);
    }

    internal void Remove(CameraZone zone)
    {
        _cameraZones.Remove(zone);
        if (zone.VirtualCamera is { } camera) _virtualCameras.Remove(camera);
    }

    /// <summary>Gives the priority by which the camera is seen from now on.</summary>
    public int SwitchToVirtualCamera(VirtualCamera virtualCamera)
    {
        ArgumentNullException.ThrowIfNull(virtualCamera);
        if (_brain == null) throw new NullReferenceException("The brain controller was null.");
        // A scene that begins with the change of friends has a picture of its own, which must not be lost at the end of the way to them.
        if (_switchTarget is { } target && !_cameraZones.Exists(zone => ReferenceEquals(zone.VirtualCamera, virtualCamera))) FinishSwitch(target);
        virtualCamera.Object.SetActive(true);
        if (!_virtualCameras.Contains(virtualCamera)) _virtualCameras.Add(virtualCamera);
        if (_brain.IsLive(virtualCamera)) return virtualCamera.Priority;

        _virtualCameras.RemoveAll(static camera => camera == null);
        if (Highest(except: virtualCamera) is { } highest && highest >= virtualCamera.Priority)
        {
            virtualCamera.Priority = highest + 1;
            ReorderVirtualCameras();
        }
        return virtualCamera.Priority;
    }

    private int? Highest(VirtualCamera? except)
    {
        int? highest = null;
        foreach (var camera in _virtualCameras)
            if (camera != null && !ReferenceEquals(camera, except) && !(highest >= camera.Priority)) highest = camera.Priority;
        return highest;
    }

    /// <summary>Small numbers again, and the highest well above the others.</summary>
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

    // ---- The same width on every screen ----

    protected override void Update()
    {
        if (!_useFixedFOV || _brain == null || _brain.Output is not { } output || _brain.Live is not { } live) return;
        float aspect = output.Aspect;
        if (ReferenceEquals(live, _lastReferencedVirtualCamera) && aspect.IsAbout(_lastReferencedAspect)) return;
        (_lastReferencedAspect, _lastReferencedVirtualCamera) = (aspect, live);
        live.FieldOfView = 2 * MathF.Atan(MathF.Tan(_fixedFOVValue / 2 * Maths.ToRadians) / aspect) * Maths.ToDegrees;
    }
}
