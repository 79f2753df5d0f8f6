namespace Kestry.Tagging;

/// <summary>
/// Finds objects by tag and place. It keeps a list for its work, so that what is called for each object must not ask the same locator again.
/// </summary>
public sealed class TaggedGameObjectLocator
{
    private readonly List<SceneObject> _buffer = [];
    private readonly HashSet<SceneObject> _excluded = [];

    /// <summary>Of equally near ones, the first that was tagged.</summary>
    /// <param name="scene">None looks in all loaded scenes.</param>
    public SceneObject? GetNearest(Tag tag, Vector3 origin, Scene? scene = null) => Nearest(tag, origin, float.PositiveInfinity, scene);

    public SceneObject? GetNearestInRange(Tag tag, Vector3 origin, float radius, Scene? scene = null)
    {
        Check(tag, radius);
        return Nearest(tag, origin, radius, scene);
    }

    public List<SceneObject> GetAllInRange(Tag tag, Vector3 origin, float radius, Scene? scene = null)
    {
        var found = new List<SceneObject>();
        GetAllInRangeNonAlloc(tag, origin, radius, ref found, scene);
        return found;
    }

    /// <summary>Appends them to the list.</summary>
    public void GetAllInRangeNonAlloc(Tag tag, Vector3 origin, float radius, ref List<SceneObject> results, Scene? scene = null)
    {
        Check(tag, radius);
        Collect(tag, scene);
        foreach (var candidate in _buffer)
            if (Vector3.DistanceSquared(origin, candidate.Transform.Position) <= radius * radius) results.Add(candidate);
    }

    public void ForEach(Tag tag, Action<SceneObject> action, Scene? scene = null)
    {
        ArgumentNullException.ThrowIfNull(tag);
        ArgumentNullException.ThrowIfNull(action);
        Collect(tag, scene);
        foreach (var candidate in _buffer) action(candidate);
    }

    public void ForEachInRange(Tag tag, Action<SceneObject> action, Vector3 origin, float radius, Scene? scene = null)
    {
        ArgumentNullException.ThrowIfNull(tag);
        ArgumentNullException.ThrowIfNull(action);
        Check(tag, radius);
        Collect(tag, scene);
        foreach (var candidate in _buffer)
            if (Vector3.DistanceSquared(origin, candidate.Transform.Position) <= radius * radius) action(candidate);
    }

    /// <summary>It is not found until it is let in again.</summary>
    public void AddExclusion(SceneObject element) => _excluded.Add(Living(element));
    public void RemoveExclusion(SceneObject element) => _excluded.Remove(Living(element));

    private SceneObject? Nearest(Tag tag, Vector3 origin, float radius, Scene? scene)
    {
        Collect(tag, scene);
        SceneObject? nearest = null;
        float best = float.PositiveInfinity;
        foreach (var candidate in _buffer)
        {
            float distance = Vector3.DistanceSquared(origin, candidate.Transform.Position);
            if (distance <= radius * radius && distance < best) (nearest, best) = (candidate, distance);
        }
        return nearest;
    }

    private void Collect(Tag tag, Scene? scene)
    {
        ArgumentNullException.ThrowIfNull(tag);
        tag.GetElements(_buffer);
        int kept = 0;
        for (int i = 0; i < _buffer.Count; i++)
            if (_buffer[i].Scene is { IsLoaded: true } own && (scene is null || own == scene) && !_excluded.Contains(_buffer[i])) _buffer[kept++] = _buffer[i];
        _buffer.RemoveRange(kept, _buffer.Count - kept);
    }

    internal static void Check(Tag tag, float radius)
    {
        ArgumentNullException.ThrowIfNull(tag);
        ArgumentOutOfRangeException.ThrowIfNegative(radius);
    }

    internal static T Living<T>(T element) where T : EngineObject => EngineObject.IsMissing(element) ? throw new ArgumentNullException(nameof(element)) : element;
}
