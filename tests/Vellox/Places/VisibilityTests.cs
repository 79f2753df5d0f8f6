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

/// <summary>
/// Tests whether the player can see the objects that are needed for quests when the player character is near them. All
/// layouts are loaded at the same time, and NPCs and exits are removed.
/// </summary>
[Trait("Process", "3")]
public sealed class VisibilityTests : IDisposable
{
    // Metres
    private const float ViewDistance = 2;                   // from the character to an object
    private const float HeadHeight = 0.9f;                  // from the ground to the head of a quest giver

    // AddColliders places colliders this far from their renderers, so that no ball rolls against them
    private static readonly Vector3 s_colliderOffset = new(0, 1000, 0);

    private readonly Play _play = new();
    private readonly SortedSet<string> _failures = [];
    private readonly Dictionary<Collider, Renderer> _renderers = [];
    private readonly Hit[] _hits = new Hit[32];

    public void Dispose() => _play.Dispose();

    public static TheoryData<string> Locations => Game.OutdoorLocations;

    private static ICharacter Character => CoreServices.Get<ICharactersService>()!.ActiveCharacter!;
    private static ICharacterNavigator PlayerNavigator => Character.GetCachedComponent<ICharacterNavigator>()!;

    /// <summary>On a tablet, the camera looks down from a higher position.</summary>
    [Theory, MemberData(nameof(Locations))]
    public void Quest_objects_are_visible_on_a_tablet(string location)
    {
        Display.Main.RenderingSize = new(1024, 768);
        Quest_objects_are_visible(location);
    }

    [Theory, MemberData(nameof(Locations))]
    public void Quest_objects_are_visible(string location)
    {
        PrepareStage(location);
        string[] hoofprints = location == "SaltmereBay" ? [location, "FirstVisit"] : [location];
        foreach (var trails in hoofprints)
            CheckTrail("Skills/Hoofprints/" + trails, lookAhead: 2, ("print", 0.05f), ("found half", 0.4f));
        CheckTrail("Critters/Trails/" + location, lookAhead: 3, ("gull", 0.3f), ("hay", 0.5f));
        foreach (var start in Resources.Load<FollowPathData>("Skills/Hoofprints/" + location)!.PathSets!)
        {
            CheckFromAllSides("broken vase", start!.StartingIndicator1);
            CheckFromAllSides("owner of the vase", start.StartingIndicator2, HeadHeight);
        }
        foreach (var start in Resources.Load<FollowPathData>("Critters/Trails/" + location)!.PathSets!)
            CheckFromAllSides("waiting gull", start!.StartingIndicator2);
        foreach (var giver in Resources.Load<TreasureHuntData>("Quests/Hunts/" + location)!.TreasureHuntSpawnDatas!)
        {
            CheckFromAllSides("quest giver of a treasure hunt", giver.TrotlingSpawnPosition, HeadHeight);
            foreach (var item in giver.TreasureHuntItemSpawnDatas)
                CheckFromAllSides("lost item", item.ItemSpawnPosition, isTapped: true);
        }
        foreach (var giver in Resources.Load<GatherData>("Quests/Gathering/" + location)?.GatherSpawnDatas ?? [])
        {
            CheckFromAllSides("quest giver of a gathering", giver.TrotlingSpawnPosition, HeadHeight);
            foreach (var spot in giver.ItemSpawnPositions) CheckFromAllSides("item to gather", spot, isTapped: true);
        }
        foreach (var set in Objects.FindActive<ShimmerSplineSet>())
            foreach (var spot in ShimmerSplineSet.GetPointPositions(set.Splines))
                CheckFromAllSides($"shimmer of set {set.Name}", spot, isTapped: true);
        Assert.True(_failures.Count == 0, string.Join("\n", _failures));
    }

    [Theory, MemberData(nameof(Locations))]
    public void Sitting_character_faces_the_camera(string location)
    {
        const float MaxAngle = 60;                          // degrees
        PrepareStage(location);
        foreach (var seat in Objects.FindActive<CharacterAnchorHotspotProp>())
        {
            PlayerNavigator.SetPosition(seat.Transform.Position);
            Assert.True(seat.TryAnchorPlayableCharacter(PlayerNavigator));
            _play.Step(3, 1.5f);
            var character = Character.SceneObject!.Transform;
            var direction = (Camera.Main!.Transform.Position - character.Position).WithY(0).Normalized();
            float angle = MathF.Acos(Vector3.Dot(direction, character.Forward.WithY(0).Normalized())) * Maths.ToDegrees;
            if (angle > MaxAngle) _failures.Add($"{NameOf(seat.Transform)} at {seat.Transform.Position}: the character faces {angle:0} degrees away from the camera");
            CheckVisible($"{NameOf(seat.Transform)}: head of the sitting character", character.FindBelow("head")!.Position);
            Assert.Contains(seat.Transform, KeepInSight.Seats);
            PlayerNavigator.InvokeDeanchor();
            Assert.DoesNotContain(seat.Transform, KeepInSight.Seats);
        }
        Assert.True(_failures.Count == 0, string.Join("\n", _failures));
    }

