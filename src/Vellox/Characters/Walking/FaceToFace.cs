namespace Kestry.Vellox.Characters;

/// <summary>Where somebody stands who turns to somebody else: near enough to talk, on ground to which a way leads, in nothing and in nobody.</summary>
internal static class FaceToFace
{
    /// <summary>Metres from the middle of one to that of the other; and the least at which both muzzles are free.</summary>
    public const float Distance = 1.7f, Least = 1.55f;
    private const float MeshReach = 0.25f;

    private static readonly NavigationPath way = new();

    /// <param name="apart">From the other to where it would be best. Without room there it is looked for further and further around them.</param>
    public static bool TryFind(Navigator who, Vector3 other, Vector3 apart, out Vector3 place)
    {
        foreach (float turn in Maths.AllAround)
            if (HasRoom(who, other, other + Vector3.Transform(apart, Maths.Turn(turn, Vector3.UnitY)), out place)) return true;
        place = default;
        return false;
    }

    /// <summary>Between flower pots there may be room, and no way to it.</summary>
    public static bool HasRoom(Navigator who, Vector3 other, Vector3 wish, out Vector3 place)
    {
        bool isGround = Navigation.Nearest(wish, MeshReach, Navigation.AllAreas, out var ground);
        place = ground.Point;
        return isGround && who.HasRoomAt(place, other) && who.ComputePath(place, way) && way.Status == PathStatus.Complete;
    }
}
