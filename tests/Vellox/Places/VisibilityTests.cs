using Kestry.Characters;
using Kestry.Core;
using Kestry.Patterns.Pooling;
using Kestry.Proxies;
using Kestry.Splines;
using Kestry.TouchInput;
using Kestry.Vellox.Activities.Gather;
using Kestry.Vellox.Activities.TreasureHunt;
using Kestry.Vellox.Cameras;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Props;
using Kestry.Vellox.Skills;
using Kestry.Vellox.Stages;
using Kestry.Vellox.Tokens;

namespace Kestry.Vellox.Tests;

/// <summary>What a child needs is seen from where her friend stands then, whatever day it is. Nobody walks about meanwhile.</summary>
[Trait("Length", "Medium")]
public sealed class VisibilityTests : IDisposable
{
    private const float Away = 2, Head = 0.9f;              // metres: at which she looks for what lies about, and how high who asks carries it
    private static readonly Vector3 Apart = new(0, 1000, 0);    // there stand the shapes of all that is drawn, and no ball rolls against them

    private readonly Play play = new();
    private readonly SortedSet<string> missed = [];
    private readonly Dictionary<Collider, Renderer> shapes = [];
    private readonly Hit[] hits = new Hit[32];

    public void Dispose() => play.Dispose();

    public static TheoryData<string> Places => Game.PlacesOutdoors;

    private static ICharacter Friend => CoreServices.Get<ICharactersService>()!.ActiveCharacter!;
    private static ICharacterNavigator Feet => Friend.GetCachedComponent<ICharacterNavigator>()!;

    /// <summary>There the camera looks down from higher up.</summary>
    [Theory, MemberData(nameof(Places))]
    public void Nothing_that_a_child_looks_for_stands_hidden_on_a_tablet(string place)
    {
        Display.Main.RenderingSize = new(1024, 768);
        Nothing_that_a_child_looks_for_stands_hidden(place);
    }

    [Theory, MemberData(nameof(Places))]
    public void Nothing_that_a_child_looks_for_stands_hidden(string place)
    {
        Open(place);
        foreach (var trails in place == "SaltmereBay" ? [place, "FirstVisit"] : (string[])[place]) Follow("Skills/Hoofprints/" + trails, behind: 2, ("print", 0.05f), ("found half", 0.4f));
        Follow("Critters/Trails/" + place, behind: 3, ("gull", 0.3f), ("hay", 0.5f));
        foreach (var start in Resources.Load<FollowPathData>("Skills/Hoofprints/" + place)!.PathSets!)
        {
            LookAround("broken vase", start!.StartingIndicator1);
            LookAround("who owns the vase", start.StartingIndicator2, Head);
        }
        foreach (var start in Resources.Load<FollowPathData>("Critters/Trails/" + place)!.PathSets!) LookAround("waiting gull", start!.StartingIndicator2);
        foreach (var giver in Resources.Load<TreasureHuntData>("Quests/Hunts/" + place)!.TreasureHuntSpawnDatas!)
        {
            LookAround("who has lost something", giver.TrotlingSpawnPosition, Head);
            foreach (var item in giver.TreasureHuntItemSpawnDatas) LookAround("lost thing", item.ItemSpawnPosition, isTapped: true);
        }
        foreach (var giver in Resources.Load<GatherData>("Quests/Gathering/" + place)?.GatherSpawnDatas ?? [])
        {
            LookAround("who has things gathered", giver.TrotlingSpawnPosition, Head);
            foreach (var spot in giver.ItemSpawnPositions) LookAround("thing to gather", spot, isTapped: true);
        }
        foreach (var set in Objects.FindActive<ShimmerSplineSet>())
            foreach (var spot in ShimmerSplineSet.GetPointPositions(set.Splines)) LookAround($"shimmer of set {set.Name}", spot, isTapped: true);
        Assert.True(missed.Count == 0, string.Join("\n", missed));
    }

