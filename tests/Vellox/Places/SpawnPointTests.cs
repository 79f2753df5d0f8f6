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
        public static Body Of(TreasureHuntSpawnData questGiver)
        {
            var rotation = Maths.Rotation(questGiver.TrotlingSpawnRotation, Vector3.UnitY);
            return new(questGiver.TrotlingSpawnPosition, Vector3.Transform(Vector3.UnitZ, rotation));
        }

        public bool HasGround => HasGroundAt(Middle)
            && HasGroundAt(Middle + Forward * HalfLength)
            && HasGroundAt(Middle - Forward * HalfLength);
        public bool Covers(Vector3 position) => Vector3.Distance(position, Middle) < HalfLength;

        private static bool HasGroundAt(Vector3 point) =>
            Navigation.Nearest(point, Tolerance, Navigation.AllAreas, out _);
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
        var permanentNPCs = Objects.FindActive<TrotlingProxy>()
            .Where(static proxy => proxy.Object.InParents<ProxyCullingGroup>() is not null && !IsSeated(proxy))
            .ToArray();
        var stationaryNPCs = permanentNPCs.Where(static proxy => proxy.Object.InChildren<WanderingNpc>() is null);
        Body[] standingNPCs = [.. layoutNPCs.Select(Body.Of), .. stationaryNPCs.Select(Body.Of)];
        var questGivers = Resources.Load<TreasureHuntData>("Quests/Hunts/" + location)!.TreasureHuntSpawnDatas!;
        Body[] all = [.. standingNPCs, .. permanentNPCs.Select(Body.Of), .. questGivers.Select(Body.Of)];
        // An NPC must not count as an obstacle for itself.
        foreach (var proxy in Objects.FindActive<TrotlingProxy>()) Objects.Destroy(proxy.Object);
        _play.Step();

        var trails = Objects.FindActive<ShimmerSplineSet>();
        var shimmer = trails.SelectMany(static trail => ShimmerSplineSet.GetPointPositions(trail.Splines)).ToArray();
        foreach (var npc in all)
        {
            if (!npc.HasGround) _failures.Add($"{npc.Middle:0.0}: no free ground");
            if (Array.Exists(shimmer, npc.Covers)) _failures.Add($"{npc.Middle:0.0}: stands on shimmer");
        }
        foreach (var spot in Objects.FindActive<Promenade>().Single().Spots)
            foreach (var npc in standingNPCs)
                if (Vector3.Distance(npc.Middle, spot.Position) < MinDistance)
                    _failures.Add($"{npc.Middle:0.0}: other NPCs walk to {spot.Position:0.0}");
        foreach (var npc in layoutNPCs)
            foreach (var other in layoutNPCs)
            {
                bool isOfSameGroup = other != npc && other.Transform.Parent == npc.Transform.Parent;
                bool isNear = Vector3.Distance(other.Transform.Position, npc.Transform.Position) < MinDistance;
                if (isOfSameGroup && isNear)
                    _failures.Add($"{npc.Transform.Position:0.0}: too close to another NPC of the layout");
            }
        Assert.True(_failures.Count == 0, string.Join("\n", _failures));
    }

    private static bool IsSeated(TrotlingProxy proxy)
    {
        var seats = Objects.FindActive<CharacterAnchorHotspotProp>();
        return seats.Any(seat => Vector3.Distance(seat.Transform.Position, proxy.Transform.Position) < 1);
    }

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
            {
                if (FindGround(x, z) is not { } ground) continue;
                float heightAround = HeightAround(ground);
                bool isBump = HeightAt(ground) > heightAround + MaxBumpHeight;
                if (isBump || !float.IsFinite(heightAround)) _failures.Add($"{ground:0.0}");
            }
        Assert.True(_failures.Count == 0, string.Join(" ", _failures));
    }

    private static Vector3? FindGround(float x, float z)
    {
        if (!Navigation.Nearest(new(x, 0, z), 1, Navigation.AllAreas, out var ground)) return null;
        bool isHere = (ground.Point - new Vector3(x, 0, z)).WithY(0).Length() < 0.01f;
        return isHere ? ground.Point : null;
    }

    private static float HeightAround(Vector3 position)
    {
        const float Radius = 0.45f;
        return Enumerable.Range(0, 12).Max(i =>
        {
            var offset = Vector3.Transform(Vector3.UnitZ * Radius, Maths.Rotation(i * 30, Vector3.UnitY));
            return HeightAt(position + offset);
        });
    }

    private static float HeightAt(Vector3 position)
    {
        var ray = new Ray(position.WithY(50), -Vector3.UnitY);
        bool hasGround = Physics.Raycast(ray, out var hit, 100, Layers.Mask("Terrain"), TriggerMode.Ignore);
        return hasGround ? hit.Point.Y : float.NegativeInfinity;
    }
}
