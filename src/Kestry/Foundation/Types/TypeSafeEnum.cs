using System.Reflection;
using System.Runtime.CompilerServices;

namespace Kestry.Types;

/// <summary>
/// Base class for enumerations with string values. A member is a public static field with an instance of the class, and
/// its value is the field's name.
/// </summary>
public class TypeSafeEnum
{
    private static readonly Dictionary<Type, List<TypeSafeEnum>> s_typeDictionary = [];
    private string _value = "";

    /// <param name="value">
    /// Can be omitted if the instance is stored in a public static field. In that case, the value is the name of the
    /// field.
    /// </param>
    protected TypeSafeEnum(string value = "")
    {
        _value = value;
        if (!s_typeDictionary.TryGetValue(GetType(), out var all)) s_typeDictionary[GetType()] = all = [];
        all.Add(this);
    }

    public string Value => _value.Length > 0 ? _value : _value = GetValue();

    public string GetValue()
    {
        var fields = GetType().GetFields(BindingFlags.Public | BindingFlags.Static | BindingFlags.FlattenHierarchy);
        return Array.Find(fields, ContainsThis)?.Name ?? "";

        bool ContainsThis(FieldInfo field) =>
            typeof(TypeSafeEnum).IsAssignableFrom(field.FieldType) && ReferenceEquals(field.GetValue(null), this);
    }

    public override string ToString() => Value;
    public static implicit operator string(TypeSafeEnum member) => member.Value;

    /// <summary>Derived classes call this method in their implicit conversion from a string.</summary>
    protected static T CastedImplicitOperator<T>(string value) where T : TypeSafeEnum =>
        TryGetCastedValue<T>(value, out var member) ? member! : throw new InvalidCastException($"Value: {value}");

    /// <summary>Finds the member with this value.</summary>
    public static bool TryGetCastedValue<T>(string value, out T? typeSafeEnum) where T : TypeSafeEnum
    {
        // Run the static constructor of the enumeration. It creates the members, unless the class has already been
        // used.
        RuntimeHelpers.RunClassConstructor(typeof(T).TypeHandle);
        typeSafeEnum = s_typeDictionary.GetValueOrDefault(typeof(T))?.Find(member => member.Value == value) as T;
        return typeSafeEnum is not null;
    }
}

/// <summary>Tells authoring tools which values a field can have: the members of the given class.</summary>
[AttributeUsage(AttributeTargets.Field)]
public sealed class TypeSafeEnumAttribute(Type type) : Attribute
{
    public Type Type { get; } = type;
}

/// <summary>A range between two numbers. <see cref="Min"/> may be greater than <see cref="Max"/>.</summary>
public struct MinMaxFloat(float min, float max)
{
    [Authored] public float Min = min;
    [Authored] public float Max = max;

    public readonly float Lerp(float ratio) => Min + Math.Clamp(ratio, 0, 1) * (Max - Min);
}
