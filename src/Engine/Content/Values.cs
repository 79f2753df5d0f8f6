using System.Globalization;
using System.Runtime.CompilerServices;
using System.Text.Json;

namespace Engine;

/// <summary>Converts JSON to the types of authored fields.</summary>
/// <remarks>If a value does not fit, a <see cref="FormatException"/> says what was expected.</remarks>
public static class Values
{
    private static readonly Dictionary<Type, Func<string, object?>> s_fromText = new()
    {
        [typeof(Guid)] = text => Guid.Parse(text),
        [typeof(DateTime)] = text => Time<DateTime>(text, "2031-12-24 17:30"),
        [typeof(DateOnly)] = text => Time<DateOnly>(text, "2031-12-24"),
        [typeof(TimeOnly)] = text => Time<TimeOnly>(text, "17:30"),
        [typeof(TimeSpan)] = text => Time<TimeSpan>(text, "00:05:00"),
        [typeof(Color)] = text => ParseColor(text),
        [typeof(Color32)] = text => (Color32)ParseColor(text),
        [typeof(LayerMask)] = text => new LayerMask(text == "Everything" ? -1 : Layer(text)),
        [typeof(Curve)] = text => text switch
        {
            "linear" => Curve.Linear(),
            "smooth" => Curve.Smooth(),
            _ => throw new FormatException("a curve is a list of keys, \"linear\" or \"smooth\"")
        },
        [typeof(Shader)] = text => Shader.Find(text) ?? throw new FormatException($"there is no shader \"{text}\"")
    };

    private static readonly Dictionary<Type, Func<string, Type, object?>> s_baseTypesFromText = new()
    {
        [typeof(AssetReference)] = AssetReference.Read
    };

    private static readonly HashSet<Type> s_initialized = [];

    /// <summary>
    /// Types of the engine whose values can be written as a list in content files, such as [1, 2, 3] for a vector. The
    /// texts describe the expected value in error messages.
    /// </summary>
    private static readonly Dictionary<Type, string> s_shapes = new()
    {
        [typeof(Vector2)] = "a list of 2 numbers",
        [typeof(Vector3)] = "a list of 3 numbers",
        [typeof(Vector4)] = "a list of 4 numbers",
        [typeof(Vector2Int)] = "a list of 2 numbers",
        [typeof(Vector3Int)] = "a list of 3 numbers",
        [typeof(Rect)] = "a list of 4 numbers: left, bottom, width, height",
        [typeof(Padding)] = "a list of 4 numbers: left, right, top, bottom",
        [typeof(Box)] = "a list of 6 numbers: centre and size",
        [typeof(Quaternion)] = "a list of 3 angles",
        [typeof(Color)] = "a colour such as \"EDB54A\"",
        [typeof(Color32)] = "a colour such as \"EDB54A\"",
        [typeof(LayerMask)] = "a list of layer names",
        [typeof(Curve)] = "a list of keys: time, value and up to two slopes",
        [typeof(Gradient)] = "a list of keys: colour and time"
    };

    /// <summary>Adds a type whose values are strings in content files.</summary>
    /// <remarks>The static constructor of the type calls this method.</remarks>
    public static void Register<T>(Func<string, T> read) => s_fromText[typeof(T)] = text => read(text);

    /// <summary>Adds a type and all types that are derived from it.</summary>
    /// <remarks>In content files, their values are written as strings.</remarks>
    public static void Register<T>(Func<string, Type, T> read) =>
        s_baseTypesFromText[typeof(T)] = (text, type) => read(text, type);

