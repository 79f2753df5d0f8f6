namespace Engine.Tests;

/// <summary>The camera looks down at the target from a height of 8 m and a distance of 10 m.</summary>
public sealed class KeepInSightTests : IDisposable
{
    private readonly Play _play = new();
    private readonly Transform _target = Objects.New("Target").Transform;
    private readonly KeepInSight _sight = Objects.New("Camera").Add<KeepInSight>();

    public KeepInSightTests()
    {
        (_sight.Target, _sight.Center, _sight.Transform.Position) = (_target, new(0, 0.8f, 0), new(0, 8, -10));
        _play.Step();
    }

    public void Dispose() => _play.Dispose();

    /// <param name="position">Centre of the bottom of the block.</param>
    private static MeshRenderer NewBlock(Vector3 position, Vector3 size, Transform? parent = null)
    {
        var mesh = new Mesh { Vertices = new Vector3[24], Triangles = new int[36] };
        for (int face = 0; face < 6; face++)
        {
            Vector3 normal = default, across = default;
            normal[face / 2] = across[(face / 2 + 1) % 3] = face % 2 * 2 - 1;
            var along = Vector3.Cross(normal, across);
            var center = new Vector3(0, size.Y / 2, 0);
            for (int corner = 0; corner < 4; corner++)
            {
                var toSide = corner is 0 or 3 ? -across : across;
                var toEnd = corner < 2 ? -along : along;
                mesh.Vertices[face * 4 + corner] = (normal + toSide + toEnd) * size / 2 + center;
            }
            ((int[])[0, 1, 2, 0, 2, 3]).Select(corner => face * 4 + corner).ToArray().CopyTo(mesh.Triangles, face * 6);
        }
        var block = Objects.New("Block", parent);
        block.Transform.Position = position;
        block.Add<MeshFilter>().SharedMesh = mesh;
        var renderer = block.Add<MeshRenderer>();
        renderer.SharedMaterials = [Material.Toy];
        return renderer;
    }

    [Theory]
    [InlineData("wall", 0, -2, 4, 2.5f, 0.3f, 0)]
    [InlineData("narrow post", 0.13f, -2, 0.06f, 3, 0.06f, 0)]
    [InlineData("treetop beside the camera", 1.3f, -9.8f, 1, 9, 1, 0)]
    [InlineData("treetop farther from the camera", 3.5f, -9.8f, 1, 9, 1, 1)]
    [InlineData("small model beside the camera", 1.3f, -9.8f, 1, 9, 1, 0, 0.25f)]
    [InlineData("bench", 0, -0.6f, 2, 0.9f, 0.4f, 1)]
    [InlineData("wall behind the target", 0, 1, 4, 2.5f, 0.3f, 1)]
    [InlineData("wall beside the target", -2.7f, -2, 4, 2.5f, 0.3f, 1)]
    [InlineData("wall that ends just beside the target", 2.33f, -1, 4, 2.5f, 0.1f, 1)]
    [InlineData("wall that hides the edge of the target", 2.3f, -1, 4, 2.5f, 0.1f, 0)]
    [InlineData("wall below the line of sight", 0, -4, 4, 2, 0.3f, 1)]
    public void Object_fades_only_if_it_hides_the_target(
        string name,
        float x,
        float z,
        float width,
        float height,
        float depth,
        float expectedOpacity,
        float scale = 1)
    {
        var block = NewBlock(new(x, 0, z), new Vector3(width, height, depth) / scale);
        block.Transform.LocalScale = new(scale);
        _play.StepFor(0.4f);
        var visibility = _sight.VisibilityOf(block);
        Assert.True(Math.Abs(expectedOpacity - visibility.Opacity) < 0.01f, $"{name}: {visibility}");
    }

    [Theory, InlineData(0.6f, 1), InlineData(0.8f, 0)]
    public void Size_at_which_an_object_fades_does_not_depend_on_its_rotation(float size, float expectedOpacity)
    {
        var block = NewBlock(new(0, 1, -1), new(size));
        block.Transform.Rotation = Maths.Rotation(45, Vector3.UnitY);
        _play.StepFor(0.4f);
        Assert.Equal(expectedOpacity, _sight.VisibilityOf(block).Opacity, 0.01f);
    }

    [Fact]
    public void All_parts_of_an_object_fade_together_and_return_when_the_target_has_left()
    {
        var lamp = Objects.New("Lamp");
        lamp.Add<CapsuleCollider>();
        var post = NewBlock(new(0, 0, -2), new(0.1f, 3, 0.1f), lamp.Transform);
        var shade = NewBlock(new(0, 3, -2), new(1, 0.6f, 1), lamp.Transform);
        var levels = new List<float>();
        for (int frame = 0; frame < 20; frame++)
        {
            _play.Step();
            Assert.Equal(_sight.VisibilityOf(post), _sight.VisibilityOf(shade));
            levels.Add(_sight.VisibilityOf(post).Opacity);
        }
        Assert.Equal(levels.OrderDescending(), levels);      // no flicker
        Assert.Equal((1, 0), (MathF.Round(levels[0], 1), levels[^1]));
        _target.Position = new(1.5f, 0, 0);
        _play.StepFor(0.4f);
        Assert.Equal(0, _sight.VisibilityOf(post).Opacity);  // waits for a moment, because the target may return
        _play.StepFor(0.7f);
        Assert.Equal(OccluderVisibility.Full, _sight.VisibilityOf(post));
    }

