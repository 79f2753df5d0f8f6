using Kestry.Cameras;
using Kestry.Characters;
using Kestry.Core;
using Kestry.TouchInput;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Activities.Gather;
using Kestry.Vellox.Activities.TreasureHunt;
using Kestry.Vellox.Markers;
using Kestry.Vellox.Props;
using Kestry.Vellox.Skills;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Tests;

/// <summary>What a finger meets first in the places as they stand. Nobody walks about meanwhile.</summary>
[Trait("Length", "Long")]
public sealed class TouchTargetTests : IDisposable
{
    private readonly Play play = new();
    private readonly Hit[] hits = new Hit[32];
    /// <summary>The face, and both flanks.</summary>
    private readonly Vector3[] body = [new(0, 0.9f, 0), new(-0.35f, 0.6f, 0), new(0.35f, 0.6f, 0)];

    public void Dispose() => play.Dispose();

    public static TheoryData<string> Places => Game.PlacesOutdoors;

    private static ICharacterNavigator Friend => CoreServices.Get<ICharactersService>()!.ActiveCharacter!.GetCachedComponent<ICharacterNavigator>()!;

    private void Open(string place)
    {
        play.StartIn(place);
        play.Tap("Tansy");
        play.StepUntil(static () => CoreServices.Get<ICharactersService>()?.ActiveCharacter is not null);
        play.StepFor(2);
        foreach (var one in Objects.FindActive<Trotlings.Proxies.TrotlingProxy>()) Objects.Destroy(one.Object);
        foreach (var one in Objects.FindActive<SkillSpot>()) Objects.Destroy(one.Object);
    }

    /// <summary>Waits for somebody, and hears the finger that means them.</summary>
    private sealed class Asker : Component, IApproachTarget
    {
        public bool IsMeant { get; set; }
        public Transform Goal => Transform;
        public void BeginApproach() => IsMeant = true;
    }

    [Theory, MemberData(nameof(Places))]
    public void A_finger_on_whoever_asks_for_help_means_them(string place)
    {
        Open(place);
        var missed = new List<string>();
        IEnumerable<(string, Vector3)> guide = place == "SaltmereBay" ? Starts("Skills/Hoofprints/FirstVisit") : [];
        foreach (var (who, spot) in Waiting(place).Concat(guide))
        {
            var asker = Objects.New("Asker").Add<Asker>();
            asker.Transform.Position = spot;
            Objects.Copy(Resources.Load<SceneObject>("Marks/Asker")!, asker.Transform);
            int sides = 0;
            foreach (float aside in (float[])[-3, 3])
            {
                if (!Navigation.Nearest(spot + new Vector3(aside, 0, -1), 1, Navigation.AllAreas, out var free)) continue;
                sides++;
                Friend.SetPosition(free.Point);
                play.StepFor(2, 0.05f);                     // the view follows
                asker.IsMeant = false;
                foreach (var part in body)
                    if (WhatHides(spot + part) is { } other) missed.Add($"{who} at {spot.X:0.0},{spot.Z:0.0} stands behind {other}");
                play.Hand.Tap(Camera.Main!.WorldToScreen(spot + body[0]).XY());
                if (!asker.IsMeant) missed.Add($"{who} at {spot.X:0.0},{spot.Z:0.0} does not hear a finger");
                Friend.Stop();
            }
            if (sides == 0) missed.Add($"nobody comes near {who} at {spot.X:0.0},{spot.Z:0.0}");
            Objects.Destroy(asker.Object);
        }
        Assert.True(missed.Count == 0, string.Join("\n", missed));
    }

    /// <summary>Whoever asks takes the finger before a lamp; but who wants to touch a face that is not seen?</summary>
    private string? WhatHides(Vector3 part)
    {
        var way = part - Camera.Main!.Transform.Position;
        int count = Physics.RaycastAll(new(Camera.Main.Transform.Position, Vector3.Normalize(way)), hits, way.Length() - 0.6f);
        return hits.Take(count).Select(static hit => hit.Collider.Object.InParents<Prop>()).FirstOrDefault(static thing => thing is not null and not ApproachOnTouch)?.Name;
    }

    private static IEnumerable<(string Who, Vector3 Spot)> Waiting(string place)
    {
        foreach (var spot in Resources.Load<TreasureHuntData>("Quests/Hunts/" + place)!.TreasureHuntSpawnDatas!) yield return ("who has lost something", spot.TrotlingSpawnPosition);
        if (Resources.Load<GatherData>("Quests/Gathering/" + place) is { } gathering)
            foreach (var spot in gathering.GatherSpawnDatas!) yield return ("who has something gathered", spot.TrotlingSpawnPosition);
        foreach (var start in Starts("Skills/Hoofprints/" + place).Concat(Starts("Critters/Trails/" + place))) yield return start;
    }

