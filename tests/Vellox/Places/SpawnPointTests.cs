using Kestry.Proxies.Probes;
using Kestry.Vellox.Activities.TreasureHunt;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Props;
using Kestry.Vellox.Trotlings;
using Kestry.Vellox.Trotlings.Proxies;

namespace Kestry.Vellox.Tests;

/// <summary>What is under everybody's feet, whatever day it is.</summary>
[Trait("Length", "Medium")]
public sealed class SpawnPointTests : IDisposable
{
    /// <summary>Metres between two who stand nose to nose: they are 1.6 m long.</summary>
    private const float Apart = 1.6f;

    private readonly Play play = new();
    private readonly SortedSet<string> missed = [];

    private readonly record struct Body(Vector3 Middle, Vector3 Forward)
    {
        private const float Half = 0.5f, Wool = 0.1f;

        public static Body Of(Component one) => new(one.Transform.Position, one.Transform.Forward);
        public static Body Of(TreasureHuntSpawnData giver) => new(giver.TrotlingSpawnPosition, Vector3.Transform(Vector3.UnitZ, Maths.Rotation(giver.TrotlingSpawnRotation, Vector3.UnitY)));

        public bool HasGround => HasGroundAt(Middle) && HasGroundAt(Middle + Forward * Half) && HasGroundAt(Middle - Forward * Half);
        public bool Covers(Vector3 spot) => Vector3.Distance(spot, Middle) < Half;

        private static bool HasGroundAt(Vector3 point) => Navigation.Nearest(point, Wool, Navigation.AllAreas, out _);
    }

    public void Dispose() => play.Dispose();

    public static TheoryData<string> Places => Game.PlacesOutdoors;

    private void Open(string place)
    {
        play.StartIn(place);
        Layouts.SetOut(play, place);
        Layouts.ShowEverything(play);
    }

    /// <summary>Whoever stays somewhere leaves room for those who stroll.</summary>
    [Theory, MemberData(nameof(Places))]
    public void Who_lives_there_stands_in_nothing_and_nobody_and_on_no_shimmer(string place)
    {
        Open(place);
        var guests = Objects.FindActive<NPCSpawnPoint>();
        var residents = Objects.FindActive<TrotlingProxy>().Where(static one => one.Object.InParents<ProxyCullingGroup>() is not null && !IsSeated(one)).ToArray();
        Body[] staying = [.. guests.Select(Body.Of), .. residents.Where(static one => one.Object.InChildren<WanderingNpc>() is null).Select(Body.Of)];
        Body[] all = [.. staying, .. residents.Select(Body.Of), .. Resources.Load<TreasureHuntData>("Quests/Hunts/" + place)!.TreasureHuntSpawnDatas!.Select(Body.Of)];
        foreach (var one in Objects.FindActive<TrotlingProxy>()) Objects.Destroy(one.Object);          // nobody stands in himself
        play.Step();

        var shimmer = Objects.FindActive<ShimmerSplineSet>().SelectMany(static set => ShimmerSplineSet.GetPointPositions(set.Splines)).ToArray();
        foreach (var one in all)
        {
            if (!one.HasGround) missed.Add($"{one.Middle:0.0}: stands in something");
            if (Array.Exists(shimmer, one.Covers)) missed.Add($"{one.Middle:0.0}: stands on shimmer");
        }
        foreach (var spot in Objects.FindActive<Promenade>().Single().Spots)
            foreach (var one in staying)
                if (Vector3.Distance(one.Middle, spot.Position) < Apart) missed.Add($"{one.Middle:0.0}: somebody strolls to {spot.Position:0.0}");
        foreach (var guest in guests)
            foreach (var other in guests)
            {
                bool isOfSameGroup = other != guest && other.Transform.Parent == guest.Transform.Parent;
                if (isOfSameGroup && Vector3.Distance(other.Transform.Position, guest.Transform.Position) < Apart) missed.Add($"{guest.Transform.Position:0.0}: another guest");
            }
        Assert.True(missed.Count == 0, string.Join("\n", missed));
    }

    private static bool IsSeated(TrotlingProxy one) => Objects.FindActive<CharacterAnchorHotspotProp>().Any(seat => Vector3.Distance(seat.Transform.Position, one.Transform.Position) < 1);

    /// <summary>It would lift her up, as she would hang in the air where scenery takes the place of ground.</summary>
    [Theory, MemberData(nameof(Places))]
    public void Nobody_steps_onto_the_foot_of_a_post_or_on_nothing(string place)
    {
        const float Step = 0.12f, Hump = 0.06f;
        Open(place);
        for (float x = -26; x < 26; x += Step)
            for (float z = -24; z < 24; z += Step)
                if (FindGround(x, z) is { } at && HeightAround(at) is var around && (HeightAt(at) > around + Hump || !float.IsFinite(around))) missed.Add($"{at:0.0}");
        Assert.True(missed.Count == 0, string.Join(" ", missed));
    }

    private static Vector3? FindGround(float x, float z) =>
        Navigation.Nearest(new(x, 0, z), 1, Navigation.AllAreas, out var ground) && (ground.Point - new Vector3(x, 0, z)).WithY(0).Length() < 0.01f ? ground.Point : null;

    private static float HeightAround(Vector3 at)
    {
        const float Away = 0.45f;
        return Enumerable.Range(0, 12).Max(hour => HeightAt(at + Vector3.Transform(Vector3.UnitZ * Away, Maths.Rotation(hour * 30, Vector3.UnitY))));
    }

    private static float HeightAt(Vector3 at) =>
        Physics.Raycast(new Ray(at.WithY(50), -Vector3.UnitY), out var hit, 100, Layers.Mask("Terrain"), TriggerMode.Ignore) ? hit.Point.Y : float.NegativeInfinity;
}
