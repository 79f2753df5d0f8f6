using System.Collections.Concurrent;
using System.Reflection;
using System.Reflection.Emit;

namespace Engine;

/// <summary>A field or property that content may set.</summary>
internal sealed class Member
{
    private static readonly MethodInfo redirect = ((Func<EngineObject?, EngineObject?>)Copier.Redirect).Method;

    private readonly FieldInfo? field;
    private readonly PropertyInfo? property;
    private bool? isPlain;                                  // asked late, since types refer to each other in circles

    public string Name { get; }
    public Type Type { get; }
    /// <summary>In the list of its type's members.</summary>
    public int Index { get; internal set; }
    /// <summary>Copies share the value: it has no content that a copy could change or must redirect.</summary>
    public bool IsSharedByCopies => isPlain ??= Members.IsSharedByCopies(Type);

    public Member(MemberInfo member)
    {
        Name = member.Name;
        field = member as FieldInfo;
        property = member as PropertyInfo;
        Type = field?.FieldType ?? property!.PropertyType;
    }

    public object? Get(object of) => field is not null ? field.GetValue(of) : property!.GetValue(of);

    public void Set(object of, object? value)
    {
        if (field is not null) field.SetValue(of, value);
        else property!.SetValue(of, value, BindingFlags.DoNotWrapExceptions, null, null, null);
    }

    /// <summary>It refers to an object or component, whose copy may have to take its place.</summary>
    public bool IsReference => !IsSharedByCopies && typeof(EngineObject).IsAssignableFrom(Type);

    /// <summary>Puts "to.member = from.member" into a method under construction.</summary>
    public void Emit(ILGenerator il)
    {
        var declaring = (field as MemberInfo ?? property!).DeclaringType!;
        var (open, call) = declaring.IsValueType ? (OpCodes.Unbox, OpCodes.Call) : (OpCodes.Castclass, OpCodes.Callvirt);
        il.Emit(OpCodes.Ldarg_1);
        il.Emit(open, declaring);
        il.Emit(OpCodes.Ldarg_0);
        il.Emit(open, declaring);
        if (field is not null) il.Emit(OpCodes.Ldfld, field);
        else il.Emit(call, property!.GetGetMethod(true)!);
        if (IsReference)
        {
            il.Emit(OpCodes.Call, redirect);
            il.Emit(OpCodes.Castclass, Type);
        }
        if (field is not null) il.Emit(OpCodes.Stfld, field);
        else il.Emit(call, property!.GetSetMethod(true)!);
    }
}

/// <summary>All members of a type that content may set, those of the base types first.</summary>
internal sealed class Members
{
    private const BindingFlags Own = BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic | BindingFlags.DeclaredOnly;

    private static readonly ConcurrentDictionary<Type, Members> known = new();
    private static readonly ConcurrentDictionary<Type, bool> plain = new();

    private readonly Dictionary<string, Member> byName = [];
    private Action<object, object>? copySimple;
    private Member[]? deep;

    public Member[] All { get; }
    /// <summary>Those with content of their own, such as lists.</summary>
    public Member[] Deep => deep ??= [.. All.Where(m => !m.IsSharedByCopies && !m.IsReference)];

    private Members(Type type)
    {
        var all = new List<Member>();
        var line = new Stack<Type>();
        for (var t = type; t is not null && t != typeof(object); t = t.BaseType) line.Push(t);
        foreach (var t in line)
            // Not all members at once: the runtime would keep a description of each method for ever.
            foreach (var member in (ReadOnlySpan<MemberInfo>)[.. t.GetProperties(Own), .. t.GetFields(Own)])
            {
                if (!member.IsDefined(typeof(AuthoredAttribute), false)) continue;
                if (member is PropertyInfo { CanWrite: false } or FieldInfo { IsInitOnly: true })
                    throw new InvalidOperationException($"{t.Name}.{member.Name} cannot be set, so content cannot author it");
                var made = new Member(member);
                if (byName.TryGetValue(made.Name, out var overridden)) all.Remove(overridden);
                byName[made.Name] = made;
                all.Add(made);
            }
        All = [.. all];
        for (int i = 0; i < All.Length; i++) All[i].Index = i;
    }

    public static Members Of(Type type) => known.GetOrAdd(type, static t => new Members(t));

    public Member? Find(string name) => byName.GetValueOrDefault(name);

    /// <summary>All but the deep ones.</summary>
    public void CopySimple(object from, object to)
    {
        if (All.Length > Deep.Length) (copySimple ??= Build(from.GetType()))(from, to);
    }

    private Action<object, object> Build(Type type)
    {
        var method = new DynamicMethod("CopySimple", null, [typeof(object), typeof(object)], type, skipVisibility: true);
        var il = method.GetILGenerator();
        foreach (var member in All)
            if (member.IsSharedByCopies || member.IsReference) member.Emit(il);
        il.Emit(OpCodes.Ret);
        return method.CreateDelegate<Action<object, object>>();
    }

    /// <summary>Numbers, texts, enumerations, values made of them, and everything that is shared by nature, such as assets and curves.</summary>
    public static bool IsSharedByCopies(Type type) => plain.GetOrAdd(type, static t =>
    {
        if (t.IsPrimitive || t.IsEnum || t == typeof(string) || typeof(Delegate).IsAssignableFrom(t)) return true;
        if (t == typeof(EngineObject) || t == typeof(SceneObject) || typeof(Component).IsAssignableFrom(t)) return false;
        if (typeof(EngineObject).IsAssignableFrom(t)) return true;
        if (t.IsArray || typeof(ICollection).IsAssignableFrom(t) || t.IsInterface || t.IsAbstract || t == typeof(object)) return false;
        if (typeof(ICopyable).IsAssignableFrom(t)) return false;
        return t.IsValueType ? Array.TrueForAll(Of(t).All, static member => member.IsSharedByCopies) : Of(t).All.Length == 0;
    });
}

/// <summary>
/// A record whose authored fields are only another form of what it holds. Whoever writes or copies these has it bring them up to date before,
/// and whoever has read them tells it.
/// </summary>
public interface IAuthoredForm
{
    void OnBeforeSerialize();
    void OnAfterDeserialize();
}

/// <summary>Has a copy of its own in each copied object, and knows how to make it.</summary>
internal interface ICopyable
{
    /// <param name="redirect">Gives the copy of an object within the copied tree, and any other one back as it is.</param>
    object MakeCopy(Func<object?, object?> redirect);
}
