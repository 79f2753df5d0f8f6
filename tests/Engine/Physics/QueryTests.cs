namespace Engine.Tests;

public sealed class QueryTests
{
    private static T Make<T>(string name, Vector3 at, Action<T>? configure = null) where T : Component, new()
    {
        var o = Objects.New(name);
        o.Transform.Position = at;
        var component = o.Add<T>();
        configure?.Invoke(component);
        return component;
    }

    private static string Names(IEnumerable<Hit> hits) => string.Join(" ", hits.Select(hit => hit.Collider.Name));

    [Fact]
    public void Raycast_returns_the_colliders_on_its_path_the_nearest_first()
    {
        using var play = new Play();
        Make<BoxCollider>("Chest", new(0, 0, 6));
        Make<SphereCollider>("Ball", new(0, 0, 3));
        Make<CapsuleCollider>("Friend", new(0, 0, 9));
        var button = Make<BoxCollider>("Button", new(0, 0, 12), box => box.IsTrigger = true);
        Make<BoxCollider>("Elsewhere", new(3, 0, 6));
        var ray = new Ray(Vector3.Zero, Vector3.UnitZ);

        var hits = Physics.RaycastAll(ray);
        Assert.Equal("Ball Chest Friend Button", Names(hits));
        Assert.Equal([2.5f, 5.5f, 8.5f, 11.5f], hits.Select(hit => hit.Distance));
        Assert.All(hits, hit => Assert.True((hit.Normal + Vector3.UnitZ).IsAbout(Vector3.Zero)));

        Assert.Equal("Ball Chest Friend", Names(Physics.RaycastAll(ray, triggers: TriggerMode.Ignore)));
        Assert.Equal("Ball", Names(Physics.RaycastAll(ray, max: 4)));
        var two = new Hit[2];
        Assert.Equal(2, Physics.RaycastAll(ray, two));
        Assert.Equal("Ball Chest", Names(two));
        Assert.True(Physics.Raycast(button, ray, out _, 50));

        button.Object.Layer = 9;
        Assert.True(Physics.Raycast(ray, out var only, mask: 1 << 9));
        Assert.Same(button, only.Collider);
    }

    [Fact]
    public void Queries_use_the_current_state_of_colliders()
    {
        using var play = new Play();
        var box = Make<BoxCollider>("Box", new(0, 0, 5));
        var ray = new Ray(Vector3.Zero, Vector3.UnitZ);
        Assert.True(Physics.Raycast(ray, out _));

        box.Transform.Position = new(2, 0, 5);
        Assert.False(Physics.Raycast(ray, out _));
        box.Size = new(5, 1, 1);
        Assert.True(Physics.Raycast(ray, out _));
        box.Transform.LocalScale = new(0.5f, 1, 1);
        Assert.False(Physics.Raycast(ray, out _));
        box.Center = new(-4, 0, 0);
        Assert.True(Physics.Raycast(ray, out _));
        Assert.Single(Physics.OverlapSphere(new(0, 0, 5), 0.1f));
        box.Transform.PunchRotation(new(0, 0, 90), 1, vibrato: 1);
        play.StepFor(0.5f);
        Assert.True(Physics.Raycast(new(new(2, -1, 0), Vector3.UnitZ), out _));
        play.StepFor(0.6f);

        box.Enabled = false;
        Assert.False(Physics.Raycast(ray, out _));
        Assert.Equal(default, box.Bounds);
        box.Enabled = true;
        Assert.True(Physics.Raycast(ray, out _));
        box.Object.SetActive(false);
        Assert.False(Physics.AnyInSphere(new(0, 0, 5), 5));
    }

