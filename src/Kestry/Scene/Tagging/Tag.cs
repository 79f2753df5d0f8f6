using System.Diagnostics.CodeAnalysis;
using System.Reflection;
using System.Runtime.CompilerServices;
using Kestry.Serialization.Json;
using Newtonsoft.Json;

namespace Kestry.Tagging;

/// <summary>A name by which objects and components can be found, once they have been added to the tag.</summary>
/// <remarks>
/// A file "Tags.json" declares the tags that only occur in content, for example ["AtticSpawnPoint"]. Content cannot use
/// undeclared tags.
/// </remarks>
/// <example>Each feature declares its tags as constants in a class of its own: <code>
/// public sealed class GardenTags(string value) : Tag(value)
/// {
///     public static readonly GardenTags FlowerDirt = new("FlowerDirt");
/// }
/// </code></example>
[Known, JsonObject]
public class Tag : ICollection<EngineObject>, IEquatable<Tag>, IComparable<Tag>
{
    // By the value of the tag; instances of Tag with the same value share one list.
    private static readonly Dictionary<string, List<EngineObject>> s_tagToObjects = [];
    private static readonly List<EngineObject> s_noObjects = [];
    private static readonly Dictionary<Type, List<Tag>> s_typeDictionary = [];

    public static readonly Tag None = new("None");

    static Tag()
    {
        Statics.Resetting += s_tagToObjects.Clear;
        Engine.Values.Register<Tag>(Read);
    }

    public Tag() { }

    public Tag(string value)
    {
        ArgumentNullException.ThrowIfNull(value);
        Value = value;
    }

    public string Value
    {
        get;
        set
        {
            bool isNew = field.Length == 0 && value.Length > 0;
            field = value;
            if (isNew) Declare();
        }
    } = "";

    /// <summary>If true, no more objects can be added.</summary>
    public bool IsReadOnly { get; set; }

    // ---- Declared tags ----

    /// <summary>All declared tags of the same class.</summary>
    [JsonIgnore] public IReadOnlyList<Tag> Values => s_typeDictionary[GetType()];

    private void Declare()
    {
        if (!s_typeDictionary.TryGetValue(GetType(), out var declared)) s_typeDictionary[GetType()] = declared = [];
        if (!declared.Contains(this)) declared.Add(this);
    }

    public static bool TryGetValue(string value, [NotNullWhen(true)] out Tag? tag)
    {
        tag = Find(value);
        if (tag is not null) return true;
        DeclareAll();
        tag = Find(value);
        return tag is not null;

        static Tag? Find(string value)
        {
            foreach (var declared in s_typeDictionary.Values)
                foreach (var tag in declared)
                    if (tag.Value == value) return tag;
            return null;
        }
    }

    public static bool TryGetCastedValue<T>(string value, [NotNullWhen(true)] out T? tag) where T : Tag
    {
        RuntimeHelpers.RunClassConstructor(typeof(T).TypeHandle);
        tag = s_typeDictionary.GetValueOrDefault(typeof(T))?.Find(declared => declared.Value == value) as T;
        return tag is not null;
    }

    /// <summary>Returns the tag of the class T with this value, or throws.</summary>
    /// <remarks>Derived classes can use this method for implicit conversions.</remarks>
    public static T CastedImplicitOperator<T>(string value) where T : Tag =>
        TryGetCastedValue<T>(value, out var tag) ? tag : throw new InvalidCastException();

    /// <summary>
    /// Declares all tags. Otherwise, the tags of a class would not exist before its first use, and files that contain
    /// their names could not be read.
    /// </summary>
    private static void DeclareAll()
    {
        foreach (var assembly in AppDomain.CurrentDomain.GetAssemblies())
            if (CanDeclareTags(assembly))
                foreach (var type in assembly.GetTypes())
                    if (type.IsSubclassOf(typeof(Tag)) && !type.IsAbstract)
                        Guard.Run(RuntimeHelpers.RunClassConstructor, type.TypeHandle);
        foreach (var file in Files.At("Tags"))
            if (KestryJson.JSONDecode(file.ReadText()) is not ArrayList names) Log.Error($"{file}: expected a list of names");
            else
                foreach (var name in names.OfType<string>()) _ = new Tag(name);
    }

    private static bool CanDeclareTags(Assembly assembly)
    {
        var tagAssembly = typeof(Tag).Assembly;
        if (assembly == tagAssembly) return true;
        return assembly.GetReferencedAssemblies().Any(reference => reference.Name == tagAssembly.GetName().Name);
    }

