using Kestry.Core;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Characters;

namespace Kestry.Vellox.Cameras;

/// <summary>While the player character follows a guide or a trail, moves the view so that both are visible.</summary>
/// <remarks>Only affects cameras that follow the player character. Cutscenes have cameras of their own.</remarks>
public sealed class GoalInView : Component
{
    /// <summary>
    /// Seconds that the view needs to follow the goal, and to return to the player character at the end.
    /// </summary>
    private const float SmoothTime = 0.5f;
    private const float MaxSpeed = float.PositiveInfinity;  // no limit

    // All distances are in metres on the ground, from the player character to the middle of the view. The camera looks
    // along the Z axis.
    private const float UsualDistance = 2.2f, MaxAside = 1.9f, MaxBehind = 3, MaxInFront = 1.2f;
    /// <summary>
    /// How far the view moves with the goal, as a fraction of the distance between the character and the goal.
    /// </summary>
    private const float ShareAside = 0.5f, ShareInDepth = 0.8f;
    /// <summary>Factor for these distances if the camera looks directly at the character.</summary>
    /// <remarks>Such a camera is closer, and shows less of the ground.</remarks>
    private const float CloseUpScale = 0.6f;

    private CameraBrainController? _controller;
    private Vector3 _middle, _middleVelocity;
    // 0: the usual view, 1: the middle of the view is at _middle.
    private float _strength, _strengthVelocity;

    protected override void OnWake() => _controller = Get<CameraBrainController>();

    protected override void Update()
    {
        if (_controller is null || CharacterUtilities.ActiveCharacter?.SceneObject?.Transform is not { } character)
            return;
        var goal = (CoreServices.Get<IActivitiesService>()?.ActiveMission as IGuidedMission)?.Goal;
        if (goal == null && _strength == 0) return;
        if (goal != null)
        {
            var offset = goal.Position - character.Position;
            float aside = Math.Clamp(offset.X * ShareAside, -MaxAside, MaxAside);
            float inDepth = Math.Clamp(UsualDistance + offset.Z * ShareInDepth, -MaxInFront, MaxBehind);
            var middle = new Vector3(aside, 0, inDepth);
            if (_strength == 0) _middle = middle;
            else _middle = Maths.SmoothDamp(_middle, middle, ref _middleVelocity, SmoothTime, MaxSpeed, Clock.Delta);
        }
        float strength = goal != null ? 1 : 0;
        _strength = Maths.SmoothDamp(_strength, strength, ref _strengthVelocity, SmoothTime, MaxSpeed, Clock.Delta);
        if (goal == null && _strength < 0.001f) (_strength, _strengthVelocity, _middleVelocity) = (0, 0, Vector3.Zero);
        var cameras = _controller.VirtualCameras;
        for (int i = 0; i < cameras.Count; i++)             // runs in each frame: foreach would allocate an enumerator
        {
            var camera = cameras[i];
            if (camera == null || camera.Framing is not { } framing) continue;
            var shift = camera.LookAt != null ? _middle * CloseUpScale : _middle - new Vector3(0, 0, UsualDistance);
            framing.Shift = ReferenceEquals(camera.Follow, character) ? shift * _strength : Vector3.Zero;
        }
    }
}
