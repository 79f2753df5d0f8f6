using Kestry.Tagging;
using Kestry.Vellox.Skills;

namespace Bench;

/// <summary>What it costs to lay a trail of hoofprints, and to have it lie there.</summary>
public static class TrailFigures
{
    [Measure]
    public static void A_trail_through_the_town()
    {
        KnownTypes.Add(typeof(Tag).Assembly, typeof(FollowPath).Assembly);
        Objects.Copy(Resources.Load<SceneObject>("Skills/Hoofprints/Home")!);
        bool isLoaded = false;
        using var trail = new FollowPath("Skills/Hoofprints/SaltmereBay");
        trail.DataLoaded += _ => isLoaded = true;
        Measurements.StepUntil(() => isLoaded);
        for (int i = 0; i < 300; i++) Frame();               // the prints are made one by one
        var (empty, _) = Measurements.Time(Frame);

        var (laid, _) = Measurements.Time(() =>
        {
            trail.StartPath();
            trail.AbortPath();
        }, times: 40, warmUp: 5);
        Measurements.Report("hoofprints: laid and taken away", laid, "ms", 1);

        trail.StartPath();
        trail.SetCheckpointsActive(0, trail.LastActiveCheckpointIndex + 1, true);
        for (int i = 0; i < 1500; i++) Frame();
        var (lying, garbage) = Measurements.Time(Frame);
        Measurements.Report($"hoofprints: {trail.LastActiveCheckpointIndex + 1} on the ground", lying - empty, "ms", 0.1);
        Measurements.Report("hoofprints: garbage of that frame", garbage, "bytes", 0);
    }

    private static void Frame() => FrameLoop.Step(1 / 60f);
}