    /// <param name="previous">
    /// The value that the field has had so far. If the file contains only some fields of a record, the others are taken
    /// from this value.
    /// </param>
    internal static object? Read(JsonElement value, Type type, Blueprint.Scope scope, object? previous = null)
    {
        var kind = value.ValueKind;
        if (Nullable.GetUnderlyingType(type) is { } inner)
            return kind == JsonValueKind.Null ? null : Read(value, inner, scope, previous);
        if (kind == JsonValueKind.Null) return type.IsValueType ? throw new FormatException("cannot be null") : null;
        if (type == typeof(bool))
        {
            if (kind is not (JsonValueKind.True or JsonValueKind.False)) throw Expected("true or false");
            return value.GetBoolean();
        }
        if (type == typeof(string))
        {
            if (kind != JsonValueKind.String) throw Expected("a string");
            return value.GetString();
        }
        if (type.IsPrimitive) return Number(value, type);
        if (type.IsEnum) return Enumeration(value, type);
        if (kind == JsonValueKind.String)
        {
            var text = value.GetString()!;
            if (type == typeof(Clip)) return Clip.Find(text, scope.Home);
            if (typeof(AssetReference).IsAssignableFrom(type)) text = scope.Home.KeyOf(text);
            if (Converter(type) is { } convert) return convert(text);
            if (typeof(EngineObject).IsAssignableFrom(type) || type.IsInterface)
            {
                if (text.StartsWith('#')) return scope.Refer(text, type);
                return scope.Home.Load(text, type) ?? Missing(text, type, scope);
            }
        }
        if (type == typeof(object)) return value.ValueKind switch
        {
            JsonValueKind.String => value.GetString(),
            JsonValueKind.Number => value.TryGetInt32(out int whole) ? (object)whole : value.GetSingle(),
            JsonValueKind.True or JsonValueKind.False => value.GetBoolean(),
            _ => throw Expected("a string, a number, true or false")
        };
        if (Shape(value, type) is { } shape) return shape;
        if (typeof(EngineObject).IsAssignableFrom(type))
            throw Expected($"the path of a {type.Name}, or a reference such as \"#Lamp\"");
        if (type.IsArray) return List(value, type.GetElementType()!, scope);
        if (typeof(IDictionary).IsAssignableFrom(type)) return Table(value, type, scope);
        if (typeof(IList).IsAssignableFrom(type))
        {
            var list = (IList)KnownTypes.Create(type);
            foreach (var item in List(value, ItemType(type), scope)) list.Add(item);
            return list;
        }
        if (typeof(IAuthoredList).IsAssignableFrom(type))
        {
            var listeners = (IAuthoredList)KnownTypes.Create(type);
            listeners.Take(List(value, listeners.ItemType, scope), scope.Report);
            return listeners;
        }
        return Record(value, type, scope, previous);
    }

    /// <summary>
    /// Returns the method that converts a string from a content file to this type. Returns null if values of this type
    /// are not written as strings.
    /// </summary>
    internal static Func<string, object?>? Converter(Type type)
    {
        // A type from another project registers itself in its static constructor, which may not have run yet.
        if (s_initialized.Add(type)) RuntimeHelpers.RunClassConstructor(type.TypeHandle);
        if (s_fromText.TryGetValue(type, out var convert)) return convert;
        for (var t = type; t is not null && t != typeof(object); t = t.BaseType)
            if (s_baseTypesFromText.TryGetValue(t, out var convertDerived)) return text => convertDerived(text, type);
        return null;
    }

    private static object Number(JsonElement value, Type type)
    {
        if (value.ValueKind != JsonValueKind.Number) throw Expected("a number");
        if (type == typeof(float)) return value.GetSingle();
        if (type == typeof(double)) return value.GetDouble();
        if (!value.TryGetInt64(out long whole)) throw Expected("a whole number");
        return Convert.ChangeType(whole, type, CultureInfo.InvariantCulture);
    }

    private static object Enumeration(JsonElement value, Type type)
    {
        return value.ValueKind switch
        {
            JsonValueKind.Number => Enum.ToObject(type, value.GetInt64()),
            JsonValueKind.String when Enum.TryParse(type, value.GetString(), out var named) => named,
            JsonValueKind.Array => Enum.ToObject(type, value.EnumerateArray().Aggregate(0L, AddFlag)),
            _ => throw Expected($"one of {string.Join(", ", Enum.GetNames(type).Take(12))}")
        };

        long AddFlag(long bits, JsonElement flag) =>
            bits | Convert.ToInt64(Enumeration(flag, type), CultureInfo.InvariantCulture);
    }

    private static object? Shape(JsonElement value, Type type)
    {
        if (!s_shapes.TryGetValue(type, out var description)) return null;
        if (value.ValueKind != JsonValueKind.Array) throw Expected(description);
        try
        {
            return ReadShape(value, type);
        }
        catch (Exception e) when (e is InvalidOperationException or IndexOutOfRangeException)
        {
            throw Expected(description);
        }
    }

