using System.Collections.Concurrent;
using System.ComponentModel;
using System.Globalization;
using System.Reflection;
using System.Runtime.Serialization;
using Newtonsoft.Json;
using Newtonsoft.Json.Serialization;

namespace Kestry.Serialization.Json;

/// <summary>
/// What of a record is written: its contract members where it has them; all fields of one that is marked as serialisable; else what is public. All
/// that is written can be read back.
/// </summary>
internal sealed class RecordContracts : DefaultContractResolver
{
    public static readonly JsonConverter Teller = new TellingConverter();
    public static readonly RecordContracts Instance = new();

    private readonly ConcurrentDictionary<Type, IReadOnlyList<JsonProperty>> members = [];

    private RecordContracts()
    {
        IgnoreSerializableAttribute = false;
        SerializeCompilerGeneratedMembers = true;
    }

    /// <summary>What only the record itself may set is its own all the same.</summary>
    protected override JsonProperty CreateProperty(MemberInfo member, MemberSerialization memberSerialization)
    {
        var property = base.CreateProperty(member, memberSerialization);
        if (member.GetCustomAttribute<DataMemberAttribute>() is not null) property.Readable = property.Writable = true;
        else property.Writable |= property.Readable && member is PropertyInfo { SetMethod: not null };
        // What is set once and for all has a field, too.
        if (!property.Writable && (member as FieldInfo ?? member.DeclaringType!.GetField($"<{member.Name}>k__BackingField", BindingFlags.Instance | BindingFlags.NonPublic)) is { } field)
            (property.ValueProvider, property.Writable) = (new ReflectionValueProvider(field), true);
        if (property.Writable) property.ObjectCreationHandling ??= ObjectCreationHandling.Replace;     // what a record begins with is not what was saved
        if (property.PropertyType == typeof(object)) property.Converter ??= Teller;
        property.Ignored |= property.PropertyType?.IsSubclassOf(typeof(Delegate)) == true;         // who waits for it now is nothing to keep
        return property;
    }

    /// <summary>What an update has given a record begins as the record says.</summary>
    protected override JsonProperty CreatePropertyFromConstructorParameter(JsonProperty? matchingMemberProperty, ParameterInfo parameterInfo)
    {
        if (matchingMemberProperty is not null && parameterInfo is { HasDefaultValue: true, DefaultValue: { } value }) (matchingMemberProperty.DefaultValue, matchingMemberProperty.DefaultValueHandling) = (value, DefaultValueHandling.Populate);
        return base.CreatePropertyFromConstructorParameter(matchingMemberProperty, parameterInfo);
    }

    /// <summary>What can be seen of a record, or of a collection beside what lies in it.</summary>
    public IReadOnlyList<JsonProperty> MembersOf(Type type) => members.GetOrAdd(type, static (type, self) =>
    {
        var record = self.ResolveContract(type) as JsonObjectContract;
        return [.. self.GetSerializableMembers(type).Where(one => record is not null || !RecordTypes.IsSystem(one.DeclaringType!))
            .Select(one => self.CreateProperty(one, record?.MemberSerialization ?? MemberSerialization.OptOut)).Where(static one => one is { Ignored: false, Readable: true })];
    }, this);

    protected override JsonArrayContract CreateArrayContract(Type objectType)
    {
        var contract = base.CreateArrayContract(objectType);
        if (!IsFilledAsItIsRead(objectType, typeof(ICollection<>))) contract.IsReference = false;
        if ((contract.CollectionItemType ?? typeof(object)) == typeof(object)) contract.ItemConverter = Teller;
        if (objectType.IsGenericType && objectType.GetGenericTypeDefinition() == typeof(Stack<>))
        {
            // It tells the last one first, and would take them in that order.
            contract.HasParameterizedCreator = true;
            contract.OverrideCreator = given =>
            {
                var items = (IList)given[0]!;
                for (int i = 0, j = items.Count - 1; i < j; i++, j--) (items[i], items[j]) = (items[j], items[i]);
                return Activator.CreateInstance(objectType, items)!;
            };
        }
        return contract;
    }