    private static IEnumerable<(string Who, Vector3 Spot)> Starts(string trails) => Resources.Load<FollowPathData>(trails)!.PathSets!.Select(start => (trails, start!.StartingIndicator2));

    /// <summary>Whoever asks is heard from 1.6 m, and the friend who listens stands 1.8 m beside.</summary>
    [Theory, MemberData(nameof(Places))]
    public void Whoever_asks_for_help_has_room_for_a_talk(string place)
    {
        play.StartIn(place);
        var others = Layouts.SetOut(play, place).Select(static thing => (What: thing.Name, Spot: thing.Transform.Position, Room: 1 + thing.Get<NavigationObstacle>()!.Radius))
            .Concat(Objects.FindActive<Trotlings.Proxies.TrotlingProxy>().Where(static one => one.Object.InParents<Kestry.Proxies.Probes.ProxyCullingGroup>() is not null).Select(static one => (one.Name, one.Transform.Position, 3f))).ToArray();
        var waiting = Waiting(place).ToArray();
        var missed = new List<string>();
        foreach (var (who, spot) in waiting)
        {
            foreach (var (what, where, room) in others)
                if (Vector3.Distance(spot, where.WithY(0)) < room) missed.Add($"{who} at {spot.X:0.0},{spot.Z:0.0}: {what} at {where.X:0.0},{where.Z:0.0}");
            foreach (var (other, where) in waiting)
                if (where != spot && Vector3.Distance(spot, where) < 3.2f) missed.Add($"{who} at {spot.X:0.0},{spot.Z:0.0}: {other} at {where.X:0.0},{where.Z:0.0}");
            if (!Beside(spot, 1.7f) && !Beside(spot, -1.7f)) missed.Add($"{who} at {spot.X:0.0},{spot.Z:0.0} has nobody beside");
        }
        Assert.True(missed.Count == 0, string.Join("\n", missed));

        static bool Beside(Vector3 spot, float aside) => Navigation.Nearest(spot + new Vector3(aside, 0, -0.55f), 0.25f, Navigation.AllAreas, out _);
    }

    /// <summary>From wherever somebody likes to go.</summary>
    [Theory, MemberData(nameof(Places))]
    public void A_finger_on_a_sign_means_the_sign(string place)
    {
        play.StartIn(place);
        play.Tap("Tansy");
        play.StepUntil(static () => CoreServices.Get<ICharactersService>()?.ActiveCharacter is not null);
        var (missed, count) = (new List<string>(), 0);
        foreach (var spot in Objects.Find("Stroll")!.Transform.Children.ToArray())
        {
            Friend.SetPosition(spot.Position);
            play.StepFor(1, 0.05f);
            if (Objects.Find("CloseArea") is not null) continue;               // somebody else can help here: the friends lie over all
            foreach (var sign in Objects.FindActive<ApproachOnTouch>().Where(static one => one.Object.Get<CircleCollider2D>() is not null))
            {
                var at = CameraManager.Instance.GUICamera!.WorldToScreen(sign.Transform.Position).XY();
                if (!new Rect(default, Display.Main.RenderingSize).Contains(at)) continue;
                count++;
                if (TouchManager.Instance.FindFirst(at) is { } first && first.Get<ApproachOnTouch>() is null) missed.Add($"{sign.Transform.Parent!.Name} seen from {spot.Position.X:0.0},{spot.Position.Z:0.0}: {first.Name}");
            }
        }
        Assert.True(missed.Count == 0 && count > 0, $"{count} signs\n{string.Join("\n", missed)}");
    }

    /// <summary>On each day something else lies on the same spots. A sign or the friend may be before it.</summary>
    [Theory, MemberData(nameof(Places))]
    public void A_finger_on_what_lies_there_today_means_it(string place)
    {
        Open(place);
        Objects.Destroy(Objects.Find("Layout")!);
        var days = Layouts.SetOut(play, place).ConvertAll(static thing => thing.Transform.Parent!.Object);       // its proxy may have made another one by itself
        var missed = new SortedSet<string>();
        foreach (var today in days)
        {
            foreach (var other in days) other.SetActive(other == today);
            var spot = today.Transform.Position.WithY(0);
            if (!Navigation.Nearest(spot + new Vector3(1.5f, 0, 0), 1, Navigation.AllAreas, out var free)) missed.Add($"nobody comes near what lies at {spot.X:0.0},{spot.Z:0.0}");
            Friend.SetPosition(free.Point);
            play.StepFor(2, 0.05f);
            foreach (var thing in today.AllInChildren<Prop>())
            {
                var touched = TouchManager.Instance.FindFirst(Camera.Main!.WorldToScreen(thing.Get<Collider>()!.Bounds.Center).XY());
                if (touched?.InParents<Prop>() is not (ApproachOnTouch or PlayerCharacterTouch) and var first && first?.Transform.IsChildOf(today.Transform) is not true) missed.Add($"{thing.Transform.Parent!.Name}/{thing.Name} at {spot.X:0.0},{spot.Z:0.0}: {touched?.Name}");
            }
        }
        Assert.True(missed.Count == 0, string.Join("\n", missed));
    }

