namespace Engine.Tests;

public sealed class EffectTests : IDisposable
{
    private readonly Play _play = new();

    public void Dispose() => _play.Dispose();

    private static ParticleSystem Make(Transform? parent = null)
    {
        var particles = Objects.New("Sparkles", parent).Add<ParticleSystem>();
        (particles.Rate, particles.StartLifetime, particles.StartSpeed) = (20, new(1), default);
        return particles;
    }

    [Fact]
    public void Particles_are_emitted_at_the_set_rate_and_outlive_a_stop()
    {
        var sparkles = Make();
        _play.StepFor(3);
        Assert.InRange(sparkles.Count, 18, 22);
        sparkles.Stop();
        _play.StepFor(0.5f);
        Assert.InRange(sparkles.Count, 8, 12);
        Assert.True(sparkles.IsAlive);
        _play.StepFor(0.6f);
        Assert.False(sparkles.IsAlive);
    }

    [Fact]
    public void Particles_keep_their_world_position_when_the_effect_is_reparented()
    {
        var sparkles = Make();
        _play.StepFor(0.5f);
        sparkles.Rate = 0;
        sparkles.Transform.SetParent(Objects.New("Far").Transform);
        sparkles.Transform.Position = new(100, 0, 0);
        _play.Step();
        Assert.True(sparkles.WorldBounds.Max.X < 1);
    }

    [Fact]
    public void Simulate_advances_an_effect_and_its_children_and_pauses_them_until_Play()
    {
        var sparkles = Make();
        var inner = Make(sparkles.Transform);
        sparkles.Clear();
        sparkles.Simulate(0.5f);
        Assert.InRange(sparkles.Count, 9, 11);
        Assert.InRange(inner.Count, 9, 11);
        int before = sparkles.Count;
        _play.StepFor(0.3f);
        Assert.Equal(before, sparkles.Count);               // Simulate has paused the effect
        sparkles.Play();
        _play.StepFor(0.3f);
        Assert.InRange(sparkles.Count, before + 4, before + 8);
    }

    [Fact]
    public void Bursts_are_emitted_once_per_run_up_to_the_maximum_count()
    {
        var sparkles = Make();
        (sparkles.Rate, sparkles.Loops, sparkles.Duration, sparkles.StartLifetime) = (0, false, 1, new(100));
        sparkles.Bursts = [new() { Time = 0, Count = 5 }, new() { Time = 0.5f, Count = 7 }];
        _play.StepFor(2);
        Assert.Equal(12, sparkles.Count);
        Assert.False(sparkles.IsEmitting);
        sparkles.MaxCount = 20;
        sparkles.Emit(50);
        Assert.Equal(20, sparkles.Count);
    }

    [Theory, InlineData(0), InlineData(0.25f)]
    public void Looping_effect_emits_each_burst_once_per_cycle(float startDelay)
    {
        var sparkles = Make();
        sparkles.Rate = 0;
        sparkles.Duration = 0.99f;
        sparkles.StartDelay = startDelay;
        sparkles.StartLifetime = new(100);
        sparkles.Bursts = [new() { Time = 0, Count = 5 }, new() { Time = 0.5f, Count = 7 }];
        sparkles.Simulate(startDelay + 3.8f);
        Assert.Equal(4 * 12, sparkles.Count);
    }

    [Fact]
    public void Burst_at_the_start_waits_until_a_paused_game_continues()
    {
        Clock.TimeScale = 0;
        var sparkles = Make();
        (sparkles.Rate, sparkles.StartLifetime, sparkles.Bursts) = (0, new(100), [new() { Count = 5 }]);
        _play.Step(4);
        Clock.TimeScale = 1;
        _play.Step(4);
        Assert.Equal(5, sparkles.Count);
    }

    [Fact]
    public void Calling_Play_in_each_frame_does_not_restart_an_effect()
    {
        var sparkles = Make();
        (sparkles.Rate, sparkles.Loops, sparkles.StartLifetime) = (20, false, new(100));
        for (int i = 0; i < 60; i++)
        {
            sparkles.Play();
            _play.Step();
        }
        Assert.InRange(sparkles.Count, 18, 21);
    }

