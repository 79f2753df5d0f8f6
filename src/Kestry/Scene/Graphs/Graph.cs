namespace Kestry.Graphs;

/// <summary>A value, and the nodes that can be reached from it.</summary>
public class Node<T>
{
    public Node() => Neighbors = [];
    public Node(T value) : this() => Value = value;

    public Node(T value, NodeList<T> neighbors)
    {
        ArgumentNullException.ThrowIfNull(neighbors);
        (Value, Neighbors) = (value, neighbors);
    }

    public T? Value { get; set; }
    public NodeList<T> Neighbors { get; }
}

public class GraphNode<T> : Node<T>
{
    public GraphNode() { }
    public GraphNode(T value) : base(value) { }

    /// <summary>The costs of moving to the neighbours, in the same order as <see cref="Node{T}.Neighbors"/>.</summary>
    public List<float> Costs { get; } = [];
}

/// <summary>A graph whose edges can be directed or undirected.</summary>
/// <remarks>Not used by this app.</remarks>
public class Graph<T> : IEnumerable<Node<T>>
{
    public Graph() => Nodes = [];

    public Graph(NodeList<T> nodes)
    {
        ArgumentNullException.ThrowIfNull(nodes);
        Nodes = nodes;
    }

    public NodeList<T> Nodes { get; }

    public void AddNode(T value) => Nodes.Add(new GraphNode<T>(value));
    public GraphNode<T>? GetNode(T value) => Nodes.FindByValue(value) as GraphNode<T>;
    public void Clear() => Nodes.Clear();

    public void AddDirectedEdge(GraphNode<T> from, GraphNode<T> to, float cost)
    {
        ArgumentNullException.ThrowIfNull(from);
        ArgumentNullException.ThrowIfNull(to);
        from.Costs.Add(cost);
        from.Neighbors.Add(to);
    }

    public void AddUndirectedEdge(GraphNode<T> a, GraphNode<T> b, float cost)
    {
        ArgumentNullException.ThrowIfNull(a);
        ArgumentNullException.ThrowIfNull(b);
        AddDirectedEdge(a, b, cost);
        AddDirectedEdge(b, a, cost);
    }

    /// <summary>Returns the lowest cost from each node to each other node, by node index.</summary>
    /// <remarks>Infinity if there is no path.</remarks>
    public float[,] GetShortestPathCostMatrix()
    {
        var results = new float[Nodes.Count, Nodes.Count];
        GetShortestPathCostMatrixNonAlloc(ref results);
        return results;
    }

    public void GetShortestPathCostMatrixNonAlloc(ref float[,] results)
    {
        ArgumentNullException.ThrowIfNull(results);
        int count = Nodes.Count;
        if (results.GetLength(0) != count || results.GetLength(1) != count)
            throw new ArgumentException($"The matrix needs one row and one column for each of the {count} nodes.", nameof(results));
        for (int i = 0; i < count; i++)
            for (int j = 0; j < count; j++)
                results[i, j] = GetDirectCost(i, j);
        for (int via = 0; via < count; via++)
            for (int i = 0; i < count; i++)
                for (int j = 0; j < count; j++)
                    results[i, j] = Math.Min(results[i, j], results[i, via] + results[via, j]);
    }

    private float GetDirectCost(int from, int to)
    {
        if (from == to) return 0;
        int edge = Nodes[from].Neighbors.IndexOf(Nodes[to]);
        return edge >= 0 ? ((GraphNode<T>)Nodes[from]).Costs[edge] : float.PositiveInfinity;
    }

    public IEnumerator<Node<T>> GetEnumerator() => Nodes.GetEnumerator();
    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();
}