    private static Tag Read(string text)
    {
        if (text.Length == 0 || TryGetValue(text, out _)) return text;
        var declared = s_typeDictionary.Values.SelectMany(static tags => tags).Select(static tag => tag.Value);
        throw new FormatException($"no class or \"Tags.json\" declares the tag \"{text}\"{Spelling.Hint(text, declared)}");
    }

    public static implicit operator Tag(string? value)
    {
        if (string.IsNullOrEmpty(value)) return None;
        return TryGetValue(value, out var tag) ? tag : throw new InvalidCastException($"Value: {value}");
    }

    public static implicit operator string(Tag tag) => tag.Value;

    // ---- Tagged objects ----

    /// <summary>The objects of all tags, by the value of the tag.</summary>
    /// <remarks>Only contains tags that were added to an object.</remarks>
    [JsonIgnore] public static IReadOnlyDictionary<string, List<EngineObject>> All => s_tagToObjects;
    /// <summary>Throws if no object has ever been added to the tag.</summary>
    [JsonIgnore] public List<EngineObject> List => s_tagToObjects[Value];
    private List<EngineObject> TaggedObjects => s_tagToObjects.GetValueOrDefault(Value) ?? s_noObjects;

    [JsonIgnore] public int Count => TaggedObjects.Count;

    /// <summary>Adds an object, unless the tag already contains it.</summary>
    /// <remarks>Also removes destroyed objects from the tag.</remarks>
    public void Add(EngineObject item)
    {
        ThrowIfReadOnly();
        if (!s_tagToObjects.TryGetValue(Value, out var objects)) s_tagToObjects[Value] = objects = [];
        objects.RemoveAll(static o => o == null);
        if (!objects.Contains(item)) objects.Add(item);
    }

    public bool Remove(EngineObject item) => TaggedObjects.Remove(item);
    public bool Contains(EngineObject item) => TaggedObjects.Contains(item);

    public void Clear()
    {
        ThrowIfReadOnly();
        TaggedObjects.Clear();
    }

    public void CopyTo(EngineObject[] array, int arrayIndex) => CopyTo(TaggedObjects, array, arrayIndex);

    /// <summary>
    /// Fills <paramref name="output"/> with all tagged objects of the given type that still exist, in the order in
    /// which they were added. Removes its previous contents.
    /// </summary>
    public void GetElements<T>(ICollection<T> output) where T : class => Select(TaggedObjects, output, null);

    public void GetElements<T>(ICollection<T> output, Predicate<T> predicate) where T : class
    {
        ArgumentNullException.ThrowIfNull(output);
        ArgumentNullException.ThrowIfNull(predicate);
        Select(TaggedObjects, output, predicate);
    }

    internal static void Select<T>(List<EngineObject> from, ICollection<T> output, Predicate<T>? predicate)
        where T : class
    {
        ArgumentNullException.ThrowIfNull(output);
        output.Clear();
        for (int i = 0; i < from.Count; i++)
            if (from[i] is T found && !EngineObject.IsMissing(found) && predicate?.Invoke(found) != false)
                output.Add(found);
    }

    internal static void CopyTo<T>(ICollection<T> from, T[] array, int arrayIndex)
    {
        ArgumentNullException.ThrowIfNull(array);
        ArgumentOutOfRangeException.ThrowIfNegative(arrayIndex);
        if (from.Count == 0) return;
        if (from.Count > array.Length - arrayIndex)
            throw new ArgumentException("The target array is too small.", nameof(arrayIndex));
        from.CopyTo(array, arrayIndex);
    }

    private void ThrowIfReadOnly()
    {
        if (IsReadOnly) throw new NotSupportedException($"The tag \"{Value}\" is read-only.");
    }

    public IEnumerator<EngineObject> GetEnumerator() => TaggedObjects.GetEnumerator();
    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();

    // ---- Comparison by value ----

    public static bool operator ==(Tag? a, Tag? b) => a?.Value == b?.Value;
    public static bool operator !=(Tag? a, Tag? b) => !(a == b);

    public bool Equals(Tag? other) => this == other;
    public override bool Equals(object? other) => Equals(other as Tag);
    public override int GetHashCode() => Value.GetHashCode();
    public int CompareTo(Tag? other) => other is null ? -1 : string.CompareOrdinal(Value, other.Value);
    public override string ToString() => Value;
}
