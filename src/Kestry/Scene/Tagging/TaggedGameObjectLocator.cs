namespace Kestry.Tagging;

/// <summary>
/// Finds objects by tag and position. Each locator reuses one list for all of its searches, so a callback of
/// <see cref="ForEach"/> must not use the same locator.
/// </summary>
public sealed class TaggedGameObjectLocator
{
    private readonly List<SceneObject> _buffer = [];
    private readonly HashSet<SceneObject> _excluded = [];

    /// <summary>If several objects are equally near, returns the one that was tagged first.</summary>
    /// <param name="scene">Null searches all loaded scenes.</param>
    public SceneObject? GetNearest(Tag tag, Vector3 origin, Scene? scene = null) =>
        Nearest(tag, origin, float.PositiveInfinity, scene);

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

    /// <summary>Appends the objects to the list without clearing it first.</summary>
    public void GetAllInRangeNonAlloc(
        Tag tag, Vector3 origin, float radius, ref List<SceneObject> results, Scene? scene = null)
    {
        Check(tag, radius);
        Collect(tag, scene);
        foreach (var candidate in _buffer)
            if (Vector3.DistanceSquared(origin, candidate.Transform.Position) <= radius * radius)
                results.Add(candidate);
    }

    public void ForEach(Tag tag, Action<SceneObject> action, Scene? scene = null) =>
        ForEachInRange(tag, action, Vector3.Zero, float.PositiveInfinity, scene);

    public void ForEachInRange(Tag tag, Action<SceneObject> action, Vector3 origin, float radius, Scene? scene = null)
    {
        ArgumentNullException.ThrowIfNull(tag);
        ArgumentNullException.ThrowIfNull(action);
        Check(tag, radius);
        Collect(tag, scene);
        foreach (var candidate in _buffer)
        {
            if (candidate == null) continue;                 // destroyed by the action
            if (Vector3.DistanceSquared(origin, candidate.Transform.Position) <= radius * radius) action(candidate);
        }
    }

    /// <summary>Hides the object from this locator until <see cref="RemoveExclusion"/> is called.</summary>
    public void AddExclusion(SceneObject element) => _excluded.Add(ThrowIfMissing(element));
    public void RemoveExclusion(SceneObject element) => _excluded.Remove(ThrowIfMissing(element));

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
        {
            var element = _buffer[i];
            if (element.Scene is not { IsLoaded: true } ownScene || _excluded.Contains(element)) continue;
            if (scene is null || ownScene == scene) _buffer[kept++] = element;
        }
        _buffer.RemoveRange(kept, _buffer.Count - kept);
    }

    internal static void Check(Tag tag, float radius)
    {
        ArgumentNullException.ThrowIfNull(tag);
        ArgumentOutOfRangeException.ThrowIfNegative(radius);
    }

    internal static T ThrowIfMissing<T>(T element) where T : EngineObject =>
        EngineObject.IsMissing(element) ? throw new ArgumentNullException(nameof(element)) : element;
}