    [Theory, MemberData(nameof(Places))]
    public void Who_sits_down_looks_at_the_child(string place)
    {
        const float MostAside = 60;                         // degrees
        Open(place);
        foreach (var seat in Objects.FindActive<CharacterAnchorHotspotProp>())
        {
            Assert.True(seat.TryAnchorPlayableCharacter(Feet));
            play.Step(3, 1.5f);
            var sitter = Friend.SceneObject!.Transform;
            var towards = (Camera.Main!.Transform.Position - sitter.Position).WithY(0).Normalized();
            float aside = MathF.Acos(Vector3.Dot(towards, sitter.Forward.WithY(0).Normalized())) * Maths.ToDegrees;
            if (aside > MostAside) missed.Add($"{NameOf(seat.Transform)} at {seat.Transform.Position}: who sits there looks {aside:0} degrees past the child");
            Look($"{NameOf(seat.Transform)}: the head of who sits there", sitter.FindBelow("head")!.Position);
            Feet.InvokeDeanchor();
        }
        Assert.True(missed.Count == 0, string.Join("\n", missed));
    }

    /// <summary>Whoever hears of it would only have to look up. The friend listens at the owner's side.</summary>
    [Theory, MemberData(nameof(Places))]
    public void What_was_lost_lies_out_of_the_picture_in_which_its_owner_speaks(string place)
    {
        Open(place);
        foreach (var size in (Vector2[])[new(1280, 720), new(1024, 768)])
        {
            Display.Main.RenderingSize = size;
            foreach (var giver in Resources.Load<TreasureHuntData>("Quests/Hunts/" + place)!.TreasureHuntSpawnDatas!)
                foreach (float side in (float[])[-1.7f, 1.7f])
                {
                    if (!Navigation.Nearest(giver.TrotlingSpawnPosition + new Vector3(side, 0, -0.55f), 0.3f, Navigation.AllAreas, out var free)) continue;
                    Stand(free.Point);
                    foreach (var item in giver.TreasureHuntItemSpawnDatas!)
                        if (Camera.Main!.WorldToViewport(item.ItemSpawnPosition) is { X: > 0 and < 1, Y: > 0 and < 1, Z: > 0 }) missed.Add($"{giver.TrotlingSpawnPosition:0.0} sees {item.ItemSpawnPosition:0.0}");
                }
        }
        Assert.True(missed.Count == 0, string.Join("\n", missed));
    }

    private void Open(string place)
    {
        play.StartIn(place);
        play.Tap("Tansy");
        play.StepUntil(static () => CoreServices.Get<ICharactersService>()?.ActiveCharacter is not null);
        Layouts.SetOut(play, place);
        foreach (var one in Objects.FindActive<Trotlings.Proxies.TrotlingProxy>()) Objects.Destroy(one.Object);
        foreach (var one in Objects.FindActive<SkillSpot>()) Objects.Destroy(one.Object);
        foreach (var one in Objects.FindActive<StageHotspot>()) Objects.Destroy(one.Object);
        Layouts.ShowEverything(play);
        Objects.FindActive<CloserLook>().Single().Enabled = false;
        GiveShapes();
    }

    /// <summary>To all that is drawn and stays: what flies by hides nothing for long.</summary>
    private void GiveShapes()
    {
        var rig = Objects.Find("Rig")!.Transform;
        var drawn = Renderer.All.OfType<MeshRenderer>().Where(one => one.DrawnMesh is { Triangles.Length: > 0 } && one.SharedMaterial is { IsTransparent: false }
            && Camera.Main!.CullingMask.Has(one.Object.Layer) && !one.Transform.IsChildOf(rig) && one.Object.InParents<IToken>() is null).Select(static one => (one, Place: one.WorldBounds.Center)).ToArray();
        play.StepFor(3, 0.1f);
        foreach (var (one, before) in drawn)
        {
            if (one == null || Vector3.Distance(one.WorldBounds.Center, before) > 0.5f) continue;
            var shape = Objects.New(NameOf(one.Transform));
            shape.Transform.Place(one.Transform.Position + Apart, one.Transform.Rotation);
            shape.Transform.LocalScale = one.Transform.WorldScale;
            var body = shape.Add<MeshCollider>();
            body.Mesh = one.DrawnMesh;
            shapes[body] = one;
        }
    }