    /// <summary>The player should have to search for the items.</summary>
    /// <remarks>While a quest giver asks for help, the player character stands beside it.</remarks>
    [Theory, MemberData(nameof(Locations))]
    public void Lost_items_are_out_of_view_while_their_owner_asks_for_help(string location)
    {
        PrepareStage(location);
        foreach (var size in (Vector2[])[new(1280, 720), new(1024, 768)])
        {
            Display.Main.RenderingSize = size;
            foreach (var giver in Resources.Load<TreasureHuntData>("Quests/Hunts/" + location)!.TreasureHuntSpawnDatas!)
                foreach (float side in (float[])[-1.7f, 1.7f])
                {
                    var beside = giver.TrotlingSpawnPosition + new Vector3(side, 0, -0.55f);
                    if (!Navigation.Nearest(beside, 0.3f, Navigation.AllAreas, out var free)) continue;
                    MoveCharacter(free.Point);
                    foreach (var item in giver.TreasureHuntItemSpawnDatas!)
                        if (IsInView(item.ItemSpawnPosition))
                            _failures.Add($"{giver.TrotlingSpawnPosition:0.0}: item at {item.ItemSpawnPosition:0.0} is in view");
                }
        }
        Assert.True(_failures.Count == 0, string.Join("\n", _failures));

        static bool IsInView(Vector3 position) =>
            Camera.Main!.WorldToViewport(position) is { X: > 0 and < 1, Y: > 0 and < 1, Z: > 0 };
    }

    /// <summary>While a quest giver asks for help, the camera shows both faces from nearby, from the south.</summary>
    [Theory, MemberData(nameof(Locations))]
    public void No_post_divides_the_picture_between_two_talking_characters(string location)
    {
        // Metres, as set by Staging
        const float cameraDistance = 7.1f, halfDistance = 0.85f, depth = -0.28f;
        const float gap = 0.3f;                             // from the middle between the faces to each of them
        const float maxDistance = 6.5f;                     // from the faces to a post whose foot is still near them
        _play.StartIn(location, "Tansy");
        Layouts.LoadAllProxies(_play);
        var posts = Renderer.All.OfType<MeshRenderer>()
            .Where(static renderer => IsPost(renderer.WorldBounds.Size))
            .ToArray();
        foreach (var (name, giver) in QuestGivers.In(location))
            foreach (float side in (float[])[-halfDistance, halfDistance])
                foreach (var post in posts)
                {
                    var position = post.WorldBounds.Center - giver - new Vector3(side, 0, depth);
                    if (position.Z is < -1 or > maxDistance) continue;
                    float offset = Math.Abs(position.X) * cameraDistance / (cameraDistance + position.Z);
                    if (offset < gap) _failures.Add($"{NameOf(post.Transform)} stands {position.Z:0.0} m behind the {name} at {giver:0.0}");
                }
        Assert.True(_failures.Count == 0, string.Join("\n", _failures));

        static bool IsPost(Vector3 size) => size.Y > 1.8f && Math.Max(size.X, size.Z) < 0.6f;
    }

    private void PrepareStage(string location)
    {
        _play.StartIn(location, "Tansy");
        Layouts.LoadAll(_play, location);
        foreach (var proxy in Objects.FindActive<Trotlings.Proxies.TrotlingProxy>()) Objects.Destroy(proxy.Object);
        foreach (var component in Objects.FindActive<SkillSpot>()) Objects.Destroy(component.Object);
        foreach (var component in Objects.FindActive<StageHotspot>()) Objects.Destroy(component.Object);
        Layouts.LoadAllProxies(_play);
        Objects.FindActive<CloserLook>().Single().Enabled = false;
        AddColliders();
    }

    /// <summary>
    /// Adds a collider for each renderer that does not move, so that raycasts find the objects that hide others. Moving
    /// objects are left out, because they hide nothing for long.
    /// </summary>
    private void AddColliders()
    {
        var rig = Objects.Find("Rig")!.Transform;
        var candidates = Renderer.All.OfType<MeshRenderer>()
            .Where(CanHideObjects)
            .Select(static renderer => (renderer, Position: renderer.WorldBounds.Center))
            .ToArray();
        _play.StepFor(3, 0.1f);
        foreach (var (renderer, position) in candidates)
        {
            if (renderer == null || Vector3.Distance(renderer.WorldBounds.Center, position) > 0.5f) continue;
            var copy = Objects.New(NameOf(renderer.Transform));
            copy.Transform.Place(renderer.Transform.Position + s_colliderOffset, renderer.Transform.Rotation);
            copy.Transform.LocalScale = renderer.Transform.WorldScale;
            var collider = copy.Add<MeshCollider>();
            collider.Mesh = renderer.DrawnMesh;
            _renderers[collider] = renderer;
        }

        bool CanHideObjects(MeshRenderer renderer)
        {
            if (renderer.DrawnMesh is not { Triangles.Length: > 0 }) return false;
            if (renderer.SharedMaterial is not { IsTransparent: false }) return false;
            if (!Camera.Main!.CullingMask.Has(renderer.Object.Layer)) return false;
            return !renderer.Transform.IsChildOf(rig) && renderer.Object.InParents<IToken>() is null;
        }
    }

