using Kestry.Cameras;
using Kestry.Characters;
using Kestry.Core;
using Kestry.TouchInput;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Markers;
using Kestry.Vellox.Props;
using Kestry.Vellox.Skills;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Tests;

/// <summary>Tests which objects in the finished stages receive a touch.</summary>
/// <remarks>NPCs are removed if they could be in the way.</remarks>
[Trait("Process", "2")]
public sealed class TouchTargetTests : IDisposable
{
    private readonly Play _play = new();
    private readonly Hit[] _hits = new Hit[32];
    /// <summary>The face and both flanks of an NPC.</summary>
    private readonly Vector3[] _checkedPoints = [new(0, 0.9f, 0), new(-0.35f, 0.6f, 0), new(0.35f, 0.6f, 0)];

    public void Dispose() => _play.Dispose();

    public static TheoryData<string> Locations => Game.OutdoorLocations;

    private static ICharacterNavigator PlayerNavigator =>
        CoreServices.Get<ICharactersService>()!.ActiveCharacter!.GetCachedComponent<ICharacterNavigator>()!;

    private void Open(string location)
    {
        _play.StartIn(location, "Tansy");
        _play.StepFor(2);
        foreach (var proxy in Objects.FindActive<Trotlings.Proxies.TrotlingProxy>()) Objects.Destroy(proxy.Object);
        foreach (var component in Objects.FindActive<SkillSpot>()) Objects.Destroy(component.Object);
    }

    /// <summary>Records whether the player has tapped the quest giver.</summary>
    private sealed class FakeQuestGiver : Component, IApproachTarget
    {
        public bool IsTapped { get; set; }
        public Transform Goal => Transform;
        public void BeginApproach() => IsTapped = true;
    }

    [Theory, MemberData(nameof(Locations))]
    public void Quest_givers_are_visible_and_receive_touches(string location)
    {
        Open(location);
        var failures = new List<string>();
        IEnumerable<(string, Vector3)> tutorialTrail = location == "SaltmereBay" ? QuestGivers.AtTrails("Skills/Hoofprints/FirstVisit") : [];
        foreach (var (name, spot) in QuestGivers.In(location).Concat(tutorialTrail))
        {
            var questGiver = Objects.New("Asker").Add<FakeQuestGiver>();
            questGiver.Transform.Position = spot;
            Objects.Copy(Resources.Load<SceneObject>("Marks/Asker")!, questGiver.Transform);
            int sides = 0;
            foreach (float aside in (float[])[-3, 3])
            {
                var beside = spot + new Vector3(aside, 0, -1);
                if (!Navigation.Nearest(beside, 1, Navigation.AllAreas, out var free)) continue;
                sides++;
                PlayerNavigator.SetPosition(free.Point);
                _play.StepFor(2, 0.05f);                    // the camera follows
                questGiver.IsTapped = false;
                foreach (var part in _checkedPoints)
                    if (FindOccluder(spot + part) is { } occluder) failures.Add($"{name} at {spot.X:0.0},{spot.Z:0.0} is hidden by {occluder}");
                _play.Hand.Tap(Camera.Main!.WorldToScreen(spot + _checkedPoints[0]).XY());
                if (!questGiver.IsTapped) failures.Add($"{name} at {spot.X:0.0},{spot.Z:0.0} does not receive the tap");
                PlayerNavigator.Stop();
            }
            if (sides == 0) failures.Add($"no ground beside {name} at {spot.X:0.0},{spot.Z:0.0}");
            Objects.Destroy(questGiver.Object);
        }
        Assert.True(failures.Count == 0, string.Join("\n", failures));
    }

    /// <summary>Children would try to carry a prop that looks like those that can be carried.</summary>
    [Theory, MemberData(nameof(Locations))]
    public void Props_that_look_the_same_can_all_be_carried_or_none_of_them(string location)
    {
        Open(location);
        Layouts.LoadAll(_play, location);
        Layouts.LoadAllProxies(_play);
        var props = Objects.FindActive<MeshRenderer>()
            .ToLookup(static model => model.Object.InParents<DraggableProp>() is not null);
        var carried = props[true].Select(static model => model.DrawnMesh).ToHashSet();
        Assert.NotEmpty(carried);
        var misleading = props[false].Where(model => carried.Contains(model.DrawnMesh));
        string[] failures = [.. misleading.Select(Describe)];
        Assert.True(failures.Length == 0, string.Join("\n", failures));

        static string Describe(MeshRenderer model) =>
            $"{model.Transform.Parent?.Name} at {model.Transform.Position:0.0} can't be carried";
    }