    [Fact]
    public void Only_rays_hit_a_model_and_only_where_it_is_drawn()
    {
        using var play = new Play();
        FrameLoop.WaitsForWork = false;                      // the first tap must not miss the model
        var kite = Make<ModelCollider>("Kite", new(0, 0, 5));
        var sail = Objects.New("Sail", kite.Transform);
        Vector3[] corners = [new(-1, 2, 0), new(0, 4, 0), new(1, 2, 0)];
        sail.Add<MeshFilter>().SharedMesh = new Mesh { Vertices = corners, Triangles = [0, 1, 2, 0, 2, 1] };
        sail.Add<MeshRenderer>();
        Objects.Copy(sail, sail.Transform).Transform.LocalPosition = new(0, 0, 2);     // another part behind it
        var ray = new Ray(new(0, 3, 0), Vector3.UnitZ);
        Assert.True(Physics.Raycast(ray, out var hit));
        Assert.Same(kite, hit.Collider);
        Assert.Equal(5, hit.Distance, 0.001f);
        Assert.False(Physics.Raycast(new(new(0.9f, 3, 0), Vector3.UnitZ), out _));     // beside the triangle
        Assert.False(Physics.Raycast(ray, out _, triggers: TriggerMode.Ignore));
        Assert.False(Physics.AnyInSphere(new(0, 3, 5), 1));

        sail.Transform.LocalPosition = new(0, -5, 0);        // in the ground on which the kite stands
        Assert.False(Physics.Raycast(new(new(0, -2, 0), Vector3.UnitZ), out _));
        sail.Transform.LocalPosition = new(4, 0, 0);         // as an animation does
        Assert.False(Physics.Raycast(ray, out _));
        Assert.True(Physics.Raycast(kite, new(new(4, 3, 0), Vector3.UnitZ), out _));
        kite.Object.SetActive(false);
        Assert.False(Physics.Raycast(new(new(4, 3, 0), Vector3.UnitZ), out _));
    }

    [Fact]
    public void Rays_hit_the_body_of_a_character_in_its_current_pose()
    {
        using var play = new Play();
        var body = Objects.New("Body");
        var arm = Objects.New("Arm", body.Transform).Transform;
        body.Add<SkinnedRenderer>().Mesh = new Mesh
        {
            Vertices = [new(-1, 2, 0), new(0, 4, 0), new(1, 2, 0)], Triangles = [0, 1, 2],
            Bones = [new("Arm", Matrix4x4.Identity)],
            BoneIndices = new Vector4[3], BoneWeights = [Vector4.UnitX, Vector4.UnitX, Vector4.UnitX]
        };
        var collider = Make<ModelCollider>("Touch", default, touch => touch.Model = body.Transform);
        var ray = new Ray(new(0, 3, -5), Vector3.UnitZ);
        Assert.True(Physics.Raycast(collider, ray, out var hit));
        Assert.Equal(5, hit.Distance, 0.001f);

        arm.Place(new(1.5f, 0, 0), Quaternion.Identity);
        Assert.False(Physics.Raycast(collider, ray, out _));
        Assert.True(Physics.Raycast(collider, new(new(1.5f, 3, -5), Vector3.UnitZ), out _));
    }

    [Theory]
    [InlineData(0, 0, 0)]
    [InlineData(83.1f, 12.7f, -211.3f)]
    public void Raycasts_hit_a_flat_collider_directly_behind_the_near_plane(float x, float y, float z)
    {
        using var play = new Play();
        var camera = Objects.New("Camera").Transform;
        camera.Place(new(x, y, z), Maths.FromEuler(37, 141, 0));
        var plane = camera.Object.Add<BoxCollider>();
        plane.Center = new(0, 0, 0.3f + 0.00001f);
        plane.Size = new(0.6f, 0.4f, 0);

        for (float across = -0.29f; across < 0.3f; across += 0.058f)
            for (float up = -0.19f; up < 0.2f; up += 0.038f)
            {
                var through = camera.ToWorld(new(across, up, 0.3f));
                var ray = new Ray(camera.Position, through - camera.Position);
                Assert.True(Physics.Raycast(ray, out var hit), $"missed at {across}, {up}");
                Assert.True(Physics.Raycast(new Ray(through, through - camera.Position), out _), $"missed from the near plane at {across}, {up}");
                Assert.InRange(hit.Distance, 0.299f, 0.5f);
            }
    }

