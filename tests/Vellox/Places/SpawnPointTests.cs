using Kestry.Proxies.Probes;
using Kestry.Vellox.Activities.TreasureHunt;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Props;
using Kestry.Vellox.Trotlings;
using Kestry.Vellox.Trotlings.Proxies;

namespace Kestry.Vellox.Tests;

/// <summary>Tests the ground and the space around all NPCs, with all layouts loaded at the same time.</summary>
[Trait("Process", "4")]
public sealed class SpawnPointTests : IDisposable
{
    /// <summary>Minimum distance in metres between two characters. Each character is 1.6 m long.</summary>
    private const float MinDistance = 1.6f;

    private readonly Play _play = new();
    private readonly SortedSet<string> _failures = [];

    private readonly record struct Body(Vector3 Middle, Vector3 Forward)
    {
        private const float HalfLength = 0.5f, Tolerance = 0.1f;

        public static Body Of(Component npc) => new(npc.Transform.Position, npc.Transform.Forward);
        public static Body Of(TreasureHuntSpawnData questGiver) => new(questGiver.TrotlingSpawnPosition, Vector3.Transform(Vector3.UnitZ, Maths.Rotation(questGiver.TrotlingSpawnRotation, Vector3.UnitY)));

        public bool HasGround => HasGroundAt(Middle) && HasGroundAt(Middle + Forward * HalfLength) && HasGroundAt(Middle - Forward * HalfLength);
        public bool Covers(Vector3 position) => Vector3.Distance(position, Middle) < HalfLength;

        private static bool HasGroundAt(Vector3 point) => Navigation.Nearest(point, Tolerance, Navigation.AllAreas, out _);
    }

    public void Dispose() => _play.Dispose();

    public static TheoryData<string> Locations => Game.OutdoorLocations;

    private void Open(string location)
    {
        _play.StartIn(location);
        Layouts.LoadAll(_play, location);
        Layouts.LoadAllProxies(_play);
    }

    /// <summary>NPCs that always stay at one position have to leave space for those that walk around.</summary>
    [Theory, MemberData(nameof(Locations))]
    public void NPCs_stand_on_free_ground_away_from_others_and_from_shimmer(string location)
    {
        Open(location);
        var layoutNPCs = Objects.FindActive<NPCSpawnPoint>();
        var permanentNPCs = Objects.FindActive<TrotlingProxy>().Where(static proxy => proxy.Object.InParents<ProxyCullingGroup>() is not null && !IsSeated(proxy)).ToArray();
        Body[] standingNPCs = [.. layoutNPCs.Select(Body.Of), .. permanentNPCs.Where(static proxy => proxy.Object.InChildren<WanderingNpc>() is null).Select(Body.Of)];
        Body[] all = [.. standingNPCs, .. permanentNPCs.Select(Body.Of), .. Resources.Load<TreasureHuntData>("Quests/Hunts/" + location)!.TreasureHuntSpawnDatas!.Select(Body.Of)];
        foreach (var proxy in Objects.FindActive<TrotlingProxy>()) Objects.Destroy(proxy.Object);   // an NPC must not count as an obstacle for itself
        _play.Step();

        var shimmer = Objects.FindActive<ShimmerSplineSet>().SelectMany(static set => ShimmerSplineSet.GetPointPositions(set.Splines)).ToArray();
        foreach (var npc in all)
        {
            if (!npc.HasGround) _failures.Add($"{npc.Middle:0.0}: no free ground");
            if (Array.Exists(shimmer, npc.Covers)) _failures.Add($"{npc.Middle:0.0}: stands on shimmer");
        }
        foreach (var spot in Objects.FindActive<Promenade>().Single().Spots)
            foreach (var npc in standingNPCs)
                if (Vector3.Distance(npc.Middle, spot.Position) < MinDistance) _failures.Add($"{npc.Middle:0.0}: other NPCs walk to {spot.Position:0.0}");
        foreach (var npc in layoutNPCs)
            foreach (var other in layoutNPCs)
            {
                bool isOfSameGroup = other != npc && other.Transform.Parent == npc.Transform.Parent;
                if (isOfSameGroup && Vector3.Distance(other.Transform.Position, npc.Transform.Position) < MinDistance) _failures.Add($"{npc.Transform.Position:0.0}: too close to another NPC of the layout");
            }
        Assert.True(_failures.Count == 0, string.Join("\n", _failures));
    }

    private static bool IsSeated(TrotlingProxy proxy) => Objects.FindActive<CharacterAnchorHotspotProp>().Any(seat => Vector3.Distance(seat.Transform.Position, proxy.Transform.Position) < 1);

    /// <summary>
    /// A character would step up onto a bump in the ground mesh. Above a hole, it would float in the air, even if the
    /// hole is covered by other scenery.
    /// </summary>
    [Theory, MemberData(nameof(Locations))]
    public void Walkable_ground_has_no_bumps_or_holes(string location)
    {
        const float GridSize = 0.12f, MaxBumpHeight = 0.06f;
        Open(location);
        for (float x = -26; x < 26; x += GridSize)
            for (float z = -24; z < 24; z += GridSize)
                if (FindGround(x, z) is { } ground && HeightAround(ground) is var heightAround && (HeightAt(ground) > heightAround + MaxBumpHeight || !float.IsFinite(heightAround))) _failures.Add($"{ground:0.0}");
        Assert.True(_failures.Count == 0, string.Join(" ", _failures));
    }

    private static Vector3? FindGround(float x, float z) =>
        Navigation.Nearest(new(x, 0, z), 1, Navigation.AllAreas, out var ground) && (ground.Point - new Vector3(x, 0, z)).WithY(0).Length() < 0.01f ? ground.Point : null;

    private static float HeightAround(Vector3 position)
    {
        const float Radius = 0.45f;
        return Enumerable.Range(0, 12).Max(i => HeightAt(position + Vector3.Transform(Vector3.UnitZ * Radius, Maths.Rotation(i * 30, Vector3.UnitY))));
    }

    private static float HeightAt(Vector3 position) =>
        Physics.Raycast(new Ray(position.WithY(50), -Vector3.UnitY), out var hit, 100, Layers.Mask("Terrain"), TriggerMode.Ignore) ? hit.Point.Y : float.NegativeInfinity;
}
