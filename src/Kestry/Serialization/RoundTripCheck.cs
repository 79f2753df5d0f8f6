using System.Collections.Concurrent;
using System.Reflection;
using System.Runtime.CompilerServices;
using System.Text;
using Kestry.Serialization.Json;
using Newtonsoft.Json;
using Newtonsoft.Json.Serialization;

namespace Kestry.Serialization;

/// <summary>
/// Checks that an object survives saving: deserializes the data that was just written, and compares the result with the
/// original.
/// </summary>
/// <remarks>The check creates each object a second time, so constructors must not have side effects.</remarks>
internal sealed class RoundTripCheck
{
    private const string Rule = "Only these are saved: public members that can be set, all fields of [Serializable] types, and the elements of collections. "
        + "Mark members that need not be saved as [JsonIgnore].";

    private static readonly ConcurrentDictionary<Type, FieldInfo[]> s_fields = [];

    /// <summary>Objects that were already compared, with their deserialized copies.</summary>
    /// <remarks>If data was lost, Loss describes the difference.</remarks>
    private readonly Dictionary<object, (object Read, string? Loss)> _compared =
        new(ReferenceEqualityComparer.Instance);

    /// <summary>Throws if data would be lost, so that the loss is noticed now, and not at the next launch.</summary>
    /// <param name="read">Deserializes the object from the data that was just written.</param>
    public static void Check(object? saved, Func<object?> read)
    {
        if (new RoundTripCheck().FindLoss(saved, Read(saved, read)) is { } loss)
            throw new InvalidDataException($"Saving would lose data: {saved?.GetType()}{loss}. {Rule}");
    }

    /// <summary>Deserializes an object that was just serialized, and throws if this fails.</summary>
    /// <remarks>
    /// Unlike <see cref="Check"/>, does not compare the result with the original: types with their own formatter can
    /// omit data on purpose.
    /// </remarks>
    /// <inheritdoc cref="Check"/>
    public static object? Read(object? saved, Func<object?> read)
    {
        try
        {
            return read();
        }
        catch (Exception e)
        {
            throw new InvalidDataException($"{saved?.GetType()} cannot be saved, because it could not be loaded again: {e.GetBaseException().Message}", e);
        }
    }

    /// <summary>Returns the path to the first member that differs, with a description of the difference.</summary>
    /// <remarks>Null if there is none.</remarks>
    private string? FindLoss(object? saved, object? read)
    {
        if (saved == read) return null;
        // An empty collection is accepted in place of null.
        if (saved is null && read is IEnumerable elements && !elements.Cast<object?>().Any()) return null;
        if (saved is null || read is null || !IsStoredTypeOf(read, saved.GetType())) return Describe(saved, read);
        if (IsSimple(saved)) return IsEqual(saved, read) ? null : Describe(saved, read);
        if (_compared.TryGetValue(saved, out var known) && known.Read == read) return known.Loss;
        RuntimeHelpers.EnsureSufficientExecutionStack();
        // Prevents endless recursion if the object contains itself.
        _compared[saved] = (read, null);
        var loss = IsCollection(saved) ? FindLossInCollection(saved, read) : FindLossInRecord(saved, read);
        _compared[saved] = (read, loss);
        return loss;
    }

    private static string Describe(object? saved, object? read)
    {
        var readType = saved is null || read is null || saved.GetType() == read.GetType() ? "" : $" ({read.GetType()})";
        return $" would change from {saved ?? "null"} to {read ?? "null"}{readType}";
    }

    // ---- Values ----

    private static bool IsStoredTypeOf(object read, Type saved) =>
        read.GetType() == saved || read.GetType() == RecordTypes.GetStoredType(saved);

    private static bool IsSimple(object value)
    {
        var type = value.GetType();
        if (type.IsEnum || value is string) return true;
        return RecordTypes.IsSystem(type) && !type.IsGenericType && value is not IEnumerable;
    }

    private static bool IsEqual(object saved, object read) => saved switch
    {
        string text => text.Equals(read) || ToUtf8AndBack(text).Equals(read),
        DateTime time => IsEqual(time, (DateTime)read),
        _ => saved.Equals(read)
    };

    /// <summary>
    /// Compares in UTC, because saving can change a local time: if it is in the hour that daylight saving time skips,
    /// it becomes one hour later.
    /// </summary>
    private static bool IsEqual(DateTime saved, DateTime read) =>
        saved.Kind == read.Kind && saved.ToUniversalTime() == read.ToUniversalTime();