    /// <summary>
    /// Returns the name of a prop that hides a point of a quest giver. The quest giver would still receive the touch,
    /// but the player cannot see where to touch.
    /// </summary>
    /// <remarks>Thin objects, such as the string of a kite, hide nothing.</remarks>
    private string? FindOccluder(Vector3 point)
    {
        const float MinWidth = 0.2f;                        // metres
        var camera = Camera.Main!.Transform;
        string? name = null;
        foreach (var offset in (Vector3[])[default, camera.Right, -camera.Right, camera.Up, -camera.Up])
        {
            var direction = point + offset * MinWidth / 2 - camera.Position;
            int count = Physics.RaycastAll(new(camera.Position, direction), _hits, direction.Length() - 0.6f);
            var props = _hits.Take(count).Select(static hit => hit.Collider.Object.InParents<Prop>());
            name = props.FirstOrDefault(static prop => prop is not null and not ApproachOnTouch)?.Name;
            if (name is null) break;
        }
        return name;
    }

    /// <summary>
    /// A quest giver speaks to a player character that comes within 1.6 m. For the conversation, the character then
    /// moves to a position 1.8 m beside the quest giver.
    /// </summary>
    [Theory, MemberData(nameof(Locations))]
    public void Quest_givers_have_space_for_a_conversation(string location)
    {
        _play.StartIn(location);
        var instances = Layouts.LoadAll(_play, location);
        var npcs = Objects.FindActive<Trotlings.Proxies.TrotlingProxy>()
            .Where(static proxy => proxy.Object.InParents<Kestry.Proxies.Probes.ProxyCullingGroup>() is not null);
        (string Name, Vector3 Position, float MinDistance)[] obstacles =
        [
            .. instances.Select(static instance =>
                (instance.Name, instance.Transform.Position, 1 + instance.Get<NavigationObstacle>()!.Radius)),
            .. npcs.Select(static proxy => (proxy.Name, proxy.Transform.Position, 3f))
        ];
        var questGivers = QuestGivers.In(location).ToArray();
        var failures = new List<string>();
        foreach (var (name, spot) in questGivers)
        {
            string questGiver = $"{name} at {spot.X:0.0},{spot.Z:0.0}";
            foreach (var (obstacle, otherPosition, minDistance) in obstacles)
                if (Vector3.Distance(spot, otherPosition.WithY(0)) < minDistance)
                    failures.Add($"{questGiver}: {obstacle} at {otherPosition.X:0.0},{otherPosition.Z:0.0}");
            foreach (var (other, otherPosition) in questGivers)
                if (otherPosition != spot && Vector3.Distance(spot, otherPosition) < 3.2f)
                    failures.Add($"{questGiver}: {other} at {otherPosition.X:0.0},{otherPosition.Z:0.0}");
            if (!HasSpaceBeside(spot, 1.7f) && !HasSpaceBeside(spot, -1.7f))
                failures.Add($"{questGiver} has no space beside it");
        }
        Assert.True(failures.Count == 0, string.Join("\n", failures));

        static bool HasSpaceBeside(Vector3 position, float offset)
        {
            var beside = position + new Vector3(offset, 0, -0.55f);
            return Navigation.Nearest(beside, 0.25f, Navigation.AllAreas, out _);
        }
    }

    /// <summary>Checks the markers that are visible from each of the positions to which NPCs walk.</summary>
    [Theory, MemberData(nameof(Locations))]
    public void Markers_receive_the_touches_on_them(string location)
    {
        _play.StartIn(location, "Tansy");
        var (failures, count) = (new List<string>(), 0);
        foreach (var spot in Objects.Find("Stroll")!.Transform.Children.ToArray())
        {
            PlayerNavigator.SetPosition(spot.Position);
            _play.StepFor(1, 0.05f);
            var markers = Objects.FindActive<ApproachOnTouch>()
                .Where(static candidate => candidate.Object.Get<CircleCollider2D>() is not null);
            foreach (var marker in markers)
            {
                var point = CameraManager.Instance.GUICamera!.WorldToScreen(marker.Transform.Position).XY();
                if (!new Rect(default, Display.Main.RenderingSize).Contains(point)) continue;
                count++;
                var first = TouchManager.Instance.FindFirst(point);
                if (first is null || first.Get<ApproachOnTouch>() is not null) continue;
                string view = $"{marker.Transform.Parent!.Name} seen from {spot.Position.X:0.0},{spot.Position.Z:0.0}";
                failures.Add($"{view}: {first.Name}");
            }
        }
        Assert.True(failures.Count == 0 && count > 0, $"{count} markers\n{string.Join("\n", failures)}");
    }