    private static object ReadShape(JsonElement value, Type type)
    {
        if (type == typeof(Vector2)) return new Vector2(Numbers(2));
        if (type == typeof(Vector3)) return new Vector3(Numbers(3));
        if (type == typeof(Vector4)) return new Vector4(Numbers(4));
        if (type == typeof(Vector2Int)) return Make(2, static n => new Vector2Int((int)n[0], (int)n[1]));
        if (type == typeof(Vector3Int))
            return Make(3, static n => new Vector3Int((int)n[0], (int)n[1], (int)n[2]));
        if (type == typeof(Quaternion))
        {
            if (value.GetArrayLength() == 3) return Maths.FromEuler(new(Numbers(3)));
            return Make(4, static n => new Quaternion(n[0], n[1], n[2], n[3]));
        }
        if (type == typeof(Rect)) return Make(4, static n => new Rect(n[0], n[1], n[2], n[3]));
        if (type == typeof(Padding)) return Make(4, static n => new Padding(n[0], n[1], n[2], n[3]));
        if (type == typeof(Box))
            return Make(6, static n => new Box(new(n[0], n[1], n[2]), new(n[3], n[4], n[5])));
        if (type == typeof(Color32))
            return Make(4, static n => new Color32((byte)n[0], (byte)n[1], (byte)n[2], (byte)n[3]));
        if (type == typeof(Color))
        {
            if (value.GetArrayLength() == 3) return Make(3, static n => new Color(n[0], n[1], n[2]));
            return Make(4, static n => new Color(n[0], n[1], n[2], n[3]));
        }
        if (type == typeof(LayerMask))
        {
            var names = value.EnumerateArray().Select(static name => name.GetString() ?? "");
            return new LayerMask(names.Aggregate(0, static (bits, name) => bits | Layer(name)));
        }
        if (type == typeof(Curve)) return new Curve([.. value.EnumerateArray().Select(ReadCurveKey)]);
        (Color Color, float Time)[] keys =
            [.. value.EnumerateArray().Select(static key => (ParseColor(key[0].GetString()!), key[1].GetSingle()))];
        return new Gradient(
            [.. keys.Select(static key => new ColorKey(key.Color, key.Time))],
            [.. keys.Select(static key => new AlphaKey(key.Color.A, key.Time))]);

        object Make(int count, Func<float[], object> create) => create(Numbers(count));

        float[] Numbers(int count)
        {
            bool isList = value.ValueKind == JsonValueKind.Array && value.GetArrayLength() == count;
            if (!isList || value.EnumerateArray().Any(static item => item.ValueKind != JsonValueKind.Number))
                throw Expected($"a list of {count} numbers");
            var numbers = new float[count];
            for (int i = 0; i < count; i++) numbers[i] = value[i].GetSingle();
            return numbers;
        }
    }

    private static CurveKey ReadCurveKey(JsonElement key)
    {
        float[] numbers = [.. key.EnumerateArray().Select(static number => number.GetSingle())];
        return numbers switch
        {
            [var time, var value] => new CurveKey(time, value),
            [var time, var value, var slope] => new CurveKey(time, value, slope, slope),
            [var time, var value, var before, var after] => new CurveKey(time, value, before, after),
            _ => throw Expected("time, value and up to two slopes for each key")
        };
    }

    /// <summary>Reads a list. Items that refer to missing content are logged and left out.</summary>
    private static Array List(JsonElement value, Type item, Blueprint.Scope scope)
    {
        if (value.ValueKind != JsonValueKind.Array) throw Expected("a list");
        bool isAssetReference = typeof(AssetReference).IsAssignableFrom(item);
        bool isReference = typeof(EngineObject).IsAssignableFrom(item) || isAssetReference || item.IsInterface;
        var found = new ArrayList(value.GetArrayLength());
        foreach (var element in value.EnumerateArray())
        {
            bool isPath = isReference && element.ValueKind == JsonValueKind.String;
            try
            {
                var folder = isPath ? Files.FolderOf(element.GetString()) : null;
                if (folder is not null) found.AddRange(All(folder, item, scope));
                else found.Add(Read(element, item, scope));
            }
            catch (FormatException e) when (isPath)
            {
                scope.Report($"{e.Message}; it is left out of the list");
            }
        }
        return found.ToArray(item);
    }

