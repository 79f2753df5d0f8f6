using System.Collections.Concurrent;
using System.ComponentModel;
using System.Reflection;
using System.Runtime.CompilerServices;
using Newtonsoft.Json;
using Newtonsoft.Json.Serialization;

namespace Kestry.Serialization.Json;

/// <summary>
/// What is written of a record: its marked members where it has some, all fields of one that is marked as serialisable, else what is public. All of that
/// can be read back, also what only the record itself may change.
/// </summary>
/// <remarks>
/// Of a collection what lies in it is written. Three kinds need more: one that is made with all of its elements, a stack, and a table whose keys are no texts.
/// </remarks>
internal sealed class RecordContracts : DefaultContractResolver
{
    public static readonly RecordContracts Instance = new();

    private readonly ConcurrentDictionary<Type, IReadOnlyList<JsonProperty>> members = [];
    /// <summary>By which a record is made that needs its values for that.</summary>
    private readonly ConcurrentDictionary<Type, ConstructorInfo> constructors = [];

    private RecordContracts()
    {
        IgnoreSerializableAttribute = false;
        SerializeCompilerGeneratedMembers = true;
    }

    /// <summary>What can be seen of a record, or of a collection beside what lies in it.</summary>
    public IReadOnlyList<JsonProperty> MembersOf(Type type) => members.GetOrAdd(type, FindMembers);

    private IReadOnlyList<JsonProperty> FindMembers(Type type)
    {
        var record = ResolveContract(type) as JsonObjectContract;
        return
        [
            .. GetSerializableMembers(type).Where(member => record is not null || !RecordTypes.IsSystem(member.DeclaringType!))
                .Select(member => CreateProperty(member, record?.MemberSerialization ?? MemberSerialization.OptOut))
                .Where(static member => member is { Ignored: false, Readable: true })
        ];
    }

    // ---- Records ----

    protected override JsonProperty CreateProperty(MemberInfo member, MemberSerialization memberSerialization)
    {
        var property = base.CreateProperty(member, memberSerialization);
        if (!property.Writable) LetBeSet(property, member);
        // What a record begins with is not what was saved.
        if (property.Writable) property.ObjectCreationHandling ??= ObjectCreationHandling.Replace;
        if (property.PropertyType == typeof(object)) property.Converter ??= AnyValueConverter.Instance;
        // Who waits for it now is nothing to keep.
        if (property.PropertyType!.IsSubclassOf(typeof(Delegate))) property.Ignored = true;
        return property;
    }

    /// <summary>Also what only the record may set, or what it sets once and for all: that has a field.</summary>
    private static void LetBeSet(JsonProperty property, MemberInfo member)
    {
        if (member is PropertyInfo { SetMethod: not null }) property.Writable = property.Readable;
        else if ((member as FieldInfo ?? FieldBehind(member)) is { } field) (property.ValueProvider, property.Writable) = (new ReflectionValueProvider(field), true);
    }

    private static FieldInfo? FieldBehind(MemberInfo property) =>
        property.DeclaringType!.GetField($"<{property.Name}>k__BackingField", BindingFlags.Instance | BindingFlags.NonPublic);

    protected override JsonObjectContract CreateObjectContract(Type objectType)
    {
        var contract = base.CreateObjectContract(objectType);
        if (contract is { MemberSerialization: MemberSerialization.Fields, DefaultCreator: { } bare }) contract.DefaultCreator = BeginningOf(objectType) ?? bare;
        if (constructors.TryGetValue(objectType, out var constructor)) BeginAsItSays(contract, constructor);
        return contract;
    }

    protected override IList<JsonProperty> CreateConstructorParameters(ConstructorInfo constructor, JsonPropertyCollection memberProperties)
    {
        constructors[constructor.DeclaringType!] = constructor;
        return base.CreateConstructorParameters(constructor, memberProperties);
    }

    /// <summary>
    /// What an update has added to a record is not in its old text: it begins with the constructor's default, or empty where it cannot be nothing. What was
    /// saved as nothing stays nothing.
    /// </summary>
    private void BeginAsItSays(JsonObjectContract contract, ConstructorInfo constructor)
    {
        var beginnings = Array.ConvertAll(constructor.GetParameters(), BeginningOf);
        if (Array.TrueForAll(beginnings, static one => one is null)) return;
        foreach (var (parameter, given) in contract.CreatorParameters.Zip(constructor.GetParameters()))
            if (given.HasDefaultValue && given.DefaultValue is not null && CanBeNothing(given.ParameterType)) parameter.Converter ??= NothingConverter.Instance;
        contract.OverrideCreator = read => constructor.Invoke([.. read.Select(OrBeginning)]);

        object? OrBeginning(object? value, int place) => NothingConverter.IsNothing(value) ? null : value ?? beginnings[place]?.Invoke();
    }

