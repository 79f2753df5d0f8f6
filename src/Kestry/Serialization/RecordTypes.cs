using System.Reflection;

namespace Kestry.Serialization;

/// <summary>
/// Which types a stored text may name: our own records and plain collections of them. Versions of modules do not count, so that files
/// outlive them.
/// </summary>
public static class RecordTypes
{
    private static readonly Dictionary<string, Type> plain = new Type[]
    {
        typeof(object), typeof(string), typeof(bool), typeof(char), typeof(byte), typeof(sbyte), typeof(short), typeof(ushort), typeof(int), typeof(uint), typeof(long),
        typeof(ulong), typeof(float), typeof(double), typeof(decimal), typeof(Guid), typeof(DateTime), typeof(TimeSpan), typeof(List<>), typeof(Dictionary<,>), typeof(HashSet<>),
        typeof(KeyValuePair<,>), typeof(Nullable<>), typeof(Hashtable), typeof(ArrayList), typeof(Vector2), typeof(Vector3), typeof(Vector4), typeof(Quaternion),
        typeof(Vector2Int), typeof(Vector3Int), typeof(Color), typeof(Color32), typeof(Rect), typeof(Box), typeof(Matrix4x4), typeof(CurveKey), typeof(ColorKey),
        typeof(AlphaKey), typeof(AssetReference)
    }.ToDictionary(type => type.FullName!);

    /// <summary>The full name, a comma, a space and the module's simple name.</summary>
    public static string NameOf(Type type) => $"{FullNameOf(type)}, {type.Assembly.GetName().Name}";

    /// <summary>Without the module; the types that a collection holds are written with theirs.</summary>
    public static string FullNameOf(Type type) =>
        type.IsArray ? FullNameOf(type.GetElementType()!) + "[]"
        : !type.IsGenericType ? type.FullName!
        : $"{type.GetGenericTypeDefinition().FullName}[{string.Join(",", type.GetGenericArguments().Select(argument => $"[{NameOf(argument)}]"))}]";

    public static Type? Find(string name)
    {
        try
        {
            return Type.GetType(name.Replace('+', '.'), static _ => typeof(RecordTypes).Assembly, static (_, simple, _) => Resolve(simple), throwOnError: false);
        }
        catch (Exception e) when (e is ArgumentException or FileLoadException or TypeLoadException or BadImageFormatException)
        {
            return null;
        }
    }

    // What stands in scenes is made by their loader alone.
    private static Type? Resolve(string fullName) =>
        plain.GetValueOrDefault(fullName) ?? (KnownTypes.Find(fullName, typeof(object)) is { } known && !known.IsSubclassOf(typeof(EngineObject)) ? known : null);
}