    /// <summary>
    /// Returns the items for a list entry that ends in "/*": "#Shelf/*" stands for all children of an object, "Marks/*"
    /// for all files in a folder.
    /// </summary>
    /// <param name="parent">
    /// The list entry without its "/*": "#Shelf" for the entry "#Shelf/*", or "Marks" for "Marks/*".
    /// </param>
    private static object[] All(string parent, Type type, Blueprint.Scope scope)
    {
        if (parent.StartsWith('#')) return [.. scope.ReferToAll(parent, type)];
        if (!typeof(AssetReference).IsAssignableFrom(type))
            return [.. scope.PathsIn(parent, type).Select(path => scope.Home.Load(path, type)).OfType<object>()];
        var keys = scope.PathsIn(parent, typeof(object)).Select(scope.Home.KeyOf);
        return [.. keys.Select(key => AssetReference.Read(key, type))];
    }

    private static object Table(JsonElement value, Type type, Blueprint.Scope scope)
    {
        if (value.ValueKind != JsonValueKind.Object) throw Expected("a table in braces");
        var arguments = Generic(type, typeof(IDictionary<,>));
        var table = (IDictionary)KnownTypes.Create(type);
        foreach (var entry in value.EnumerateObject())
        {
            object key = arguments[0] == typeof(string) ? entry.Name
                : arguments[0].IsEnum ? Enum.Parse(arguments[0], entry.Name)
                : Converter(arguments[0]) is { } convert ? convert(entry.Name)!
                : Convert.ChangeType(entry.Name, arguments[0], CultureInfo.InvariantCulture);
            if (table.Contains(key)) throw new FormatException($"\"{entry.Name}\" is given twice");
            table[key] = Read(entry.Value, arguments[1], scope);
        }
        return table;
    }

    private static object Record(JsonElement value, Type type, Blueprint.Scope scope, object? previous)
    {
        if (value.ValueKind != JsonValueKind.Object) throw Expected($"the fields of a {type.Name} in braces");
        bool isTyped = value.TryGetProperty("type", out var name) && Members.Of(type).Find("type") is null;
        if (!isTyped && (type.IsAbstract || type.IsInterface)) throw Expected($"a \"type\" that is a {type.Name}");
        var made = isTyped ? KnownTypes.Create(name.GetString() ?? "", type) : KnownTypes.Create(type);
        if (previous?.GetType() == made.GetType() && !IsBlank(previous)) made = Copier.CopyRecord(previous, made);
        scope.FillRecord(made, value);
        (made as IAuthoredForm)?.OnAfterDeserialize();
        return made;
    }

    /// <summary>
    /// Returns whether all values of a struct are still zero. Such a struct has never been set, so its zeros must not
    /// replace the default values of a new instance.
    /// </summary>
    private static bool IsBlank(object record) =>
        record is ValueType && record.Equals(RuntimeHelpers.GetUninitializedObject(record.GetType()));

    private static Type ItemType(Type list) => Generic(list, typeof(IList<>))[0];

    private static Type[] Generic(Type type, Type definition)
    {
        var generic = type.GetInterfaces().Where(static other => other.IsGenericType);
        return generic.First(other => other.GetGenericTypeDefinition() == definition).GetGenericArguments();
    }

    /// <summary>Returns a chequered pattern for a missing image, which shows authors where to add the image.</summary>
    /// <remarks>Throws an exception for all other types.</remarks>
    private static object Missing(string path, Type type, Blueprint.Scope scope)
    {
        var missing = $"there is no {type.Name} \"{path}\"{scope.Home.Hint(path)}";
        if (type != typeof(Texture) && type != typeof(Sprite)) throw new FormatException(missing);
        scope.Report($"{missing}; a checked pattern is shown instead");
        return type == typeof(Texture) ? TextureFile.Placeholder : Sprite.Of(TextureFile.Placeholder);
    }

    private static T Time<T>(string text, string example) where T : IParsable<T>
    {
        if (T.TryParse(text, CultureInfo.InvariantCulture, out var time)) return time;
        throw new FormatException($"\"{text}\" is not a {typeof(T).Name} such as \"{example}\"");
    }

    private static Color ParseColor(string text)
    {
        if (Color.TryParse(text, out var color)) return color;
        throw new FormatException($"\"{text}\" is not a colour such as \"EDB54A\"");
    }

    private static int Layer(string name)
    {
        int layer = Layers.Find(name);
        return layer >= 0 ? 1 << layer : throw new FormatException(Layers.Explain(name));
    }
    private static FormatException Expected(string what) => new($"expected {what}");
}