    /// <summary>
    /// The camera looks down, so the marker above a seat could cover a character that stands behind the seat.
    /// </summary>
    [Theory, InlineData("SaltmereBay", -15, -3), InlineData("Garden", 15, -12)]
    public void Marker_of_a_free_seat_does_not_cover_the_face_of_the_player_character(string location, float x, float z)
    {
        const float MinDistance = 110;                      // pixels from the middle of the marker to that of the head
        Open(location);
        PlayerNavigator.SetPosition(new(x, 0, z));
        _play.StepFor(2, 0.05f);
        var head = CoreServices.Get<ICharactersService>()!.ActiveCharacter!.SceneObject!.Transform.FindBelow("head")!;
        var face = Camera.Main!.WorldToScreen(head.Position).XY();
        var markers = Objects.FindActive<OnScreenMarker>()
            .Where(static marker => marker.MarkerActive && marker.Name.StartsWith("FreeSeat", StringComparison.Ordinal))
            .ToArray();
        Assert.NotEmpty(markers);
        Assert.All(markers, marker => Assert.True(GetDistanceToFace(marker) > MinDistance));

        float GetDistanceToFace(OnScreenMarker marker)
        {
            var middle = CameraManager.Instance.GUICamera!.WorldToScreen(marker.Transform.Position).XY();
            return Vector2.Distance(middle, face);
        }
    }

    /// <summary>
    /// Different layouts have objects at the same positions, so each object is checked on its own. A marker or the
    /// player character may be in front of it.
    /// </summary>
    [Theory, MemberData(nameof(Locations))]
    public void Objects_of_each_random_layout_receive_the_touches_on_them(string location)
    {
        Open(location);
        Objects.Destroy(Objects.Find("Layout")!);
        // The proxies are the parents. Deactivating a proxy also hides any other instances that it has created.
        var instances = Layouts.LoadAll(_play, location)
            .ConvertAll(static instance => instance.Transform.Parent!.Object);
        var failures = new SortedSet<string>();
        foreach (var current in instances)
        {
            foreach (var other in instances) other.SetActive(other == current);
            var spot = current.Transform.Position.WithY(0);
            var beside = spot + new Vector3(1.5f, 0, 0);
            if (!Navigation.Nearest(beside, 1, Navigation.AllAreas, out var free))
                failures.Add($"no ground beside the object at {spot.X:0.0},{spot.Z:0.0}");
            PlayerNavigator.SetPosition(free.Point);
            _play.StepFor(2, 0.05f);
            foreach (var prop in current.AllInChildren<Prop>().Where(static prop => prop is not ApproachOnTouch))
            {
                // A prop without a visible point is transparent, because it hides the player character
                if (FindVisiblePoint(prop) is not { } visible) continue;
                var point = Camera.Main!.WorldToScreen(visible).XY();
                // A kite flies above the picture
                if (!new Rect(default, Display.Main.RenderingSize).Contains(point)) continue;
                var touched = TouchManager.Instance.FindFirst(point);
                var first = touched?.InParents<Prop>();
                if (first is ApproachOnTouch or PlayerCharacterTouch) continue;
                if (first?.Transform.IsChildOf(current.Transform) is true) continue;
                string name = $"{prop.Transform.Parent!.Name}/{prop.Name}";
                failures.Add($"{name} at {spot.X:0.0},{spot.Z:0.0}: {touched?.Name}");
            }
        }
        Assert.True(failures.Count == 0, string.Join("\n", failures));
    }

    /// <summary>Returns the visible point of a prop that is closest to its centre, or null.</summary>
    /// <remarks>The centre may be empty, as between the shirts on a line.</remarks>
    private static Vector3? FindVisiblePoint(Prop prop)
    {
        var sight = Camera.Main!.Get<KeepInSight>()!;
        var colliders = prop.Object.GetAll<Collider>();
        var center = colliders[0].Bounds.Center;
        var parts = prop.Object.AllInChildren<MeshRenderer>().Where(static part => part.DrawnMesh is not null);
        var points = parts.SelectMany(static part => part.DrawnMesh!.Vertices.Select(part.Transform.ToWorld));
        return points.Prepend(center)
            .OrderBy(point => Vector3.DistanceSquared(point, center))
            .Where(IsHit)
            .Select(static point => (Vector3?)point)
            .FirstOrDefault();

        bool IsHit(Vector3 point)
        {
            var ray = Camera.Main!.ScreenRay(Camera.Main.WorldToScreen(point).XY());
            return Array.Exists(
                colliders,
                collider => Physics.Raycast(collider, ray, out var hit) && !sight.IsCutAwayAt(hit));
        }
    }

