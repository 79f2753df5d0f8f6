namespace Kestry.Graphs;

/// <summary>A value and the ways that lead on from it.</summary>
public class Node<T>
{
    public T? Value { get; set; }
    public NodeList<T> Neighbors { get; }

    public Node() => Neighbors = [];
    public Node(T value) : this() => Value = value;

    public Node(T value, NodeList<T> neighbors)
    {
        ArgumentNullException.ThrowIfNull(neighbors);
        (Value, Neighbors) = (value, neighbors);
    }
}

public class GraphNode<T> : Node<T>
{
    public GraphNode() { }
    public GraphNode(T value) : base(value) { }

    /// <summary>What it costs to go to the neighbour in the same place.</summary>
    public List<float> Costs { get; } = [];
}

/// <summary>Nodes, and ways that may be open in one direction only.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public class Graph<T> : IEnumerable<Node<T>>
{
    public NodeList<T> Nodes { get; }

    public Graph() => Nodes = [];

    public Graph(NodeList<T> nodes)
    {
        ArgumentNullException.ThrowIfNull(nodes);
        Nodes = nodes;
    }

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

    /// <summary>What the cheapest way costs from each node to each other one, by their places; infinity where none leads.</summary>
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
        if (results.GetLength(0) != count || results.GetLength(1) != count) throw new ArgumentException($"{count} nodes need as many rows and columns", nameof(results));
        for (int i = 0; i < count; i++)
            for (int j = 0; j < count; j++)
                results[i, j] = i == j ? 0 : Nodes[i].Neighbors.IndexOf(Nodes[j]) is >= 0 and var way ? ((GraphNode<T>)Nodes[i]).Costs[way] : float.PositiveInfinity;
        for (int over = 0; over < count; over++)
            for (int i = 0; i < count; i++)
                for (int j = 0; j < count; j++)
                    results[i, j] = Math.Min(results[i, j], results[i, over] + results[over, j]);
    }

    public IEnumerator<Node<T>> GetEnumerator() => Nodes.GetEnumerator();
    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();
}