    protected override JsonDictionaryContract CreateDictionaryContract(Type objectType)
    {
        var contract = base.CreateDictionaryContract(objectType);
        if (!IsFilledAsItIsRead(objectType, typeof(IDictionary<,>))) contract.IsReference = false;
        if ((contract.DictionaryValueType ?? typeof(object)) == typeof(object)) contract.ItemConverter = Teller;
        if (contract is { DictionaryKeyType: { } key, DictionaryValueType: { } value } && !IsText(key)) contract.Converter = (JsonConverter)Activator.CreateInstance(typeof(Pairs<,>).MakeGenericType(key, value))!;
        return contract;
    }

    /// <summary>Otherwise it is made once all its elements are known, as an array is, and could not be read back with a number.</summary>
    private static bool IsFilledAsItIsRead(Type collection, Type kind) => !collection.IsArray && !collection.IsValueType && (collection.IsInterface || collection.GetConstructor([]) is not null)
        && (typeof(IList).IsAssignableFrom(collection) || typeof(IDictionary).IsAssignableFrom(collection) || collection.GetInterfaces().Any(one => one.IsGenericType && one.GetGenericTypeDefinition() == kind));

    private static bool IsText(Type key) => key == typeof(object) || TypeDescriptor.GetConverter(key).CanConvertFrom(typeof(string));

    /// <summary>A table whose keys are records: names of members can't hold them.</summary>
    private sealed class Pairs<TKey, TValue> : JsonConverter where TKey : notnull
    {
        public override bool CanConvert(Type objectType) => true;

        public override void WriteJson(JsonWriter writer, object? value, Newtonsoft.Json.JsonSerializer serializer) =>
            serializer.Serialize(writer, ((IEnumerable<KeyValuePair<TKey, TValue>>)value!).ToArray());

        public override object? ReadJson(JsonReader reader, Type objectType, object? existingValue, Newtonsoft.Json.JsonSerializer serializer)
        {
            if (serializer.Deserialize<KeyValuePair<TKey, TValue>[]>(reader) is not { } pairs) return null;
            var table = objectType.IsInterface ? new Dictionary<TKey, TValue>() : (ICollection<KeyValuePair<TKey, TValue>>)Activator.CreateInstance(objectType)!;
            foreach (var pair in pairs) table.Add(pair);
            return table;
        }
    }

    /// <summary>Where anything may stand, a number says what it is, unless its text does. A text that looks like a day is one, unless it says that it is none.</summary>
    private sealed class TellingConverter : JsonConverter
    {
        private const string Day = "yyyy-MM-dd'T'HH:mm:ss.FFFFFFFK";

        public override bool CanConvert(Type objectType) => true;

        public override void WriteJson(JsonWriter writer, object? value, Newtonsoft.Json.JsonSerializer serializer)
        {
            bool isTold = value is null or bool or long or DateTime || value is double number && double.IsFinite(number) || value is string text && FindDay(text) is null;
            if (isTold || Instance.ResolveContract(value!.GetType()) is not JsonPrimitiveContract)
            {
                serializer.Serialize(writer, value, typeof(object));
                return;
            }
            writer.WriteStartObject();
            writer.WritePropertyName("$type");
            writer.WriteValue(RecordTypes.NameOf(value.GetType()));
            writer.WritePropertyName("$value");
            serializer.Serialize(writer, value);
            writer.WriteEndObject();
        }

        public override object? ReadJson(JsonReader reader, Type objectType, object? existingValue, Newtonsoft.Json.JsonSerializer serializer) =>
            reader.Value is string text && FindDay(text) is { } day ? day : serializer.Deserialize(reader, typeof(object));

        private static DateTime? FindDay(string text) => DateTime.TryParseExact(text, Day, CultureInfo.InvariantCulture, DateTimeStyles.RoundtripKind, out var day) ? day : null;
    }
}