    /// <summary>
    /// The windsock has a thin pole. A finger beside it covers the pole and ground far behind it, or only this ground.
    /// </summary>
    [Fact]
    public void Player_can_drum_on_a_thin_prop_and_walk_past_it()
    {
        Open("SaltmereBay");
        var pole = Objects.FindActive<TouchableProp>().First(static prop => prop.Name.StartsWith("Windsock"));
        StandAt(pole.Transform.Position + new Vector3(2, 0, -1));
        int touches = 0;
        pole.TouchBegan += _ => touches++;
        const float Quick = 0.2f, Slow = 2, Long = 6;       // seconds before the tap
        const float Beside = 0.15f, Far = 0.35f;            // metres from the middle of the pole
        foreach (var (pause, distance, answers, leads) in ((float, float, bool, bool)[])
        [
            // Plays with the pole
            (Long, 0, true, false),
            (Quick, Beside, true, false),
            (Slow, Beside, true, false),
            // Wants to walk past it
            (Quick, Far, false, true),
            (Slow, Far, false, true),
            (Long, Beside, true, true),
            (Quick, Beside, true, true),
            // Plays again
            (Quick, 0, true, false),
            (Slow, Beside, true, false)
        ])
        {
            PlayerNavigator.Stop();
            _play.StepFor(pause);
            touches = 0;
            var point = pole.Transform.Position + new Vector3(0, 1, 0) + Camera.Main!.Transform.Right * distance;
            _play.Hand.Tap(Camera.Main.WorldToScreen(point).XY());
            var reaction = (touches > 0, PlayerNavigator.Agent!.HasPath);
            Assert.True(reaction == (answers, leads), $"{distance} m after {pause} s: {reaction}");
        }
    }

    /// <summary>
    /// One child drums on each prop of the town. Every third tap hits it exactly, the others are shifted by a part of
    /// the screen's height. The other child taps the prop, and then wants to walk to the ground close beside it.
    /// </summary>
    [Fact]
    public void Player_can_drum_on_each_prop_and_walk_past_it()
    {
        const int Taps = 9;
        const float GroundDistance = 0.05f;                 // from the tap on the prop
        const float MaxAway = 0.04f;                        // some props move, such as balloons and crabs
        const float MinArrivals = 0.95f;                    // at the second tap
        Open("SaltmereBay");
        float height = Display.Main.RenderingSize.Y;
        var names = new HashSet<string>();
        var failures = new List<string>();
        int touches = 0, taps = 0, away = 0, walks = 0, arrivals = 0;
        var props = Objects.FindActive<TouchableProp>().Where(static prop => prop.Get<ModelCollider>() is not null);
        foreach (var prop in props.Where(prop => names.Add(prop.Name)).ToArray())
        {
            if (prop == null) continue;                     // unloaded, because the character is far away
            var beside = prop.Transform.Position.WithY(0) + new Vector3(1.6f, 0, -1.2f);
            if (!Navigation.Nearest(beside, 1, Navigation.AllAreas, out _)) continue;
            StandAt(beside);
            if (FindVisiblePoint(prop) is not { } visible) continue;
            var aim = Camera.Main!.WorldToScreen(visible).XY();
            prop.TouchBegan += _ => touches++;
            if (IsLedBy(aim, 0.2f) || touches == 0) continue;            // something else is in front of the prop
            foreach (var (pause, shift) in ((float, float)[])[(0.2f, 0.01f), (0.2f, 0.02f), (2, 0.01f)])
                Drum(prop, aim, pause, shift);
            foreach (var direction in (Vector2[])[new(1, 0), new(-1, 0), new(0, 1), new(0, -1)])
                WalkFrom(prop, aim, aim + direction * GroundDistance * height);
            touches = 0;
        }
        string summary = $"drumming: {away} of {taps} taps lead away; walking: {arrivals} of {walks} arrive";
        bool isGood = away < taps * MaxAway && arrivals > walks * MinArrivals;
        Assert.True(isGood && taps > 1000 && walks > 50, $"{summary}\n{string.Join("\n", failures)}");

        void Drum(TouchableProp prop, Vector2 aim, float pause, float shift)
        {
            int leads = 0;
            for (int i = 0; i < Taps; i++)
            {
                var (sin, cos) = MathF.SinCos(i * MathF.Tau / Taps);
                var offset = i % 3 == 0 ? default : new Vector2(cos, sin) * shift * height;
                if (IsLedBy(aim + offset, pause)) leads++;
            }
            taps += Taps;
            away += leads;
            if (leads > 0) failures.Add($"{prop.Name}, {shift:P0} every {pause} s: {leads} taps lead away");
        }

        void WalkFrom(TouchableProp prop, Vector2 aim, Vector2 goal)
        {
            _play.StepFor(6, 0.25f);
            if (!IsLedBy(goal, 0.4f)) return;               // the finger still covers the prop, or no ground
            IsLedBy(aim, 0.4f);
            walks++;
            if (IsLedBy(goal, 0.4f) || IsLedBy(goal, 0.4f)) arrivals++;
            else failures.Add($"{prop.Name}: two taps on the ground beside it do not lead there");
        }

        bool IsLedBy(Vector2 position, float pause)
        {
            _play.Hand.Tap(position);
            bool isLed = PlayerNavigator.Agent!.HasPath;
            PlayerNavigator.Stop();
            _play.StepFor(pause, 0.1f);
            return isLed;
        }
    }

