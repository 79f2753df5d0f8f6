namespace Engine.Tests;

public sealed class GroundTests
{
    /// <summary>Creates square terrain around the origin, made of small triangles.</summary>
    private static MeshCollider CreateTerrain(Func<float, float, float> height, int cells = 40, float cell = 0.5f)
    {
        var points = new Vector3[(cells + 1) * (cells + 1)];
        var corners = new List<int>();
        for (int z = 0; z <= cells; z++)
            for (int x = 0; x <= cells; x++)
            {
                float atX = (x - cells / 2) * cell, atZ = (z - cells / 2) * cell;
                int i = z * (cells + 1) + x;
                points[i] = new(atX, height(atX, atZ), atZ);
                int below = i + cells + 1;
                if (x < cells && z < cells) corners.AddRange([i, below, i + 1, i + 1, below, below + 1]);
            }
        var terrain = Objects.New("Land").Add<MeshCollider>();
        terrain.Mesh = new Mesh { Vertices = points, Triangles = [.. corners] };
        return terrain;
    }

    private static Rigidbody CreateBody<T>(Vector3 at) where T : Collider, new()
    {
        var o = Objects.New(typeof(T).Name);
        o.Transform.Position = at;
        o.Add<T>();
        return o.Add<Rigidbody>();
    }

    [Fact]
    public void Raycasts_from_above_never_pass_between_triangles()
    {
        using var play = new Play();
        static float Hill(float x, float z) => MathF.Sin(x) * 0.3f;
        var terrain = CreateTerrain(Hill);
        for (float x = -9.75f; x < 9.9f; x += 0.25f)
            for (float z = -9.75f; z < 9.9f; z += 0.25f)
            {
                Assert.True(Physics.Raycast(new Ray(new(x, 250, z), -Vector3.UnitY), out var hit, 500), $"nothing below {x}, {z}");
                Assert.Equal(Hill(x, z), hit.Point.Y, 0.03f);
                Assert.True(hit.Normal.Y > 0.9f);
            }
        Assert.False(Physics.Raycast(new Ray(new(0.1f, -5, 0.1f), Vector3.UnitY), out _));
        terrain.Transform.Position = new(0, 1, 0);
        terrain.Transform.LocalScale = new(-1, 1, 1);
        Assert.True(Physics.Raycast(new Ray(new(1, 5, 0), -Vector3.UnitY), out var moved));
        Assert.Equal(1 + Hill(-1, 0), moved.Point.Y, 0.02f);
        Assert.True(moved.Normal.Y > 0.9f);
        Assert.Single(Physics.BoxSweepAll(new(0, 4, 0), new(0.3f), Quaternion.Identity, -Vector3.UnitY, 500));
        Assert.True(Physics.AnyInSphere(new(0, 1, 0), 0.1f));
        Assert.False(Physics.AnyInSphere(new(0, 2, 0), 0.4f));
    }

    [Fact]
    public void Ball_rolls_straight_over_many_triangles_and_comes_to_rest()
    {
        using var play = new Play();
        CreateTerrain((_, _) => 0);
        var ball = CreateBody<SphereCollider>(new(0.13f, 0.6f, -5));
        play.StepFor(1);
        ball.AddImpulse(new(0, 0, 3), ball.Transform.Position);
        for (int i = 0; i < 600; i++)
        {
            play.Step();
            Assert.InRange(ball.Transform.Position.Y, 0.48f, 0.52f);
        }
        Assert.InRange(ball.Transform.Position.Z, -3, 6);
        Assert.InRange(ball.Transform.Position.X, 0.03f, 0.23f);
        Assert.InRange(ball.Velocity.Length(), 0, 0.05f);
    }

    /// <summary>
    /// For a moment, the ball is drawn with an offset, so that it reaches through a thin fence. This must not push its
    /// body to the other side of the fence.
    /// </summary>
    [Fact]
    public void Visual_offset_does_not_move_a_ball_through_a_thin_fence()
    {
        using var play = new Play();
        CreateTerrain((_, _) => 0);
        Objects.New("Fence").Add<MeshCollider>().Mesh = new Mesh
        {
            Vertices = [new(0, 0, -9), new(0, 2, -9), new(0, 2, 9), new(0, 0, 9)],
            Triangles = [0, 1, 2, 0, 2, 3]
        };
        var ball = CreateBody<SphereCollider>(new(-0.3f, 0.2f, -5));
        ball.Get<SphereCollider>()!.Radius = 0.2f;
        play.StepFor(0.5f);
        ball.Velocity = new(0, 0, 2);
        ball.Transform.PunchPosition(new(0.3f, 0, 0), 0.5f);
        play.StepFor(1);
        Assert.Equal(-0.3f, ball.Transform.Position.X, 0.01f);
    }

    /// <summary>
    /// The stones have different heights, and each of them supports only the part of a crate that is above it.
    /// </summary>
    [Fact]
    public void Crates_lie_level_on_an_uneven_pavement_and_soon_come_to_rest()
    {
        using var play = new Play();
        CreateTerrain(
            (x, z) => ((int)MathF.Round(x * 10) * 7 + (int)MathF.Round(z * 10) * 5) % 3 * 0.015f,
            cells: 60,
            cell: 0.1f);
        var crates = Enumerable.Range(0, 9).Select(i =>
        {
            var crate = CreateBody<BoxCollider>(new(i % 3 * 1.5f - 1.45f, 0.6f, i / 3 * 1.5f - 1.55f));
            crate.Transform.Euler = new(0, i * 23, 0);
            return crate;
        }).ToArray();
        play.StepFor(3);
        var positions = crates.Select(static crate => crate.Transform.Position).ToArray();
        play.Step();
        for (int i = 0; i < crates.Length; i++)
        {
            Assert.InRange(Maths.Angle(crates[i].Transform.Up, Vector3.UnitY), 0, 4);
            Assert.InRange(crates[i].Transform.Position.Y, 0.45f, 0.56f);
            Assert.Equal(positions[i], crates[i].Transform.Position);
        }
    }

