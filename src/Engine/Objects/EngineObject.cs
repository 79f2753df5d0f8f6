using System.Diagnostics.CodeAnalysis;
using System.Threading;

namespace Engine;

/// <summary>
/// Whatever the engine keeps alive and can end: scene objects, components, assets. After its end every reference to it
/// still works as a key, but equals null.
/// </summary>
public abstract class EngineObject
{
    private static int lastId;

    public int Id { get; } = Interlocked.Increment(ref lastId);
    public virtual string Name { get; set; } = "";
    internal bool IsGone { get; set; }
    /// <summary>Its copy, while a copy of the tree around it is being made.</summary>
    internal EngineObject? CopyInProgress { get; set; }

    /// <summary>
    /// Null or destroyed. Generic code needs this test: "== null" on an open type parameter sees only the reference.
    /// </summary>
    public static bool IsMissing([NotNullWhen(false)] object? o) => o is null or EngineObject { IsGone: true };

    public static bool operator ==(EngineObject? a, EngineObject? b) => ReferenceEquals(a, b) || (IsMissing(a) && IsMissing(b));
    public static bool operator !=(EngineObject? a, EngineObject? b) => !(a == b);

    public sealed override bool Equals(object? other) => ReferenceEquals(this, other);
    public sealed override int GetHashCode() => Id;
    public override string ToString() => $"{Name} ({GetType().Name})";

    /// <summary>Called once when it is destroyed, before references to it count as missing.</summary>
    internal virtual void End() { }

    internal void ThrowIfGone()
    {
        if (IsGone) throw new MissingObjectException(this);
    }
}

/// <summary>Somebody asked a destroyed object for its place, its object or its tasks.</summary>
public sealed class MissingObjectException(EngineObject gone)
    : InvalidOperationException($"{gone.GetType().Name} \"{gone.Name}\" was destroyed, but is still used");

public sealed class MissingComponentException(SceneObject without, Type component)
    : InvalidOperationException($"{without.Name} does not have a {component.Name}.");