    [Theory]
    [InlineData(0, 0, 0)]
    [InlineData(1, 0, 1)]
    [InlineData(-1, 1, 1)]
    [InlineData(-2, -2, -2)]
    [InlineData(float.NaN, 1, 1)]
    [InlineData(1, float.PositiveInfinity, 1)]
    public void Queries_find_colliders_of_any_finite_size(float x, float y, float z)
    {
        using var play = new Play();
        var o = Objects.New("Odd");
        o.Transform.LocalScale = new(x, y, z);
        o.Add<BoxCollider>();
        o.Add<SphereCollider>().Radius = 0;
        o.Add<CapsuleCollider>().Height = -1;
        bool isThere = float.IsFinite(x + y + z);

        var down = new Ray(new(0, 5, 0), -Vector3.UnitY);
        Assert.Equal(isThere, Physics.Raycast(down, out _));
        Assert.Equal(isThere, Physics.AnyInSphere(Vector3.Zero, 1));
        var hits = Physics.BoxSweepAll(new(0, 5, 0), Vector3.Zero, Quaternion.Identity, -Vector3.UnitY, 10);
        Assert.Equal(isThere, hits.Length > 0);
        play.Step(3);
    }

    [Fact]
    public void Sweeps_and_overlaps_find_what_a_shape_would_touch()
    {
        using var play = new Play();
        var ground = Make<BoxCollider>("Ground", new(0, -0.5f, 0), box => box.Size = new(20, 1, 20));
        Make<BoxCollider>("Sofa", new(0, 0.4f, 0), box => box.Size = new(2, 0.8f, 1));
        var half = new Vector3(0.5f, 0.1f, 0.1f);

        Assert.Equal("Sofa Ground", Names(Physics.BoxSweepAll(new(1.2f, 5, 0), half, Quaternion.Identity, -Vector3.UnitY, 500)));
        var turn = Maths.Rotation(90, Vector3.UnitY);
        Assert.Equal("Ground", Names(Physics.BoxSweepAll(new(1.2f, 5, 0), half, turn, -Vector3.UnitY, 500)));
        var hits = new Hit[16];
        Assert.Equal(1, Physics.CapsuleSweepAll(new(0, 1.5f, -5), new(0, 0.5f, -5), 0.3f, Vector3.UnitZ, 20, -1, hits));
        Assert.Equal(4.2f, hits[0].Distance, 3);
        Assert.Equal(1, Physics.CapsuleSweepAll(new(0, 0.5f, 0), new(0, 1, 0), 0.2f, Vector3.Zero, 0, -1, hits));
        Assert.Equal(0, hits[0].Distance);

        Assert.Equal(2, Physics.OverlapBox(new(0, 0, 0), half, Quaternion.Identity).Length);
        Assert.Empty(Physics.OverlapBox(new(3, 0.5f, 0), half, Quaternion.Identity));
        Assert.Equal(1, Physics.OverlapSphere(Vector3.Zero, 1, -1, new Collider[1]));
        Assert.True(Physics.AnyInSphere(new(0, 1, 0), 0.25f));
        Assert.False(Physics.AreOverlapping(ground, Make<SphereCollider>("Balloon", new(0, 3, 0))));
        Assert.True(Physics.AreOverlapping(ground, Make<SphereCollider>("Sunken", new(3, 0.3f, 0))));
    }

    [Fact]
    public void Flat_colliders_are_found_under_a_point_and_receive_trigger_events()
    {
        using var play = new Play();
        Vector2[] points = [new(0, 0), new(4, 0), new(4, 4), new(3, 4), new(3, 1), new(0, 1)];
        var hook = Make<PolygonCollider2D>("Hook", Vector3.Zero, polygon => polygon.Points = points);
        var coin = Make<CircleCollider2D>("Coin", new(1, 3, 7), circle => (circle.Radius, circle.IsTrigger) = (0.5f, true));
        var recorder = coin.Object.Add<ContactRecorder>();
        Assert.Equal("Hook", Assert.Single(Physics2D.OverlapPoint(new(3.5f, 3))).Name);
        Assert.Empty(Physics2D.OverlapPoint(new(2, 3)));
        Assert.Equal("Coin", Assert.Single(Physics2D.OverlapPoint(new(1.3f, 3.3f))).Name);
        Assert.Empty(Physics2D.OverlapPoint(new(1.45f, 3.45f)));

        play.Step();
        coin.Transform.LocalScale = new(2, 2, 2);
        coin.Transform.Position = new(2.2f, 3, 7);
        play.Step(2);
        hook.Enabled = false;
        Assert.Equal(["enter Hook", "stay Hook"], recorder.Events);
        play.Step();
        Assert.Equal(["enter Hook", "stay Hook", "exit Hook"], recorder.Events);
    }
}
