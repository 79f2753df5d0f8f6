using System.Diagnostics.CodeAnalysis;
using System.Threading;

namespace Engine;

/// <summary>Base class of everything that can be destroyed: scene objects, components, assets.</summary>
/// <remarks>A reference to a destroyed object equals null, but still works as a key in a dictionary.</remarks>
public abstract class EngineObject
{
    private static int s_lastId;

    public int Id { get; } = Interlocked.Increment(ref s_lastId);
    public virtual string Name { get; set; } = "";
    internal bool IsGone { get; set; }
    /// <summary>The copy of this object, while the tree around it is being copied.</summary>
    internal EngineObject? CopyInProgress { get; set; }

    /// <summary>
    /// True for null and for destroyed objects. Needed in generic code, where "== null" only compares the reference.
    /// </summary>
    public static bool IsMissing([NotNullWhen(false)] object? o) => o is null or EngineObject { IsGone: true };

    public static bool operator ==(EngineObject? a, EngineObject? b) =>
        ReferenceEquals(a, b) || (IsMissing(a) && IsMissing(b));
    public static bool operator !=(EngineObject? a, EngineObject? b) => !(a == b);

    public sealed override bool Equals(object? other) => ReferenceEquals(this, other);
    public sealed override int GetHashCode() => Id;
    public override string ToString() => $"{Name} ({GetType().Name})";

    /// <summary>Called once when the object is destroyed.</summary>
    /// <remarks>At that time, references to it don't equal null yet.</remarks>
    internal virtual void End() { }

    internal void ThrowIfGone()
    {
        if (IsGone) throw new MissingObjectException(this);
    }
}

public static class EngineObjects
{
    /// <summary>
    /// Returns null instead of a destroyed object. Use it before "?.", "??" and "is", which only compare the reference.
    /// </summary>
    public static T? OrNull<T>(this T? o) where T : EngineObject => EngineObject.IsMissing(o) ? null : o;
}

/// <summary>
/// Thrown when code uses the position or the coroutines of a destroyed object, or the <see cref="Component.Object"/> of
/// a destroyed component.
/// </summary>
public sealed class MissingObjectException(EngineObject gone)
    : InvalidOperationException($"{gone.GetType().Name} \"{gone.Name}\" was destroyed, but is still used.");

public sealed class MissingComponentException(SceneObject owner, Type component)
    : InvalidOperationException($"{owner.Name} does not have a {component.Name}.");