    // ---- She looks ----

    private void Follow(string trails, int behind, (string Name, float Height) mark, (string Name, float Height) goal)
    {
        var data = Resources.Load<FollowPathData>(trails)!;
        var pool = Objects.New("Marks").Add<GameObjectPool>();
        pool.Prefab = Objects.New("Mark").Add<PathCheckpoint>().Object;
        foreach (var trail in Files.Below(trails + "/"))
        {
            var marks = new List<PathCheckpoint>();
            FollowPath.PlaceCheckpointsAlongPathSpline(marks, pool, null, Resources.Load<SplineAsset>(trail.Path)!, data.CheckpointSpacing, data.SideStepSpacing);
            for (int i = 0; i < marks.Count; i++)
            {
                var (name, height) = i < marks.Count - 1 ? mark : goal;
                Stand(marks[Math.Max(0, i - behind)].Transform.Position);
                Look($"{trail.Path}: {name} {i}", marks[i].Transform.Position + new Vector3(0, height, 0));
            }
        }
    }

    private void LookAround(string what, Vector3 spot, float height = 0.35f, bool isTapped = false)
    {
        foreach (var side in (Vector3[])[new(-Away, 0, 0), new(Away, 0, 0), new(0, 0, -Away), new(0, 0, Away)])
        {
            if (!Navigation.Nearest(spot + side, 0.3f, Navigation.AllAreas, out var free)) continue;
            Stand(free.Point);
            Look(what, spot + new Vector3(0, height, 0), isTapped);
        }
    }

    /// <summary>So long a frame that the view is there, too.</summary>
    private void Stand(Vector3 spot)
    {
        Feet.SetPosition(spot);
        play.Step(2, 1.5f);
    }

    /// <summary>Two of three points across it are to be free.</summary>
    private void Look(string what, Vector3 at, bool isTapped = false)
    {
        const float HalfWidth = 0.2f;
        var before = new List<string>();
        for (float aside = -HalfWidth; aside <= HalfWidth; aside += HalfWidth)
            if (WhatHides(at + new Vector3(aside, 0, 0), isTapped) is { } other) before.Add(other);
        if (before.Count > 1) missed.Add($"{what} at {at.X:0.0},{at.Z:0.0} stands behind {string.Join(" and ", before.Distinct())}");
    }

    private string? WhatHides(Vector3 point, bool isTapped)
    {
        var eye = Camera.Main!.Transform.Position;
        var (way, hole) = (point - eye, Camera.Main.Get<KeepInSight>()!.Cutout!.Value);
        foreach (var hit in hits.AsSpan(0, Physics.RaycastAll(new(eye + Apart, Vector3.Normalize(way)), hits, way.Length() - 0.1f)))
            if (!hole.IsCutAwayAt(shapes[hit.Collider], hit.Point - Apart)) return hit.Transform.Name;
        var met = isTapped ? TouchManager.Instance.FindFirst(Camera.Main.WorldToScreen(point).XY()) : null;
        if (met?.Get<TreasureItemController>() is not null && Vector3.Distance(met.Transform.Position.WithY(0), point.WithY(0)) < 0.3f) return null;          // that is what lies there
        return met?.Get<Prop>() is not (null or DraggableProp or ApproachOnTouch) && !met.Transform.IsChildOf(Friend.SceneObject!.Transform) ? $"{NameOf(met.Transform)}, which takes the finger" : null;
    }

    private static string NameOf(Transform thing)
    {
        var names = new List<string>();
        for (var t = thing; t is not null; t = t.Parent) names.Insert(0, t.Name);
        return string.Join("/", names.TakeLast(4)).Replace("(Clone)", "");
    }
}