    [Fact]
    public void Calling_Play_again_emits_another_burst()
    {
        var puff = Make();
        (puff.Rate, puff.Loops, puff.StartLifetime, puff.Bursts) = (0, false, new(100), [new() { Count = 5 }]);
        for (int taps = 0; taps < 3; taps++)
        {
            puff.Play();
            _play.StepFor(0.2f);
        }
        Assert.Equal(15, puff.Count);
        puff.Pause();
        puff.Play();
        _play.StepFor(0.2f);
        Assert.Equal(15, puff.Count);                       // after a pause, Play only resumes the effect
    }

    [Fact]
    public void Line_has_round_ends()
    {
        var line = Objects.New("Line").Add<LineRenderer>();
        (line.StartWidth, line.EndWidth) = (1, 2);
        line.SetPoints([default, new(3, 0, 0), new(6, 0, 0)]);
        var mesh = line.DrawnMesh!;
        for (int i = 0; i < mesh.PartEnds[0]; i++)
        {
            var (x, offset) = (mesh.Vertices[mesh.Triangles[i]].X, Math.Abs(mesh.Uv2[mesh.Triangles[i]].X));
            if (x <= 0) Assert.Equal(0.5, Math.Sqrt(x * x + offset * offset), 0.001);
            if (x >= 6) Assert.Equal(1, Math.Sqrt((x - 6) * (x - 6) + offset * offset), 0.001);
        }
        Assert.Equal(-0.5, mesh.Vertices[0].X, 0.001);
        Assert.Equal(7, mesh.Vertices[mesh.Triangles[mesh.PartEnds[0] - 1]].X, 0.001);
    }

    [Fact]
    public void Nothing_is_drawn_in_the_gap_of_a_line()
    {
        var line = Objects.New("Line").Add<LineRenderer>();
        line.SetPoints([default, new(1, 0, 0), LineRenderer.Gap, new(5, 0, 0), new(6, 0, 0)]);
        var mesh = line.DrawnMesh!;
        Assert.Equal(6, mesh.Bounds.Size.X, 0.2f);
        for (int i = 0; i < mesh.PartEnds[0]; i += 3)
        {
            var corners = mesh.Triangles[i..(i + 3)];
            bool beginsBeforeGap = corners.Any(corner => mesh.Vertices[corner].X < 2);
            bool isInGap = beginsBeforeGap && corners.Any(corner => mesh.Vertices[corner].X > 4);
            if (isInGap) Assert.All(corners, corner => Assert.Equal(0, mesh.Uv2[corner].X, 0.0001f));
        }
    }

    [Fact]
    public void Trail_follows_a_moving_object_and_then_disappears()
    {
        var walker = Objects.New("Walker");
        var trail = walker.Add<TrailRenderer>();
        for (int i = 0; i < 60; i++)
        {
            walker.Transform.Position += new Vector3(0.05f, 0, 0);
            _play.Step();
        }
        Assert.InRange(trail.WorldBounds.Size.X, 2.5f, 3.2f);
        _play.StepFor(1.1f);
        Assert.Null(trail.DrawnMesh);
    }

    [Fact]
    public void CullingGroup_sorts_spheres_by_the_distance_to_their_surface()
    {
        var probe = Objects.New("Probe").Transform;
        using var group = new CullingGroup();
        BoundingSphere[] spheres =
        [
            new(new(5, 0, 0), 1),
            new(new(12, 0, 0), 1),
            new(new(12, 0, 0), 3),
            new(new(50, 0, 0), 1)
        ];
        group.SetSpheres(spheres, 4);
        group.SetDistances(10, 20);
        group.SetReference(probe);
        var found = new int[4];
        Assert.Equal(2, group.Indices(0, found));
        Assert.Equal([0, 2], found[..2]);
        Assert.Equal(1, group.Indices(2, found));
        Assert.Equal(3, found[0]);
        probe.Position = new(50, 0, 0);
        // The group refers to the caller's array, so this change takes effect.
        spheres[0] = new(new(51, 0, 0), 1);
        Assert.Equal(2, group.Indices(0, found));
        Assert.Equal([0, 3], found[..2]);
    }
}
