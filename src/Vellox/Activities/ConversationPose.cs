using Kestry.Characters;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Trotlings;

namespace Kestry.Vellox.Activities;

/// <summary>Positions the player character for a conversation with an NPC. Like actors on a stage, both turn a little towards the audience.</summary>
internal static class ConversationPose
{
    /// <summary>Sideways distance in metres between the player character and an NPC, so that their long noses do not overlap.</summary>
    /// <remarks>A small NPC has no long nose, so the distance can be shorter.</remarks>
    public const float SideDistance = WanderingNpc.FaceToFace, SideDistanceToSmallNpc = 1.4f;
    /// <summary>The player character stands beside the NPC, but this many metres closer to the camera.</summary>
    /// <remarks>
    /// Because of this offset, the NPC turns a little towards the camera when it looks at the player character.
    /// If there is no space closer to the camera, the character stands this many metres further away from it than the NPC.
    /// </remarks>
    private const float CameraOffset = 0.55f;
    /// <summary>Metres. The character does not move if it is already this close to its new position.</summary>
    private const float PositionTolerance = 0.25f;
    /// <summary>How far the player character turns its face towards the camera when it looks at an NPC. With 0, it looks directly at the NPC.</summary>
    /// <remarks>The tangent of the angle by which the character looks past an NPC beside it: 0.8 means about 39°.</remarks>
    private const float CameraTurn = 0.8f;

    public static bool IsWalking => CharacterUtilities.ActiveNavigator is { Agent.HasPath: true };

    /// <summary>Moves the player character beside an NPC that is about to speak.</summary>
    /// <remarks>Beside the NPC, the character does not hide it. The NPC can also look at the character without turning its back to the camera.</remarks>
    /// <param name="subject">Position of the object that the NPC speaks about, if there is one. The player character does not stand in front of it.</param>
    public static void StepBeside(Transform speaker, Camera? camera, Vector3? subject = null, float beside = SideDistance)
    {
        if (camera == null || CharacterUtilities.ActiveCharacter is not { SceneObject.Transform: { } transform } character) return;
        if (character.GetCachedComponent<ICharacterNavigator>() is not { Agent: { } agent } navigator) return;
        var (right, towardsCamera) = GetDirections(camera);
        float sideOffset = subject is { } subjectPosition ? Vector3.Dot(speaker.Position - subjectPosition, right) : 0;
        if (Math.Abs(sideOffset) < PositionTolerance) sideOffset = Vector3.Dot(transform.Position - speaker.Position, right);
        float side = sideOffset < 0 ? -beside : beside;
        if (FindPosition() is { } position && Vector3.Distance(transform.Position, position) > PositionTolerance) navigator.SetDestination(position, overrideControlLock: true);

        Vector3? FindPosition()
        {
            foreach (var (x, z) in (ReadOnlySpan<(float, float)>)[(side, CameraOffset), (-side, CameraOffset), (side, -CameraOffset), (-side, -CameraOffset)])
                if (agent.FindSpaceAt(speaker.Position + right * x + towardsCamera * z, speaker.Position, out var position)) return position;
            // There is no space on either side of the NPC, for example because it stands in a corner.
            // Use any position that does not overlap the NPC, even if the player then sees the character from behind.
            return agent.FindSpaceAround(speaker.Position, (transform.Position - speaker.Position).WithY(0).Normalized() * beside, out var fallback) ? fallback : null;
        }
    }

    public static Tween LookAt(Vector3 point, Transform character, Camera? camera, float seconds)
    {
        if (camera != null) point += GetDirections(camera).TowardsCamera * Vector3.Distance(character.Position, point) * CameraTurn;
        return character.TurnTowards(point, seconds);
    }

    private static (Vector3 Right, Vector3 TowardsCamera) GetDirections(Camera camera)
    {
        var right = (camera.Transform.Right with { Y = 0 }).Normalized();
        return (right, Vector3.Cross(Vector3.UnitY, right));
    }
}
