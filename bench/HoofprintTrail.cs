using Kestry.Tagging;
using Kestry.Vellox.Skills;

namespace Bench;

/// <summary>The cost of showing a trail of hoofprints, and of each frame in which it is visible.</summary>
public static class HoofprintTrail
{
    [Measure]
    public static void Trail_through_town()
    {
        Objects.Copy(Resources.Load<SceneObject>("Skills/Hoofprints/Home")!);
        bool isLoaded = false;
        using var trail = new FollowPath("Skills/Hoofprints/SaltmereBay");
        trail.DataLoaded += _ => isLoaded = true;
        new Driver().StepUntil(() => isLoaded);
        for (int i = 0; i < 300; i++) Frame();               // the hoofprints are created one per frame
        var (empty, _) = Measurements.Time(Frame);

        var (toggled, _) = Measurements.Time(() =>
        {
            trail.StartPath();
            trail.AbortPath();
        }, times: 40, warmUp: 5);
        Measurements.Report("hoofprints: showing and hiding a trail", toggled, "ms", 1);

        trail.StartPath();
        trail.SetCheckpointsActive(0, trail.LastActiveCheckpointIndex + 1, true);
        for (int i = 0; i < 1500; i++) Frame();
        var (visible, bytes) = Measurements.Time(Frame);
        Measurements.Report($"hoofprints: {trail.LastActiveCheckpointIndex + 1} on the ground", visible - empty, "ms", 0.1);
        Measurements.Report("hoofprints: on the ground, allocated", bytes, "bytes", 0);
    }

    private static void Frame() => FrameLoop.Step(1 / 60f);
}
