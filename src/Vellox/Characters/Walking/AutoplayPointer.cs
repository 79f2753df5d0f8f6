using Kestry.Core;
using Kestry.TouchInput;

namespace Kestry.Characters;

/// <summary>Finds the point on the screen that has to be touched to send the player character to a position.</summary>
/// <remarks>For automatic play.</remarks>
public sealed class AutoplayPointer
{
    /// <summary>
    /// Autoplay touches the path at this distance from the character, in metres, if no touch can reach the ground.
    /// </summary>
    /// <remarks>
    /// An open tray may hide the ground, for example. A tap this close to the character closes the tray, but a tap
    /// further away could hit a button of the tray.
    /// </remarks>
    private const float NearDistance = 0.8f;
    /// <summary>Distance in metres at which a position counts as reached.</summary>
    private const float ArrivalDistance = 0.6f;
    /// <summary>A touch that moves the character by less than this distance in metres is useless.</summary>
    /// <remarks>This happens if another character stands at the touched position.</remarks>
    private const float MinStep = 0.2f;
    private const int DirectionCount = 8;
    private const float DetourDistance = 4;

    /// <summary>
    /// Distances along the path, in metres. Autoplay tries them in this order until it finds a point where a touch
    /// reaches the ground.
    /// </summary>
    /// <remarks>
    /// Several distances are needed, because another character may hide the ground, receive the touch or stand there.
    /// </remarks>
    private static readonly float[] s_pathDistances = [3, 2.2f, 1.4f, NearDistance, 4, 5.5f];

    private readonly NavigationPath _path = new();
    private readonly int _groundMask = Layers.Mask("Terrain");

    /// <summary>The point to touch, in screen coordinates.</summary>
    public Vector2 ScreenPoint { get; private set; }
    /// <summary>Length of the path to the goal, in metres.</summary>
    public float RemainingDistance { get; private set; }

    /// <summary>Returns false if there is no path to the goal.</summary>
    public bool Find(Vector3 goal)
    {
        var character = CoreServices.Get<ICharactersService>()?.ActiveCharacter?.SceneObject;
        if (character is not { ActiveInHierarchy: true } || Camera.Main is not { } camera) return false;
        if (character.Get<Navigator>() is not { } navigator) return false;
        var start = character.Transform.Position;
        IReadOnlyList<Vector3> corners = [];
        if (navigator.ComputePath(goal, _path)) corners = _path.Corners;
        // No path can be computed for a sitting character. Use a straight line to the goal instead, because any touch
        // makes the character get up.
        else if (character.Get<ICharacterNavigator>() is { IsOnAnchor: true }) corners = [start, goal];
        if (corners.Count == 0) return false;
        RemainingDistance = 0;
        for (int i = 1; i < corners.Count; i++) RemainingDistance += Vector3.Distance(corners[i - 1], corners[i]);
        var detours = PointsAround(start, PointAlong(corners, DetourDistance));
        foreach (var position in PointsOnPath(corners).Concat(detours).Append(PointAlong(corners, NearDistance)))
        {
            ScreenPoint = camera.WorldToScreen(position).XY();
            bool canMove = Vector3.Distance(navigator.StopBefore(position), start) > MinStep;
            if (canMove && IsGroundTouchable(camera, position, ScreenPoint)) break;
        }
        return true;
    }

    private static IEnumerable<Vector3> PointsOnPath(IReadOnlyList<Vector3> corners)
    {
        foreach (float distance in s_pathDistances) yield return PointAlong(corners, distance);
        for (int i = 0; i < DirectionCount; i++)
            yield return corners[^1] + OffsetAt(360f / DirectionCount * i, ArrivalDistance);
    }

    private static Vector3 OffsetAt(float degrees, float distance) =>
        Vector3.Transform(Vector3.UnitZ * distance, Maths.Rotation(degrees, Vector3.UnitY));

    /// <summary>
    /// Returns points around the character that autoplay can touch instead of the path, if a tree, for example, hides
    /// the whole path.
    /// </summary>
    /// <remarks>
    /// The points nearest to the target are first.
    /// All points bring the character closer to the target, so that it does not walk back and forth forever.
    /// </remarks>
    private static IEnumerable<Vector3> PointsAround(Vector3 character, Vector3 target)
    {
        float maxDistance = Vector3.Distance(character, target) - ArrivalDistance;
        return Enumerable.Range(0, DirectionCount * 2)
            .Select(i => character + OffsetAt(180f / DirectionCount * i, DetourDistance / 2))
            .Where(position => Vector3.Distance(position, target) < maxDistance)
            .Where(static position => Navigation.Nearest(position, ArrivalDistance / 2, Navigation.AllAreas, out _))
            .OrderBy(position => Vector3.DistanceSquared(position, target));
    }

    private static Vector3 PointAlong(IReadOnlyList<Vector3> corners, float distance)
    {
        for (int i = 1; i < corners.Count; i++)
        {
            float length = Vector3.Distance(corners[i - 1], corners[i]);
            if (distance < length) return Maths.MoveTowards(corners[i - 1], corners[i], distance);
            distance -= length;
        }
        return corners[^1];
    }

    /// <summary>
    /// Returns whether a touch at a point of the screen would hit the ground near the given position, and no other
    /// object that reacts to touches.
    /// </summary>
    private bool IsGroundTouchable(Camera camera, Vector3 position, Vector2 screenPoint)
    {
        if (TouchManager.Instance.FindFirst(screenPoint)?.Get<CameraTouchHandler>() is null) return false;
        var ray = camera.ScreenRay(screenPoint);
        bool hitsGround = Physics.Raycast(ray, out var hit, mask: _groundMask, triggers: TriggerMode.Ignore);
        return !hitsGround || Vector3.Distance(hit.Point, position) < ArrivalDistance;
    }
}
