namespace Engine.Tests;

public sealed class EffectTests : IDisposable
{
    private readonly Play play = new();

    public void Dispose() => play.Dispose();

    private static ParticleSystem Make(Transform? parent = null)
    {
        var particles = Objects.New("Sparkles", parent).Add<ParticleSystem>();
        (particles.Rate, particles.StartLifetime, particles.StartSpeed) = (20, new(1), default);
        return particles;
    }

    [Fact]
    public void Particles_come_by_the_second_and_finish_their_flight_when_it_stops()
    {
        var sparkles = Make();
        play.StepFor(3);
        Assert.InRange(sparkles.Count, 18, 22);
        sparkles.Stop();
        play.StepFor(0.5f);
        Assert.InRange(sparkles.Count, 8, 12);
        Assert.True(sparkles.IsAlive);
        play.StepFor(0.6f);
        Assert.False(sparkles.IsAlive);
    }

    [Fact]
    public void They_stay_in_the_world_when_the_effect_is_hung_elsewhere()
    {
        var sparkles = Make();
        play.StepFor(0.5f);
        sparkles.Rate = 0;
        sparkles.Transform.SetParent(Objects.New("Far").Transform);
        sparkles.Transform.Position = new(100, 0, 0);
        play.Step();
        Assert.True(sparkles.WorldBounds.Max.X < 1);
    }

    [Fact]
    public void A_whole_effect_can_be_put_forward_and_goes_on_from_there()
    {
        var sparkles = Make();
        var inner = Make(sparkles.Transform);
        sparkles.Clear();
        sparkles.Simulate(0.5f);
        Assert.InRange(sparkles.Count, 9, 11);
        Assert.InRange(inner.Count, 9, 11);
        int before = sparkles.Count;
        play.StepFor(0.3f);
        Assert.Equal(before, sparkles.Count);               // held there
        sparkles.Play();
        play.StepFor(0.3f);
        Assert.InRange(sparkles.Count, before + 4, before + 8);
    }

    [Fact]
    public void A_burst_comes_once_in_each_round_and_no_more_than_there_is_room_for()
    {
        var sparkles = Make();
        (sparkles.Rate, sparkles.Loops, sparkles.Duration, sparkles.StartLifetime) = (0, false, 1, new(100));
        sparkles.Bursts = [new() { Time = 0, Count = 5 }, new() { Time = 0.5f, Count = 7 }];
        play.StepFor(2);
        Assert.Equal(12, sparkles.Count);
        Assert.False(sparkles.IsEmitting);
        sparkles.MaxCount = 20;
        sparkles.Emit(50);
        Assert.Equal(20, sparkles.Count);
    }

    [Fact]
    public void What_is_told_to_play_in_each_frame_plays()
    {
        var sparkles = Make();
        (sparkles.Rate, sparkles.Loops, sparkles.StartLifetime) = (20, false, new(100));
        for (int i = 0; i < 60; i++)
        {
            sparkles.Play();
            play.Step();
        }
        Assert.InRange(sparkles.Count, 18, 21);
    }

    [Fact]
    public void Each_tap_has_its_puff()
    {
        var puff = Make();
        (puff.Rate, puff.Loops, puff.StartLifetime, puff.Bursts) = (0, false, new(100), [new() { Count = 5 }]);
        for (int taps = 0; taps < 3; taps++)
        {
            puff.Play();
            play.StepFor(0.2f);
        }
        Assert.Equal(15, puff.Count);
        puff.Pause();
        puff.Play();
        play.StepFor(0.2f);
        Assert.Equal(15, puff.Count);                       // it only went on
    }

    [Fact]
    public void A_line_ends_in_half_circles()
    {
        var line = Objects.New("Line").Add<LineRenderer>();
        (line.StartWidth, line.EndWidth) = (1, 2);
        line.SetPoints([default, new(3, 0, 0), new(6, 0, 0)]);
        var mesh = line.DrawnMesh!;
        for (int i = 0; i < mesh.PartEnds[0]; i++)
        {
            var (x, away) = (mesh.Vertices[mesh.Triangles[i]].X, Math.Abs(mesh.Uv2[mesh.Triangles[i]].X));
            if (x <= 0) Assert.Equal(0.5, Math.Sqrt(x * x + away * away), 0.001);
            if (x >= 6) Assert.Equal(1, Math.Sqrt((x - 6) * (x - 6) + away * away), 0.001);
        }
        Assert.Equal(-0.5, mesh.Vertices[0].X, 0.001);
        Assert.Equal(7, mesh.Vertices[mesh.Triangles[mesh.PartEnds[0] - 1]].X, 0.001);
    }

    [Fact]
    public void A_trail_lies_behind_what_moves_and_fades()
    {
        var walker = Objects.New("Walker");
        var trail = walker.Add<TrailRenderer>();
        for (int i = 0; i < 60; i++)
        {
            walker.Transform.Position += new Vector3(0.05f, 0, 0);
            play.Step();
        }
        Assert.InRange(trail.WorldBounds.Size.X, 2.5f, 3.2f);
        play.StepFor(1.1f);
        Assert.Null(trail.DrawnMesh);
    }

    [Fact]
    public void Spheres_are_sorted_by_how_far_their_surface_is()
    {
        var probe = Objects.New("Probe").Transform;
        using var group = new CullingGroup();
        BoundingSphere[] spheres = [new(new(5, 0, 0), 1), new(new(12, 0, 0), 1), new(new(12, 0, 0), 3), new(new(50, 0, 0), 1)];
        group.SetSpheres(spheres, 4);
        group.SetDistances(10, 20);
        group.SetReference(probe);
        var found = new int[4];
        Assert.Equal(2, group.Indices(0, found));
        Assert.Equal([0, 2], found[..2]);
        Assert.Equal(1, group.Indices(2, found));
        Assert.Equal(3, found[0]);
        probe.Position = new(50, 0, 0);
        spheres[0] = new(new(51, 0, 0), 1);                 // the owner writes on
        Assert.Equal(2, group.Indices(0, found));
        Assert.Equal([0, 3], found[..2]);
    }
}
