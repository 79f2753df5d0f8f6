using Kestry.Graphs;

namespace Kestry.Proxies.Probes;

/// <summary>
/// A graph that connects the proxies of places or objects that the player reaches one after another, such as a row of
/// rooms.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed class ProxyGraph : ComponentGraph<ObjectProxy>
{
    public ProxyGraph()
    {
        CostFunction = CostFunctionType.Distance;
        Topology = TopologyType.Linear;
    }

    protected override void OnFieldsRestored()
    {
        if (CostFunction == CostFunctionType.None)
            CostFunction = ReplaceInvalid(CostFunctionType.None, "is invalid in this context.", CostFunctionType.Distance);
        if (Topology == TopologyType.Complete)
            Topology = ReplaceInvalid(TopologyType.Complete, $"is unsupported. Use {nameof(ProxyCullingGroup)} instead.", TopologyType.Linear);
        if (Topology == TopologyType.None)
            Topology = ReplaceInvalid(TopologyType.None, "is invalid in this context.", TopologyType.Linear);
    }

    private T ReplaceInvalid<T>(T value, string problem, T replacement)
    {
        Log.Warning($"{value} {problem}", this);
        return replacement;
    }
}

/// <summary>Loads and shows the proxies of a graph that are near the probe.</summary>
/// <remarks>Distances are measured along the edges of the graph.</remarks>
public class ProxyGraphProbe : Component, IProxyProbe, IDisposable
{
    private static readonly List<ProxyGraphProbe> s_probes = [];

    [Authored] private ProxyGraph? _graph = null;
    /// <summary>
    /// In frames. If 0, the probe only loads and unloads proxies when it has moved, or when the graph has changed.
    /// </summary>
    [Authored] private int _updateInterval = 1;

    private int _lastVersion = -1;

    static ProxyGraphProbe() => Statics.Resetting += s_probes.Clear;

    /// <summary>Distance along the graph up to which proxies are shown.</summary>
    [Authored] public float ActiveDistance { get; set; }
    /// <summary>Distance along the graph up to which proxies are loaded, even if they are not shown.</summary>
    [Authored] public float LoadedDistance { get; set; }
    public virtual ProxyProbeStatus Status { get; private set; }

    public ProxyGraph? Graph
    {
        get => _graph;
        set
        {
            _graph?.Updated -= OnGraphUpdated;
            _graph = value;
            if (IsActiveAndEnabled) _graph?.Updated += OnGraphUpdated;
        }
    }

    protected override void OnEnabled()
    {
        s_probes.Add(this);
        _graph?.Updated += OnGraphUpdated;
    }

    protected override void OnDisabled()
    {
        s_probes.Remove(this);
        _graph?.Updated -= OnGraphUpdated;
    }

    protected override void Update()
    {
        bool isDue = _updateInterval == 0 ? FrameLoop.FrameCount == 0 : FrameLoop.FrameCount % _updateInterval == 0;
        if (!isDue && Transform.Version == _lastVersion) return;
        _lastVersion = Transform.Version;
        Refresh();
    }

    public virtual void Dispose() => Objects.Destroy(Object);

    private void OnGraphUpdated(ComponentGraph<ObjectProxy> graph) => Refresh();

    private void Refresh()
    {
        if (_graph != null && _graph.GetNearest(Transform.Position) is { } nearest)
            Status = Refresh(s_probes, _graph, nearest);
    }

    public static ProxyProbeStatus Refresh(List<ProxyGraphProbe> probes, ProxyGraph graph, ObjectProxy nearest)
    {
        ArgumentNullException.ThrowIfNull(probes);
        ArgumentNullException.ThrowIfNull(graph);
        ArgumentNullException.ThrowIfNull(nearest);
        var status = new ProxyProbeStatus { TotalCount = graph.Items.Count };
        int source = graph.GetNodeIndex(nearest);
        foreach (var proxy in graph.Items)
        {
            if (IsMissing(proxy) || proxy.IsProbeExempt) continue;
            // Loading screens must not wait for an object that can't be loaded.
            int expected = proxy.HasFailed ? 0 : 1;
            var (isWantedLoaded, isWantedActive) = GetRequest(probes, graph, source, proxy);
            if (isWantedActive)
            {
                status.ExpectedActiveCount += expected;
                if (proxy.IsActive) status.ActiveCount++;
                proxy.LoadAssets();
                proxy.Activate();
            }
            else if (isWantedLoaded)
            {
                status.ExpectedLoadedCount += expected;
                if (proxy.IsLoaded) status.LoadedCount++;
                else if (proxy.IsLoading) status.LoadingCount++;
                proxy.LoadAssets();
                proxy.Deactivate();
            }
            else
            {
                status.ExpectedIdleCount += expected;
                if (proxy.IsLoaded) status.UnloadingCount++;
                proxy.UnloadAssets();
                proxy.Deactivate();
            }
        }
        return status;
    }

    private static (bool Loaded, bool Active) GetRequest(
        List<ProxyGraphProbe> probes, ProxyGraph graph, int source, ObjectProxy proxy)
    {
        bool isLoaded = false;
        foreach (var probe in probes)
        {
            if (IsMissing(probe) || probe._graph != graph) continue;
            if (probe.ActiveDistance < Vector3.Distance(probe.Transform.Position, proxy.Transform.Position))
                proxy.UpdateProxyPosition();
            float cost = graph.GetShortestPathCost(source, graph.GetNodeIndex(proxy));
            if (cost > probe.LoadedDistance) continue;
            isLoaded = true;
            if (cost <= probe.ActiveDistance) return (true, true);
        }
        return (isLoaded, false);
    }
}
