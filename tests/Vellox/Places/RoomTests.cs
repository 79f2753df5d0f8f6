using Kestry.Proxies.Probes;
using Kestry.Vellox.Activities.TreasureHunt;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Props;
using Kestry.Vellox.Trotlings;
using Kestry.Vellox.Trotlings.Proxies;

namespace Kestry.Vellox.Tests;

/// <summary>What is under everybody's feet, whatever day it is.</summary>
[Trait("Length", "Medium")]
public sealed class RoomTests : IDisposable
{
    private readonly Play play = new();

    public void Dispose() => play.Dispose();

    public static TheoryData<string> Places => ["SaltmereBay", "Beach", "Garden", "NimbrelHeights"];

    /// <summary>Their bodies are 1.6 m long. Whoever stays somewhere leaves room for those who stroll.</summary>
    [Theory, MemberData(nameof(Places))]
    public void Who_lives_there_stands_in_nothing_and_nobody_and_on_no_shimmer(string place)
    {
        const float HalfBody = 0.5f, TwoNoses = 1.6f, Wool = 0.1f;
        play.StartIn(place);
        Layouts.SetOut(play, place);
        Layouts.ShowEverything(play);
        var guests = Objects.FindActive<NPCSpawnPoint>();
        var staying = guests.Select(static spot => (At: spot.Transform.Position, spot.Transform.Forward)).ToList();
        var (all, seats) = (staying.ToList(), Objects.FindActive<CharacterAnchorHotspotProp>());
        foreach (var one in Objects.FindActive<TrotlingProxy>().Where(static one => one.Object.InParents<ProxyCullingGroup>() is not null))
        {
            var stands = (one.Transform.Position, one.Transform.Forward);
            if (Array.Exists(seats, seat => Vector3.Distance(seat.Transform.Position, stands.Position) < 1)) continue;
            all.Add(stands);
            if (one.Object.InChildren<Stroller>() is null) staying.Add(stands);
        }
        foreach (var one in Objects.FindActive<TrotlingProxy>()) Objects.Destroy(one.Object);
        play.Step();
        foreach (var giver in Resources.Load<TreasureHuntData>("Quests/Hunts/" + place)!.TreasureHuntSpawnDatas!) all.Add((giver.TrotlingSpawnPosition, Vector3.Transform(Vector3.UnitZ, Maths.Turn(giver.TrotlingSpawnRotation, Vector3.UnitY))));

        var shimmer = Objects.FindActive<ShimmerSplineSet>().SelectMany(static set => ShimmerSplineSet.GetPointPositions(set.Splines)).ToArray();
        var missed = all.Where(one => !HasGround(one.At) || !HasGround(one.At + one.Forward * HalfBody) || !HasGround(one.At - one.Forward * HalfBody) || Array.Exists(shimmer, spot => Vector3.Distance(spot, one.At) < HalfBody)).Select(static one => $"{one.At:0.0}")
            .Concat(from spot in Objects.FindActive<Promenade>().Single().Spots from one in staying where Vector3.Distance(one.At, spot.Position) < TwoNoses select $"{one.At:0.0}: somebody strolls to {spot.Position:0.0}")
            .Concat(from spot in guests from other in guests where other != spot && other.Transform.Parent == spot.Transform.Parent && Vector3.Distance(other.Transform.Position, spot.Transform.Position) < TwoNoses select $"{spot.Transform.Position:0.0}: another guest").ToArray();
        Assert.True(missed.Length == 0, string.Join("\n", missed));

        static bool HasGround(Vector3 below) => Navigation.Nearest(below, Wool, Navigation.AllAreas, out _);
    }

    /// <summary>It would lift her up.</summary>
    [Theory, MemberData(nameof(Places))]
    public void Nobody_steps_onto_the_foot_of_a_post(string place)
    {
        const float Step = 0.12f, Around = 0.45f, Hump = 0.06f;
        play.StartIn(place);
        Layouts.ShowEverything(play);
        var humps = new List<string>();
        for (float x = -26; x < 26; x += Step)
            for (float z = -24; z < 24; z += Step)
            {
                if (!Navigation.Nearest(new(x, 0, z), 1, Navigation.AllAreas, out var ground) || (ground.Point - new Vector3(x, 0, z)).WithY(0).Length() > 0.01f) continue;
                var at = ground.Point;
                float ring = Enumerable.Range(0, 12).Max(i => HeightAt(at + Vector3.Transform(Vector3.UnitZ * Around, Maths.Turn(i * 30, Vector3.UnitY))));
                if (HeightAt(at) > ring + Hump) humps.Add($"{at:0.0}");
            }
        Assert.True(humps.Count == 0, string.Join(" ", humps));
    }

    private static float HeightAt(Vector3 at) => Physics.Raycast(new Ray(at.WithY(50), -Vector3.UnitY), out var hit, 100, Layers.Mask("Terrain"), TriggerMode.Ignore) ? hit.Point.Y : -9;
}