    /// <summary>One that is kept by its fields would else begin with nothing in those that an update has added.</summary>
    private Func<object>? BeginningOf(Type record)
    {
        var constructor = record.GetConstructor(BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic, []) ?? (record.GetConstructors() is [var only] ? only : null);
        if (constructor is null) return null;
        var beginnings = Array.ConvertAll(constructor.GetParameters(), BeginningOf);
        return () =>
        {
            try
            {
                return constructor.Invoke([.. beginnings.Select(static one => one?.Invoke())]);
            }
            catch (TargetInvocationException)                // it wants to know more
            {
                return RuntimeHelpers.GetUninitializedObject(record);
            }
        };
    }

    private Func<object?>? BeginningOf(ParameterInfo parameter)
    {
        var type = parameter.ParameterType;
        if (parameter.HasDefaultValue) return DefaultOf(parameter) is { } value ? () => value : null;
        if (type.IsValueType || new NullabilityInfoContext().Create(parameter).WriteState != NullabilityState.NotNull) return null;
        return type == typeof(string) ? static () => "" : () => Read(ResolveContract(type) switch
        {
            JsonArrayContract or JsonDictionaryContract { Converter: not null } => "[]",
            JsonDictionaryContract => "{}",
            _ => "null"
        });

        object? Read(string text) => Newtonsoft.Json.JsonSerializer.Create(new() { ContractResolver = this }).Deserialize(new StringReader(text), type);
    }

    private static object? DefaultOf(ParameterInfo parameter)
    {
        var value = parameter.DefaultValue;
        // Of a choice that may be missing the runtime tells only the number.
        return value is not null && Nullable.GetUnderlyingType(parameter.ParameterType) is { IsEnum: true } choice ? Enum.ToObject(choice, value) : value;
    }

    private static bool CanBeNothing(Type type) => !type.IsValueType || Nullable.GetUnderlyingType(type) is not null;

    // ---- Collections ----

    protected override JsonArrayContract CreateArrayContract(Type objectType)
    {
        var contract = base.CreateArrayContract(objectType);
        if (!IsThereBeforeItsElements(objectType)) contract.IsReference = false;
        if (MayBeAnything(contract.CollectionItemType)) contract.ItemConverter = AnyValueConverter.Instance;
        if (objectType.IsGenericType && objectType.GetGenericTypeDefinition() == typeof(Stack<>)) PileUp(contract);
        return contract;
    }

    protected override JsonDictionaryContract CreateDictionaryContract(Type objectType)
    {
        var contract = base.CreateDictionaryContract(objectType);
        if (!IsThereBeforeItsElements(objectType)) contract.IsReference = false;
        if (MayBeAnything(contract.DictionaryValueType)) contract.ItemConverter = AnyValueConverter.Instance;
        if (contract is { DictionaryKeyType: { } key, DictionaryValueType: { } value } && !CanBeText(key)) contract.Converter = PairsConverter.For(key, value);
        return contract;
    }

    /// <summary>Only then it can have a number, by which others refer to it. An array is made once all its elements are known.</summary>
    private static bool IsThereBeforeItsElements(Type collection)
    {
        if (collection.IsArray || collection.IsValueType) return false;
        bool canBeEmpty = collection.IsInterface || collection.GetConstructor([]) is not null;
        bool canBeFilled = collection.IsAssignableTo(typeof(IList)) || collection.IsAssignableTo(typeof(IDictionary))
            || Array.Exists(collection.GetInterfaces(), static one => one.IsGenericType && one.GetGenericTypeDefinition() == typeof(ICollection<>));
        return canBeEmpty && canBeFilled;
    }

    private static bool MayBeAnything(Type? element) => element is null || element == typeof(object);
    private static bool CanBeText(Type key) => key == typeof(object) || TypeDescriptor.GetConverter(key).CanConvertFrom(typeof(string));

    /// <summary>A stack tells its last one first, and would take them in that order.</summary>
    private static void PileUp(JsonArrayContract contract)
    {
        contract.HasParameterizedCreator = true;
        contract.OverrideCreator = static given =>
        {
            var items = given[0]!;
            items.GetType().GetMethod(nameof(List<>.Reverse), [])!.Invoke(items, null);
            return Activator.CreateInstance(typeof(Stack<>).MakeGenericType(items.GetType().GetGenericArguments()), items)!;
        };
    }
}