    [Fact]
    public void Other_targets_are_kept_in_sight_and_never_fade()
    {
        var wall = NewBlock(new(6, 0, -2), new(4, 2.5f, 0.3f));
        var vase = NewBlock(new(0, 0, -1), new(1, 1.4f, 1));
        _play.StepFor(1);
        Assert.Equal((1, 0), (_sight.VisibilityOf(wall).Opacity, _sight.VisibilityOf(vase).Opacity));
        var partner = Objects.New("Partner").Transform;
        partner.Position = new(6, 0, 0);
        _sight.OtherTargets.AddRange([partner, vase.Transform]);
        _play.StepFor(1.5f);
        Assert.Equal((0, 1), (_sight.VisibilityOf(wall).Opacity, _sight.VisibilityOf(vase).Opacity));
    }

    /// <summary>The frame of a swing hides a character on it again and again.</summary>
    /// <remarks>The character would seem to float without it.</remarks>
    [Fact]
    public void Seat_does_not_fade_while_it_is_taken()
    {
        var swing = NewBlock(new(0, 0, -1), new(1, 1.4f, 1));
        KeepInSight.Seats.Add(swing.Transform);
        _play.StepFor(0.4f);
        Assert.Equal(1, _sight.VisibilityOf(swing).Opacity);
        KeepInSight.Seats.Remove(swing.Transform);          // the target has got up, and stands behind the swing
        _play.StepFor(0.4f);
        Assert.Equal(0, _sight.VisibilityOf(swing).Opacity);
    }

    [Fact]
    public void Touched_object_stays_opaque_until_the_target_has_moved()
    {
        var (box, wall) = (NewBlock(new(0, 0, -1), new(1, 1.4f, 1)), NewBlock(new(0, 0, -3), new(4, 3.5f, 0.3f)));
        _play.StepFor(0.1f);                                 // both have begun to fade
        _sight.KeepOpaque(box.Transform);
        _play.StepFor(0.4f);
        Assert.Equal((1, 0), (_sight.VisibilityOf(box).Opacity, _sight.VisibilityOf(wall).Opacity));
        _play.StepFor(5);
        Assert.Equal(1, _sight.VisibilityOf(box).Opacity);
        _target.Position = new(0.6f, 0, 0);
        _play.StepFor(0.4f);
        Assert.Equal(0, _sight.VisibilityOf(box).Opacity);
    }

    /// <summary>The player sees how the object reacts, even if the target walks on at once.</summary>
    [Fact]
    public void Touched_object_stays_opaque_for_at_least_three_seconds()
    {
        var box = NewBlock(new(0, 0, -1), new(1, 1.4f, 1));
        _play.StepFor(0.1f);
        _sight.KeepOpaque(box.Transform);
        _target.Position = new(0.6f, 0, 0);
        _play.StepFor(2.9f);
        Assert.Equal(1, _sight.VisibilityOf(box).Opacity);
        _play.StepFor(0.5f);
        Assert.Equal(0, _sight.VisibilityOf(box).Opacity);
    }

    /// <summary>
    /// Otherwise an awning beside the camera would fill the edge of the image, although it hides no character.
    /// </summary>
    [Fact]
    public void Objects_farther_from_the_camera_fade_while_it_shows_several_targets()
    {
        var (awning, tree) = (NewBlock(new(3.5f, 0, -9.8f), new(1, 9, 1)), NewBlock(new(-5, 0, -9.8f), new(1, 9, 1)));
        _play.StepFor(0.4f);
        Assert.Equal((1, 1), (_sight.VisibilityOf(awning).Opacity, _sight.VisibilityOf(tree).Opacity));
        _sight.OtherTargets.Add(Objects.New("Partner").Transform);
        _play.StepFor(0.4f);
        Assert.Equal((0, 1), (_sight.VisibilityOf(awning).Opacity, _sight.VisibilityOf(tree).Opacity));
    }

    [Fact]
    public void Object_is_already_faded_in_the_first_image_after_a_cut()
    {
        var wall = NewBlock(new(40, 0, -2), new(4, 2.5f, 0.3f));
        _play.StepFor(1);
        (_target.Position, _sight.Transform.Position) = (new(40, 0, 0), new(40, 8, -10));
        _play.Step();
        Assert.Equal(0, _sight.VisibilityOf(wall).Opacity);
    }

    /// <summary>Otherwise the player would not see where the building is, and touches would pass through it.</summary>
    [Theory, InlineData(4, 4, true), InlineData(0.5f, 4, false), InlineData(4, 1.95f, false), InlineData(4, 8, false)]
    public void Only_buildings_that_are_not_towers_keep_their_base(float depth, float height, bool keepsBase)
    {
        var building = NewBlock(new(0, 0, -0.8f - depth / 2), new(4, height, depth));
        _play.StepFor(0.4f);
        Assert.Equal(new OccluderVisibility(0, keepsBase), _sight.VisibilityOf(building));
        Assert.True(_sight.IsCutAwayAt(building, new(0, 1.5f, -2)));
        Assert.Equal(!keepsBase, _sight.IsCutAwayAt(building, new(0, 0.2f, -2)));
    }
}
