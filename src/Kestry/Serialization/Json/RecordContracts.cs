using System.ComponentModel;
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
    public RecordContracts()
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
        property.Ignored |= property.PropertyType?.IsSubclassOf(typeof(Delegate)) == true;         // who waits for it now is nothing to keep
        return property;
    }

    protected override JsonArrayContract CreateArrayContract(Type objectType)
    {
        var contract = base.CreateArrayContract(objectType);
        if (!IsFilledAsItIsRead(objectType, typeof(ICollection<>))) contract.IsReference = false;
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
}
