namespace Kestry.Tagging;

/// <summary>Finds components that were added to a <see cref="Tag"/>.</summary>
/// <remarks>A component is not found if only its object was added to the tag.</remarks>
public sealed class TaggedComponentLocator
{
    private readonly List<Component> _buffer = [];
    private readonly HashSet<Component> _excluded = [];

    public T? GetNearest<T>(Tag tag, Vector3 origin) where T : Component =>
        Nearest<T>(tag, origin, float.PositiveInfinity);

    public T? GetNearestInRange<T>(Tag tag, Vector3 origin, float radius) where T : Component
    {
        TaggedGameObjectLocator.Check(tag, radius);
        return Nearest<T>(tag, origin, radius);
    }

    public void ForEach<T>(Tag tag, Action<T> action) where T : Component =>
        ForEachInRange(tag, action, Vector3.Zero, float.PositiveInfinity);

    public void ForEachInRange<T>(Tag tag, Action<T> action, Vector3 origin, float radius) where T : Component
    {
        ArgumentNullException.ThrowIfNull(tag);
        ArgumentNullException.ThrowIfNull(action);
        TaggedGameObjectLocator.Check(tag, radius);
        tag.GetElements(_buffer);
        foreach (var candidate in _buffer)
        {
            if (candidate == null) continue;                 // destroyed by the action
            if (candidate is not T found || _excluded.Contains(found)) continue;
            float distance = Vector3.DistanceSquared(origin, found.Transform.Position);
            if (distance <= radius * radius) action(found);
        }
    }

    public void AddExclusion(Component element) => _excluded.Add(TaggedGameObjectLocator.ThrowIfMissing(element));
    public void RemoveExclusion(Component element) => _excluded.Remove(TaggedGameObjectLocator.ThrowIfMissing(element));

    private T? Nearest<T>(Tag tag, Vector3 origin, float radius) where T : Component
    {
        ArgumentNullException.ThrowIfNull(tag);
        tag.GetElements(_buffer);
        T? nearest = null;
        float best = float.PositiveInfinity;
        foreach (var candidate in _buffer)
        {
            if (candidate is not T found || _excluded.Contains(found)) continue;
            float distance = Vector3.DistanceSquared(origin, found.Transform.Position);
            if (distance <= radius * radius && distance < best) (nearest, best) = (found, distance);
        }
        return nearest;
    }
}
