using System.Collections.Concurrent;
using System.Reflection;
using System.Reflection.Emit;

namespace Engine;

/// <summary>Reads and writes a number, vector or colour of a component without allocating memory.</summary>
internal sealed class FieldAccess
{
    private static readonly ConcurrentDictionary<(Type, string), FieldAccess?> s_cache = new();

    private static readonly Dictionary<Type, (MethodInfo From, MethodInfo To)> s_conversions = new()
    {
        [typeof(float)] = (((Func<float, Vector4>)FromFloat).Method, ((Func<Vector4, float>)ToFloat).Method),
        [typeof(int)] = (((Func<int, Vector4>)FromInt).Method, ((Func<Vector4, int>)ToInt).Method),
        [typeof(bool)] = (((Func<bool, Vector4>)FromBool).Method, ((Func<Vector4, bool>)ToBool).Method),
        [typeof(Vector2)] = (((Func<Vector2, Vector4>)FromVector2).Method, ((Func<Vector4, Vector2>)ToVector2).Method),
        [typeof(Vector3)] = (((Func<Vector3, Vector4>)FromVector3).Method, ((Func<Vector4, Vector3>)ToVector3).Method),
        [typeof(Color)] = (((Func<Color, Vector4>)FromColor).Method, ((Func<Vector4, Color>)Color.From).Method)
    };

    public required Func<object, Vector4> Get { get; init; }
    public required Action<object, Vector4> Set { get; init; }
    public required bool IsSwitch { get; init; }

    /// <summary>
    /// Finds a field or property that is marked as [Authored], or a property with a public setter. Returns null if its
    /// type cannot be animated.
    /// </summary>
    public static FieldAccess? Of(Type type, string name) => s_cache.GetOrAdd((type, name), static key =>
    {
        for (var t = key.Item1; t is not null && t != typeof(object); t = t.BaseType)
            foreach (var member in t.GetMember(key.Item2, MemberTypes.Field | MemberTypes.Property, Members.Own))
                if (IsAnimatable(member)) return Build(member);
        return null;
    });

    private static bool IsAnimatable(MemberInfo member) =>
        member.IsDefined(typeof(AuthoredAttribute), false) || member is PropertyInfo { SetMethod.IsPublic: true };

    private static FieldAccess? Build(MemberInfo member)
    {
        var type = (member as FieldInfo)?.FieldType ?? ((PropertyInfo)member).PropertyType;
        if (!s_conversions.TryGetValue(type, out var convert)) return null;

        var get = new DynamicMethod(
            "Get" + member.Name, typeof(Vector4), [typeof(object)], typeof(FieldAccess), skipVisibility: true);
        var il = get.GetILGenerator();
        il.Emit(OpCodes.Ldarg_0);
        il.Emit(OpCodes.Castclass, member.DeclaringType!);
        if (member is FieldInfo read) il.Emit(OpCodes.Ldfld, read);
        else il.Emit(OpCodes.Callvirt, ((PropertyInfo)member).GetMethod!);
        il.Emit(OpCodes.Call, convert.From);
        il.Emit(OpCodes.Ret);

        var set = new DynamicMethod(
            "Set" + member.Name, null, [typeof(object), typeof(Vector4)], typeof(FieldAccess), skipVisibility: true);
        il = set.GetILGenerator();
        il.Emit(OpCodes.Ldarg_0);
        il.Emit(OpCodes.Castclass, member.DeclaringType!);
        il.Emit(OpCodes.Ldarg_1);
        il.Emit(OpCodes.Call, convert.To);
        if (member is FieldInfo written) il.Emit(OpCodes.Stfld, written);
        else il.Emit(OpCodes.Callvirt, ((PropertyInfo)member).SetMethod!);
        il.Emit(OpCodes.Ret);

        return new()
        {
            Get = get.CreateDelegate<Func<object, Vector4>>(),
            Set = set.CreateDelegate<Action<object, Vector4>>(),
            IsSwitch = type == typeof(bool)
        };
    }

    private static Vector4 FromFloat(float v) => new(v, 0, 0, 0);
    private static float ToFloat(Vector4 v) => v.X;
    private static Vector4 FromInt(int v) => new(v, 0, 0, 0);
    private static int ToInt(Vector4 v) => (int)MathF.Round(v.X);
    private static Vector4 FromBool(bool v) => new(v ? 1 : 0, 0, 0, 0);
    private static bool ToBool(Vector4 v) => v.X >= 0.5f;
    private static Vector4 FromVector2(Vector2 v) => new(v, 0, 0);
    private static Vector2 ToVector2(Vector4 v) => new(v.X, v.Y);
    private static Vector4 FromVector3(Vector3 v) => new(v, 0);
    private static Vector3 ToVector3(Vector4 v) => new(v.X, v.Y, v.Z);
    private static Vector4 FromColor(Color v) => v.AsVector;
}
