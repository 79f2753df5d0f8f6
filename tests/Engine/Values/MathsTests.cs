namespace Engine.Tests;

public sealed class MathsTests
{
    [Theory]
    [InlineData(370, 360, 10)]
    [InlineData(-10, 360, 350)]
    [InlineData(360, 360, 0)]
    [InlineData(-0.00000001, 360, 0)]
    [InlineData(7.5, 2, 1.5)]
    public void Repeat_wraps_around(float value, float length, float expected) =>
        Assert.Equal(expected, Maths.Repeat(value, length), 1e-4f);

    [Theory]
    [InlineData(350, 10, 20)]
    [InlineData(10, 350, -20)]
    [InlineData(0, 180, 180)]
    [InlineData(90, 90, 0)]
    public void DeltaAngle_returns_the_shortest_difference(float from, float to, float expected) =>
        Assert.Equal(expected, Maths.DeltaAngle(from, to), 1e-4f);

    [Fact]
    public void Rotations_between_any_two_directions_are_exact()
    {
        Vector3[] all =
        [
            Vector3.UnitX, -Vector3.UnitX, Vector3.UnitY, -Vector3.UnitY,
            new(1, 2, 3), new(-3, 0.1f, 2), new(1e-3f, 1, 0)
        ];
        foreach (var from in all)
            foreach (var to in all)
            {
                var turned = Vector3.Transform(from.Normalized(), Maths.FromTo(from, to));
                Assert.True(Vector3.Distance(to.Normalized(), turned) < 1e-3f, $"{from} to {to}");
                var half = Maths.Slerp(from, to, 0.5f);
                Assert.Equal(Maths.Angle(from, to) / 2, Maths.Angle(from, half), 0.1f);
                Assert.Equal((from.Length() + to.Length()) / 2, half.Length(), 1e-3f);
            }
        foreach (var to in all)
        {
            var look = Maths.Look(to);
            var forward = Vector3.Transform(Vector3.UnitZ, look);
            Assert.True(Vector3.Distance(to.Normalized(), forward) < 1e-3f, to.ToString());
            Assert.True(Vector3.Transform(Vector3.UnitY, look).Y > -1e-3f);
        }
    }

    [Theory]
    [InlineData(1 / 30f)]
    [InlineData(1 / 144f)]
    public void SmoothDamp_arrives_in_time_without_overshooting(float delta)
    {
        float position = 0, speed = 0, fastest = 0;
        for (float time = 0; time < 1.5f; time += delta)
        {
            float previous = position;
            position = Maths.SmoothDamp(position, 10, ref speed, 0.5f, 12, delta);
            fastest = Math.Max(fastest, (position - previous) / delta);
            Assert.InRange(position, previous, 10);
        }
        Assert.InRange(position, 9, 10);
        Assert.InRange(fastest, 5, 12.1f);
    }

    [Fact]
    public void Comparisons_ignore_rounding_errors()
    {
        Assert.True(new Vector3(1, 1, 1).IsAbout(new(1, 1, 1.000009f)));
        Assert.False(new Vector3(1, 1, 1).IsAbout(new(1, 1, 1.00002f)));
        Assert.True(1_000_000f.IsAbout(1_000_000.5f));
        Assert.False(0f.IsAbout(1e-9f));
        Assert.Equal(Vector3.Zero, new Vector3(1e-6f, 0, 0).Normalized());
        Assert.True(new Color(0.5f, 0, 0) == new Color(0.500009f, 0, 0));
        // Halves are rounded to even numbers.
        Assert.Equal(new Color32(2, 128, 255, 0), (Color32)new Color(1.5f / 255, 0.5f, 2, -1));
    }

    [Fact]
    public void Random_numbers_are_reproducible_and_stay_in_their_range()
    {
        Dice.Seed(5);
        var state = Dice.State;
        int[] first = [.. Enumerable.Range(0, 50).Select(_ => Dice.Range(-2, 3))];
        float[] parts = [.. Enumerable.Range(0, 50).Select(_ => Dice.Range(1f, 2f))];
        Assert.Equal([-2, -1, 0, 1, 2], first.Distinct().Order());
        Assert.All(parts, part => Assert.InRange(part, 1, 2));
        Dice.State = state;
        Assert.Equal(first, Enumerable.Range(0, 50).Select(_ => Dice.Range(-2, 3)));
        Dice.Seed(5);
        Assert.Equal(first, Enumerable.Range(0, 50).Select(_ => Dice.Range(-2, 3)));
        Assert.Equal(4, Dice.Range(4, 4));
    }

    [Fact]
    public void Rays_intersect_planes_and_boxes()
    {
        var ray = new Ray(new(0, 5, -5), new(0, -1, 1));
        Assert.True(ray.Intersects(new Plane(Vector3.UnitY, 0), out float distance));
        Assert.True(Vector3.Distance(Vector3.Zero, ray.At(distance)) < 1e-4f);
        Assert.False(new Ray(Vector3.UnitY, Vector3.UnitY).Intersects(new Plane(Vector3.UnitY, 0), out _));
        Assert.False(new Ray(Vector3.UnitY, Vector3.UnitX).Intersects(new Plane(Vector3.UnitY, 0), out _));
        var box = new Box(Vector3.Zero, new(2));
        Assert.True(box.Intersects(new Ray(new(0, 0, -5), Vector3.UnitZ), out distance));
        Assert.Equal(4, distance, 1e-4f);
        Assert.False(box.Intersects(new Ray(new(0, 0, 5), Vector3.UnitZ), out _));
        Assert.False(box.Intersects(new Ray(new(3, 0, -5), Vector3.UnitZ), out _));
        // A ray along a face of the box also hits it.
        Assert.True(box.Intersects(new Ray(new(1, 0, -5), Vector3.UnitZ), out _));
    }
}