    // ---- Visibility ----

    private void CheckTrail(
        string trails,
        int lookAhead,
        (string Name, float Height) mark,
        (string Name, float Height) goal)
    {
        var data = Resources.Load<FollowPathData>(trails)!;
        var pool = Objects.New("Marks").Add<GameObjectPool>();
        pool.Prefab = Objects.New("Mark").Add<PathCheckpoint>().Object;
        foreach (var trail in Files.Below(trails + "/"))
        {
            var marks = new List<PathCheckpoint>();
            FollowPath.PlaceCheckpointsAlongPathSpline(
                marks,
                pool,
                null,
                Resources.Load<SplineAsset>(trail.Path)!,
                data.CheckpointSpacing,
                data.SideStepSpacing);
            for (int i = 0; i < marks.Count; i++)
            {
                var (name, height) = i < marks.Count - 1 ? mark : goal;
                MoveCharacter(marks[Math.Max(0, i - lookAhead)].Transform.Position);
                CheckVisible($"{trail.Path}: {name} {i}", marks[i].Transform.Position + new Vector3(0, height, 0));
            }
        }
    }

    private void CheckFromAllSides(string name, Vector3 spot, float height = 0.35f, bool isTapped = false)
    {
        Vector3[] sides =
        [
            new(-ViewDistance, 0, 0),
            new(ViewDistance, 0, 0),
            new(0, 0, -ViewDistance),
            new(0, 0, ViewDistance)
        ];
        foreach (var side in sides)
        {
            if (!Navigation.Nearest(spot + side, 0.3f, Navigation.AllAreas, out var free)) continue;
            MoveCharacter(free.Point);
            CheckVisible(name, spot + new Vector3(0, height, 0), isTapped);
        }
    }

    /// <summary>Two long frames give the camera enough time to reach its new position, too.</summary>
    private void MoveCharacter(Vector3 spot)
    {
        PlayerNavigator.SetPosition(spot);
        _play.Step(2, 1.5f);
    }

    /// <summary>At least two of three points across the object have to be visible.</summary>
    private void CheckVisible(string name, Vector3 position, bool isTapped = false)
    {
        const float HalfWidth = 0.2f;
        var occluders = new List<string>();
        for (float offset = -HalfWidth; offset <= HalfWidth; offset += HalfWidth)
            if (FindOccluder(position + new Vector3(offset, 0, 0), isTapped) is { } occluder) occluders.Add(occluder);
        if (occluders.Count <= 1) return;
        string names = string.Join(" and ", occluders.Distinct());
        _failures.Add($"{name} at {position.X:0.0},{position.Z:0.0} is hidden by {names}");
    }

    private string? FindOccluder(Vector3 point, bool isTapped)
    {
        var cameraPosition = Camera.Main!.Transform.Position;
        var direction = point - cameraPosition;
        var sight = Camera.Main.Get<KeepInSight>()!;
        var ray = new Ray(cameraPosition + s_colliderOffset, Vector3.Normalize(direction));
        int count = Physics.RaycastAll(ray, _hits, direction.Length() - 0.1f);
        foreach (var hit in _hits.AsSpan(0, count))
            if (!sight.IsCutAwayAt(_renderers[hit.Collider], hit.Point - s_colliderOffset)) return hit.Transform.Name;
        if (!isTapped) return null;

        var touched = TouchManager.Instance.FindFirst(Camera.Main.WorldToScreen(point).XY());
        if (touched is null) return null;
        // If the touch hits the item itself, no other object covers it
        float distance = Vector3.Distance(touched.Transform.Position.WithY(0), point.WithY(0));
        if (touched.Get<TreasureItemController>() is not null && distance < 0.3f) return null;
        if (touched.Get<Prop>() is null or DraggableProp or ApproachOnTouch) return null;
        if (touched.Transform.IsChildOf(Character.SceneObject!.Transform)) return null;
        return $"{NameOf(touched.Transform)}, which receives the touch";
    }

    private static string NameOf(Transform transform)
    {
        var names = new List<string>();
        for (var t = transform; t is not null; t = t.Parent) names.Insert(0, t.Name);
        return string.Join("/", names.TakeLast(4)).Replace("(Clone)", "");
    }
}
