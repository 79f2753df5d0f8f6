using Kestry.Vellox.Characters;

namespace Kestry.Characters;

// This file leads the character towards a finger that is above the sea or a roof, and around obstacles.
public sealed partial class CameraTouchHandler
{
    /// <summary>
    /// Metres by which each metre of a path has to bring the character nearer to a finger that is not on the ground.
    /// </summary>
    /// <remarks>With this value, the character goes around a house, but not to the opposite shore.</remarks>
    private const float MinGainPerMetre = 0.2f;
    /// <summary>A path is a detour if it is longer than the direct way by this factor.</summary>
    private const float MinDetour = 1.2f;

    // Metres
    /// <summary>The character looks for ground near such a finger in all directions, up to this distance.</summary>
    private const float MaxLeadDistance = 8, LeadDistanceStep = 1;
    private const float LeadSearchRadius = 0.5f;            // around each of these points

    private readonly NavigationPath _searchedPath = new();

    /// <summary>Returns whether the character is still on a detour to where the finger has led it.</summary>
    private static bool IsOnDetour(Navigator agent) =>
        agent.RemainingDistance > GroundDistance(agent.Transform.Position, agent.Destination) * MinDetour;

    /// <summary>Leads the character to the edge of the ground if the finger is above the sea, for example.</summary>
    private void LeadTowardsFinger(CharacterNavigator navigator)
    {
        if (navigator.Agent is not { } agent || FindTouchedPosition(_touchPosition) is not { } finger) return;
        var ground = FindGroundTowards(finger, agent);
        var exit = ExitGate.FindBetween(ground, finger);
        // A character that can't get nearer stays where it is. In a narrow lane, it would turn to and fro otherwise.
        var goal = ground == agent.Transform.Position ? ground : EdgeClearance.Apply(finger, ground);
        MoveTarget(navigator, exit ?? goal, isMoving: true);
        if (exit is null) navigator.ForgetGoal();
    }

    /// <summary>Returns the ground to which a finger leads that is not on the ground.</summary>
    /// <remarks>
    /// This is the nearest ground to the finger, but each metre of the path there counts as
    /// <see cref="MinGainPerMetre"/>.
    /// </remarks>
    private Vector3 FindGroundTowards(Vector3 finger, Navigator agent)
    {
        var position = agent.Transform.Position;
        var best = position;
        float lowestCost = GroundDistance(position, finger);
        float maxDistance = Math.Min(MaxLeadDistance, lowestCost + LeadDistanceStep);
        Compare(finger, float.PositiveInfinity);
        var towardsFinger = (finger - position).WithY(0).Normalized();
        for (float distance = LeadDistanceStep; distance <= maxDistance; distance += LeadDistanceStep)
            foreach (float angle in Maths.AllAround)
            {
                var direction = Vector3.Transform(towardsFinger, Maths.Rotation(angle, Vector3.UnitY));
                Compare(position + direction * distance, LeadSearchRadius);
            }
        return best;

        void Compare(Vector3 point, float searchRadius)
        {
            if (CostOf(point) - searchRadius * (1 + MinGainPerMetre) >= lowestCost) return;
            if (!Navigation.Nearest(point, searchRadius, Navigation.AllAreas, out var hit)) return;
            // A path is at least as long as the direct way. So most points need no search for a path.
            if (CostOf(hit.Point) >= lowestCost) return;
            if (!agent.ComputePath(hit.Point, _searchedPath) || _searchedPath.Status != PathStatus.Complete) return;
            float cost = GroundDistance(hit.Point, finger) + _searchedPath.Length * MinGainPerMetre;
            if (cost < lowestCost) (lowestCost, best) = (cost, hit.Point);
        }

        float CostOf(Vector3 point) =>
            GroundDistance(point, finger) + GroundDistance(position, point) * MinGainPerMetre;
    }

    private static float GroundDistance(Vector3 a, Vector3 b) => (a - b).WithY(0).Length();
}
