using System.Diagnostics.CodeAnalysis;

namespace Kestry.Graphs;

public delegate float GraphCostFunction<in T>(T from, T to);

public enum CostFunctionType { None, Custom, Distance, Equidistance }

/// <summary>
/// Determines which items of a list are connected by edges. In Complete, each item is connected with all others.
/// </summary>
/// <remarks>
/// In Linear, each item is connected with the next one. In Cyclic, the last item is also connected with the first.
/// Directional edges do not lead back.
/// </remarks>
public enum TopologyType { None, Complete, Cyclic, CyclicDirectional, Linear, LinearDirectional }

/// <summary>
/// A graph of components in a scene, built when the scene is loaded. The costs of the edges do not change when a
/// component moves later.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public abstract class ComponentGraph<TComponent> : Component where TComponent : Component
{
    [Authored] private CostFunctionType _costFunction = CostFunctionType.Equidistance;
    [Authored] private TopologyType _topology = TopologyType.Complete;
    /// <summary>In frames.</summary>
    [Authored] private int _updateInterval = 1;
    [Authored] private List<TComponent> _items = [];

    private readonly Graph<TComponent> _graph = new();
    private readonly Dictionary<TComponent, Vector3> _itemPositions = [];
    private GraphCostFunction<TComponent>? _customCostFunction;
    private float[,] _costMatrix = new float[0, 0];

    /// <summary>
    /// Raised when an item has moved, unless <see cref="CostFunction"/> is Distance and <see cref="Topology"/> is
    /// Complete.
    /// </summary>
    public event Action<ComponentGraph<TComponent>>? Updated;

    // A new cost function or topology is not used until the graph is built again. A new update interval (in frames) is
    // used immediately.
    public CostFunctionType CostFunction { get => _costFunction; set => _costFunction = value; }
    public TopologyType Topology { get => _topology; set => _topology = value; }
    public int UpdateInterval { get => _updateInterval; set => _updateInterval = value; }
    public GraphCostFunction<TComponent>? CustomCostFunction { set => _customCostFunction = value; }

    public List<TComponent> Items => _items;
    public NodeList<TComponent> Nodes => _graph.Nodes;

    protected override void OnWake() => Rebuild();

    protected override void Update()
    {
        if (_updateInterval == 0 ? FrameLoop.FrameCount != 0 : FrameLoop.FrameCount % _updateInterval != 0) return;
        if (_costFunction == CostFunctionType.Distance && _topology == TopologyType.Complete || !HasMoved()) return;
        CalculateShortestPathCosts(ref _costMatrix, _items.Count);
        Guard.Raise(Updated, this);
    }

    private bool HasMoved()
    {
        bool hasMoved = false;
        foreach (var item in _items)
        {
            if (IsMissing(item)) continue;
            var position = item.Transform.Position;
            hasMoved |= !_itemPositions.TryGetValue(item, out var last) || !last.IsAbout(position);
            _itemPositions[item] = position;
        }
        return hasMoved;
    }

    // ---- Queries ----

    public TComponent? GetNearest(Vector3 position)
    {
        TComponent? nearest = null;
        float lowest = float.PositiveInfinity;
        for (int i = 0; i < Nodes.Count; i++)
        {
            var value = Nodes[i].Value;
            if (IsMissing(value)) continue;
            float distance = Vector3.DistanceSquared(position, value.Transform.Position);
            if (distance < lowest) (nearest, lowest) = (value, distance);
        }
        return nearest;
    }

    public GraphNode<TComponent>? GetNode(TComponent value) => _graph.GetNode(value);

    /// <summary>Returns -1 if the component is not in the graph.</summary>
    public int GetNodeIndex(TComponent value)
    {
        ThrowIfMissing(value, nameof(value));
        return GetNode(value) is { } node ? Nodes.IndexOf(node) : -1;
    }

    public float GetShortestPathCost(int sourceIndex, int destinationIndex)
    {
        ArgumentOutOfRangeException.ThrowIfNegative(sourceIndex);
        ArgumentOutOfRangeException.ThrowIfNegative(destinationIndex);
        return _costMatrix[sourceIndex, destinationIndex];
    }

    // ---- Building the graph ----

    /// <summary>Does nothing if there is no cost function.</summary>
    public void Rebuild()
    {
        if (GetCostFunction(_costFunction) is not { } costs) return;
        Build(_graph, _items, costs, _topology);
        _costMatrix = _graph.GetShortestPathCostMatrix();
    }

    public GraphCostFunction<TComponent>? GetCostFunction(CostFunctionType type) => type switch
    {
        CostFunctionType.Distance => GetDistance,
        CostFunctionType.Equidistance => GetEquidistance,
        CostFunctionType.Custom => _customCostFunction,
        _ => null
    };

    public static float GetEquidistance(TComponent from, TComponent to) => 1;

    public static float GetDistance(TComponent from, TComponent to)
    {
        ThrowIfMissing(from, nameof(from));
        ThrowIfMissing(to, nameof(to));
        return Vector3.Distance(from.Transform.Position, to.Transform.Position);
    }

    public static void Build(
        Graph<TComponent> graph,
        List<TComponent> items,
        GraphCostFunction<TComponent> costFunction,
        TopologyType type)
    {
        ArgumentNullException.ThrowIfNull(graph);
        ArgumentNullException.ThrowIfNull(items);
        if (type == TopologyType.None) return;
        bool isCyclic = type is TopologyType.Cyclic or TopologyType.CyclicDirectional;
        bool isDirectional = type is TopologyType.CyclicDirectional or TopologyType.LinearDirectional;
        if (type == TopologyType.Complete) BuildCompleteGraph(graph, items, costFunction);
        else BuildLinearGraph(graph, items, costFunction, isCyclic, isDirectional);
    }

    public static void AddRange(Graph<TComponent> graph, IEnumerable<TComponent> elements)
    {
        ArgumentNullException.ThrowIfNull(graph);
        ArgumentNullException.ThrowIfNull(elements);
        foreach (var element in elements)
            if (!IsMissing(element)) graph.AddNode(element);
    }

    public static void BuildCompleteGraph(
        Graph<TComponent> graph, List<TComponent> items, GraphCostFunction<TComponent> costFunction)
    {
        ArgumentNullException.ThrowIfNull(graph);
        ArgumentNullException.ThrowIfNull(items);
        ArgumentNullException.ThrowIfNull(costFunction);
        graph.Clear();
        AddRange(graph, items);
        foreach (GraphNode<TComponent> from in graph.Nodes)
            foreach (GraphNode<TComponent> to in graph.Nodes)
                if (from.Value != to.Value) graph.AddDirectedEdge(from, to, costFunction(from.Value!, to.Value!));
    }

    /// <summary>Connects each item with the next one, unless one of them is null or destroyed.</summary>
    public static void BuildLinearGraph(
        Graph<TComponent> graph,
        List<TComponent> items,
        GraphCostFunction<TComponent> costFunction,
        bool isCyclic,
        bool isDirectional)
    {
        ArgumentNullException.ThrowIfNull(graph);
        ArgumentNullException.ThrowIfNull(costFunction);
        ArgumentNullException.ThrowIfNull(items);
        graph.Clear();
        AddRange(graph, items);
        for (int i = 0; i < items.Count; i++)
        {
            int next = (i + 1) % items.Count;
            if (next == 0 && !isCyclic || IsMissing(items[i]) || IsMissing(items[next])) continue;
            GraphNode<TComponent> from = graph.GetNode(items[i])!, to = graph.GetNode(items[next])!;
            float cost = costFunction(items[i], items[next]);
            if (isDirectional) graph.AddDirectedEdge(from, to, cost);
            else graph.AddUndirectedEdge(from, to, cost);
        }
    }

    public void CalculateShortestPathCosts([AllowNull] ref float[,] costMatrix, int count)
    {
        if (costMatrix?.Length != count * count || count != Nodes.Count)
            costMatrix = _graph.GetShortestPathCostMatrix();
        else if (_costFunction != CostFunctionType.Distance || _topology != TopologyType.Complete)
            _graph.GetShortestPathCostMatrixNonAlloc(ref costMatrix);
    }

    private static void ThrowIfMissing(TComponent value, string name)
    {
        if (IsMissing(value)) throw new ArgumentNullException(name);
    }
}
