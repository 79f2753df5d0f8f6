using Kestry.Characters;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Trotlings;

namespace Kestry.Vellox.Activities;

/// <summary>The friend who is spoken to. Like two on a stage, both turn a little to whoever looks on.</summary>
internal static class ConversationPose
{
    /// <summary>Metres to the side at which the muzzles are free; small ones have none that is in the way.</summary>
    public const float Beside = WanderingNpc.FaceToFace, BesideSmallOnes = 1.4f;
    /// <summary>Metres towards the viewer, and so the speaker looks there, too. Where there is no room, as far behind.</summary>
    private const float Before = 0.55f;
    /// <summary>Metres from there at which nobody takes another step.</summary>
    private const float Close = 0.25f;
    /// <summary>For each metre of the way to the speaker she looks so far past, to the viewer's side.</summary>
    private const float Openness = 0.8f;

    public static bool IsWalking => CharacterUtilities.ActiveNavigator is { Agent.HasPath: true };

    /// <summary>Whoever has come from the viewer's side would hide the speaker, and who has come from behind would be thanked by a back.</summary>
    /// <param name="sight">What is spoken of, if it is there: nobody stands before it.</param>
    public static void StepBeside(Transform speaker, Camera? viewer, Vector3? sight = null, float beside = Beside)
    {
        if (viewer == null || CharacterUtilities.ActiveCharacter is not { SceneObject.Transform: { } friend } character) return;
        if (character.GetCachedComponent<ICharacterNavigator>() is not { Agent: { } legs } navigator) return;
        var (right, near) = DirectionsOf(viewer);
        float aside = sight is { } seen ? Vector3.Dot(speaker.Position - seen, right) : 0;
        if (Math.Abs(aside) < Close) aside = Vector3.Dot(friend.Position - speaker.Position, right);
        float side = aside < 0 ? -beside : beside;
        if (FindPlace() is { } place && Vector3.Distance(friend.Position, place) > Close) navigator.SetDestination(place, overrideControlLock: true);

        Vector3? FindPlace()
        {
            foreach (var (x, z) in (ReadOnlySpan<(float, float)>)[(side, Before), (-side, Before), (side, -Before), (-side, -Before)])
                if (legs.FindSpaceAt(speaker.Position + right * x + near * z, speaker.Position, out var free)) return free;
            // In a corner it is better to be seen from behind than to stand in the speaker.
            return legs.FindSpaceAround(speaker.Position, (friend.Position - speaker.Position).WithY(0).Normalized() * beside, out var other) ? other : null;
        }
    }

    public static Tween LookAt(Vector3 sight, Transform friend, Camera? viewer, float seconds)
    {
        if (viewer != null) sight += DirectionsOf(viewer).Near * Vector3.Distance(friend.Position, sight) * Openness;
        return friend.TurnTowards(sight, seconds);
    }

    private static (Vector3 Right, Vector3 Near) DirectionsOf(Camera viewer)
    {
        var right = (viewer.Transform.Right with { Y = 0 }).Normalized();
        return (right, Vector3.Cross(Vector3.UnitY, right));
    }
}
