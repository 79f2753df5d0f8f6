using Kestry.Graphs;
using Kestry.Proxies.Probes;

namespace Kestry.Tests.Stages;

public class GraphTests
{
    private sealed class TransformGraph : ComponentGraph<Transform>;

    private const float NoPath = float.PositiveInfinity;

    [Theory]
    [InlineData(TopologyType.Linear, CostFunctionType.Distance, new float[] { 0, 1, 3, 1, 0, 2, 3, 2, 0 })]
    [InlineData(TopologyType.LinearDirectional, CostFunctionType.Distance, new float[] { 0, 1, 3, NoPath, 0, 2, NoPath, NoPath, 0 })]
    [InlineData(TopologyType.Cyclic, CostFunctionType.Equidistance, new float[] { 0, 1, 1, 1, 0, 1, 1, 1, 0 })]
    [InlineData(TopologyType.CyclicDirectional, CostFunctionType.Equidistance, new float[] { 0, 1, 2, 2, 0, 1, 1, 2, 0 })]
    [InlineData(TopologyType.Complete, CostFunctionType.Equidistance, new float[] { 0, 1, 1, 1, 0, 1, 1, 1, 0 })]
    public void Graph_returns_the_cost_of_the_shortest_path(
        TopologyType topology, CostFunctionType costs, float[] expected)
    {
        using var play = new Play();
        var graphObject = Objects.New("Graph");
        graphObject.SetActive(false);
        var graph = graphObject.Add<TransformGraph>();
        (graph.Topology, graph.CostFunction) = (topology, costs);
        foreach (float x in (float[])[0, 1, 3])
        {
            graph.Items.Add(Objects.New("Place").Transform);
            graph.Items[^1].Position = new(x, 0, 0);
        }
        graphObject.SetActive(true);
        Assert.Equal(expected, Enumerable.Range(0, 9).Select(i => graph.GetShortestPathCost(i / 3, i % 3)));
        Assert.Same(graph.Items[1], graph.GetNearest(new(1.9f, 0, 0)));
        float[,]? costMatrix = null;
        graph.CalculateShortestPathCosts(ref costMatrix, count: 3);
        Assert.Equal(expected, costMatrix.Cast<float>());
    }

    /// <summary>In a row of rooms, the player may have to walk far to reach an object behind the next wall.</summary>
    [Fact]
    public void ProxyGraphProbe_loads_objects_within_a_given_path_length()
    {
        using var bay = new StageFixture(("""{"type": "ProxyCullingGroup", "_proxies": ["#Bench", "#Tower", "#Lighthouse"]}""", """
            {"type": "ProxyGraph", "_topology": "Linear", "_costFunction": "Equidistance", "_items": ["#Bench", "#Lighthouse", "#Tower"]}
            """), ("""{"type": "ProxyCullingGroupProbe", "_activeDistance": 10, "_loadedDistance": 20, "_proxyGroup": "#Scenery"}""", """
            {"type": "ProxyGraphProbe", "ActiveDistance": 0, "LoadedDistance": 1, "_graph": "#Scenery"}
            """), (""", "_proxyGroup": "#Scenery", "_proxyProbe": "#SceneryProbe"}""", "}"));
        bay.Enter();
        var probe = bay.Stage.Transform.Find("SceneryProbe")!.Object;
        probe.SetActive(true);
        bay.Play.StepUntil(() => probe.Get<ProxyGraphProbe>()!.Status.IsLoaded, seconds: 1);
        Assert.True(bay.IsShown("Bench"));
        Assert.True(bay.Proxy("Lighthouse") is { IsLoaded: true, IsActive: false });
        Assert.False(bay.Proxy("Tower").IsLoaded);

        var graph = probe.Get<ProxyGraphProbe>()!.Graph!;
        graph.Topology = TopologyType.Cyclic;                // a door opens between the first room and the last
        graph.Rebuild();
        bay.Play.StepUntil(() => bay.Proxy("Tower").IsLoaded, seconds: 1);

        probe.SetActive(false);
        var another = Objects.New("Probe").Add<ProxyGraphProbe>();
        another.Transform.Position = bay.Proxy("Lighthouse").Transform.Position;
        another.Graph = graph;
        bay.Play.StepUntil(() => bay.IsShown("Lighthouse") && !bay.Proxy("Bench").IsLoaded, seconds: 1);

        Objects.DestroyNow(another.Object);
        var status = ProxyGraphProbe.Refresh([another], graph, bay.Proxy("Lighthouse"));
        Assert.Equal(3, status.ExpectedIdleCount);
    }
}