    /// <summary>The simple collider of the post also covers a part of the crate.</summary>
    [Fact]
    public void Crate_beside_a_post_can_be_picked_up_after_drumming_on_the_post()
    {
        Open("SaltmereBay");
        var post = Objects.FindActive<TouchableProp>().First(static prop => prop.Name.StartsWith("StripedPost"));
        var position = post.Transform.Position;
        StandAt(position + new Vector3(2.2f, 0, -1.6f));
        var crate = Objects.Copy(Resources.Load<SceneObject>("Props/Crate")!);
        crate.Transform.Position = position + new Vector3(0.25f, 0, 0.4f);
        crate.SetActive(true);
        _play.StepFor(0.5f);
        var edge = Camera.Main!.WorldToScreen(position + new Vector3(0, 0.3f, 0)).XY();
        while (IsOn(post.Object.Need<ModelCollider>(), edge)) edge.X++;
        var margin = new Vector2(4, 0);
        Assert.True(IsOn(crate.Need<Collider>(), edge + margin));
        int touches = 0;
        post.TouchBegan += _ => touches++;
        for (int i = 0; i < 3; i++)
        {
            _play.Hand.Tap(edge - margin);
            _play.StepFor(0.3f);
        }
        _play.Hand.Press(edge + margin);
        Assert.Equal((3, true), (touches, crate.Need<DraggableProp>().IsHeld));

        static bool IsOn(Collider shape, Vector2 point) =>
            Physics.Raycast(shape, Camera.Main!.ScreenRay(point), out _);
    }

    /// <summary>Trees are scenery. The prop that lets them answer has no model that could fade.</summary>
    [Fact]
    public void Trees_answer_taps_unless_they_have_faded()
    {
        Open("Garden");
        var tree = new Vector3(22.4f, 0, 12.7f);
        StandAt(tree + new Vector3(-3, 0, -1));
        var apples = Objects.FindActive<TouchableProp>()
            .First(prop => Vector3.Distance(prop.Transform.Position, tree) < 1);
        int touches = 0;
        apples.TouchBegan += _ => touches++;
        Tap();
        Assert.Equal(1, touches);
        StandAt(tree + new Vector3(-1.4f, 0, 1.3f));        // behind the tree
        Tap();
        Assert.Equal(1, touches);
        Assert.True(PlayerNavigator.Agent!.HasPath);

        void Tap() => _play.Hand.Tap(Camera.Main!.WorldToScreen(tree + new Vector3(0, 2.2f, 0)).XY());
    }

    private void StandAt(Vector3 position)
    {
        Assert.True(Navigation.Nearest(position, 3, Navigation.AllAreas, out var ground));
        PlayerNavigator.SetPosition(ground.Point);
        _play.StepFor(4, 0.05f);
    }

