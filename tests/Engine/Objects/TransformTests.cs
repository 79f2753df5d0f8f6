namespace Engine.Tests;

public sealed class TransformTests
{
    [Theory]
    [InlineData(0, 90, 0)]
    [InlineData(30, 200, 15)]
    [InlineData(350, 10, 270)]
    [InlineData(90, 40, 0)]
    public void Angles_come_back_as_they_were_set(float x, float y, float z)
    {
        var back = Maths.FromEuler(x, y, z).ToEuler();
        Assert.True(Vector3.Distance(new(x, y, z), back) < 0.05f, back.ToString());
    }

    [Fact]
    public void A_heading_of_90_degrees_turns_away_to_the_right()
    {
        using var play = new Play();
        var t = Objects.New("Arrow").Transform;
        t.Euler = new(0, 90, 0);
        Assert.True(Vector3.Distance(Vector3.UnitX, t.Forward) < 1e-5f);
    }

    [Fact]
    public void A_thing_keeps_its_place_when_it_moves_to_a_turned_parent()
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
