using Kestry.Core;
using Kestry.TouchInput;

namespace Kestry.Characters;

/// <summary>Where a finger has to lie to lead the friend to something: for those who play the game by a program.</summary>
public sealed class AutoplayPointer
{
    /// <summary>Metres along the way. Somebody may stand there, who would take the finger, or hide the ground.</summary>
    private static readonly float[] reaches = [3, 2.2f, 1.4f, Step, 4, 5.5f];
    /// <summary>While a tray lies over everything a tap beside the friend closes it. Further away there may be a button.</summary>
    private const float Step = 0.8f;
    /// <summary>Who comes so near to the end is there.</summary>
    private const float Aside = 0.6f;
    private const int Sides = 8;
    private const float Detour = 4;

    private readonly NavigationPath way = new();
    private readonly int ground = Layers.Mask("Terrain");

    /// <summary>A point of the screen.</summary>
    public Vector2 ScreenPoint { get; private set; }
    /// <summary>What is left to be walked.</summary>
    public float RemainingDistance { get; private set; }

    /// <summary>False when no way leads there.</summary>
    public bool Find(Vector3 goal)
    {
        if (CoreServices.Get<ICharactersService>()?.ActiveCharacter?.SceneObject is not { ActiveInHierarchy: true } friend || friend.Get<Navigator>() is not { } walker || Camera.Main is not { } camera) return false;
        // Whoever sits finds no way, but gets up at any touch.
        IReadOnlyList<Vector3> corners = walker.ComputePath(goal, way) ? way.Corners : friend.Get<ICharacterNavigator>() is { IsOnAnchor: true } ? [friend.Transform.Position, goal] : [];
        if (corners.Count == 0) return false;
        RemainingDistance = 0;
        for (int i = 1; i < corners.Count; i++) RemainingDistance += Vector3.Distance(corners[i - 1], corners[i]);
        foreach (var place in PlacesOn(corners).Concat(PlacesAround(friend.Transform.Position, Along(corners, Detour))).Append(Along(corners, Step)))
        {
            ScreenPoint = camera.WorldToScreen(place).XY();
            if (IsOpen(camera, place, ScreenPoint)) break;
        }
        return true;
    }

    private static IEnumerable<Vector3> PlacesOn(IReadOnlyList<Vector3> corners)
    {
        foreach (float reach in reaches) yield return Along(corners, reach);
        for (int side = 0; side < Sides; side++) yield return corners[^1] + Vector3.Transform(Vector3.UnitZ * Aside, Maths.Rotation(360f / Sides * side, Vector3.UnitY));
    }

    /// <summary>A tree may hide all of the way: then it goes around, by the side that is nearer to where it leads. Never back, or it would do so for ever.</summary>
    private static IEnumerable<Vector3> PlacesAround(Vector3 friend, Vector3 ahead) =>
        Enumerable.Range(0, Sides * 2).Select(side => friend + Vector3.Transform(Vector3.UnitZ * Detour / 2, Maths.Rotation(180f / Sides * side, Vector3.UnitY)))
            .Where(place => Vector3.Distance(place, ahead) < Vector3.Distance(friend, ahead) - Aside && Navigation.Nearest(place, Aside / 2, Navigation.AllAreas, out _))
            .OrderBy(place => Vector3.DistanceSquared(place, ahead));

    private static Vector3 Along(IReadOnlyList<Vector3> corners, float metres)
    {
        for (int i = 1; i < corners.Count; i++)
        {
            float side = Vector3.Distance(corners[i - 1], corners[i]);
            if (metres < side) return Maths.MoveTowards(corners[i - 1], corners[i], metres);
            metres -= side;
        }
        return corners[^1];
    }

    /// <summary>A finger there means the ground, and this piece of it.</summary>
    private bool IsOpen(Camera camera, Vector3 place, Vector2 point) =>
        TouchManager.Instance.FindFirst(point)?.Get<CameraTouchHandler>() is not null
        && (!Physics.Raycast(camera.ScreenRay(point), out var met, mask: ground, triggers: TriggerMode.Ignore) || Vector3.Distance(met.Point, place) < Aside);
}