    /// <summary>The narrator says "Somebody needs help! Tap the star!", so only quest givers may have a star.</summary>
    [Theory, MemberData(nameof(Locations))]
    public void Exit_markers_use_another_icon_than_quest_givers(string location)
    {
        _play.StartIn(location);
        var markers = Objects.FindActive<StageHotspotMarker>()
            .SelectMany(static exit => exit.Object.AllInChildren<Marker>())
            .ToArray();
        _play.StepUntil(
            () => Array.TrueForAll(markers, static marker => marker.InstantiatedVisual is not null),
            seconds: 10);
        var star = Resources.Load<Sprite>("Sprites/Marks/News");
        var confusing = markers.Where(HasStar);
        Assert.Empty(confusing.Select(static marker => $"{marker.Transform.Parent!.Parent!.Name}: {marker.Name}"));
        Assert.NotEmpty(markers);

        bool HasStar(Marker marker)
        {
            var parts = marker.InstantiatedVisual!.AllInChildren<SpriteRenderer>(inactive: true);
            return parts.Any(part => part.Sprite == star);
        }
    }

    [Fact]
    public void Fountain_receives_touches_only_on_its_visible_parts()
    {
        Open("SaltmereBay");
        var fountain = Objects.Find("Fountain1")!.Transform;
        PlayerNavigator.SetPosition(fountain.Position + new Vector3(0, 0, -2.6f));
        _play.StepFor(3, 0.05f);                            // the fish leaps when somebody comes near
        foreach (var (right, up) in ((float, float)[])[(-1.3f, 0.5f), (-0.3f, 1.8f), (0.6f, 1.6f)])
            Assert.True(IsOnFountain(right, up), $"{right}, {up}");
        foreach (var (right, up) in ((float, float)[])[(-0.3f, 2.25f), (0.5f, 2.1f)])
            Assert.False(IsOnFountain(right, up), $"{right}, {up}");

        bool IsOnFountain(float right, float up)
        {
            var point = fountain.Position + new Vector3(right, up, 0);
            var first = TouchManager.Instance.FindFirst(Camera.Main!.WorldToScreen(point).XY())!;
            return first.Transform.IsChildOf(fountain);
        }
    }

    /// <summary>
    /// An object that hangs or flies receives the touches on it, but not those on the ground below it.
    /// </summary>
    [Theory]
    [InlineData("Beach", "KiteTeal")]
    [InlineData("Beach", "Bunting")]
    [InlineData("Garden", "Bees")]
    [InlineData("SaltmereBay", "Laundry")]
    public void Touches_below_a_hanging_object_reach_the_ground(string location, string name)
    {
        Open(location);
        var prop = Objects.FindActive<TouchableProp>()
            .First(candidate => candidate.Name.StartsWith(name + "(", StringComparison.Ordinal))
            .Transform;
        PlayerNavigator.SetPosition(prop.Position + new Vector3(2, 0, 0));
        _play.StepFor(2, 0.05f);
        Assert.True(First(FindVisiblePoint(prop.Object.Need<TouchableProp>())!.Value).Transform.IsChildOf(prop));
        // Beside the peg of the kite
        Assert.NotNull(First(prop.Position + new Vector3(0.4f, 0.1f, 0)).Get<CameraTouchHandler>());

        SceneObject First(Vector3 point) => TouchManager.Instance.FindFirst(Camera.Main!.WorldToScreen(point).XY())!;
    }

    [Theory, MemberData(nameof(Locations))]
    public void Touches_in_a_gate_reach_the_ground_of_the_exit(string location)
    {
        Open(location);
        var failures = new List<string>();
        foreach (var gate in Objects.FindActive<StageHotspot>())
        {
            var middle = gate.Transform.Position;
            var inside = middle + new Vector3(0, 0, middle.Z > 0 ? -4 : 4);
            if (Navigation.Nearest(inside, 4, Navigation.AllAreas, out var free))
                PlayerNavigator.SetPosition(free.Point);
            _play.StepFor(2, 0.05f);
            var point = Camera.Main!.WorldToScreen(middle).XY();
            if (TouchManager.Instance.FindFirst(point) is { } first && first.Get<CameraTouchHandler>() is null)
                failures.Add($"{gate.DestinationLocationID} {middle}: {first.Name}");
            // A character below the arch has to be within the range of the exit.
            foreach (var arch in Objects.FindActive<MeshCollider>().Where(IsArch))
            {
                float distance = Vector3.Distance(arch.Transform.Position, middle);
                if (distance < 5 && distance > gate.StartVolume.Range)
                    failures.Add($"{gate.DestinationLocationID} {middle}: {distance:0.0} m from the {arch.Name}");
            }
        }
        Assert.True(failures.Count == 0, string.Join("\n", failures));

        static bool IsArch(MeshCollider collider) =>
            collider.Name.EndsWith("Gate", StringComparison.Ordinal)
            || collider.Name.EndsWith("Arch", StringComparison.Ordinal);
    }
}
