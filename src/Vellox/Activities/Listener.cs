using Kestry.Characters;
using Kestry.Vellox.Characters;

namespace Kestry.Vellox.Activities;

/// <summary>The friend who is spoken to.</summary>
internal static class Listener
{
    /// <summary>Metres to the side, and towards the viewer, at which both are seen.</summary>
    private const float Beside = 1.4f, Before = 0.45f;
    /// <summary>Nearer to the line of sight than that, one hides the other.</summary>
    private const float Hidden = 0.8f;

    public static bool IsWalking => CharacterUtilities.ActiveCharacter?.GetCachedComponent<ICharacterNavigator>() is { Agent.HasPath: true };

    /// <summary>Whoever has come from the viewer's side would hide the speaker.</summary>
    /// <param name="sight">What is spoken of, if it is there: nobody stands before it.</param>
    public static void StepAside(Transform speaker, Camera? viewer, Vector3? sight = null)
    {
        if (viewer == null || CharacterUtilities.ActiveCharacter is not { SceneObject.Transform: { } friend } character) return;
        Vector3 right = (viewer.Transform.Right with { Y = 0 }).Normalized(), near = Vector3.Cross(Vector3.UnitY, right), way = friend.Position - speaker.Position;
        float aside = Vector3.Dot(way, right);
        if (Vector3.Dot(way, near) < 0 || Math.Abs(aside) > Hidden) return;
        if (sight is { } seen) aside = Vector3.Dot(speaker.Position - seen, right);
        foreach (int side in (ReadOnlySpan<int>)(aside < 0 ? [-1, 1] : [1, -1]))
        {
            if (!Navigation.Nearest(speaker.Position + right * Beside * side + near * Before, 0.2f, Navigation.AllAreas, out var free)) continue;
            character.GetCachedComponent<ICharacterNavigator>()?.SetDestination(free.Point, overrideControlLock: true);
            return;
        }
    }
}