    /// <summary>"Somebody needs help! Tap the star!" leads nowhere else.</summary>
    [Theory, MemberData(nameof(Places))]
    public void No_gate_and_no_show_wears_the_star_of_those_who_need_help(string place)
    {
        play.StartIn(place);
        var signs = Objects.FindActive<StageHotspotMarker>().SelectMany(static way => way.Object.AllInChildren<Marker>()).ToArray();
        play.StepUntil(() => Array.TrueForAll(signs, static sign => sign.InstantiatedVisual is not null), seconds: 10);
        var star = Resources.Load<Sprite>("Sprites/Marks/News");
        Assert.Empty(signs.Where(sign => sign.InstantiatedVisual!.AllInChildren<SpriteRenderer>(inactive: true).Any(part => part.Sprite == star)).Select(static sign => $"{sign.Transform.Parent!.Parent!.Name}: {sign.Name}"));
        Assert.NotEmpty(signs);
    }

    [Fact]
    public void A_finger_on_the_markets_fountain_means_it_and_past_its_fish_the_ground_behind()
    {
        Open("SaltmereBay");
        var fountain = Objects.Find("Fountain1")!.Transform;
        Friend.SetPosition(fountain.Position + new Vector3(0, 0, -2.6f));
        play.StepFor(2, 0.05f);
        foreach (var (aside, up) in ((float, float)[])[(-1.3f, 0.5f), (-0.3f, 1.8f), (0.6f, 1.6f)]) Assert.True(First(aside, up).Transform.IsChildOf(fountain), $"{aside}, {up}");
        foreach (var (aside, up) in ((float, float)[])[(-0.3f, 2.25f), (0.5f, 2.1f)]) Assert.True(First(aside, up).Get<CameraTouchHandler>() is not null, $"{aside}, {up}");

        SceneObject First(float aside, float up) => TouchManager.Instance.FindFirst(Camera.Main!.WorldToScreen(fountain.Position + new Vector3(aside, up, 0)).XY())!;
    }

    /// <summary>What hangs or flies belongs to itself, and the ground below it to whoever walks there.</summary>
    [Theory]
    [InlineData("Beach", "KiteTeal", 1.2f, 2.9f, -0.8f)]
    [InlineData("Beach", "Bunting", 0, 1.7f, 0)]
    [InlineData("Garden", "Bees", 0, 1.15f, 0)]
    [InlineData("SaltmereBay", "Laundry", 0, 1.3f, 0)]
    public void A_finger_below_what_hangs_means_the_ground(string place, string name, float aside, float up, float back)
    {
        Open(place);
        var thing = Objects.FindActive<TouchableProp>().First(one => one.Name.StartsWith(name + "(", StringComparison.Ordinal)).Transform;
        Friend.SetPosition(thing.Position + new Vector3(2, 0, 0));
        play.StepFor(2, 0.05f);
        Assert.True(First(new(aside, up, back)).Transform.IsChildOf(thing));
        Assert.NotNull(First(new(0, 0.1f, 0)).Get<CameraTouchHandler>());

        SceneObject First(Vector3 part) => TouchManager.Instance.FindFirst(Camera.Main!.WorldToScreen(thing.ToWorld(part)).XY())!;
    }

    [Theory, MemberData(nameof(Places))]
    public void A_finger_in_a_gate_leads_through_it(string place)
    {
        Open(place);
        var closed = new List<string>();
        foreach (var gate in Objects.FindActive<StageHotspot>())
        {
            var middle = gate.Transform.Position;
            if (Navigation.Nearest(middle + new Vector3(0, 0, middle.Z > 0 ? -4 : 4), 4, Navigation.AllAreas, out var free)) Friend.SetPosition(free.Point);
            play.StepFor(2, 0.05f);
            var point = Camera.Main!.WorldToScreen(middle).XY();
            if (TouchManager.Instance.FindFirst(point) is { } first && first.Get<CameraTouchHandler>() is null) closed.Add($"{gate.DestinationLocationID} {middle}: {first.Name}");
            // Who stands under the arch is on the way.
            foreach (var arch in Objects.FindActive<MeshCollider>().Where(static one => one.Name.EndsWith("Gate", StringComparison.Ordinal) || one.Name.EndsWith("Arch", StringComparison.Ordinal)))
                if (Vector3.Distance(arch.Transform.Position, middle) is var far && far < 5 && far > gate.StartVolume.Range) closed.Add($"{gate.DestinationLocationID} {middle}: {far:0.0} m from the {arch.Name}");
        }
        Assert.True(closed.Count == 0, string.Join("\n", closed));
    }
}
