using System.Collections.Concurrent;
using System.Reflection;

namespace Engine;

/// <summary>
/// Lists which lifecycle methods a component type overrides, so that the engine never calls the empty methods of the
/// base class.
/// </summary>
internal sealed class ComponentKind
{
    private static readonly ConcurrentDictionary<Type, ComponentKind> s_kinds = new();

    private readonly Type _type;

    private Func<object>? _factory;
    private Members? _members;

    public readonly bool HasFieldsRestored, HasWake, HasEnabled, HasStart, HasUpdate, HasLateUpdate;
    public readonly bool HasDisabled, HasRectChanged, HasDestroyed, HasPaused, HasFocused, HasQuit;
    /// <summary>True if any callback for contacts or triggers is overridden.</summary>
    public readonly bool HandlesContacts;
    /// <summary>True if <c>OnTriggerStayed</c> is overridden, which is called in every physics step.</summary>
    public readonly bool HandlesStays;
    public readonly bool IsAlwaysUnscaled;

    private ComponentKind(Type type)
    {
        _type = type;
        HasFieldsRestored = Overrides(nameof(Component.OnFieldsRestored));
        HasWake = Overrides(nameof(Component.OnWake));
        HasEnabled = Overrides(nameof(Component.OnEnabled));
        HasStart = Overrides(nameof(Component.OnStart));
        HasUpdate = Overrides(nameof(Component.Update));
        HasLateUpdate = Overrides(nameof(Component.LateUpdate));
        HasDisabled = Overrides(nameof(Component.OnDisabled));
        HasRectChanged = Overrides(nameof(Component.OnRectChanged));
        HasDestroyed = Overrides(nameof(Component.OnDestroyed));
        HasPaused = Overrides(nameof(Component.OnPaused));
        HasFocused = Overrides(nameof(Component.OnFocused));
        HasQuit = Overrides(nameof(Component.OnQuit));
        HandlesStays = Overrides(nameof(Component.OnTriggerStayed));
        HandlesContacts = HandlesStays
            || Overrides(nameof(Component.OnContactBegan))
            || Overrides(nameof(Component.OnContactEnded))
            || Overrides(nameof(Component.OnTriggerEntered))
            || Overrides(nameof(Component.OnTriggerExited));

        IsAlwaysUnscaled = type.IsDefined(typeof(UnscaledTimeAttribute), inherit: true);

        bool Overrides(string method)
        {
            for (var t = type; t != typeof(Component) && t is not null; t = t.BaseType)
                if (t.GetMember(method, MemberTypes.Method, Members.Own).Any(IsCallback)) return true;
            return false;
        }

        static bool IsCallback(MemberInfo method) =>
            ((MethodInfo)method).GetBaseDefinition().DeclaringType == typeof(Component);
    }

    public bool HasStartOrUpdates => HasStart || HasUpdate || HasLateUpdate;

    /// <summary>
    /// Creates a component of this type, for example to copy another one. Components of most types are never copied, so
    /// the factory and <see cref="Members"/> are only built on first use.
    /// </summary>
    public Component Make() => (Component)(_factory ??= KnownTypes.Maker(_type))();
    public Members Members => _members ??= Members.Of(_type);

    public static ComponentKind Of(Type type) => s_kinds.GetOrAdd(type, static t => new ComponentKind(t));
}