    [Fact]
    public void Boxes_lie_flat_and_fast_objects_do_not_fall_through_the_ground()
    {
        using var play = new Play();
        CreateTerrain((_, _) => 0);
        var box = CreateBody<BoxCollider>(new(0.1f, 2, 0.2f));
        var stone = CreateBody<SphereCollider>(new(3, 8, 0));
        stone.Velocity = new(0, -30, 0);
        play.StepFor(4);
        Assert.InRange(box.Transform.Position.Y, 0.48f, 0.51f);
        Assert.InRange(Maths.Angle(box.Transform.Up, Vector3.UnitY), 0, 1);
        Assert.InRange(stone.Transform.Position.Y, 0.48f, 0.51f);
    }

    [Fact]
    public void Ball_on_a_slope_rolls_into_the_valley()
    {
        using var play = new Play();
        CreateTerrain((x, _) => Math.Abs(x) * 0.3f);
        var ball = CreateBody<SphereCollider>(new(4, 2, 0));
        play.StepFor(20);
        Assert.InRange(Math.Abs(ball.Transform.Position.X), 0, 0.4f);
    }

    [Fact]
    public void MeshCollider_with_a_Rigidbody_is_convex_and_comes_to_rest_on_the_ground()
    {
        using var play = new Play();
        CreateTerrain((_, _) => 0);
        var o = Objects.New("Wedge");
        o.Transform.Position = new(0, 1, 0);
        o.Add<MeshCollider>().Mesh = new Mesh
        {
            Vertices = [new(0, 0, 0), new(1, 0, 0), new(0, 0, 1), new(1, 0, 1), new(0, 0.3f, 0), new(0, 0.3f, 1)],
            Triangles = [0, 1, 2]
        };
        o.Add<Rigidbody>();
        var flat = Objects.New("Card");
        flat.Transform.Position = new(4, 1, 0);
        flat.Add<MeshCollider>().Mesh = new Mesh
        {
            Vertices = [new(0, 0, 0), new(1, 0, 0), new(0, 0, 1)],
            Triangles = [0, 1, 2]
        };
        flat.Add<Rigidbody>();
        Objects.New("Empty").Add<MeshCollider>().Convex = true;
        play.StepFor(3);
        Assert.InRange(o.Transform.Position.Y, -0.02f, 0.02f);
        Assert.InRange(flat.Transform.Position.Y, -0.02f, 0.02f);
        Assert.True(Physics.Raycast(new Ray(new(0.2f, 5, 0.5f), -Vector3.UnitY), out var hit));
        Assert.Equal(0.24f, hit.Point.Y, 0.02f);
    }

    [Fact]
    public void Raycasts_hit_a_ground_model_of_the_town_everywhere()
    {
        using var play = new Play();
        var ground = Objects.Copy(Resources.Load<SceneObject>("Models/Saltmere/Ground22")!);
        ground.Transform.Position = new(100, 0, 0);
        var collider = ground.Add<MeshCollider>();
        Assert.InRange(collider.Bounds.Size.X, 5, 20);
        int found = 0;
        for (int i = 0; i < 100; i++)
        {
            var offset = new Vector3(i % 10 - 4.5f, 250, i / 10 - 4.5f);
            var ray = new Ray(collider.Bounds.Center + offset, -Vector3.UnitY);
            if (Physics.Raycast(ray, out var hit, 500) && Math.Abs(hit.Point.Y) < 1) found++;
        }
        Assert.Equal(100, found);
    }

    /// <summary>
    /// The gap to a sphere is measured by a faster algorithm than the overlap query, which checks each triangle. Both
    /// must agree.
    /// </summary>
    [Theory, InlineData(1, 1, 1), InlineData(2.5f, 2.5f, 2.5f), InlineData(-0.7f, 0.7f, 0.7f), InlineData(1, 2, 1)]
    public void Sphere_touches_hilly_terrain_exactly_at_its_surface(float x, float y, float z)
    {
        using var play = new Play();
        Dice.Seed(5);
        var terrain = CreateTerrain(static (x, z) => MathF.Sin(x * 1.7f) * MathF.Cos(z));
        terrain.Transform.LocalScale = new(x, y, z);
        terrain.Transform.LocalEuler = new(10, 40, 0);
        var ball = Objects.New("Ball").Add<SphereCollider>();
        int touching = 0;
        for (int i = 0; i < 300; i++)
        {
            ball.Radius = Dice.Range(0.05f, 2);
            var position = new Vector3(Dice.Range(-12f, 12f), Dice.Range(-2f, 3f), Dice.Range(-12f, 12f));
            ball.Transform.Position = terrain.Transform.ToWorld(position);
            ball.Enabled = true;
            bool touches = Physics.AreOverlapping(terrain, ball);
            ball.Enabled = false;
            Assert.Equal(Physics.AnyInSphere(ball.Transform.Position, ball.Radius), touches);
            if (touches) touching++;
        }
        Assert.InRange(touching, 30, 270);
    }
}
