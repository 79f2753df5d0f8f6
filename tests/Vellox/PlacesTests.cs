namespace Kestry.Vellox.Tests;

public sealed class PlacesTests
{
    /// <summary>Of each place that says where one can walk.</summary>
    public static TheoryData<string> Ways => [.. Files.All.Where(file => file.Path.EndsWith("/Ways", StringComparison.Ordinal)).Select(file => file.Path)];

    [Theory, MemberData(nameof(Ways))]
    public void Whoever_arrives_can_walk_wherever_there_is_something_to_do(string path)
    {
        using var play = new Play();
        var ways = Objects.Copy(Resources.Load<SceneObject>(path)!).Transform;
        var arrivals = Below("SpawnPoints");
        var walker = Objects.New("Walker").Add<Navigator>();
        walker.Transform.Position = arrivals[0].Position;
        play.Step();

        var route = new NavigationPath();
        var unreachable = arrivals.Concat(Below("WaysOut")).Concat(Below("Stroll"))
            .Where(spot => !walker.ComputePath(spot.Position, route) || route.Status != PathStatus.Complete || Vector3.Distance(route.Corners[^1], spot.Position) > 0.3f);
        Assert.Empty(unreachable.Select(spot => $"{spot.Parent!.Name}/{spot.Name}"));

        List<Transform> Below(string name)
        {
            var group = ways.Find(name)!;
            return [.. Enumerable.Range(0, group.ChildCount).Select(group.Child)];
        }
    }
}
