namespace Engine.Tests;

public sealed class TransformTests
{
    [Theory]
    [InlineData(0, 90, 0)]
    [InlineData(30, 200, 15)]
    [InlineData(350, 10, 270)]
    [InlineData(90, 40, 0)]
    public void Euler_angles_survive_the_conversion_to_a_rotation(float x, float y, float z)
    {
        var result = Maths.FromEuler(x, y, z).ToEuler();
        Assert.True(Vector3.Distance(new(x, y, z), result) < 0.05f, result.ToString());
    }

    [Fact]
    public void Heading_of_90_degrees_points_to_the_right()
    {
        using var play = new Play();
        var t = Objects.New("Arrow").Transform;
        t.Euler = new(0, 90, 0);
        Assert.True(Vector3.Distance(Vector3.UnitX, t.Forward) < 1e-5f);
    }

    [Fact]
    public void Reparenting_keeps_position_rotation_and_scale_in_the_world()
    {
        using var play = new Play();
        var parent = Objects.New("Parent").Transform;
        parent.Position = new(3, 1, -2);
        parent.Euler = new(10, 70, 0);
        parent.LocalScale = new(2);
        var child = Objects.New("Child").Transform;
        child.Position = new(-1, 5, 4);
        child.Euler = new(0, 20, 0);

        child.SetParent(parent);

        Assert.True(Vector3.Distance(new(-1, 5, 4), child.Position) < 1e-4f);
        Assert.True(Vector3.Distance(new(0, 20, 0), child.Euler) < 1e-2f);
        Assert.True(Vector3.Distance(Vector3.One, child.WorldScale) < 1e-4f);
        parent.Position += Vector3.UnitX;
        Assert.True(Vector3.Distance(new(0, 5, 4), child.Position) < 1e-4f);
    }
}