    /// <summary>Returns the string as it is restored from a file, which can differ from the original.</summary>
    /// <remarks>
    /// If the string was truncated within a surrogate pair, the remaining half is replaced when the string is saved.
    /// </remarks>
    private static string ToUtf8AndBack(string text) => Encoding.UTF8.GetString(Encoding.UTF8.GetBytes(text));

    // ---- Records ----

    private string? FindLossInRecord(object saved, object read)
    {
        bool areFieldsEqual = Array.TrueForAll(
            FieldsOf(saved.GetType()),
            field => FindLoss(field.GetValue(saved), field.GetValue(read)) is null);
        if (areFieldsEqual) return null;
        var members = RecordContracts.Instance.MembersOf(saved.GetType());
        foreach (var member in members)
            if (FindLoss(ValueOf(member, saved), ValueOf(member, read)) is { } loss)
                return $".{member.UnderlyingName}{loss}";
        // No serialized member has changed. Differences in other fields, such as cached results, don't matter. Without
        // serialized members, nothing was saved.
        return members.Count > 0 ? null : " would lose all of its data";
    }

    /// <summary>Omits event handlers and callbacks, because they are not saved.</summary>
    private static FieldInfo[] FieldsOf(Type type) =>
        s_fields.GetOrAdd(type, static type => [.. RecordTypes.FieldsOf(type).Where(IsSaved)]);

    private static bool IsSaved(FieldInfo field) => !field.FieldType.IsSubclassOf(typeof(Delegate));

    /// <summary>
    /// Returns the value of a member. Returns null if its getter throws, for example because it computes the maximum of
    /// an empty list.
    /// </summary>
    private static object? ValueOf(JsonProperty member, object record)
    {
        try
        {
            return member.ValueProvider!.GetValue(record);
        }
        catch (JsonSerializationException)
        {
            return null;
        }
    }

    // ---- Collections ----

    /// <summary>False for a type that implements IEnumerable, but is serialized by its members.</summary>
    private static bool IsCollection(object value)
    {
        if (value is not IEnumerable) return false;
        var type = value.GetType();
        return RecordTypes.IsSystem(type) || RecordContracts.Instance.ResolveContract(type) is not JsonObjectContract;
    }

    private string? FindLossInCollection(object saved, object read)
    {
        if (FindAdditionalMember(read.GetType()) is { } member)
            return $" would lose its member {member.UnderlyingName}";
        if (IgnoresCase(saved) && !IgnoresCase(read)) return " would become case-sensitive";
        if (saved is IDictionary dictionary) return FindLossInDictionary(dictionary, (IDictionary)read);
        return FindLossInList([.. ((IEnumerable)saved).Cast<object?>()], [.. ((IEnumerable)read).Cast<object?>()]);
    }

    private static JsonProperty? FindAdditionalMember(Type collection)
    {
        if (RecordTypes.IsSystem(collection)) return null;
        return RecordContracts.Instance.MembersOf(collection).FirstOrDefault(static member => member.Writable);
    }

    private static bool IgnoresCase(object collection)
    {
        var comparer = collection.GetType().GetProperty("Comparer")?.GetValue(collection);
        return comparer is IEqualityComparer<string> ofTexts && ofTexts.Equals("a", "A");
    }

    private string? FindLossInDictionary(IDictionary saved, IDictionary read)
    {
        if (saved.Count != read.Count) return $" would change from {saved.Count} to {read.Count} keys";
        object[] keys = [.. read.Keys.Cast<object>()];
        int index = 0;
        foreach (DictionaryEntry entry in saved)
        {
            // Some keys are compared by reference, so the restored key is not equal to the original. In this case, use
            // the key at the same position.
            var key = read.Contains(entry.Key) ? entry.Key : keys[index];
            if ((FindLoss(entry.Key, key) ?? FindLoss(entry.Value, read[key])) is { } loss)
                return $"[{entry.Key}]{loss}";
            index++;
        }
        return null;
    }

    private string? FindLossInList(object?[] saved, object?[] read)
    {
        if (saved.Length != read.Length) return $" would change from {saved.Length} to {read.Length} elements";
        for (int i = 0; i < saved.Length; i++)
            if (FindLoss(saved[i], read[i]) is { } loss) return $"[{i}]{loss}";
        return null;
    }
}
