using System.Collections.Concurrent;
using System.Reflection;
using System.Reflection.Emit;

namespace Engine;

/// <summary>A field or property that content can set.</summary>
internal sealed class Member
{
    private static readonly MethodInfo s_redirect = ((Func<EngineObject?, EngineObject?>)Copier.Redirect).Method;

    private readonly FieldInfo? _field;
    private readonly PropertyInfo? _property;
    // Computed on first use, because types can refer to each other.
    private bool? _isSharedByCopies;

    public Member(MemberInfo member)
    {
        Name = member.Name;
        _field = member as FieldInfo;
        _property = member as PropertyInfo;
        Type = _field?.FieldType ?? _property!.PropertyType;
    }

    public string Name { get; }
    public Type Type { get; }
    /// <summary>The index of this member in <see cref="Members.All"/>.</summary>
    public int Index { get; internal set; }
    /// <summary>True if an object and its copies can share the value.</summary>
    /// <remarks>
    /// False for values that each copy needs for itself, such as lists, and for references to scene objects and
    /// components.
    /// </remarks>
    public bool IsSharedByCopies => _isSharedByCopies ??= Members.IsSharedByCopies(Type);

    public object? Get(object target) => _field is not null ? _field.GetValue(target) : _property!.GetValue(target);

    public void Set(object target, object? value)
    {
        if (_field is not null) _field.SetValue(target, value);
        else _property!.SetValue(target, value, BindingFlags.DoNotWrapExceptions, null, null, null);
    }

    /// <summary>True if the value is a scene object or component, which may have to be replaced by its copy.</summary>
    public bool IsReference => !IsSharedByCopies && typeof(EngineObject).IsAssignableFrom(Type);

    /// <summary>
    /// Emits the code that copies this member from one object to another. References to objects that are being copied
    /// are replaced by references to their copies.
    /// </summary>
    public void Emit(ILGenerator il)
    {
        var declaring = (_field as MemberInfo ?? _property!).DeclaringType!;
        var cast = declaring.IsValueType ? OpCodes.Unbox : OpCodes.Castclass;
        var call = declaring.IsValueType ? OpCodes.Call : OpCodes.Callvirt;
        il.Emit(OpCodes.Ldarg_1);
        il.Emit(cast, declaring);
        il.Emit(OpCodes.Ldarg_0);
        il.Emit(cast, declaring);
        if (_field is not null) il.Emit(OpCodes.Ldfld, _field);
        else il.Emit(call, _property!.GetGetMethod(true)!);
        if (IsReference)
        {
            il.Emit(OpCodes.Call, s_redirect);
            il.Emit(OpCodes.Castclass, Type);
        }
        if (_field is not null) il.Emit(OpCodes.Stfld, _field);
        else il.Emit(call, _property!.GetSetMethod(true)!);
    }
}

/// <summary>All fields and properties of a type whose values can be set in content files.</summary>
/// <remarks>Those of its base types are listed first.</remarks>
internal sealed class Members
{
    /// <summary>Finds the members of a type itself, and not those of its base types.</summary>
    public const BindingFlags Own =
        BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly;

    private static readonly ConcurrentDictionary<Type, Members> s_cache = new();
    private static readonly ConcurrentDictionary<Type, bool> s_sharedTypes = new();

    private readonly Dictionary<string, Member> _byName = [];
    private Action<object, object>? _copySimple;
    private Member[]? _deep;

    private Members(Type type)
    {
        var all = new List<Member>();
        var baseTypes = new Stack<Type>();
        for (var t = type; t is not null && t != typeof(object); t = t.BaseType) baseTypes.Push(t);
        foreach (var t in baseTypes)
            // GetMembers would be shorter, but then the runtime would keep a description of each method in memory.
            foreach (var member in (ReadOnlySpan<MemberInfo>)[.. t.GetProperties(Own), .. t.GetFields(Own)])
            {
                if (!member.IsDefined(typeof(AuthoredAttribute), false)) continue;
                if (member is PropertyInfo { CanWrite: false } or FieldInfo { IsInitOnly: true })
                    throw new InvalidOperationException($"{t.Name}.{member.Name} is [Authored], but cannot be set.");
                var made = new Member(member);
                if (_byName.TryGetValue(made.Name, out var overridden)) all.Remove(overridden);
                _byName[made.Name] = made;
                all.Add(made);
            }
        All = [.. all];
        for (int i = 0; i < All.Length; i++) All[i].Index = i;
    }

    public Member[] All { get; }
    /// <summary>Members whose values can't be shared with copies, such as lists.</summary>
    /// <remarks>Each copy of an object gets a copy of the value.</remarks>
    public Member[] Deep => _deep ??= [.. All.Where(m => !m.IsSharedByCopies && !m.IsReference)];

    public static Members Of(Type type) => s_cache.GetOrAdd(type, static t => new Members(t));

    public Member? Find(string name) => _byName.GetValueOrDefault(name);

    /// <summary>Copies all members except those in <see cref="Deep"/>.</summary>
    /// <remarks>References to objects that are being copied are redirected to the copies.</remarks>
    public void CopySimple(object from, object to)
    {
        if (All.Length > Deep.Length) (_copySimple ??= CompileCopyMethod(from.GetType()))(from, to);
    }

    private Action<object, object> CompileCopyMethod(Type type)
    {
        var method = new DynamicMethod("CopySimple", null, [typeof(object), typeof(object)], type, skipVisibility: true);
        var il = method.GetILGenerator();
        foreach (var member in All)
            if (member.IsSharedByCopies || member.IsReference) member.Emit(il);
        il.Emit(OpCodes.Ret);
        return method.CreateDelegate<Action<object, object>>();
    }

    /// <summary>Returns whether the copy of an object can share values of a type with the original.</summary>
    /// <remarks>
    /// True for numbers, strings, enums and structs of these, and for types whose instances are always shared, such as
    /// assets and curves.
    /// </remarks>
    public static bool IsSharedByCopies(Type type) => s_sharedTypes.GetOrAdd(type, static t =>
    {
        if (t.IsPrimitive || t.IsEnum || t == typeof(string) || typeof(Delegate).IsAssignableFrom(t)) return true;
        if (t == typeof(EngineObject) || t == typeof(SceneObject) || typeof(Component).IsAssignableFrom(t))
            return false;
        if (typeof(EngineObject).IsAssignableFrom(t)) return true;
        if (t.IsArray || t.IsInterface || t.IsAbstract || t == typeof(object)) return false;
        if (typeof(ICollection).IsAssignableFrom(t) || typeof(ICopyable).IsAssignableFrom(t)) return false;
        if (!t.IsValueType) return Of(t).All.Length == 0;
        return Array.TrueForAll(Of(t).All, static member => member.IsSharedByCopies);
    });
}

/// <summary>A type that content files store in another form.</summary>
/// <remarks>For example, a dictionary is stored as a list of pairs.</remarks>
public interface IAuthoredForm
{
    /// <summary>Updates the members with [Authored] from the other members.</summary>
    /// <remarks>Called before they are written or copied.</remarks>
    void OnBeforeSerialize();
    /// <summary>Updates the other members from those with [Authored]. Called after these were read or copied.</summary>
    void OnAfterDeserialize();
}

/// <summary>A value that creates its own copy when the object that contains it is copied.</summary>
internal interface ICopyable
{
    /// <param name="redirect">
    /// If a scene object or component is copied together with this value, returns the copy of it. Returns any other
    /// object unchanged.
    /// </param>
    object MakeCopy(Func<object?, object?> redirect);
}
